// Stairs of components that repeated themselves up to a level.
#include "upgrade/RepeatedStairsUpgrade.h"

#include "Lumora/GVisitor.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/Dimension.h"
#include "Velkin/IndependentTag.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/Railings.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/support/StairsSupport.h"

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

// Of that instance; -1 for a stairs without instances.
double bottomOf(const StairsElement& stairs, int instance) {
  EXPECT_EQ(instance >= 0, stairs.getNumberOfInstances() > 0);
  for (ElementId level : stairs.getLevelsOfInstances())
    if (stairs.getIndexOfALevel(level) == instance) return stairs.getOther<Level>(level)->getElevation();
  EXPECT_LE(instance, 0);
  return stairs.getStairsBottomElevation();
}

// The storeys, by their bottoms, on which railings are drawn: once for each.
std::multiset<int> storeysOfRailings(const ADocument& document) {
  std::multiset<int> storeys;
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    for (int i = 0; i < railing->getGRep()->numSubNodes(); ++i)
      if (const auto outline = GOutliner::computeOutline(*railing->getGRep()->getSubNode(i)))
        storeys.insert(10 * static_cast<int>(std::floor((outline->getMin().z + 2) / 10)));
  }
  return storeys;
}

TEST(RepeatedStairsUpgrade, StoreysBetweenLevelsBecomeOneMultistoryStairs) {
  const auto loaded = OlderDocument("stairs/repeated").with("StairsElement { m_flags = 8 }  # locked").load();
  EXPECT_EQ(showStoreys(*loaded), "0-10 M 10 20 30; ");
  EXPECT_TRUE(loaded->all<MultistoryStairs>()[0]->isLocked());
  EXPECT_EQ(storeysOfRailings(*loaded), (std::multiset{0, 0, 10, 10, 20, 20, 30, 30}));
  EXPECT_EQ(findFaults(*loaded), "");
}

TEST(RepeatedStairsUpgrade, StoreysAtAMissingLevelBecomeCopiesWithTheirRailings) {
  for (const char* railings : {"",
                               "StairsElement { m_registeredRailings = [@BaseRailing.0] } "
                               "BaseRailing.1 { m_registeredLocation = -1 }"}) {
    const auto loaded = OlderDocument("stairs/repeated-past-a-gap").with(railings).load();
    EXPECT_EQ(showStoreys(*loaded), "0-10; 10-20; 20-30; 30-40 M 40; ");
    EXPECT_EQ(loaded->all<BaseRailing>().count(), 8);
    EXPECT_EQ(storeysOfRailings(*loaded), (std::multiset{0, 0, 10, 10, 20, 20, 30, 30, 40, 40})) << railings;
    EXPECT_EQ(findFaults(*loaded), "");
    const ADocWarnings* warnings = ADocWarnings::get(loaded.get());
    EXPECT_TRUE(!warnings || warnings->getKept().getAll().empty());
  }
}

TEST(RepeatedStairsUpgrade, StoreysKeepTheirHeightsWhateverTheOffsets) {
  const struct {
    double baseOffset, topOffset;
    bool hasTopLevel;
    std::vector<double> levels;
    const char* storeys;
  } cases[] = {
      {1, 1, true, {20, 30}, "1-11 M 10 20; "},
      {2, 0, true, {18, 26}, "2-10; 10-18 M 18; "},
      {2, 0, false, {12, 22, 32}, "2-12; 12-22 M 22; "},
  };
  for (const auto& c : cases) {
    House house({});
    house.scope->commit();
    house.edit([&] {
      if (!c.hasTopLevel) house.stairs().setTopLevelId(invalidElementId);
      house.stairs().setBaseLevelOffset(c.baseOffset);
      house.stairs().setTopLevelOffset(c.topOffset);
      for (double z : c.levels)
        house.stairs().setMultistoryUpToLevelId(house.document.addElement(makeOwner<Level>(&house.document, z)));
    });
    const auto loaded = OlderDocument(house.document).with("before StairsElementWithMultistroyUpToLevelUpgrade").load();
    EXPECT_EQ(showStoreys(*loaded), c.storeys) << house.stairs().getNumberOfStories();
    EXPECT_EQ(findFaults(*loaded), "");
  }
}

