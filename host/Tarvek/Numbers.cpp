/*
 * Shifts a value by whole periods: 7 around 0 with period 4 becomes -1.
 */
#include "Tarvek/Numbers.h"

double putInRange(double value, double centre, double period) {
  if (!(period > 0) || !std::isfinite(value) || std::abs(value - centre) <= period / 2) return value;
  return value - period * std::round((value - centre) / period);
}
