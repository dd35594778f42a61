// The open log file itself, for what goes beside the log's lines.
#pragma once

int LogFileDescriptor(); // -1: there is none
