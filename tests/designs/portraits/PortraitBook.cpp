#include "designs/portraits/PortraitBook.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "Velkin/Level.h"
#include "designs/ParallelJobs.h"
#include "designs/building/Building.h"
#include "designs/portraits/Portrait.h"
#include "fixtures/Settings.h"

namespace {

// A design in words, the reason why it was not built, and its portrait, each ended by a line that holds a single dot.
struct Page {
  std::string design, refusal, portrait;

  static std::string readPart(std::istream& book) {
    std::string part;
    for (std::string line; std::getline(book, line) && line != ".";) part += line + "\n";
    return part;
  }
  static Page read(std::istream& book) {
    Page page;
    for (std::string* part : {&page.design, &page.refusal, &page.portrait}) *part = readPart(book);
    return page;
  }
  void write(std::ostream& book) const {
    for (const std::string* part : {&design, &refusal, &portrait}) book << *part << ".\n";
  }
};

constexpr double usualCut = 4, highCut = 8;  // feet above a level

constexpr const char* shown = "shown";  // marks a portrait among what a process finds

std::vector<Breach> portray(const Design& design) {
  try {
    const std::unique_ptr<ADocument> document = build(design);
    Portrait portrait(*document, {});
    for (const Level* level : document->all<Level>())
      for (const double cut : {usualCut, highCut}) portrait.addCutPlan(*document, *level, cut);
    std::ostringstream text;
    portrait.write(text);
    return {{shown, text.str()}};
  } catch (const RefusedDesign& refusal) {
    return {{"refused", refusal.what()}};
  }
}

std::string findDifferences(const Page& before, const Page& now) {
  if (before.refusal != now.refusal) {
    const auto tell = [](const Page& page) { return page.refusal.empty() ? "built\n" : page.refusal; };
    return "before: " + tell(before) + "now: " + tell(now);
  }
  std::istringstream old(before.portrait), present(now.portrait);
  return Portrait::read(old).findDifferences(Portrait::read(present));
}

}  // namespace

void writePortraits(const std::string& path, std::span<const std::pair<int, const Shape*>> jobs,
                    const DrawDesign& drawDesign) {
  std::ofstream book(path);
  const auto work = [&](std::size_t job) { return portray(drawDesign(jobs[job].first, *jobs[job].second)); };
  const auto report = [&](std::size_t job, const std::vector<Breach>& results) {
    const auto& [seed, shape] = jobs[job];
    Page page{.design = "DESIGN_SEED=" + std::to_string(seed) + " DESIGN_SEEDS=1 DESIGN_SHAPE='" + shape->name + "'\n" +
                        drawDesign(seed, *shape).inWords()};
    for (const auto& [kind, text] : results) kind == shown ? page.portrait = text : page.refusal += kind + ": " + text;
    page.write(book);
  };
  workThrough(jobs.size(), setting("DESIGN_PROCESSES", 0), work, report);
  EXPECT_TRUE(book.flush()) << "the portraits cannot be written";
}

void comparePortraits(const std::string& pathBefore, const std::string& pathNow) {
  std::ifstream bookBefore(pathBefore), bookNow(pathNow);
  int numDesigns = 0;
  while (bookNow.peek() != EOF) {
    const Page before = Page::read(bookBefore), now = Page::read(bookNow);
    ASSERT_EQ(before.design, now.design) << "the books show other designs";
    ++numDesigns;
    const std::string differences = findDifferences(before, now);
    if (!differences.empty()) std::printf("%s%s\n", now.design.c_str(), differences.c_str());
  }
  EXPECT_GT(numDesigns, 0);
}
