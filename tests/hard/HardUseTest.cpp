#include <gtest/gtest.h>

#include <sstream>

#include "fixtures/Settings.h"
#include "hard/Session.h"

namespace {

std::set<int> numbersIn(const char* name) {
  std::istringstream text(std::getenv(name) ? std::getenv(name) : "");
  return {std::istream_iterator<int>(text), {}};
}

// Whatever a user does in whatever order: an edit is refused and changes nothing, or leaves a sound document.
//
// HARD_SEED is the first seed, HARD_SEEDS their number and HARD_STEPS the length of each session. To shorten a failing
// one, list numbers of its history in HARD_SKIP; HARD_PRINT=1 or 2 prints as it goes, for crashes.
TEST(HardUse, RandomEditsLeaveASoundDocument) {
  const int firstSeed = setting("HARD_SEED", 1), numSeeds = setting("HARD_SEEDS", 3);
  const Session::Settings settings{setting("HARD_STEPS", 10), numbersIn("HARD_SKIP"), setting("HARD_PRINT", 0)};
  int numEdits = 0, numKeptEdits = 0;
  for (int seed = firstSeed; seed < firstSeed + numSeeds; ++seed) {
    Session session(static_cast<unsigned>(seed), settings);
    try {
      session.run();
    } catch (const std::exception& fault) {
      ADD_FAILURE() << "seed " << seed << ": " << fault.what() << "\n" << session.history();
    }
    numEdits += session.numEdits();
    numKeptEdits += session.numKeptEdits();
  }
  std::printf("%d edits, %d of them kept\n", numEdits, numKeptEdits);
  if (numSeeds > 1) EXPECT_GT(numKeptEdits, numEdits / 2);
}

}  // namespace
