#include "TolvaneDB/ParamBindings.h"
#include "Tower.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/Dimension.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/Drawings.h"
#include "railing/element/BaseRailing.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/element/StairsUtils.h"

// What a user picked in a stairs, kept in the document.
class KeptPick : public Element {
  RUNTIME_CLASS(KeptPick, Element)
 public:
  using Element::Element;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override {
    Element::addDeletionParents(args, strong, sets, weak);
    if (weak) weak->insert(pick.getElementId());
  }
  ElemPick pick;
};
RUNTIME_CLASS_IMPL(KeptPick, 1, makeADDEntry("pick", &Self::pick))

TEST(MultistoryPinning, LevelsLeaveAndComeBack) {
  Tower tower({20, 30});
  const auto step = [&](bool pins, double z) {
    tower.change([&] { pins ? tower.multistory().pin(tower.at(z)) : tower.multistory().unpin(tower.at(z)); });
    return tower.members();
  };
  EXPECT_EQ(step(true, 10), "0-10/18 +10 +20");
  EXPECT_EQ(step(false, 10), "0-10/18 +20, 10-20/18*");
  EXPECT_EQ(tower.stairs().getStairsGroupLevels().count(), 3);
  EXPECT_EQ(step(true, 10), "0-10/18 +10 +20");
  EXPECT_EQ(step(false, 0), "0-10/18*, 10-20/18 +20");
  EXPECT_EQ(step(true, 0), "10-20/18 +0 +20");
  EXPECT_EQ(tower.multistory().getStandardStairsId(), tower.on(0).getId());
}

TEST(MultistoryPinning, AnnotationsAndValuesStayWithTheirStorey) {
  Tower tower({20, 30});
  ADocument& document = tower.document;
  const ElementId plan = addPlan(document, tower.at(20)).getId(), mark(-900001);
  const auto tagOf = [&](double z) { return tower.on(z).getGTagOfInstanceOnLevel(tower.at(z)); };
  // Into the treads of the first run.
  const auto treadsOn = [&](double z) {
    const StairsElement& stairs = tower.on(z);
    const auto& run = *document.get<StairsRun>(stairs.getStairsRuns()[0]);
    GeomRef reference(stairs.getId(), 1);
    reference.setIntermediateTags(
        {stairs.getComponentGInstanceTag(tagOf(z), run.getId()), GNode::uniqueTagFromElementId(run.getTriserSymId())});
    if (stairs.getNumberOfInstances() > 0) reference.insertIntermediateTag(tagOf(z));
    return reference;
  };
  // Picks go one tag further.
  const auto pickOn = [&](double z) {
    const GeomRef treads = treadsOn(z);
    ElemPick pick(treads.getElementId(), treads.getIntermediateTags());
    pick.getTags().append(3);
    return pick;
  };
  ElementId tag, dimension, numbers, kept;
  tower.change([&] {
    addParamBinding(document, tower.stairs().getCategoryId(), mark);
    tower.stairs().addParamInt(mark, 1);
    const IntegerParameterValue seven(7);
    tower.stairs().setBoundParameterValueOfSubelement(tagOf(20), mark, &seven);
    tag = document.addElement(makeOwner<IndependentTag>(&document, plan, tower.stairsId, tagOf(20), XYZ()));
    dimension = document.addElement(
        makeOwner<Dimension>(&document, plan, makeOwner<GLine>(), Arr<SegInPlaneRef>{SegInPlaneRef(treadsOn(20))}));
    numbers = NumberSystem::create(&document, plan, HostOrLinkElementId(tower.runs[0]),
                                   StairsNumberSystemReferenceOption::Center, HostOrLinkElementId(tower.at(20)))
                  ->getId();
    kept = document.addElement(makeOwner<KeptPick>(&document));
    document.get<KeptPick>(kept)->pick = pickOn(20);
  });
  tower.connect({40});
  const std::string before = storedForm(document);

  // The last ones give the storey another height, and so another stairs.
  const std::function<void(MultistoryStairs&)> steps[] = {
      [&](auto& multistory) { multistory.unpin(tower.at(20)); },
      [&](auto& multistory) { multistory.pin(tower.at(20)); },
      [&](auto& multistory) { multistory.unpin(tower.at(0)); },
      [&](auto& multistory) { multistory.disconnectLevels({tower.at(30)}); },
      [&](auto& multistory) { multistory.connectLevels({tower.at(30)}); },
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(tower.members());
    tower.change([&] { step(tower.multistory()); });
    const StairsElement& stairs = tower.on(20);
    const bool isAlone = stairs.getNumberOfInstances() == 0;
    ASSERT_TRUE(document.getElement(tag) && document.getElement(dimension) && document.getElement(numbers));
    EXPECT_EQ(document.get<IndependentTag>(tag)->getTaggedElementId(), stairs.getId());
    EXPECT_EQ(document.get<IndependentTag>(tag)->getSubelementKey(), isAlone ? -1 : tagOf(20));
    EXPECT_TRUE(document.get<Dimension>(dimension)->getWitnesses()[0].reference == treadsOn(20));
    EXPECT_EQ(document.get<KeptPick>(kept)->pick, pickOn(20));
    EXPECT_EQ(document.get<NumberSystem>(numbers)->getNumberedElementId().id, stairs.getStairsRuns()[0]);
    EXPECT_FALSE(
        StairsPathElement::doesntExistStairPathOnStairsInView(&document, HostOrLinkElementId(stairs.getId()), plan));
    const auto value =
        isAlone ? stairs.getParameterValue(mark) : stairs.getBoundParameterValueOfSubelement(tagOf(20), mark);
    EXPECT_EQ(value ? value->asInteger() : 0, 7);
  }
  for (std::size_t i = 0; i < std::size(steps); ++i) document.undo();
  EXPECT_TRUE(storedForm(document) == before);
}

