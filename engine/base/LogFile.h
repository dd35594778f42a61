// The open log file itself, for output other than the log's lines.
#pragma once

int LogFileDescriptor(); // -1 if there is none
