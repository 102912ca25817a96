#include <gtest/gtest.h>

#include "designs/Building.h"
#include "designs/Crew.h"
#include "designs/KnownFaults.h"
#include "designs/WholeLaw.h"
#include "fixtures/Settings.h"

namespace {

// What is true of any stairs. Each law answers what is untrue, a line for each, and "" when all is well.
struct Law {
  const char* name;
  std::string (*findFaults)(const Design& design, const ADocument& document);
};
const Law laws[] = {
    {"whole", [](const Design&, const ADocument& document) { return findGaps(document); }},
};
constexpr const char* made = "made";  // the law that comes before all others

struct Stretch {
  int firstSeed = setting("DESIGN_SEED", 1), numSeeds = setting("DESIGN_SEEDS", 2);
  bool isLong = std::getenv("DESIGN_SEED") != nullptr;
  std::string shape = textSetting("DESIGN_SHAPE"), law = textSetting("DESIGN_LAW"),
              pictures = textSetting("DESIGN_PICTURES");

  static std::string textSetting(const char* name) { return std::getenv(name) ? std::getenv(name) : ""; }
  bool covers(const Shape& each) const { return shape.empty() || shape == each.name; }
  bool covers(const Shape& each, const char* itsLaw) const {
    return (law.empty() || law == itsLaw) && (isLong || !isKnownToFail(each.name, itsLaw));
  }
};

// One line for each law that it breaks: "law: faults".
std::vector<Breach> breachesOf(int seed, const Shape& shape, const Stretch& stretch) {
  const Design design = designOf(static_cast<unsigned>(seed), shape);
  std::unique_ptr<ADocument> document;
  try {
    document = build(design);
  } catch (const RefusedDesign& refusal) {
    if (!stretch.covers(shape, made)) return {};
    return {{made, refusal.what()}};
  }
  std::vector<Breach> breaches;
  for (const Law& law : laws)
    if (stretch.covers(shape, law.name))
      if (std::string faults = law.findFaults(design, *document); !faults.empty())
        breaches.push_back({law.name, std::move(faults)});
  if (!breaches.empty() && !stretch.pictures.empty())
    drawPictures(*document, stretch.pictures + "/" + shape.name + std::to_string(seed));
  return breaches;
}

// Ordinary designs, as architects draw them, held against what is true of any stairs.
//
// Each seed gives one design of each shape. DESIGN_SEED is the first seed and DESIGN_SEEDS their number; a stretch of
// one's own checks also what KnownFaults.h lists. DESIGN_SHAPE and DESIGN_LAW keep to one shape or law, and
// DESIGN_PROCESSES spreads the work. DESIGN_PICTURES is a folder for pictures of what fails.
TEST(Designs, ObeyTheLaws) {
  const Stretch stretch;
  std::vector<std::pair<int, const Shape*>> jobs;
  for (int seed = stretch.firstSeed; seed < stretch.firstSeed + stretch.numSeeds; ++seed)
    for (const Shape& shape : allShapes())
      if (stretch.covers(shape)) jobs.emplace_back(seed, &shape);

  std::map<std::string, std::map<std::string, int>> table;
  const auto work = [&](std::size_t job) {
    const auto& [seed, shape] = jobs[job];
    return breachesOf(seed, *shape, stretch);
  };
  const auto report = [&](std::size_t job, const std::vector<Breach>& breaches) {
    const auto& [seed, shape] = jobs[job];
    for (const Breach& breach : breaches) {
      ++table[shape->name][breach.law];
      ADD_FAILURE() << "DESIGN_SEED=" << seed << " DESIGN_SEEDS=1 DESIGN_SHAPE='" << shape->name << "' breaks "
                    << breach.law << "\n"
                    << designOf(static_cast<unsigned>(seed), *shape).inWords() << breach.faults;
    }
  };
  workThrough(jobs.size(), setting("DESIGN_PROCESSES", 0), work, report);

  for (const auto& [shape, byLaw] : table)
    for (const auto& [law, count] : byLaw)
      std::printf("%-16s %-10s %4d of %d\n", shape.c_str(), law.c_str(), count, stretch.numSeeds);
}

}  // namespace
