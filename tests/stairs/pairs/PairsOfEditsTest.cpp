#include <algorithm>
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

// The finished stairs after these transactions in its edit mode; empty when one is refused. All is undone again.
std::string after(Site& site, const std::vector<Edits>& transactions) {
  ADocument& document = site.document;
  const std::size_t numEntries = document.undoStack().numEntries();
  StairsEditScope scope(&document, "edits");
  scope.start(site.stairsId);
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
  if (std::ranges::all_of(transactions, commits) && scope.commit() == ErrCode::ok) {
    result = describeAll(document);
    EXPECT_EQ(findFaults(document), "");
    while (document.undoStack().numEntries() > numEntries) document.undo();
  } else {
    scope.cancel();
  }
  return result;
}

struct Pair {
  int site, first, second;
};

// In an order in which each stretch has a bit of everything.
std::vector<Pair> allPairs() {
  std::vector<Pair> pairs;
  for (int site = 0; site < numSites; ++site)
    for (int first = 0; first < numEdits; ++first)
      for (int second = 0; second < numEdits; ++second)
        if (first != second) pairs.push_back({site, first, second});
  std::ranges::shuffle(pairs, std::mt19937());
  return pairs;
}

// PAIRS_FIRST and PAIRS_COUNT choose a stretch; a count of 0 takes all that follow. PAIRS_SITE takes one site alone.
TEST(PairsOfEdits, GiveInOneTransactionWhatTheyGiveInTwo) {
  const std::vector<Pair> pairs = allPairs();
  const std::size_t first = setting("PAIRS_FIRST", 0), count = setting("PAIRS_COUNT", 6);
  const std::size_t last = count ? std::min(first + count, pairs.size()) : pairs.size();
  const int onlySite = setting("PAIRS_SITE", -1);
  std::map<int, std::unique_ptr<Site>> sites;
  int numEqual = 0, numRefused = 0, numHealed = 0, numDifferent = 0, numRefusedTogether = 0;
  for (std::size_t i = first; i < last; ++i) {
    const Pair& pair = pairs[i];
    if (onlySite >= 0 && pair.site != onlySite) continue;
    std::unique_ptr<Site>& site = sites[pair.site];
    if (!site) site = std::make_unique<Site>(pair.site);
    const Edit &a = site->edits[pair.first], &b = site->edits[pair.second];
    SCOPED_TRACE(std::string(site->name) + ": " + a.name + ", then " + b.name + " (" + std::to_string(i) + ")");
    const std::string apart = after(*site, {{&a}, {&b}}), together = after(*site, {{&a, &b}});
    if (apart.empty()) {
      ++(together.empty() ? numRefused : numHealed);
    } else if (together == apart) {
      ++numEqual;
    } else {
      ++(together.empty() ? numRefusedTogether : numDifferent);
      EXPECT_EQ(together, apart);
    }
  }
  std::printf("%d pairs agree, %d are refused, %d commit only together; %d differ, %d are refused only together\n",
              numEqual, numRefused, numHealed, numDifferent, numRefusedTogether);
}

}  // namespace