TEST(MultistoryPinning, AValueGivenToTheStairsReachesEachOfItsStoreys) {
  Tower tower({20, 30});
  const ElementId mark(-900001);
  tower.change([&] {
    addParamBinding(tower.document, tower.stairs().getCategoryId(), mark);
    tower.stairs().addParamInt(mark, 1);
    tower.stairs().setParameterValue(mark, IntegerParameterValue(5));
  });
  for (double z : {20, 10}) tower.change([&] { tower.multistory().unpin(tower.at(z)); });
  for (double z : {0, 10, 20}) EXPECT_EQ(tower.on(z).getParameterValue(mark)->asInteger(), 5) << z;
}

// Each plan that shows a member has its path, and no path names a stairs that its plan does not show, unless it may
// wait there for the way back.
static std::string findPathFaults(const Tower& tower, bool mayWait = false) {
  std::ostringstream faults;
  const auto paths = tower.document.all<StairsPathElement>();
  for (const DBViewPlan* plan : tower.document.all<DBViewPlan>())
    for (const StairsElement* stairs : tower.multistory().getAllStairs()) {
      const HostOrLinkElementId id(stairs->getId());
      const auto count = std::ranges::count_if(paths, [&](const StairsPathElement* path) {
        return path->getOwnerDBViewId() == plan->getId() && path->getStairsLinkElementId() == id;
      });
      const bool isShown = StairsPathElement::isStairsVisibleInView(&tower.document, id, plan->getId());
      if (count != isShown && !(mayWait && !isShown))
        faults << count << " paths of the stairs at " << stairs->getStairsBottomElevation() << " in the plan of "
               << plan->getOther<Level>(plan->getAssocLevelId())->getElevation() << "; ";
    }
  return faults.str();
}

