#pragma once
#include <ctime>

// Processor time of this process, which others that load the machine disturb least.
inline double secondsUsed() {
  timespec time{};
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

template <class F>
double secondsOf(F&& work) {
  const double start = secondsUsed();
  work();
  return secondsUsed() - start;
}
