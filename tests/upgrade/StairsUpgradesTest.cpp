// Stairs of components in older documents.
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "Velkin/Level.h"
#include "fixtures/Railings.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "upgrade/EditedDocument.h"
#include "upgrade/RepeatedStairsUpgrade.h"

class CopyableOnce : public Element {
  RUNTIME_CLASS(CopyableOnce, Element)
 public:
  using Element::Element;
  PasteHelper* getPasteHelper() override { return keepHelper<Helper>(); }

 private:
  struct Helper : PasteHelper {
    using PasteHelper::PasteHelper;
    bool canCopyInternal(const PickPredicate&, ResourceId*, CanCopyArgs*) const override { return numAsked++ == 0; }
    mutable int numAsked = 0;
  };
};
RUNTIME_CLASS_IMPL(CopyableOnce, 1)

namespace {

TEST(StairsUpgrades, AllOfThemLeaveASoundStairsAsItIs) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheLeft}});
  const auto loaded = EditedDocument(house.document).beforeAllUpgrades().load();
  EXPECT_EQ(countWarningsWith("The upgrade of element"), 0);
  EXPECT_EQ(findFaults(*loaded), "");
  EXPECT_EQ(describe(*loaded->get<StairsElement>(house.stairsId)), describe(house.stairs()));
  for (const BaseRailing* railing : house.railings())
    EXPECT_EQ(showPath(*loaded->get<BaseRailing>(railing->getId())), showPath(*railing));
}

TEST(StairsUpgrades, ComponentsWithoutTheirStairsGoAndAreNamed) {
  OlderDocument older("stairs/lost-stairs");
  FYI::journal().clear();
  const auto loaded = older.load();
  EXPECT_TRUE(loaded->all<StairsRun>().empty());
  EXPECT_EQ(std::ranges::count(FYI::journal(),
                               AString::format("Deleted stair components %I64d, because the host stair is invalid",
                                               older.id("StairsRun").asInteger64())),
            1);
}

TEST(StairsUpgrades, ListedComponentsJoinTheGroup) {
  House house({});
  house.scope->commit();
  ElementIdSet content;
  house.stairs().getStairsContentIds(&content);
  StoredValue::List listed{{std::int64_t{9999}}};
  for (ElementId id : content) listed.push_back({id.asInteger64()});
  const auto loaded = EditedDocument(house.document)
                          .with(house.stairsId, "m_members", {StoredValue::List()})
                          .with(house.stairsId, "m_runsAndLandings", {listed})
                          .before("StairsElementGroupMembership")
                          .load();
  EXPECT_EQ(loaded->getElement(house.stairsId)->getGroupHelper()->getNumMembers(), content.count());
  EXPECT_TRUE(EditedDocument(*loaded).valueOf(house.stairsId, "m_runsAndLandings").list().empty());
}

TEST(StairsUpgrades, OnlyMissingThicknessesGetTheDefault) {
  House house({});
  house.scope->commit();
  const ElementId id = house.stairs().getStairsType()->getRunTypeId();
  const auto loaded = EditedDocument(house.document)
                          .with(id, "m_hasTread", 0)
                          .with(id, "m_treadThickness", StoredValue{0.4})
                          .with(id, "m_hasRiser", 0)
                          .with(id, "m_riserThickness", StoredValue{0.0})
                          .before("AdjustStairsRelatedTypesDefaultParameters")
                          .load();
  EXPECT_EQ(loaded->get<StairsRunType>(id)->getStoredTreadThickness(), 0.4);
  EXPECT_DOUBLE_EQ(loaded->get<StairsRunType>(id)->getStoredRiserThickness(), 0.25 / 12);
}

