#pragma once

enum class HoldHand { Right, Left };
