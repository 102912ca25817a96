#include "stairs/element/RiserCount.h"

#include <algorithm>

#include "Tarvek/Numbers.h"

namespace {

int toCount(double number) {
  constexpr double most = 1e9;  // leaves room to count on
  return std::isnan(number) ? 0 : static_cast<int>(std::clamp(number, -most, most));
}

}  // namespace

int RiserCount::needed(double height, double greatestRiserHeight) {
  return greatestRiserHeight > almostZero ? toCount(std::ceil(height / greatestRiserHeight - unseenShare)) : 0;
}

bool RiserCount::isHigher(double riserHeight, double greatestRiserHeight) {
  return riserHeight > greatestRiserHeight * (1 + unseenShare) + almostZero;
}

int RiserCount::whole(double length, double riserHeight, double share) {
  return riserHeight > almostZero ? toCount(std::floor(length / riserHeight + share)) : 0;
}

int RiserCount::nearest(double length, double riserHeight) {
  return riserHeight > almostZero ? toCount(std::round(length / riserHeight)) : 0;
}
