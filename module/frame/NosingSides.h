#pragma once
#include "frame/StairsEnumerations.h"

// The sides that a placement gives a nosing; the front always has one, the back never.
constexpr bool hasNosingOnLeft(StairsNosingPlacement::Enum placement) {
  return placement == StairsNosingPlacement::FrontAndLeft || placement == StairsNosingPlacement::FrontLeftAndRight;
}
constexpr bool hasNosingOnRight(StairsNosingPlacement::Enum placement) {
  return placement == StairsNosingPlacement::FrontAndRight || placement == StairsNosingPlacement::FrontLeftAndRight;
}
