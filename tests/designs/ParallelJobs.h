#pragma once
#include <functional>
#include <string>
#include <vector>

struct Breach {
  std::string law, faults;
};

// Does the jobs one after another, or each in a process of its own with so many at a time. There a crash, or more than
// three minutes of processor time, is a breach like any other. Reports come in the order of the jobs.
void workThrough(std::size_t numJobs, int numProcesses, const std::function<std::vector<Breach>(std::size_t job)>& work,
                 const std::function<void(std::size_t job, const std::vector<Breach>&)>& report);
