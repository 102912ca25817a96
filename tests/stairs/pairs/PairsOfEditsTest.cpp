#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

#include "Orbisk/Geometry.h"
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/Command.h"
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
    constexpr double belowRounding = 1e-7;  // many sizes lie halfway between two last digits
    if (volume != 0)
      parts.push_back(
          AString::format("%s %.4f\n", element->getRuntimeClass_()->getClassName(), volume + belowRounding).utf8());
  }
  for (const BaseRailing* railing : document.all<BaseRailing>()) parts.push_back(showPath(*railing) + "\n");
  std::ranges::sort(parts);
  for (const std::string& part : parts) text += part;
  return text;
}

using Edits = std::vector<std::function<void()>>;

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
      for (const auto& apply : edits) apply();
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

bool mayDiffer(const Site& site, const std::vector<const Edit*>& edits) {
  return std::ranges::adjacent_find(edits, [&](const Edit* first, const Edit* second) {
           return std::ranges::any_of(exceptions, [&](const auto& exception) {
             return (exception.site.empty() || exception.site == site.name) && exception.first == first->name &&
                    exception.second == second->name;
           });
         }) != edits.end();
}

// A stretch of all numbers below the bound, in an order in which each stretch has a bit of everything. PAIRS_FIRST and
// PAIRS_COUNT choose it; a count of 0 takes all that follow.
std::vector<int> chooseStretch(double bound) {
  std::vector<int> numbers(static_cast<std::size_t>(bound));
  std::iota(numbers.begin(), numbers.end(), 0);
  std::ranges::shuffle(numbers, std::mt19937());
  const std::size_t first = setting("PAIRS_FIRST", 0), count = setting("PAIRS_COUNT", 6);
  if (count && first + count < numbers.size()) numbers.resize(first + count);
  numbers.erase(numbers.begin(), numbers.begin() + static_cast<std::ptrdiff_t>(std::min(first, numbers.size())));
  return numbers;
}

// The sites are built at their first use.
class Sites {
 public:
  Site& operator[](int shape) {
    std::unique_ptr<Site>& site = m_sites[shape];
    if (!site) site = std::make_unique<Site>(shape);
    return *site;
  }

 private:
  std::map<int, std::unique_ptr<Site>> m_sites;
};

class Tally {
 public:
  ~Tally() {
    std::printf("%d agree, %d are refused, %d commit only together; %d differ, %d are refused only together\n",
                m_numEqual, m_numRefused, m_numHealed, m_numDifferent, m_numRefusedTogether);
  }
  void compare(const std::string& together, const std::string& expected) {
    if (expected.empty()) {
      ++(together.empty() ? m_numRefused : m_numHealed);
    } else if (together == expected) {
      ++m_numEqual;
    } else {
      ++(together.empty() ? m_numRefusedTogether : m_numDifferent);
      EXPECT_EQ(together, expected);
    }
  }

 private:
  int m_numEqual = 0, m_numRefused = 0, m_numHealed = 0, m_numDifferent = 0, m_numRefusedTogether = 0;
};

std::string nameOf(const Site& site, bool inMode) {
  return std::string(site.name) + (inMode ? ", edited" : ", finished");
}

// PAIRS_SITE and PAIRS_EDIT take only what has to do with one, by its place in the table, and PAIRS_LENGTH 3 takes
// triples.
TEST(PairsOfEdits, GiveInOneTransactionWhatTheyGiveInTwo) {
  const int length = setting("PAIRS_LENGTH", 2), onlySite = setting("PAIRS_SITE", -1),
            onlyEdit = setting("PAIRS_EDIT", -1);
  Sites sites;
  Tally tally;
  for (const int number : chooseStretch(2 * numSites * std::pow(numEdits, length))) {
    const Sequence sequence(number, length);
    if (onlySite >= 0 && sequence.site != onlySite) continue;
    if (onlyEdit >= 0 && !std::ranges::count(sequence.edits, onlyEdit)) continue;
    Site& site = sites[sequence.site];
    std::vector<const Edit*> edits;
    Edits together;
    std::vector<Edits> oneByOne;
    std::string names = nameOf(site, sequence.inMode);
    for (int i : sequence.edits) {
      const Edit& edit = site.edits[i];
      edits.push_back(&edit);
      together.push_back(edit.apply);
      oneByOne.push_back({edit.apply});
      names += std::string(", ") + edit.name;
    }
    if (mayDiffer(site, edits)) continue;
    SCOPED_TRACE(names);
    const std::string apart = after(site, sequence.inMode, oneByOne);
    tally.compare(after(site, sequence.inMode, {together}), apart);
  }
}

// A level or an offset that is given back has been given all the same, and some things wait for that: a new largest
// riser of a finished stairs, and a member of a multistory stairs that lost a run. The risers of a member follow its
// last height, so there the order of levels counts.
bool mayDiffer(const Site& site, const Edit& edit, const Detour& detour) {
  const std::string_view name = edit.name;
  const bool isMultistory = std::string_view(site.name) == "multistory";
  return detour.givesLevels &&
         (isMultistory || name == "largest riser" || name == "higher risers allowed" || name == "multistory stairs");
}

// After any edit, in the same transaction. PAIRS_DETOUR takes only one of them.
TEST(PairsOfEdits, LeaveNothingOfAnImpossibleValueThatIsMended) {
  const int onlySite = setting("PAIRS_SITE", -1), onlyDetour = setting("PAIRS_DETOUR", -1);
  Sites sites;
  Tally tally;
  for (int number : chooseStretch(2 * numSites * numDetours * numEdits)) {
    const auto choose = [&](int count) { return std::exchange(number, number / count) % count; };
    const bool inMode = choose(2);
    const int place = choose(numSites), which = choose(numDetours);
    if ((onlySite >= 0 && place != onlySite) || (onlyDetour >= 0 && which != onlyDetour)) continue;
    Site& site = sites[place];
    const Detour& detour = site.detours[which];
    const Edit& edit = site.edits[choose(numEdits)];
    if (mayDiffer(site, edit, detour)) continue;
    SCOPED_TRACE(nameOf(site, inMode) + ", " + edit.name + ", " + detour.name);
    const auto goRound = [&] {
      catchUp(&site.document);  // the value that is given back is one that the user sees
      try {
        detour.there();
      } catch (const Refused&) {
        return;  // the site has no such part
      } catch (const ApplicationException&) {
        return;  // or none to which that applies
      }
      detour.back();
    };
    const std::string alone = after(site, inMode, {{edit.apply, detour.alone}});
    tally.compare(after(site, inMode, {{edit.apply, goRound}}), alone);
  }
}

}  // namespace