TEST(MultistoryPinning, EachStoreyKeepsItsPathWhenLevelsChange) {
  Tower tower({20, 30, 40});
  for (double z : {0, 10, 20, 30, 40}) addPlan(tower.document, tower.at(z));
  tower.change([&] {
    StairsPathElement::createOnMultistoryStairs(&tower.document, HostOrLinkElementId(tower.multistoryId),
                                                StairsUtils::getDefaultStairsPathTypeId(&tower.document));
  });
  ASSERT_EQ(findPathFaults(tower), "");
  const auto move = [&](double from, double to) { tower.level(tower.at(from)).setElevation(to); };
  const std::function<void()> edits[] = {
      [&] { move(0, -1); },
      [&] { move(40, 42); },
      [&] { move(20, 21); },
      [&] { tower.document.deleteElementAndChildren(tower.at(10)); },
      [&] { tower.multistory().unpin(tower.at(20)); },
      [&] { tower.multistory().unpin(tower.at(0)); },
      [&] { move(0, -1), move(20, 21), move(40, 43); },
      [&] { tower.multistory().unpin(tower.at(20)), tower.multistory().unpin(tower.at(0)); },
      [&] {
        tower.multistory().unpin(tower.at(0)), tower.multistory().unpin(tower.at(10)),
            tower.multistory().pin(tower.at(0));
      },
  };
  for (const auto& edit : edits) {
    tower.change(edit);
    EXPECT_EQ(findPathFaults(tower), "") << tower.members();
    tower.document.undo();
  }
}

// Whether the storeys around it are equal or each has a stairs of its own.
TEST(MultistoryPinning, APlanKeepsWhatTheUserMadeOfItsPath) {
  const auto own = [](ElementId plan) { return AString::format("plan %d", static_cast<int>(plan.asInteger64())); };
  const auto check = [&](std::initializer_list<double> levels, const auto& edit) {
    Tower tower(levels);
    for (const Level* level : tower.document.all<Level>()) addPlan(tower.document, level->getId());
    tower.change([&] {
      for (StairsPathElement* path :
           StairsPathElement::createOnMultistoryStairs(&tower.document, HostOrLinkElementId(tower.multistoryId),
                                                       StairsUtils::getDefaultStairsPathTypeId(&tower.document)))
        path->setUpText(own(path->getOwnerDBViewId()));
    });
    SCOPED_TRACE(tower.members());
    tower.change([&] { edit(tower); });
    SCOPED_TRACE(tower.members());
    for (const DBViewPlan* plan : tower.document.all<DBViewPlan>())
      EXPECT_TRUE(std::ranges::any_of(tower.document.all<StairsPathElement>(), [&](const StairsPathElement* path) {
        return path->getOwnerDBViewId() == plan->getId() && path->getUpText() == own(plan->getId());
      })) << plan->getOther<Level>(plan->getAssocLevelId())->getElevation();
    EXPECT_EQ(findPathFaults(tower, true), "");
  };
  const auto move = [](double from, double to) {
    return [=](Tower& tower) { tower.level(tower.at(from)).setElevation(to); };
  };
  const auto leave = [](double z) { return [=](Tower& tower) { tower.multistory().disconnectLevels({tower.at(z)}); }; };
  for (const double highest : {30, 33}) {
    check({20, highest}, move(20, 21));
    check({20, highest}, leave(20));
    check({20, highest, 50}, leave(highest));
    check({20, 31, highest + 10}, move(31, highest + 17));
    check({20, highest, 50}, move(50, highest - 5));
  }
  check({20.5, 31.5, 43}, [](Tower& tower) { tower.document.deleteElementAndChildren(tower.at(31.5)); });
  check({20.5, 31.5, 43}, move(20.5, 37));
  check({-9, -20, 12}, move(-20, 5));  // there two stairs meet, where one began
  check({20, 30}, [](Tower& tower) {
    tower.multistory().unpin(tower.at(0));
    tower.multistory().pin(tower.at(0));
  });
  check({-6, 20, 26}, [](Tower& tower) {
    tower.multistory().unpin(tower.at(-6));
    tower.multistory().pin(tower.at(-6));  // an instance of the stairs above, which then goes
    tower.document.deleteElementAndChildren(tower.at(26));
  });
}