TEST(RepeatedStairsUpgrade, CarriagesStandUnderTheStepsOfEachStorey) {
  House house({});
  house.scope->commit();
  house.edit([&] {
    auto& type = *house.document.get<StairsType>(house.stairs().getTypeId());
    type.setLeftSupportStyle(StairsSupportStyle::Carriage);
    type.setRightSupportStyle(StairsSupportStyle::Carriage);
    house.stairs().setMultistoryUpToLevelId(house.document.addElement(makeOwner<Level>(&house.document, 30.)));
  });
  const auto volumeOf = [](const StairsSupport& support) {
    double volume = 0;
    EXPECT_EQ(support.getGeometry()->computeVolume(volume), ErrCode::ok);
    return volume;
  };
  const double expected = volumeOf(*house.document.all<StairsSupport>()[0]);
  const auto loaded = OlderDocument(house.document).with("before StairsElementWithMultistroyUpToLevelUpgrade").load();
  ASSERT_EQ(loaded->all<StairsSupport>().count(), 6);
  for (const StairsSupport* support : loaded->all<StairsSupport>()) EXPECT_NEAR(volumeOf(*support), expected, 1e-6);
}

TEST(RepeatedStairsUpgrade, ASingleStoreyOnlyLosesItsLevel) {
  const auto loaded =
      OlderDocument("stairs/repeated").with("StairsElement { m_multistoryUpToLevelId = @Level.1 }").load();
  EXPECT_EQ(showStoreys(*loaded), "0-10; ");
  EXPECT_TRUE(loaded->reportedFailures().empty());
}

TEST(RepeatedStairsUpgrade, TheWarningOfAnUnreachedLevelGoesWithIt) {
  const auto loaded = OlderDocument("stairs/repeated").with("at40 { m_elevation = 35.0 }").load();
  EXPECT_FALSE(loaded->all<StairsElement>()[0]->getMultistoryUpToLevelId().isValid());
  const ADocWarnings* warnings = ADocWarnings::get(loaded.get());
  EXPECT_TRUE(!warnings || warnings->getKept().getAll().empty());
}

