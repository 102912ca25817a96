#include "designs/ParallelJobs.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <map>
#include <memory>

namespace {

constexpr rlim_t patience = 180;  // seconds of processor time

using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

void write(std::FILE* file, const std::vector<Breach>& breaches) {
  for (const Breach& breach : breaches)
    for (const std::string* text : {&breach.law, &breach.faults}) std::fwrite(text->c_str(), 1, text->size() + 1, file);
}

std::vector<Breach> read(std::FILE* file) {
  std::rewind(file);
  std::vector<std::string> texts(1);
  for (int letter = std::fgetc(file); letter != EOF; letter = std::fgetc(file))
    letter ? texts.back().push_back(static_cast<char>(letter)) : void(texts.emplace_back());
  std::vector<Breach> breaches;
  for (std::size_t i = 0; i + 2 < texts.size(); i += 2) breaches.push_back({texts[i], texts[i + 1]});
  return breaches;
}

std::string describeEnd(int status) {
  if (WIFSIGNALED(status) && WTERMSIG(status) == SIGXCPU) return "does not come to an end\n";
  return "ends with the status " + std::to_string(status) + "\n";
}

}  // namespace

void workThrough(std::size_t numJobs, int numProcesses, const std::function<std::vector<Breach>(std::size_t job)>& work,
                 const std::function<void(std::size_t job, const std::vector<Breach>&)>& report) {
  if (numProcesses < 1) {
    for (std::size_t job = 0; job < numJobs; ++job) report(job, work(job));
    return;
  }
  struct Running {
    std::size_t job;
    File results;
  };
  std::map<pid_t, Running> running;
  std::map<std::size_t, std::vector<Breach>> done;
  for (std::size_t started = 0, reported = 0; reported < numJobs;) {
    if (started < numJobs && running.size() < static_cast<std::size_t>(numProcesses)) {
      File results(std::tmpfile(), std::fclose);
      std::fflush(stdout);
      const pid_t process = fork();
      if (process == 0) {
        const rlimit limit{patience, patience + 1};
        setrlimit(RLIMIT_CPU, &limit);
        write(results.get(), work(started));
        std::fflush(results.get());
        _exit(0);
      }
      running.emplace(process, Running{started++, std::move(results)});
      continue;
    }
    int status = 0;
    const auto ended = running.extract(wait(&status));
    if (!ended) continue;
    std::vector<Breach> breaches = read(ended.mapped().results.get());
    if (status != 0) breaches.push_back({"crash", describeEnd(status)});
    done[ended.mapped().job] = std::move(breaches);
    for (; done.contains(reported); ++reported) report(reported, done.extract(reported).mapped());
  }
}