TEST(MultistoryPinning, APathThatTheUserDeletedStaysAwayWhenLevelsMove) {
  Tower tower({20.5, 31.5});
  ADocument& document = tower.document;
  for (const Level* level : document.all<Level>()) addPlan(document, level->getId());
  tower.change([&] {
    StairsPathElement::createOnMultistoryStairs(&document, HostOrLinkElementId(tower.multistoryId),
                                                StairsUtils::getDefaultStairsPathTypeId(&document));
  });
  tower.change([&] { document.deleteElementAndChildren(document.all<StairsPathElement>()[1]->getId()); });
  const int numPaths = document.all<StairsPathElement>().count();
  for (const auto& [from, to] : {std::pair(31.5, 32.), {20.5, 21.}, {0., -1.}})
    tower.change([&] { tower.level(tower.at(from)).setElevation(to); });
  EXPECT_EQ(document.all<StairsPathElement>().count(), numPaths);
}

TEST(MultistoryPinning, AStoreyKeepsItsOwnPathWhenItsNeighbourIsDivided) {
  const auto check = [](std::initializer_list<double> levels, double added, double kept) {
    SCOPED_TRACE(added);
    Tower tower(levels);
    for (const Level* level : tower.document.all<Level>()) addPlan(tower.document, level->getId());
    tower.change([&] {
      StairsPathElement::createOnMultistoryStairs(&tower.document, HostOrLinkElementId(tower.multistoryId),
                                                  StairsUtils::getDefaultStairsPathTypeId(&tower.document));
    });
    ASSERT_EQ(findPathFaults(tower), "");
    const auto findPath = [&] {
      for (const StairsPathElement* path : tower.document.all<StairsPathElement>())
        if (path->getStairsLinkElementId().id == tower.on(kept).getId() &&
            tower.document.get<DBViewPlan>(path->getOwnerDBViewId())->getAssocLevelId() == tower.at(kept))
          return path->getId();
      return invalidElementId;
    };
    const ElementId own = findPath();
    ASSERT_TRUE(own.isValid());
    tower.connect({added});
    EXPECT_EQ(findPathFaults(tower), "") << tower.members();
    EXPECT_EQ(findPath(), own) << tower.members();
    tower.change([&] { tower.multistory().disconnectLevels({tower.at(added)}); });
    EXPECT_EQ(findPathFaults(tower), "") << tower.members();
    EXPECT_EQ(findPath(), own) << tower.members();
  };
  check({20, 32, 44, 56}, 26, 32);
  check({20, 32, 44, 56}, 38, 20);
  check({20, 30, 40}, 25, 10);
  check({-12, -24}, -18, -12);
}

// What the project binds to stairs is given to no stairs before.
TEST(MultistoryPinning, WhatWasHungOnAStoreyOutlivesItsNeighbours) {
  const ElementId mark(-900001);
  const auto valueOn = [&](const Tower& tower, double z) {
    const StairsElement& stairs = tower.on(z);
    const Owner<ParameterValue> value =
        stairs.getNumberOfInstances() > 0
            ? stairs.getBoundParameterValueOfSubelement(stairs.getGTagOfInstanceOnLevel(tower.at(z)), mark)
            : stairs.getParameterValue(mark);
    return value ? value->asInteger() : 0;
  };
  const auto hangOn = [&](Tower& tower, ElementId plan, double z, int number) {
    const StairsElement& stairs = tower.on(z);
    const int key = stairs.getGTagOfInstanceOnLevel(tower.at(z));
    const IntegerParameterValue value(number);
    tower.on(z).setBoundParameterValueOfSubelement(key, mark, &value);
    return tower.document.addElement(makeOwner<IndependentTag>(&tower.document, plan, stairs.getId(), key, XYZ()));
  };

  {
    SCOPED_TRACE("above an empty storey");
    Tower tower({20, 30, 40});
    tower.change([&] { addParamBinding(tower.document, tower.stairs().getCategoryId(), mark); });
    tower.change([&] { tower.multistory().unpin(tower.at(20)); });
    tower.change([&] { tower.document.deleteElementAndChildren(tower.on(20).getId()); });
    const ElementId plan = addPlan(tower.document, tower.at(10)).getId();
    ElementId tag;
    tower.change([&] { tag = hangOn(tower, plan, 10, 7); });
    for (double z : {50, 20}) {
      tower.connect({z});
      EXPECT_EQ(valueOn(tower, 10), 7);
      EXPECT_TRUE(tower.document.getElement(tag));
    }
    tower.change([&] { tower.multistory().unpin(tower.at(10)); });
    EXPECT_EQ(valueOn(tower, 10), 7);
  }
  {
    SCOPED_TRACE("the last instance goes with its level");
    Tower tower({-10});
    const ElementId plan = addPlan(tower.document, tower.at(0)).getId();
    ElementId tag;
    tower.change([&] {
      addParamBinding(tower.document, tower.stairs().getCategoryId(), mark);
      tower.stairs().setParameterValue(mark, IntegerParameterValue(1));
    });
    tower.change([&] { tag = hangOn(tower, plan, 0, 7); });
    tower.change([&] { tower.document.deleteElementAndChildren(tower.at(-10)); });
    ASSERT_EQ(tower.stairs().getNumberOfInstances(), 0);
    EXPECT_EQ(valueOn(tower, 0), 7);
    EXPECT_EQ(tower.document.get<IndependentTag>(tag)->getSubelementKey(), -1);
  }
}