TEST(RepeatedStairsUpgrade, ADimensionOnAPartIsNotMultiplied) {
  for (const char* part : {"TopRail", "StairsRun", "BaseRailing", "StairsElement"}) {
    const auto loaded = OlderDocument("stairs/repeated-past-a-gap")
                            .with(std::string(R"(new Dimension dimension {
                              m_curve = GLine {}
                              m_witnesses = [SegInPlaneRef { reference { m_elementId = @)") +
                                  part + " } }, SegInPlaneRef { reference { m_elementId = @Level } }] }")
                            .load();
    EXPECT_EQ(loaded->all<Dimension>().count(), 1) << part;
  }
}

TEST(RepeatedStairsUpgrade, DimensionsAndTagsStayWithTheirStorey) {
  const std::pair<const char*, std::vector<const char*>> cases[] = {
      {"stairs/repeated", {"Level.0", "Level.1", "at20", "at30"}},
      {"stairs/repeated-past-a-gap", {"Level.0", "Level.1", "Level.1", "at30", "at40"}}};
  for (const auto& [file, levels] : cases) {
    const int numStoreys = static_cast<int>(levels.size());
    OlderDocument older(file);
    older.with("new DBViewSection view { m_kind = 3  m_right = [1, 0, 0]  m_up = [0, 0, 1] }");
    const int treads = GNode::uniqueTagFromElementId(older.id("StairsTriserSymbol"));
    const auto tagOfRun = [](int storey) {
      return StairsElement::getGTagStartNumber() + storey * StairsElement::getGTagFactor();
    };
    for (int i = 0; i < numStoreys; ++i)
      older.with(AString::format(R"(
          new Dimension dimension {
            m_curve = GLine {}
            m_witnesses = [SegInPlaneRef { reference { m_elementId = @StairsElement  m_intermediateTags = [%d, %d] } }]
          }
          new IndependentTag tag { m_ownerViewId = @view  m_ownerElemId = @StairsElement  m_head = [7, 0, %d] }
          new DBViewPlan plan { m_assocLevelId = @%s }
          new IndependentTag inPlan { m_ownerViewId = @plan  m_ownerElemId = @StairsElement  m_head = [7, 0, %d] })",
                                 tagOfRun(i), treads, 10 * i + 5, levels[i], 10 * i + 4)
                     .utf8());
    const auto loaded = older.load();
    ASSERT_EQ(loaded->all<Dimension>().count(), numStoreys) << file;
    ASSERT_EQ(loaded->all<IndependentTag>().count(), 2 * numStoreys) << file;
    for (int i = 0; i < numStoreys; ++i) {
      SCOPED_TRACE(file + std::to_string(i));
      const GeomRef& reference = loaded->all<Dimension>()[i]->getWitnesses()[0].reference;
      const auto& stairs = *loaded->get<StairsElement>(reference.getElementId());
      Arr<int> tags = reference.getIntermediateTags();
      const int instance = tags.count() == 3 ? tags[0] : -1;
      if (tags.count() == 3) tags.removeAt(0);
      EXPECT_NEAR(bottomOf(stairs, instance), 10 * i, 1e-9);
      const ElementId symbol = loaded->get<StairsRun>(stairs.getStairsRuns()[0])->getTriserSymId();
      EXPECT_EQ(tags, (Arr<int>{tagOfRun(std::max(instance, 0)), GNode::uniqueTagFromElementId(symbol)}));

      const auto storeyOfTag = [&](int index) {
        const IndependentTag& tag = *loaded->all<IndependentTag>()[index];
        return bottomOf(*loaded->get<StairsElement>(tag.getTaggedElementId()), tag.getSubelementKey());
      };
      EXPECT_NEAR(storeyOfTag(2 * i), 10 * i, 1e-9);
      // A plan shows the storey that arrives at its level and the one that leaves it.
      EXPECT_NEAR(storeyOfTag(2 * i + 1) + 5, loaded->get<Level>(older.id(levels[i]))->getElevation(), 5.001);
    }
  }
}

TEST(RepeatedStairsUpgrade, CopiesLookAsTheStairsDidAndTakeOverItsPaths) {
  OlderDocument older("stairs/repeated-past-a-gap");
  const ElementId category(-2000011), style = CategoryTable().getGStyleId(category, GStyleKind::Projection);
  older.with(R"(
      new DBViewPlan plan {
        m_assocLevelId = @at40
        m_hiddenElements = [@BaseRailing]
        m_styleOverrides = [[@StairsElement, )" +
             std::to_string(style.asInteger64()) + R"(]]
      }
      new StairsPathElement path {
        m_ownerViewId = @plan  m_typeId = @StairsPathType  m_stairsLinkElementId.m_id = @StairsElement
      })");
  const auto loaded = older.load();
  const DBView& plan = *loaded->get<DBView>(older.id("plan"));
  const StairsElement& top = *loaded->all<StairsElement>().back();
  EXPECT_GT(Drawing(*plan.getGRep_Impl(top.getId())).lengthOf({category}), 0);
  EXPECT_EQ(std::ranges::count_if(loaded->all<BaseRailing>(),
                                  [&](auto* each) { return plan.isElementHidden(each->getId()); }),
            4);
  ASSERT_EQ(loaded->all<StairsPathElement>().count(), 1);
  EXPECT_EQ(StairsPathElement::findPathsOfStairs(*loaded, HostOrLinkElementId(top.getId())).count(), 1);
}

TEST(RepeatedStairsUpgrade, WaitsWhileSwitchedOffAndRunsOnDemand) {
  const DebugModes::DebugModeScope off("Stairs_DisableMultistoryStairsUpgrader");
  const auto loaded = OlderDocument("stairs/repeated").with("StairsElement { m_multistoryUpToLevelId = @at20 }").load();
  EXPECT_EQ(showStoreys(*loaded), "0-10 repeated; ");
  Transaction transaction(loaded.get(), "convert");
  EXPECT_EQ(MultistoryStairsUtils::upgradeOldMSToNewInDocument(loaded.get()), ErrCode::ok);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(showStoreys(*loaded), "0-10 M 10; ");
}

TEST(RepeatedStairsUpgrade, WhenACopyFailsTheStairsGoesOnRepeatingItself) {
  const DebugModes::DebugModeScope off("Stairs_DisableMultistoryStairsUpgrader");
  const auto loaded = OlderDocument("stairs/repeated-past-a-gap")
                          .with("new CopyableOnce child { m_ownerElemId = @StairsElement }")
                          .load();
  Transaction transaction(loaded.get(), "convert");
  const std::size_t numElements = loaded->elements().size();
  EXPECT_EQ(MultistoryStairsUtils::upgradeSelectedOldMSToNew(loaded->all<StairsElement>()[0]), ErrCode::failed);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(showStoreys(*loaded), "0-10 repeated; ");
  EXPECT_EQ(loaded->elements().size(), numElements);
  EXPECT_EQ(countWarningsWith("still repeats itself"), 1);
}

}  // namespace
