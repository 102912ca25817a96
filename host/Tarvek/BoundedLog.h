#pragma once
#include <vector>

inline constexpr std::size_t mostLogEntries = 2000;

// A log that is full loses its older half.
template <class T>
void appendToLog(std::vector<T>& log, T entry) {
  if (log.size() >= mostLogEntries) log.erase(log.begin(), log.end() - mostLogEntries / 2);
  log.push_back(std::move(entry));
}