// The lower ends of the railings and of their top rails above each level on which they stand.
static std::string showRailings(const Tower& tower) {
  std::map<double, int> counts;
  for (const BaseRailing* railing : tower.document.all<BaseRailing>()) {
    std::set<double> elevations;
    for (ElementId level : railing->getMultistoryStairsPlacementLevels())
      elevations.insert(tower.level(level).getElevation());
    for (double z : elevations) ++counts[z];
    for (const Element* element : {static_cast<const Element*>(railing),
                                   static_cast<const Element*>(tower.document.getElement(railing->getTopRail()))}) {
      const auto box = element && element->getGRep() ? GOutliner::computeOutline(*element->getGRep()) : std::nullopt;
      if (!box || elevations.empty()) return "nothing is drawn";
      EXPECT_NEAR(box->getMin().z, *elevations.begin() + 2, 2.5);
      EXPECT_NEAR(box->getMax().z, *elevations.rbegin() + 14, 2.5);
    }
  }
  std::ostringstream text;
  for (const auto& [z, count] : counts) text << z << ":" << count << " ";
  return text.str();
}

TEST(MultistoryPinning, EachStoreyKeepsItsRailings) {
  Tower tower({20, 30, 42}, {.getsRailings = true});
  const char* const everywhere = "0:2 10:2 20:2 30:2 ";
  EXPECT_EQ(showRailings(tower), everywhere);
  tower.change([&] { tower.multistory().unpin(tower.at(10)); });
  EXPECT_EQ(showRailings(tower), everywhere);
  const ElementId own = tower.on(10).getAssociatedRailings()[0];
  tower.change([&] { tower.multistory().pin(tower.at(10)); });
  EXPECT_EQ(showRailings(tower), everywhere);
  ASSERT_TRUE(tower.document.getElement(own));
  EXPECT_EQ(tower.document.get<BaseRailing>(own)->getMultistoryStairsPlacementLevels(), ElementIdSet{tower.at(10)});
  const ElementId others = tower.on(0).getAssociatedRailings()[0];
  tower.change([&] { tower.multistory().setActualTreadDepth(1.2); });
  EXPECT_NEAR(tower.document.get<BaseRailing>(own)->getLength(), tower.document.get<BaseRailing>(others)->getLength(),
              1e-6)
      << "it no longer follows the stairs";
  tower.change([&] { tower.multistory().unpin(tower.at(0)); });
  EXPECT_EQ(showRailings(tower), everywhere);
}

