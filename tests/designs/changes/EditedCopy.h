#pragma once
#include <memory>
#include <set>
#include <string>

#include "designs/changes/Changes.h"
#include "designs/portraits/Portrait.h"

// What a document shows: solids, plans with and without a cut, numbers and warnings.
class Appearance {
 public:
  Appearance(const ADocument& document, const Trf& place);
  std::string findDifferences(const Appearance& other) const;

 private:
  Portrait m_portrait;
  std::multiset<std::string> m_numbers;
};

// Makes changes in a copy of a design. Each third stairs is repeated on two more storeys first, and in each fourth one
// a railing no longer follows its side.
class EditedCopy {
 public:
  EditedCopy(const Design& design, const ADocument& document);

  std::vector<const ChangeKind*> findChangeKinds() const;  // that find something to change
  std::optional<Change> prepare(const ChangeKind& kind, int choice) const;
  void carryOut(const ChangeKind& kind, const Change::Work& work);  // throws RefusedDesign, and then it left nothing
  Appearance look() const;
  // Each stairs has as many risers as its flights span. Another one takes theirs with its next height or type, so that
  // it must be put right first.
  bool areStairsFilled() const;
  const ADocument& getDocument() const { return *m_document; }

  std::size_t numEntries() const;
  void undoTo(std::size_t numEntries);
  void saveAndLoad();
  void replaceByCopies();  // all of it, in the same place

 private:
  const Design& m_design;
  std::unique_ptr<ADocument> m_document;
};

// What is wrong after the steps, or after as few of them as it takes.
template <class Step, class Take>
std::string findFaultsAfter(std::vector<Step> steps, const Take& take) {
  std::string faults = take(steps);
  for (std::size_t i = steps.size(); !faults.empty() && i-- > 0;) {
    std::vector<Step> fewer = steps;
    fewer.erase(fewer.begin() + static_cast<std::ptrdiff_t>(i));
    if (std::string same = take(fewer); !same.empty()) {
      steps = std::move(fewer);
      faults = std::move(same);
    }
  }
  return faults;
}
