#include "railing/element/RailingLength.h"

#include "frame/NotBuiltYet.h"

double computeRailingLengthAlongStairs(const BaseRailing&) {
  notBuiltYet("computeRailingLengthAlongStairs");
  return 0;
}