// The new one has those of the standard stairs.
TEST(MultistoryPinning, AStoreyKeepsItsRailingsWhenOneIsAddedAboveIt) {
  for (const auto& [bare, expected] : {std::pair(0., "0:1 10:2 20:2 30:1 40:2 "), {20., "0:2 10:2 20:1 30:2 40:2 "}}) {
    Tower tower({20, 30, 40}, {.getsRailings = true});
    BaseRailing& railing = *tower.document.get<BaseRailing>(tower.on(bare).getAssociatedRailings()[0]);
    tower.change([&] {
      ElementIdSet levels = railing.getMultistoryStairsPlacementLevels();
      levels.erase(tower.at(bare));
      railing.setMultistoryStairsPlacementLevels(levels);
    });
    const std::string before = showRailings(tower);
    const ElementId upper = tower.at(30), roof = tower.at(40);
    const auto lift = [&](double by) {
      tower.change([&] {
        tower.level(upper).setElevation(30 + by);
        tower.level(roof).setElevation(40 + by);
      });
    };
    lift(10);
    tower.connect({30});
    EXPECT_EQ(showRailings(tower), expected);
    tower.change([&] { tower.document.deleteElementAndChildren(tower.at(30)); });
    lift(0);
    EXPECT_EQ(showRailings(tower), before);
  }
}

TEST(MultistoryPinning, AStoreyKeepsARailingThatWasMovedWhenOneIsAddedAboveIt) {
  Tower tower({20, 30, 40}, {.getsRailings = true});
  tower.change([&] {
    tower.level(tower.at(30)).setElevation(40);
    tower.level(tower.at(40)).setElevation(50);
  });
  const ElementId moved = tower.on(20).getAssociatedRailings()[0];
  tower.change([&] { EXPECT_EQ(transformElements(tower.document, {moved}, {.origin = {0.2, 0.3, 0}}), ErrCode::ok); });
  tower.connect({30});
  EXPECT_TRUE(tower.document.get<BaseRailing>(moved));
  EXPECT_EQ(showRailings(tower), "0:2 10:2 20:2 30:2 40:2 ");
}

TEST(MultistoryPinning, RailingsOfOneStoreyAreNotCopiedAndGoWithIt) {
  Tower tower({20, 30}, {.getsRailings = true});
  tower.change([&] { tower.multistory().unpin(tower.at(20)); });
  tower.change([&] { tower.multistory().pin(tower.at(20)); });
  tower.connect({42, 54, 66});
  EXPECT_EQ(showRailings(tower), "0:2 10:2 20:2 30:2 42:2 54:2 ");
  EXPECT_EQ(tower.document.all<BaseRailing>().count(), 6);
  tower.change([&] { tower.document.deleteElementAndChildren(tower.at(20)); });
  EXPECT_EQ(tower.stairs().getAssociatedRailings().count(), 2);
}

class PinningOfRailings : public testing::TestWithParam<int> {};

