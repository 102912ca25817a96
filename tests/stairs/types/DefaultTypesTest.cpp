/*
 * Checks which stairs types a document gets by default, which of them is chosen where none is
 * named, and what happens when the registered choice is absent, deleted or of the wrong class. The
 * contents are turned into text, so that one comparison covers names, values and order, both for a
 * new document and for one loaded from bytes. Choices go through the table of default ids, in
 * which a test registers an id for a group and then asks StairsUtils what it makes of it. Warnings
 * are collected on the side and compared too, so a query that should be silent is shown to be so.
 */
#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/NamingHelper.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/DocumentTypes.h"
#include "railing/type/HandRailType.h"
#include "stairs/types/Types.h"

namespace {

// The parameter is the unit system of the document. The plain TESTs below share the suite name but
// neither use this fixture nor take a parameter.
class DefaultTypes : public testing::TestWithParam<DisplayUnitSystem> {};

// Name and values of every type, a line each.
std::string describe(const ADocument& document) {
  std::string text;
  const auto add = [&](const Element& type, const AString& values) {
    text += type.getName().utf8() + ": " + values.utf8() + "\n";
  };
  // An invalid id reads as "-", as for the supports of the cast-in-place type. A valid id must
  // belong to an element of the document, because the result of the lookup is dereferenced
  // unchecked.
  const auto nameOf = [&](ElementId id) { return id.isValid() ? document.getElement(id)->getName() : AString("-"); };
  // The kinds follow each other in a fixed order that the expected text below repeats. %.6g keeps
  // six significant digits, so 2/3 reads 0.666667 and smaller deviations go unnoticed.
  for (const auto* t : document.all<CutMarkType>())
    add(*t, AString::format("symbol %d, lines %d, angle %.6g", t->getCutMarkSymbol(), t->getCutLineType(),
                            t->getRotationAngle()));
  for (const auto* t : document.all<StairsSupportType>())
    add(*t, AString::format("topside %d, depth %.6g, width %.6g", t->getTopsideSurfaceType(), t->getTotalDepth(),
                            t->getWidth()));
  for (const auto* t : document.all<StairsRunType>())
    add(*t, AString::format("total %.6g, tread %.6g, riser %.6g, nosing %.6g", t->getTotalDepth(),
                            t->getTreadThickness(), t->getRiserThickness(), t->getNosingLength()));
  for (const auto* t : document.all<StairsLandingType>())
    add(*t, AString::format("slab %.6g, tread %.6g, nosing %.6g", t->getThickness(), t->getTreadThickness(),
                            t->getNosingLength()));
  for (const auto* t : document.all<StairsType>())
    add(*t, AString::format("method %d, %s, %s, left %s, right %s", t->getConstructionMethod(),
                            nameOf(t->getRunTypeId()), nameOf(t->getLandingTypeId()),
                            nameOf(t->getLeftSideSupportTypeId()), nameOf(t->getRightSideSupportTypeId())));
  return text;
}

// The expected text is the same for both unit systems, so the default values must not depend on
// the units a document displays.
TEST_P(DefaultTypes, StandInADocumentOnceTheyAreAskedFor) {
  TypesDocument types(GetParam());
  StairsUtils::ensureStairsRelatedTypesExist(&types.document);  // adds nothing more
  EXPECT_EQ(describe(types.document),
            "Single Zigzag: symbol 1, lines 0, angle 0.436332\n"
            "Stringer - Default: topside 0, depth 1, width 0.2\n"
            "Carriage - Default: topside 1, depth 1, width 0.2\n"
            "Monolithic Run: total 0.666667, tread 0.166667, riser 0.0416667, nosing 0.0833333\n"
            "Wood Run: total 0, tread 0.166667, riser 0.0416667, nosing 0.0833333\n"
            "Concrete Landing: slab 0.5, tread 0.166667, nosing 0.0833333\n"
            "Wood Landing: slab 0, tread 0.166667, nosing 0.0833333\n"
            "Assembled Stair - Default: method 0, Wood Run, Wood Landing, left Stringer - Default, right Stringer - "
            "Default\n"
            "Cast-In-Place Stair - Default: method 1, Monolithic Run, Concrete Landing, left -, right -\n"
            "Precast Stair - Default: method 2, Monolithic Run, Concrete Landing, left -, right -\n");
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
}

INSTANTIATE_TEST_SUITE_P(Units, DefaultTypes, testing::Values(DisplayUnitSystem::Imperial, DisplayUnitSystem::Metric));

TEST(DefaultTypes, AreTheRegisteredOneElseTheOldest) {
  TypesDocument types;
  ADocument& document = types.document;
  const ElementId oldest = types.named<StairsRunType>("Monolithic Run").getId();
  const ElementId wood = types.named<StairsRunType>("Wood Run").getId();
  EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(&document), oldest);
  // A registered id takes precedence over the oldest type, which was the answer while nothing was
  // registered for the group.
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TypeKinds::run.group, wood);
  EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(&document), wood);
  {
    // Never committed, so the end of the block undoes the deletion. While it lasts, the registered
    // id leads to no element and the oldest run type is the answer; afterwards the registered one
    // counts again.
    SubTransaction deletion(&document);
    deletion.start();
    document.deleteElementAndChildren(wood);
    EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(&document), oldest);
  }
  EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(&document), wood);

  // A default of the stairs group that is no stairs type is passed over.
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TypeKinds::stairs.group, wood);
  // The id registered for the stairs group belongs to a run type, so the answer comes from the
  // stairs types themselves.
  EXPECT_EQ(StairsUtils::getDefaultStairsTypeId(&document),
            types.named<StairsType>("Assembled Stair - Default").getId());
}

