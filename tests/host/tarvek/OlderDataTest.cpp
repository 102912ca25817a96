#include <gtest/gtest.h>

#include "Tarvek/ADDTable.h"

// Data of older versions: a Shelf of version 1 had a list of widths where it now has one width in inches.

namespace {

std::string ran;

struct Bracket {
  RUNTIME_RECORD(Bracket, NoBase)
 public:
  int m_size = 1;
  void upgrade_m_oldSize_(const int& size, const ClassUpgradeContext&) {
    ran += "bracket ";
    m_size = size;
  }
};

class Shelf : public AObject {
  RUNTIME_CLASS(Shelf, AObject)
 public:
  double m_width = 0;
  Arr<Bracket> m_brackets;
  Owner<Shelf> m_upper;

  void upgrade_m_widths_(const Arr<double>& widths, const ClassUpgradeContext& context) {
    ran += context.outermost == this ? "widths " : "upper-widths ";
    m_width = widths[0];
  }
  void upgrade_2_() {
    ran += "2 ";
    m_width *= 12;
  }
  void upgrade_3_() { ran += "3 "; }
};

void keepWidthPositive(Shelf& shelf) { shelf.m_width = std::max(shelf.m_width, 0.); }

}  // namespace

RUNTIME_CLASS_IMPL(Bracket, 1, makeADDEntry("m_size", &Self::m_size), detached("m_oldSize", &Self::upgrade_m_oldSize_))
RUNTIME_CLASS_IMPL(Shelf, 3, makeADDEntry("m_width", &Self::m_width), makeADDEntry("m_brackets", &Self::m_brackets),
                   makeADDEntry("m_upper", &Self::m_upper), detached("m_widths", &Self::upgrade_m_widths_),
                   step(2, &Self::upgrade_2_), step(3, &Self::upgrade_3_), afterLoad(&keepWidthPositive))

namespace {

StoredField& field(StoredObject& stored, const char* name) {
  for (StoredField& candidate : stored.parts.back().fields)
    if (candidate.name == name) return candidate;
  throw std::out_of_range(name);
}

// As version 1 has stored it.
void makeOld(StoredObject& shelf, double width) {
  shelf.parts.back().version = 1;
  field(shelf, "m_width") = {"m_widths", {StoredValue::List{{width}}}};
}

Owner<Shelf> load(const StoredObject& stored) {
  ran.clear();
  LoadContext context;
  Owner<Shelf> shelf(static_cast<Shelf*>(loadObject(stored, context).relinquish()));
  ran += "read ";
  context.runUpgrades();
  return shelf;
}

TEST(OlderData, HooksRunWhenAllIsReadAndStepsAfterThem) {
  Shelf shelf;
  shelf.m_brackets.resize(1);
  shelf.m_upper = makeOwner<Shelf>();
  StoredObject stored = storeObject(shelf);
  makeOld(stored, 2);
  makeOld(std::get<StoredObject>(field(stored, "m_upper").value.data), 3);
  auto& brackets = std::get<StoredValue::List>(field(stored, "m_brackets").value.data);
  std::get<StoredObject>(brackets[0].data).parts.back().fields[0] = {"m_oldSize", {std::int64_t{5}}};

  const Owner<Shelf> loaded = load(stored);
  EXPECT_EQ(ran, "bracket read widths upper-widths 2 3 2 3 ");
  EXPECT_EQ(loaded->m_width, 24);
  EXPECT_EQ(loaded->m_upper->m_width, 36);
  EXPECT_EQ(loaded->m_brackets[0].m_size, 5);
}

TEST(OlderData, PresentDataIsOnlyChecked) {
  Shelf shelf;
  shelf.m_width = -1;
  EXPECT_EQ(load(storeObject(shelf))->m_width, 0);
  EXPECT_EQ(ran, "read ");
}

}  // namespace