TEST_P(PinningOfRailings, ReferencesIntoThemAndTagsStayWithTheirStorey) {
  Tower tower({20, 30}, {.getsRailings = true});
  ADocument& document = tower.document;
  tower.change([&] {
    for (BaseRailing* railing : document.all<BaseRailing>()) railing->setBaseRailingVersion(GetParam());
  });
  const ElementId plan = addPlan(document, tower.at(20)).getId();
  const auto tagOf = [&](double z) { return tower.on(z).getGTagOfInstanceOnLevel(tower.at(z)) + 1; };
  ElementId dimension, divider;
  Arr<ElementId> tags;
  tower.change([&] {
    divider = document.addElement(makeOwner<Level>(&document, 26.));
    const auto& railing = *document.get<BaseRailing>(tower.stairs().getAssociatedRailings()[0]);
    Arr<SegInPlaneRef> references;
    for (double z : {0, 10, 20})
      tags.append(
          document.addElement(makeOwner<IndependentTag>(&document, plan, railing.getId(), tagOf(z) - 1, XYZ())));
    for (double z : {0, 10, 20})
      for (ElementId id : {railing.getId(), railing.getTopRail()}) {
        GeomRef reference(id, 1);
        reference.setIntermediateTags({tagOf(z)});
        references.append(SegInPlaneRef(reference));
      }
    dimension = document.addElement(makeOwner<Dimension>(&document, plan, makeOwner<GLine>(), references));
  });

  const std::function<void(MultistoryStairs&)> steps[] = {
      [&](auto& multistory) { multistory.unpin(tower.at(10)); },
      [&](auto& multistory) { multistory.pin(tower.at(10)); },
      [&](auto& multistory) { multistory.unpin(tower.at(0)); },
      [&](auto& multistory) { multistory.pin(tower.at(0)); },
      [&](auto& multistory) { multistory.connectLevels({divider}); },
      [&](auto& multistory) { multistory.disconnectLevels({divider}); },
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(tower.members());
    tower.change([&] { step(tower.multistory()); });
    ASSERT_TRUE(document.getElement(dimension));
    const auto& witnesses = document.get<Dimension>(dimension)->getWitnesses();
    for (int storey = 0; storey < 3; ++storey) {
      const GeomRef &ofRailing = witnesses[2 * storey].reference, &ofRail = witnesses[2 * storey + 1].reference;
      const auto& railing = *document.get<BaseRailing>(ofRailing.getElementId());
      EXPECT_EQ(railing.getHostingStairsElement(), &tower.on(10 * storey));
      EXPECT_TRUE(railing.hasRailingSubelementByTag(tagOf(10 * storey)));
      EXPECT_EQ(ofRail.getElementId(), railing.getTopRail());
      EXPECT_EQ(ofRailing.getIntermediateTags()[0], tagOf(10 * storey));
      EXPECT_EQ(ofRail.getIntermediateTags()[0], tagOf(10 * storey));
      const auto* tag = document.get<IndependentTag>(tags[storey]);
      ASSERT_TRUE(tag);
      EXPECT_EQ(tag->getTaggedElementId(), railing.getId());
      const bool isAlone = tower.on(10 * storey).getNumberOfInstances() == 0;
      EXPECT_EQ(tag->getSubelementKey(), isAlone ? -1 : tagOf(10 * storey) - 1);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Versions, PinningOfRailings, testing::Values(8, 9));

TEST(MultistoryPinning, WhatIsHiddenInAViewStaysHidden) {
  Tower tower({20, 30}, {.turns = {FlightPlan::BackOnTheLeft}, .getsRailings = true});
  ADocument& document = tower.document;
  const ElementId style = CategoryTable().getGStyleId(StairsCategory::runs, GStyleKind::Projection);
  ElementId viewId;
  tower.change([&] {
    auto view = makeOwner<DBView3d>(&document);
    for (const BaseRailing* railing : document.all<BaseRailing>()) view->setElementHidden(railing->getId(), true);
    view->setStyleOverride(tower.stairsId, style);
    viewId = document.addElement(std::move(view));
  });
  const std::function<void()> steps[] = {
      [&] { tower.multistory().unpin(tower.at(10)); },
      [&] { tower.multistory().pin(tower.at(10)); },
      [&] { document.get<Level>(tower.at(20))->setElevation(21); },
      [&] { tower.multistory().connectLevels({document.addElement(makeOwner<Level>(&document, 37.))}); },
      [&] {
        BaseRailing& railing = *document.all<BaseRailing>()[0];
        EXPECT_EQ(splitElement(railing, {railing.getPath()[0]->evaluate(0.5, true)}), ErrCode::ok);
      },
  };
  for (const auto& step : steps) {
    tower.change(step);
    SCOPED_TRACE(tower.members());
    const auto& view = *document.get<DBView>(viewId);
    for (const BaseRailing* railing : document.all<BaseRailing>()) EXPECT_FALSE(view.getGRep_Impl(railing->getId()));
    for (const StairsElement* stairs : document.all<StairsElement>())
      EXPECT_EQ(view.getStyleOverride(stairs->getId()), style);
  }
}

TEST(MultistoryPinning, AStoreyWithoutAPartnerIsOnlyMarked) {
  Tower tower({20, 32});
  MultistoryStairs& multistory = tower.multistory();
  const auto& alone = *multistory.getStairsOnLevel(tower.at(20));
  const std::string pinned = tower.members();
  for (const bool pins : {false, true}) {
    tower.change([&] { pins ? multistory.pin(tower.at(20)) : multistory.unpin(tower.at(20)); });
    EXPECT_EQ(multistory.isPinned(&alone), pins);
    EXPECT_EQ(tower.members(), pins ? pinned : pinned + "*");
  }
}