TEST(DefaultTypes, AreKnownAgainAfterLoading) {
  TypesDocument types;
  const ElementId wood = types.named<StairsRunType>("Wood Run").getId();
  // Registers a type that is not the oldest. Otherwise the fallback would give the same id after
  // loading, and a lost registration would not show.
  getSymbolIdMgrForWrite(&types.document)->setDefaultElementTypeId(TypeKinds::run.group, wood);
  const auto loaded = ADocument::fromBytes(types.document.toBytes());
  EXPECT_EQ(describe(*loaded), describe(types.document));
  EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(loaded.get()), wood);
  // The two are "Stringer - Default" and "Carriage - Default", which have to be tracked in the
  // loaded document as well.
  EXPECT_EQ(getTrackedTypes(loaded.get(), TypeKinds::support).count(), 2);
}

// Nothing registers a default hand rail, yet a rail needs a type.
TEST(DefaultTypes, RailsFallBackOnTheOldestOfTheirClass) {
  TypesDocument types;
  const SymbolIdMgr& defaults = *getSymbolIdMgr(&types.document);
  // Asked before any hand rail type is created, so there is nothing to fall back on yet.
  EXPECT_EQ(defaults.getDefaultElementTypeId(131), invalidElementId);
  const ElementId oldest = HandRailType::create(&types.document, {}, 3, {})->getId();
  // A second, younger type, which must not displace the first as the answer.
  HandRailType::create(&types.document, {}, 2, {});
  EXPECT_EQ(defaults.getDefaultElementTypeId(131), oldest);
  // The table itself does not fall back for runs, although the document has run types. The oldest
  // run type is found by StairsUtils, as the test of the registered default shows.
  EXPECT_EQ(defaults.getDefaultElementTypeId(TypeKinds::run.group), invalidElementId);
}

TEST(DefaultTypes, AnEmptyDocumentHasNone) {
  const ADocument document;
  EXPECT_FALSE(StairsUtils::doesStairsRelatedTypesExist(&document));
  // Taken before the two queries below, which do warn, to show that the check for existing types
  // stays silent.
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
  EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(&document), invalidElementId);
  EXPECT_EQ(StairsUtils::getDefaultStairsTypeId(&document), invalidElementId);
  EXPECT_EQ(takeWarnings(), (std::vector<std::string>{"ElementTracking is not tracking StairsRun type.",
                                                      "ElementTracking is not tracking stairs type."}));
}

TEST(DefaultTypes, StairsTypesNeedBothKindsOfRuns) {
  ADocument document;
  const Transaction transaction(&document, "Test");
  StairsUtils::populateStairsRelatedTypes(&document);
  // Leaves no run type without monolithic support, so one of the two kinds is missing and no
  // stairs type can be added.
  for (StairsRunType* type : document.all<StairsRunType>()) type->setHasMonolithicSupport(true);
  // Counted after the document has been populated, so that only what addDefaultStairsTypes adds
  // could make a difference.
  const auto before = document.all<StairsType>().size();
  StairsType::addDefaultStairsTypes(&document);
  EXPECT_EQ(document.all<StairsType>().size(), before);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"Cannot get enough run types for stairs type creation."});
}

TEST(DefaultTypes, ADeadDefaultRunTypeIsReplaced) {
  TypesDocument types;
  // The registered id is that of an existing element, but of a stairs type, so it cannot serve as
  // a run type.
  getSymbolIdMgrForWrite(&types.document)
      ->setDefaultElementTypeId(TypeKinds::run.group, types.named<StairsType>("Precast Stair - Default").getId());
  StairsRunType::correctDefaultStairsRunType(&types.document);
  EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(&types.document),
            types.named<StairsRunType>("Monolithic Run").getId());
}

TEST(DefaultTypes, NamesAreFreeOnceInACategory) {
  TypesDocument types;
  // The helper is made for "Wood Run", so that type's own name counts as free for it. "monolithic
  // run" is taken, as case is ignored in the comparison with "Monolithic Run". "Wood Landing" is
  // free because its bearer is a landing type and not a run type.
  const auto naming = NamingHelper::FactorySlot::createHelper(&types.named<StairsRunType>("Wood Run"));
  EXPECT_TRUE(naming->isNameUnique("Wood Run"));
  EXPECT_FALSE(naming->isNameUnique("monolithic run"));
  EXPECT_TRUE(naming->isNameUnique("Wood Landing"));
}

}  // namespace
