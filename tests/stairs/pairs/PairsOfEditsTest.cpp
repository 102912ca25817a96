#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

#include "Orbisk/Geometry.h"
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/UndoStack.h"
#include "fixtures/Railings.h"
#include "fixtures/Settings.h"
#include "stairs/pairs/Sites.h"

namespace {

// All that must agree, a line for each part, whatever the ids.
std::string describeAll(const ADocument& document) {
  std::string text;
  for (const StairsElement* stairs : document.all<StairsElement>()) text += describe(*stairs);
  std::vector<std::string> parts;
  for (const auto& [id, element] : document.elements()) {
    double volume = 0;
    if (const Geometry* solid = element->getGeometry(); solid && !solid->getSolidBody().isEmpty())
      solid->computeVolume(volume);
    if (volume != 0)
      parts.push_back(AString::format("%s %.4f\n", element->getRuntimeClass_()->getClassName(), volume).utf8());
  }
  for (const BaseRailing* railing : document.all<BaseRailing>()) parts.push_back(showPath(*railing) + "\n");
  std::ranges::sort(parts);
  for (const std::string& part : parts) text += part;
  return text;
}

using Edits = std::vector<const Edit*>;

// The finished stairs after these transactions, in its edit mode or outside; empty when one is refused. All is undone
// again.
std::string after(Site& site, bool inMode, const std::vector<Edits>& transactions) {
  ADocument& document = site.document;
  const std::size_t numEntries = document.undoStack().numEntries();
  StairsEditScope scope(&document, "edits");
  if (inMode) scope.start(site.stairsId);
  const auto commits = [&](const Edits& edits) {
    Transaction transaction(&document, "edit");
    try {
      for (const Edit* edit : edits) edit->apply();
    } catch (const Refused&) {
      return false;
    } catch (const ApplicationException&) {
      return false;
    }
    return transaction.commit() == TransactionStatus::Committed;
  };
  std::string result;
  if (std::ranges::all_of(transactions, commits) && (!inMode || scope.commit() == ErrCode::ok)) {
    result = describeAll(document);
    EXPECT_EQ(findFaults(document), "");
  } else if (inMode) {
    scope.cancel();
  }
  while (document.undoStack().numEntries() > numEntries) document.undo();
  return result;
}

struct Sequence {
  bool inMode = false;
  int site = 0;
  std::vector<int> edits;

  Sequence(int number, int length) {
    const auto choose = [&](int count) { return std::exchange(number, number / count) % count; };
    inMode = choose(2);
    site = choose(numSites);
    for (int i = 0; i < length; ++i) edits.push_back(choose(numEdits));
  }
};

// Edits that differ by a rule when the second follows at once.
constexpr struct {
  std::string_view site, first, second;
} exceptions[] = {
    // Levels move together. A member of a multistory stairs derives its number of risers from the last one, and has
    // perhaps passed through another height when they move apart.
    {"multistory", "ground moves", "upper level moves"},
    {"multistory", "upper level moves", "ground moves"},
    // A location path is set without catching up. A tread depth that still waits finds a run that fits it already,
    // and a storey that still has to leave its member takes the new path along.
    {"", "tread depth 1.2", "location path"},
    {"", "entered tread depth", "location path"},
    {"multistory", "upper level moves", "location path"},
};

bool mayDiffer(const Site& site, const Edits& edits) {
  return std::ranges::adjacent_find(edits, [&](const Edit* first, const Edit* second) {
           return std::ranges::any_of(exceptions, [&](const auto& exception) {
             return (exception.site.empty() || exception.site == site.name) && exception.first == first->name &&
                    exception.second == second->name;
           });
         }) != edits.end();
}

// The numbers of all, in an order in which each stretch has a bit of everything.
std::vector<int> allSequences(int length) {
  std::vector<int> numbers(static_cast<std::size_t>(2 * numSites * std::pow(numEdits, length)));
  std::iota(numbers.begin(), numbers.end(), 0);
  std::ranges::shuffle(numbers, std::mt19937());
  return numbers;
}

// PAIRS_FIRST and PAIRS_COUNT choose a stretch; a count of 0 takes all that follow. PAIRS_SITE and PAIRS_EDIT take only
// what has to do with one, by its place in the table, and PAIRS_LENGTH 3 takes triples.
TEST(PairsOfEdits, GiveInOneTransactionWhatTheyGiveInTwo) {
  const int length = setting("PAIRS_LENGTH", 2), onlySite = setting("PAIRS_SITE", -1),
            onlyEdit = setting("PAIRS_EDIT", -1);
  const std::vector<int> numbers = allSequences(length);
  const std::size_t first = setting("PAIRS_FIRST", 0), count = setting("PAIRS_COUNT", 6);
  const std::size_t last = count ? std::min(first + count, numbers.size()) : numbers.size();
  std::map<int, std::unique_ptr<Site>> sites;
  int numEqual = 0, numRefused = 0, numHealed = 0, numDifferent = 0, numRefusedTogether = 0;
  for (std::size_t i = first; i < last; ++i) {
    const Sequence sequence(numbers[i], length);
    if (onlySite >= 0 && sequence.site != onlySite) continue;
    if (onlyEdit >= 0 && !std::ranges::count(sequence.edits, onlyEdit)) continue;
    std::unique_ptr<Site>& site = sites[sequence.site];
    if (!site) site = std::make_unique<Site>(sequence.site);
    Edits edits;
    std::vector<Edits> oneByOne;
    std::string names = std::string(site->name) + (sequence.inMode ? ", edited" : ", finished");
    for (int edit : sequence.edits) {
      edits.push_back(&site->edits[edit]);
      oneByOne.push_back({edits.back()});
      names += std::string(", ") + edits.back()->name;
    }
    if (mayDiffer(*site, edits)) continue;
    SCOPED_TRACE(names + " (" + std::to_string(i) + ")");
    const std::string apart = after(*site, sequence.inMode, oneByOne),
                      together = after(*site, sequence.inMode, {edits});
    if (apart.empty()) {
      ++(together.empty() ? numRefused : numHealed);
    } else if (together == apart) {
      ++numEqual;
    } else {
      ++(together.empty() ? numRefusedTogether : numDifferent);
      EXPECT_EQ(together, apart);
    }
  }
  std::printf("%d agree, %d are refused, %d commit only together; %d differ, %d are refused only together\n", numEqual,
              numRefused, numHealed, numDifferent, numRefusedTogether);
}

}  // namespace