TEST(StairsUpgrades, RetiredLevelsOfAMemberBecomeItsInstances) {
  House house({});
  house.scope->commit();
  ElementId top;
  house.edit([&] {
    top = house.document.addElement(makeOwner<Level>(&house.document, 20.));
    MultistoryStairs::create(&house.stairs());
  });
  const auto loaded = EditedDocument(house.document)
                          .withRetired(house.stairsId, "m_isPinned", "m_levelsOfInstances",
                                       StoredValue::listOf(house.upper.asInteger64()))
                          .withRetired(house.stairsId, "m_isPinned", "m_instancesUpToLevelId", {top.asInteger64()})
                          .load();
  EXPECT_EQ(loaded->get<StairsElement>(house.stairsId)->getIndexOfALevel(house.upper), 1);
  EXPECT_EQ(loaded->get<StairsElement>(house.stairsId)->getInstancesUpToLevelId(), top);
}

// A stairs from 0 to 10 that repeats itself up to the last of the further levels.
struct RepeatedStairs : House {
  explicit RepeatedStairs(std::initializer_list<double> elevations) : House({.getsRailings = true}) {
    scope->commit();
    edit([&] {
      for (double z : elevations)
        stairs().setMultistoryUpToLevelId(document.addElement(makeOwner<Level>(&document, z)));
    });
  }
  EditedDocument older() const {
    return EditedDocument(document).before("StairsElementWithMultistroyUpToLevelUpgrade");
  }
};

// What the components of each stairs span, and its instances; "M" marks a member.
std::string showStoreys(const ADocument& document) {
  std::ostringstream text;
  for (const StairsElement* stairs : document.all<StairsElement>()) {
    double top = 0, bottom = 0;
    stairs->getTopAndBottomComponents(nullptr, nullptr, &top, &bottom);
    text << bottom << "-" << top << (stairs->getMultistoryUpToLevelId().isValid() ? " repeated" : "");
    if (stairs->getMultistoryStairs()) {
      text << " M";
      for (ElementId id : stairs->getSortedLevelsOfInstances(false))
        text << " " << document.get<Level>(id)->getElevation();
    }
    text << "; ";
  }
  return text.str();
}

TEST(RepeatedStairsUpgrade, StoreysBetweenLevelsBecomeOneMultistoryStairs) {
  const auto loaded = RepeatedStairs({20, 30, 40}).older().load();
  EXPECT_EQ(showStoreys(*loaded), "0-10 M 10 20 30; ");
  EXPECT_EQ(findFaults(*loaded), "");
}

TEST(RepeatedStairsUpgrade, StoreysAtAMissingLevelBecomeCopiesWithTheirRailings) {
  const auto loaded = RepeatedStairs({30, 40, 50}).older().load();
  EXPECT_EQ(showStoreys(*loaded), "0-10; 10-20; 20-30; 30-40 M 40; ");
  EXPECT_EQ(loaded->all<BaseRailing>().count(), 8);
  EXPECT_EQ(findFaults(*loaded), "");
}

TEST(RepeatedStairsUpgrade, WaitsWhileSwitchedOffAndRunsOnDemand) {
  const DebugModes::DebugModeScope off("Stairs_DisableMultistoryStairsUpgrader");
  const auto loaded = RepeatedStairs({20}).older().load();
  EXPECT_EQ(showStoreys(*loaded), "0-10 repeated; ");
  Transaction transaction(loaded.get(), "convert");
  EXPECT_EQ(MultistoryStairsUtils::upgradeOldMSToNewInDocument(loaded.get()), ErrCode::ok);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(showStoreys(*loaded), "0-10 M 10; ");
}

TEST(RepeatedStairsUpgrade, WhenACopyFailsTheStairsGoesOnRepeatingItself) {
  RepeatedStairs house({30, 40});
  Transaction transaction(&house.document, "convert");
  house.document.getElement(house.document.addElement(makeOwner<CopyableOnce>(&house.document)))
      ->setOwnerElemId(house.stairsId);
  const std::size_t numElements = house.document.elements().size();
  EXPECT_EQ(MultistoryStairsUtils::upgradeSelectedOldMSToNew(&house.stairs()), ErrCode::failed);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(showStoreys(house.document), "0-10 repeated; ");
  EXPECT_EQ(house.document.elements().size(), numElements);
}

}  // namespace
