// How supports come, follow their hosts, and go.
#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Supports.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/ParamBindings.h"
#include "TolvaneDB/ParamEditing.h"
#include "Velkin/Controls.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"
#include "fixtures/OpenStairs.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/support/StairsSupportUtils.h"

namespace {

class SupportLife : public testing::Test, protected SupportedHouse {
 protected:
  SupportLife() : SupportedHouse({"Left", {FlightPlan::Left}, 3, 6}) {}

  // The volume of each support and the ids of its faces.
  static std::string describeSupports(const StairsElement& stairs, bool withVolumes = true) {
    std::string text;
    for (const StairsSupport* support : supportsOf(stairs)) {
      std::set<int> ids;
      for (const Face* face : support->getGeometry()->getFaces()) ids.insert(face->getTag());
      text += "\n" + (withVolumes ? std::to_string(volumeOf(*support)) : "");
      for (const int id : ids) text += " " + std::to_string(id);
    }
    return text;
  }
  // Those whose solid the last regeneration made anew.
  ElementIdSet rebuilt() {
    ElementIdSet ids;
    for (const RegenTrace::Entry& entry : document.regeneration().trace().entries)
      if (entry.event == RegenTrace::Event::Ran && entry.className == std::string("StairsSupportBaseGStep"))
        ids.insert(entry.atom.id);
    return ids;
  }
  std::size_t numSupports() { return stairs().getStairsSupports().size(); }

  static constexpr ElementId mark{ElementParameter::mark};
  // Gives each support values of its own.
  void giveValues() {
    change([&] {
      double offset = 0;
      addParamBinding(document, supportsOf(stairs()).front()->getCategoryId(), mark);
      for (StairsSupport* one : supportsOf(stairs())) {
        one->setParameterValue(mark, StringParameterValue(AString::format("S%d", one->getHostRefCrvTag())));
        one->setUpperEndCut(StairsSupportEndCondition::Horizontal);
        if (one->isMiddleSupport()) continue;
        one->setVerticalOffset(offset += 0.01);
        if (!one->isLandingSupport()) continue;
        one->setIsTypeOverridden(true);
        one->setHorizontalOffset(offset);
      }
    });
  }
  static std::set<std::string> describeValues(const StairsElement& of) {
    std::set<std::string> texts;
    for (const StairsSupport* one : supportsOf(of)) {
      std::ostringstream text;
      text << one->getHostCompId().asInteger64() << " " << one->getHostRefCrvTag() << ": "
           << one->getTypeId().asInteger64() << " " << one->getIsTypeOverridden() << " " << one->getHorizontalOffset()
           << " " << one->getVerticalOffset() << " " << one->getUpperEndCut();
      int slope = 0;
      double height = 0;
      if (!one->isMiddleSupport())
        one->getHostComponent()->getSupportPathCrvOverride(one->getHostRefCrvTag(), &slope, &height);
      text << " " << slope << " " << height;
      if (const auto value = one->getParameterValue(mark)) text << " " << value->asString().utf8();
      texts.insert(text.str());
    }
    return texts;
  }
};

}  // namespace

// In between both flights lead up from it.
TEST_F(SupportLife, ThoseOfALandingAreOnTheSameSideAgainWhenOneFlightIsTurnedUpsideDownAndBack) {
  change([&] { type().setRightSupportStyle(StairsSupportStyle::None); });
  const auto findPlaces = [&] {
    std::set<std::string> places;
    for (const StairsSupport* one : supportsOf(stairs()))
      if (one->isLandingSupport()) places.insert(show(one->getSupportPathCurve()->evaluate(0.5, true)));
    return places;
  };
  for (const bool isUpsideDown : {false, true}) {
    if (isUpsideDown) change([&] { stairs().flip(&document); });
    const std::set<std::string> before = findPlaces();
    EXPECT_FALSE(before.empty());
    StairsRun& lower = run(isUpsideDown ? 1 : 0);
    for (int i = 0; i < 2; ++i) change([&] { lower.flip(); });
    EXPECT_EQ(findPlaces(), before) << isUpsideDown;
  }
}

TEST_F(SupportLife, IdsSurviveRegenerationSavingMovingAndCopying) {
  const std::string before = describeSupports(stairs());
  const ElementIdSet ids = stairs().getStairsSupports();
  const double depth = stairs().getActualTreadDepth();
  change([&] { stairs().setActualTreadDepth(1.2); });
  EXPECT_NE(describeSupports(stairs()), before);
  change([&] {
    stairs().setActualTreadDepth(depth);
    document.regenerate();
    document.regenerate();
    EXPECT_EQ(document.regeneration().trace().rounds, 0);
  });
  EXPECT_EQ(describeSupports(stairs()), before);
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  EXPECT_EQ(describeSupports(*ADocument::fromBytes(document.toBytes())->get<StairsElement>(stairsId)), before);

  Trf turn, mirror;
  turn.setToRotationAtPoint({3, 4, 0}, zAxis, 1);
  mirror.setToMirror({}, {1, 0, 0});
  change([&] { EXPECT_EQ(transformElements(document, {ids[0]}, turn), ErrCode::ok); });
  EXPECT_EQ(describeSupports(stairs()), before);
  EXPECT_NEAR(support(0, 0).getSupportPathCurve()->unitTangent(0).y, std::sin(1) * slopeCosine(), 1e-9);

  crs::Map<ElementId, ElementId> copies;
  change([&] { EXPECT_NE(copyElementsInPlace(&document, {ids[0]}, copies), ErrCode::ok); });
  change([&] { EXPECT_EQ(copyElementsInPlace(&document, {stairsId}, copies), ErrCode::ok); });
  EXPECT_EQ(describeSupports(*document.get<StairsElement>(copies[stairsId])), before);

  const std::string faceIds = describeSupports(stairs(), false);
  change([&] { EXPECT_EQ(transformElements(document, {stairsId}, mirror), ErrCode::ok); });
  EXPECT_EQ(stairs().getStairsSupports(), ids);
  EXPECT_EQ(describeSupports(stairs(), false), faceIds);
  const UnitedSupports mirrored(stairs());
  EXPECT_EQ(mirrored.pieces, 2);
  EXPECT_NEAR(mirrored.overlap, 0, 1e-9);
}

// In between, the foot of the upper stringer beside the well is the free foot of the stairs.
TEST(FlippedSupports, HaveTheSameFacesWhenTheStairsIsFlippedBack) {
  for (const auto turn : {FlightPlan::Left, FlightPlan::BackOnTheLeft, FlightPlan::BackOnTheRight}) {
    SupportedHouse house({"", {turn}, 3, 6});
    const auto describe = [&] {
      std::set<std::string> faces;
      for (const StairsSupport* support : supportsOf(house.stairs()))
        for (const Face* face : support->getGeometry()->getFaces())
          faces.insert(show(face->computeBBox().getMin()) + " " + std::to_string(support->getId().asInteger64()) + "/" +
                       std::to_string(face->getTag()));
      return faces;
    };
    const std::set<std::string> before = describe();
    for (int i = 0; i < 2; ++i) house.change([&] { house.stairs().flip(&house.document); });
    EXPECT_EQ(describe(), before) << turn;
  }
}

// Beside a wider flight a landing has more edges.
TEST_F(SupportLife, OneWhoseEdgeIsGoneHasNoSide) {
  const std::size_t before = numSupports();
  for (const int flight : {0, 1}) {
    const double width = run(flight).getActualRunWidth();
    change([&] { run(flight).setActualRunWidthForAPI(width + 2); });
    debugWarnings().clear();
    change([&] { run(flight).setActualRunWidthForAPI(width); });
    for (const DebugWarning& warning : debugWarnings()) ADD_FAILURE() << warning.message.utf8();
    EXPECT_EQ(numSupports(), before);
  }
}

TEST_F(SupportLife, AChangeRebuildsTheSupportsThatItReaches) {
  StairsSupportType* own = nullptr;
  change([&] {
    own = StairsSupportType::create(&document);
    own->setTopsideSurfaceType(StairsSupportTopsideSurfaceType::Closed);
    type().setRightSideSupportType(own->getId());
  });
  ElementIdSet onTheRight;
  for (const StairsSupport* one : supportsOf(stairs()))
    if (one->getSideIdxFromUserPerspective() == 1) onTheRight.insert(one->getId());
  const double volume = volumeOf(support(1, 1));
  change([&] {
    own->setWidth(0.3);
    document.regenerate();
    for (const ElementId id : onTheRight) EXPECT_TRUE(rebuilt().contains(id));
  });
  EXPECT_NEAR(volumeOf(support(1, 1)), 1.5 * volume, 1e-9);
  change([&] {
    own->setTotalDepth(1.2);
    document.regenerate();
    EXPECT_EQ(rebuilt(), onTheRight);
  });
  change([&] {
    support(1, 0).setUpperEndCut(StairsSupportEndCondition::Perpendicular);
    document.regenerate();
    EXPECT_EQ(rebuilt(), ElementIdSet{support(1, 0).getId()});
  });
  change([&] { run(1).setActualRunWidthForAPI(3.5); });
  EXPECT_NEAR(
      vecLength2d(support(1, 0).getSupportPathCurve()->getEnd(1) - support(1, 1).getSupportPathCurve()->getEnd(1)), 3.5,
      1e-9);
  EXPECT_EQ(UnitedSupports(stairs()).pieces, 2);
}

TEST_F(SupportLife, TheyComeAndGoWithTheStyle) {
  const std::string before = describeSupports(stairs());
  ASSERT_EQ(numSupports(), 8);
  change([&] { type().setLeftSupportStyle(StairsSupportStyle::None); });
  EXPECT_EQ(numSupports(), 4);
  EXPECT_TRUE(run(0).getLeftSupports().empty());
  document.undo();
  EXPECT_EQ(describeSupports(stairs()), before);
  change([&] { type().setLeftSupportStyle(StairsSupportStyle::None); });
  change([&] { type().setLeftSupportStyle(StairsSupportStyle::Stringer); });
  EXPECT_EQ(numSupports(), 8);
  EXPECT_EQ(UnitedSupports(stairs()).pieces, 2);

  for (const int count : {2, 1, 0}) {
    useCarriages(count);
    EXPECT_EQ(numSupports(), 8 + 2 * count);
  }
}

TEST_F(SupportLife, MiddleOnesMustFitSideBySide) {
  useCarriages(2);
  auto& middle = *document.get<StairsSupportType>(type().getIntermediateSupportTypeId());
  const auto useNumber = [&](int count) { type().setNumberOfMiddleSupportsForAPI(count); };
  change([&] { middle.setWidth(run(0).getActualRunWidth() / 3); });
  const std::function<void()> tooMuch[] = {[&] { useNumber(4); }, [&] { useNumber(std::numeric_limits<int>::max()); },
                                           [&] { middle.setWidth(run(0).getActualRunWidth() * 0.51); },
                                           [&] { run(0).setActualRunWidthForAPI(run(0).getActualRunWidth() * 0.6); }};
  for (const auto& work : tooMuch) {
    document.reportedFailures().clear();
    EXPECT_EQ(edit(work), TransactionStatus::RolledBack);
    ASSERT_FALSE(document.reportedFailures().empty());
    EXPECT_EQ(document.reportedFailures().back()->getFailureDefinitionId(),
              AscendraFailures::StairsSupportOverlapFailure);
    EXPECT_EQ(numSupports(), 12);
  }
}

TEST_F(SupportLife, ACarriageNeedsStepsAboveIt) {
  useCarriages();
  const double width = run(0).getActualRunWidth();
  const auto moveInwards = [&](double by) { return edit([&] { type().setLeftSupportLateralOffset(by); }); };
  EXPECT_EQ(moveInwards(width * 0.9), TransactionStatus::Committed);
  document.reportedFailures().clear();
  EXPECT_EQ(moveInwards(width), TransactionStatus::RolledBack);
  ASSERT_FALSE(document.reportedFailures().empty());
  EXPECT_EQ(document.reportedFailures().back()->getFailureDefinitionId(),
            AscendraFailures::StairsStringerCannotBeCreated);
}

TEST_F(SupportLife, ADeletedOneStaysAwayAndFreesItsNeighbour) {
  StairsSupport& below = support(0, 1);
  const ElementId upperEndCut(-1151706), onLanding = below.getNonShortJoinedSupportAtEnd(1).support->getId();
  EXPECT_FALSE(below.isParameterModifiable(upperEndCut));
  change([&] { document.deleteElementAndChildren(onLanding); });
  EXPECT_TRUE(below.isParameterModifiable(upperEndCut));
  EXPECT_NEAR(below.getGeometry()->computeBBox()->getMax().x, below.getSupportPathCurve()->getEnd(1).x, 1e-9);
  change([&] { stairs().setActualTreadDepth(1); });
  EXPECT_EQ(numSupports(), 7);
  document.undo();
  document.undo();
  EXPECT_EQ(numSupports(), 8);
  EXPECT_EQ(UnitedSupports(stairs()).pieces, 2);
}

TEST_F(SupportLife, OneThatComesBackHasWhatTheUserGaveIt) {
  using Work = std::function<void(StairsElement&)>;
  const auto typeOf = [](StairsElement& of) { return of.getOther<StairsType>(of.getTypeId()); };
  const auto setWidths = [&](double width) {
    return [this, width](StairsElement& of) {
      for (const ElementId id : runs) of.getOther<StairsRun>(id)->setActualRunWidth(width);
    };
  };
  const auto setWidth = [&](int flight, double width) {
    return [this, flight, width](StairsElement& of) { of.getOther<StairsRun>(runs[flight])->setActualRunWidth(width); };
  };
  const auto setStyle = [&](StairsSupportStyle::Enum style) {
    return [=](StairsElement& of) { typeOf(of)->setLeftSupportStyle(style); };
  };
  const auto setMiddle = [&](int count) {
    return [=](StairsElement& of) { typeOf(of)->setNumberOfMiddleSupportsForAPI(count); };
  };
  const Work flip = [](StairsElement& of) { of.flip(of.getDocument()); };
  const std::pair<Work, Work> detours[] = {
      {setWidth(0, 4), setWidth(0, 3)}, {setWidth(1, 4), setWidth(1, 3)},
      {setWidths(4), setWidths(3)},     {setStyle(StairsSupportStyle::None), setStyle(StairsSupportStyle::Stringer)},
      {setMiddle(2), setMiddle(1)},     {flip, flip}};
  change([&] { type().setHasIntermediateSupport(true); });
  giveValues();
  change([&] { document.deleteElementAndChildren(supportsOf(stairs()).front()->getId()); });
  const std::set<std::string> before = describeValues(stairs());
  for (int i = 0; const auto& [there, back] : detours) {
    SCOPED_TRACE(i++);
    change([&, &there = there] { there(stairs()); });
    const auto loaded = ADocument::fromBytes(document.toBytes());
    for (ADocument* each : {loaded.get(), &document}) {
      Transaction transaction(each, "back");
      back(*each->get<StairsElement>(stairsId));
      EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
      EXPECT_EQ(describeValues(*each->get<StairsElement>(stairsId)), before);
    }
  }
}

// Of a landing first as an arc.
TEST_F(SupportLife, OneWhoseLineIsDrawnAgainHasWhatTheUserGaveIt) {
  change([&] { landing(0).convertToSketched(&document); });
  change([&] { run(1).convertToSketched(&document); });
  giveValues();
  const auto drawAgain = [&](Sketch& sketch, ElementId& line, const GCurve& curve) {
    document.deleteElementAndChildren(line);
    line = sketch.drawCurve(curve.copy())->getId();
    StairsCurveData::setStairsCurveType(*document.getElement(line), StairsCurveData::Boundary);
  };
  for (StairsRunAndLanding* part : std::initializer_list<StairsRunAndLanding*>{&landing(0), &run(1)}) {
    Sketch& sketch = *document.get<Sketch>(part->getSketchId());
    std::set<ElementId> lines;
    for (const StairsSupportGeomRef& edge : part->getAllSupportGeomRefs())
      lines.insert(part->findSketchLine(edge.getTag()));
    const std::set<std::string> before = describeValues(stairs());
    const std::string shapes = describeSupports(stairs());
    for (ElementId line : lines) {
      const Owner<GCurve> old = document.get<CurveElem>(line)->getGeomCurve()->copy();
      const XYZ aside = vecCross(zAxis, old->getEnd(1) - old->getEnd(0)) * 0.1;
      const Owner<GCurve> arc = GArc::create3PntArc(old->getEnd(0), old->evaluate(0.5, true) + aside, old->getEnd(1));
      for (const GCurve* curve : {part->isLanding() ? arc.get() : old.get(), old.get()}) {
        change([&] {
          sketch.startEditing();
          drawAgain(sketch, line, *curve);
          EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
        });
        ASSERT_FALSE(HasFailure());  // else the line is gone
        EXPECT_EQ(describeValues(stairs()), before);
      }
      EXPECT_EQ(describeSupports(stairs()), shapes);
    }
    change([&] {
      sketch.startEditing();
      for (ElementId line : sketch.getAllElements())
        if (StairsCurveData::getStairsCurveType(*document.getElement(line)) == StairsCurveData::Boundary)
          drawAgain(sketch, line, *document.get<CurveElem>(line)->getGeomCurve()->copy());
      EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
    });
    EXPECT_EQ(describeValues(stairs()), before) << "all at once";
    EXPECT_EQ(describeSupports(stairs()), shapes) << "all at once";
  }
}

// He takes the pieces for one: where he left the line bare, and where he gave its support another height.
TEST_F(SupportLife, ALineThatIsSplitIsAsTheUserMadeItOnBothPieces) {
  change([&] { landing(0).convertToSketched(&document); });
  change([&] { run(1).convertToSketched(&document); });
  for (StairsRunAndLanding* part : std::initializer_list<StairsRunAndLanding*>{&landing(0), &run(1)}) {
    Sketch& sketch = *document.get<Sketch>(part->getSketchId());
    const auto split = [&](ElementId line, double at) {
      ElementId rest;
      change([&] {
        CurveElem& whole = *sketch.getCurveElem(line);
        EXPECT_EQ(whole.splitElem(whole.getGeomCurve()->evaluate(at, true), 0.01, &rest), ErrCode::ok);
      });
      return rest;
    };
    const auto findSupport = [&](ElementId line) -> StairsSupport* {
      for (const StairsSupportGeomRef& edge : part->getAllSupportGeomRefs())
        if (const StairsSupport* found = part->getSupportFromTag(edge.getTag());
            found && part->findSketchLine(edge.getTag()) == line)
          return document.get<StairsSupport>(found->getId());
      return nullptr;
    };
    for (const StairsSupportGeomRef& edge : part->getAllSupportGeomRefs())
      for (const double at : {0.3, 0.7}) {
        const ElementId first = part->findSketchLine(edge.getTag());
        change([&] { findSupport(first)->setVerticalOffset(0.1); });
        const ElementId second = split(first, at);
        ASSERT_TRUE(findSupport(first) && findSupport(second));
        EXPECT_EQ(findSupport(first)->getVerticalOffset(), 0.1);
        EXPECT_EQ(findSupport(second)->getVerticalOffset(), 0.1);
        for (const auto& [bare, other] : {std::pair(first, second), std::pair(second, first)}) {
          change([&] { document.deleteElementAndChildren(findSupport(bare)->getId()); });
          const ElementId restOfBare = split(bare, at), restOfOther = split(other, at);
          EXPECT_FALSE(findSupport(bare) || findSupport(restOfBare)) << at;
          EXPECT_TRUE(findSupport(other) && findSupport(restOfOther)) << at;
          for (int i = 0; i < 3; ++i) document.undo();
        }
        for (int i = 0; i < 2; ++i) document.undo();
      }
  }
}

TEST_F(SupportLife, ABareSideStaysBareWhenItIsDrawnAnewWithACorner) {
  change([&] { run(1).convertToSketched(&document); });
  Sketch& sketch = *document.get<Sketch>(run(1).getSketchId());
  for (const int side : {0, 1}) {
    change([&] { document.deleteElementAndChildren(support(1, side).getId()); });
    const ElementId line = run(1).findSketchLine(run(1).getAllSupportGeomRefs()[side].getTag());
    const Owner<GCurve> whole = sketch.getCurveElem(line)->getGeomCurve()->copy();
    const XYZ corner = whole->evaluate(0.4, true) + vecCross(zAxis, whole->unitTangent(0, true)) * 0.3;
    change([&] {
      sketch.startEditing();
      document.deleteElementAndChildren(line);
      for (const GLine& piece : {GLine(whole->getEnd(0), corner), GLine(corner, whole->getEnd(1))})
        StairsCurveData::setStairsCurveType(*sketch.drawCurve(piece.copy()), StairsCurveData::Boundary);
      EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
    });
    EXPECT_EQ(run(1).getAllSupportGeomRefs().count(), 3 + side);
    EXPECT_TRUE(run(1).getSupportsOfSide(side).empty());
  }
}

TEST_F(SupportLife, OneLineInPlaceOfSeveralGoesOnAsTheLongest) {
  change([&] { run(1).convertToSketched(&document); });
  const std::string before = describeSupports(stairs());
  Sketch& sketch = *document.get<Sketch>(run(1).getSketchId());
  for (const bool isFirstShort : {true, false})
    for (const StairsSupportGeomRef& edge : run(1).getAllSupportGeomRefs()) {
      const ElementId line = run(1).findSketchLine(edge.getTag());
      const Owner<GCurve> whole = sketch.getCurveElem(line)->getGeomCurve()->copy();
      ElementId rest;
      change([&] {
        const XYZ place = whole->evaluate(isFirstShort ? 0.2 : 0.8, true);
        EXPECT_EQ(sketch.getCurveElem(line)->splitElem(place, 0.01, &rest), ErrCode::ok);
      });
      change([&] { run(1).getSketchedRunCellFW()->setStringerCurveOverride(isFirstShort ? line : rest, 1, 0); });
      EXPECT_NE(describeSupports(stairs()), before);
      change([&] {
        sketch.startEditing();
        for (const ElementId piece : {line, rest}) document.deleteElementAndChildren(piece);
        StairsCurveData::setStairsCurveType(*sketch.drawCurve(whole->copy()), StairsCurveData::Boundary);
        EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
      });
      EXPECT_EQ(describeSupports(stairs()), before);
    }
}

TEST_F(SupportLife, OneThatComesBackWithoutItsOwnTypeStillHasItsOffset) {
  const auto setWidth = [&](double width) { change([&] { run(1).setActualRunWidthForAPI(width); }); };
  Arr<int> tags;
  for (const StairsSupport* one : supportsOf(stairs()))
    if (one->isLandingSupport()) tags.append(one->getHostRefCrvTag());
  setWidth(4);
  std::erase_if(tags, [&](int tag) { return landing(0).getSupportFromTag(tag) != nullptr; });
  ASSERT_EQ(tags.count(), 1);
  setWidth(3);
  const auto getSupport = [&] { return landing(0).getSupportFromTag(tags[0]); };
  const ElementId usual = getSupport()->getTypeId();
  ElementId own;
  change([&] {
    own = document.addSymbol(document.get<StairsSupportType>(usual)->createIdenticalSymbol());
    auto& support = *document.get<StairsSupport>(getSupport()->getId());
    support.setIsTypeOverridden(true);
    support.setTypeId(own);
    support.setVerticalOffset(0.1);
  });
  setWidth(4);
  change([&] { document.deleteElementAndChildren(own); });
  setWidth(3);
  ASSERT_TRUE(getSupport());
  EXPECT_EQ(getSupport()->getVerticalOffset(), 0.1);
  EXPECT_EQ(getSupport()->getTypeId(), usual);
}

// The type of the stairs had none there for a while.
TEST_F(SupportLife, OneWithATypeOfItsOwnStaysAwayWhenItIsDeleted) {
  const ElementId own = support(0, 1).getNonShortJoinedSupportAtEnd(1).support->getId();
  change([&] { document.get<StairsSupport>(own)->setIsTypeOverridden(true); });
  for (const auto style : {StairsSupportStyle::None, StairsSupportStyle::Stringer})
    change([&] { type().setRightSupportStyle(style); });
  change([&] { document.deleteElementAndChildren(own); });
  change([&] { run(0).setActualRunWidth(3.5); });
  EXPECT_EQ(numSupports(), 7);
}

TEST_F(SupportLife, OneThatTheUserBroughtBackComesAndGoesWithItsEdgeAgain) {
  Arr<StairsSupportGeomRef> edges;
  for (const StairsSupport* one : supportsOf(stairs()))
    if (one->isLandingSupport()) edges.append(one->getSupportGeomRef());
  change([&] {
    for (const StairsSupportGeomRef& edge : edges)
      document.deleteElementAndChildren(landing(0).getSupportFromTag(edge.getTag())->getId());
  });
  change([&] {
    for (const StairsSupportGeomRef& edge : edges) StairsSupport::create(&document, landings[0], edge);
  });
  for (const double width : {4, 3}) {
    change([&] { run(1).setActualRunWidthForAPI(width); });
    EXPECT_EQ(numSupports(), width == 3 ? 8 : 7);
  }
}

TEST_F(SupportLife, ASideThatTheUserLeftBareStaysSoWhenTheStairsIsFlipped) {
  change([&] {
    for (const StairsSupport* one : supportsOf(stairs()))
      if (one->getSideIdxFromUserPerspective() == 0) document.deleteElementAndChildren(one->getId());
  });
  const UnitedSupports before(stairs());
  change([&] { stairs().flip(&document); });
  for (const StairsSupport* one : supportsOf(stairs())) EXPECT_EQ(one->getSideIdxFromUserPerspective(), 0);
  EXPECT_EQ(UnitedSupports(stairs()).pieces, before.pieces);
}

using LandingSupports = OpenStairsTest;

TEST_F(LandingSupports, OneThatGaveWayToARunComesBackWhenTheRunGoes) {
  addRun({-6, 0, 0}, {0, 0, 0});
  const CurveLoop outline = closedPolyline({{0, -1.5, 0}, {3, -1.5, 0}, {3, 1.5, 0}, {0, 1.5, 0}});
  StairsLanding* landing = nullptr;
  edit([&] { landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 3.5); });
  EXPECT_EQ(landing->getStringerArr().count(), 3);
  const ElementId above = addRun({1.5, 1.5, 3.5}, {1.5, 7.5, 3.5}).getId();
  EXPECT_EQ(landing->getStringerArr().count(), 2);
  edit([&] { document.deleteElementAndChildren(above); });
  EXPECT_EQ(landing->getStringerArr().count(), 3);
}

// It stays where it is.
TEST_F(LandingSupports, TheyStayBesideALandingHalfwayUpAFlippedStairs) {
  const StairsRun& run = addRun({}, {7, 0, 0});
  const CurveLoop outline = closedPolyline({{0, 5, 0}, {3, 5, 0}, {3, 8, 0}, {0, 8, 0}});
  StairsLanding* landing = nullptr;
  edit([&] {
    landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, run.getTopElevation() / 2);
  });
  EXPECT_EQ(landing->getStringerArr().count(), 4);
  edit([&] { stairs->flip(&document); });
  EXPECT_EQ(landing->getStringerArr().count(), 4);
}

// At the inner corner of a landing two runs touch, and the side of one goes on in that of the other.
TEST_F(LandingSupports, OneBesideADeletedOneStaysFreeWhenTheStairsIsFlipped) {
  const double width = 3, half = width / 2;
  std::vector<StairsRun*> runs;
  const auto add = [&](const XYZ& from, const XYZ& to) {
    const double bottom = runs.empty() ? 0 : runs.back()->getTopElevation();
    runs.push_back(&addRun(atHeight(from, bottom), atHeight(to, bottom)));
    edit([&] { runs.back()->setActualRunWidthForAPI(width); });
  };
  add({}, {5, 0, 0});
  add({5 + half, -half, 0}, {5 + half, -half - 5, 0});
  add({5, -width - 5, 0}, {0, -width - 5, 0});
  for (const std::size_t i : {1, 2})
    edit([&] { StairsLanding::createAutomaticLanding(&document, runs[i - 1]->getId(), runs[i]->getId()); });
  for (const StairsRun* run : runs) {
    edit([&] { document.deleteElementAndChildren(run->getSupportsOfSide(1).front()); });
    edit([&] { stairs->flip(&document); });
    for (const StairsSupport* one : supportsOf(*stairs))
      for (const int end : {0, 1})
        EXPECT_EQ(one->getJoinedSupportAtEndRegardlessOfShortness(end).support,
                  one->getLogicJoinedSupportAtEnd(end).support);
    document.undo();
    document.undo();
  }
}

using WinderSupports = ShapedRunsTest;

TEST_F(WinderSupports, ALegKeepsItsOwnWhenItsCornerIsRounded) {
  StairsRun& run = addWinder(18, 2, true);
  const ElementId upper = run.getSupportsOfSide(0).back();
  const auto direction = [&] {
    return asUnitOrZero(atHeight(document.get<StairsSupport>(upper)->getHostRefCrv()->unitTangent(0), 0));
  };
  const XYZ before = direction();
  for (const bool isRound : {true, false}) {
    edit([&] {
      run.setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(isRound));
      if (isRound) run.setParameterValue(ElementId(WinderParameter::filletRadius), DoubleParameterValue(0.5));
    });
    EXPECT_EQ(run.getSupportsOfSide(0).count(), isRound ? 3 : 2);
    EXPECT_NEAR(vecDist(direction(), before), 0, 1e-9);
  }
}

TEST_F(WinderSupports, ACornerThatIsRoundedIsAsTheUserMadeTheLegBeforeIt) {
  StairsRun& run = addWinder(18, 2, true);
  const auto round = [&](bool isRound) {
    edit([&] { run.setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(isRound)); });
  };
  ElementId own;
  edit([&] {
    own = StairsSupportType::create(&document)->getId();
    for (const ElementId id : run.getLeftSupports()) {
      document.get<StairsSupport>(id)->setIsTypeOverridden(true);
      document.get<StairsSupport>(id)->setTypeId(own);
    }
  });
  round(true);
  EXPECT_EQ(run.getLeftSupports().count(), 3);
  for (const ElementId id : run.getLeftSupports()) EXPECT_EQ(document.get<StairsSupport>(id)->getTypeId(), own);
  round(false);
  edit([&] {
    for (const ElementId id : run.getLeftSupports()) document.deleteElementAndChildren(id);
  });
  round(true);
  EXPECT_EQ(run.getLeftSupports().count(), 0);
}

// By the tread depth a leg on the inner side has one curve or two.
TEST_F(WinderSupports, ALegOfMoreCurvesIsAsTheUserMadeIt) {
  StairsRun& run = addWinder(20, 2, true);
  const auto getTypes = [&](double depth) {
    edit([&] { stairs->setActualTreadDepth(depth); });
    Arr<ElementId> types;
    for (const ElementId id : run.getLeftSupports()) types.append(document.get<StairsSupport>(id)->getTypeId());
    return types;
  };
  constexpr double ofTwoCurves = 1, ofThreeCurves = 1.05;
  ElementId own;
  const auto giveNewType = [&] {
    own = StairsSupportType::create(&document)->getId();
    for (const ElementId id : run.getLeftSupports()) {
      document.get<StairsSupport>(id)->setIsTypeOverridden(true);
      document.get<StairsSupport>(id)->setTypeId(own);
    }
  };
  edit(giveNewType);
  EXPECT_EQ(getTypes(ofThreeCurves), Arr<ElementId>({own, own, own}));
  EXPECT_EQ(getTypes(ofTwoCurves), Arr<ElementId>({own, own}));

  Arr<StairsSupportGeomRef> places;
  edit([&] {
    for (const ElementId id : run.getLeftSupports()) {
      places.append(document.get<StairsSupport>(id)->getSupportGeomRef());
      document.deleteElementAndChildren(id);
    }
  });
  EXPECT_EQ(getTypes(ofThreeCurves).count(), 0);
  EXPECT_EQ(getTypes(ofTwoCurves).count(), 0);
  edit([&] {
    for (const StairsSupportGeomRef& place : places) StairsSupport::create(&document, run.getId(), place);
  });
  EXPECT_EQ(getTypes(ofThreeCurves).count(), 3);
  EXPECT_EQ(getTypes(ofTwoCurves).count(), 2);
  edit(giveNewType);
  EXPECT_EQ(getTypes(ofThreeCurves), Arr<ElementId>({own, own, own}));
}

// Each leg has up to three curves on a side, and others at each of these tread depths, widths and styles.
TEST_F(WinderSupports, EachComesBackToItsOwnPlace) {
  constexpr auto balanced = StairsWinderStyle::Balanced, singlePoint = StairsWinderStyle::SinglePoint;
  StairsRun* run = nullptr;
  const auto depth = [&](double value) { return [=, this] { stairs->setActualTreadDepth(value); }; };
  const auto width = [&](double value) { return [=, &run] { run->setActualRunWidthForAPI(value); }; };
  const auto style = [&](StairsWinderStyle::Enum value) {
    return [=, &run] { run->setParameterValue(ElementId(WinderParameter::style), IntegerParameterValue(value)); };
  };
  const auto flip = [&] { stairs->flip(&document); };
  const std::vector<std::function<void()>> detours[]{{depth(0.95), depth(1.2), depth(1)},
                                                     {depth(1.05), depth(1.1), depth(1.3), depth(1)},
                                                     {style(balanced), depth(1.1), style(singlePoint), depth(1)},
                                                     {flip, width(3.4), width(3), flip}};
  // The offset of the support on each curve; none where the user deleted it.
  const auto describe = [&] {
    std::vector<std::optional<double>> offsets;
    for (const StairsSupportGeomRef& place : run->getAllSupportGeomRefs()) {
      const StairsSupport* support = run->getSupportFromTag(place.getTag());
      offsets.push_back(support ? std::optional(support->getVerticalOffset()) : std::nullopt);
    }
    return offsets;
  };
  for (const int numLegs : {2, 3})
    for (const int deleted : {0, 1}) {
      run = &addWinder(20, numLegs, true, singlePoint);
      edit([&] {
        int number = 0;
        for (const ElementId id : Arr<ElementId>(run->getStringerArr()))
          if (++number % 2 == deleted)
            document.deleteElementAndChildren(id);
          else
            document.get<StairsSupport>(id)->setVerticalOffset(0.01 * number);
      });
      const auto before = describe();
      for (int i = 0; const auto& detour : detours) {
        for (const auto& change : detour) edit(change);
        EXPECT_EQ(describe(), before) << numLegs << " legs, deleted " << deleted << ", detour " << i;
        ++i;
      }
      edit([&] { document.deleteElementAndChildren(run->getId()); });
    }
}

// Also one of a side that had more pieces before.
TEST_F(WinderSupports, EachKeepsItsPlaceWhenTheStairsIsFlipped) {
  edit([&] {
    type().setHasIntermediateSupport(true);
    type().setNumberOfIntermediateSupports(2);
  });
  addWinder(20, 2, true);
  addRun({-30, 0, 0}, {-23, 0, 0});
  addSketched(RunSketch::flared(9));
  for (const double depth : {1.3, 1.}) edit([&] { stairs->setActualTreadDepth(depth); });
  const auto findPlaces = [&] {
    std::map<ElementId, XYZ> places;
    for (const StairsSupport* support : document.all<StairsSupport>())
      places[support->getId()] = atHeight(support->getHostRefCrv()->evaluate(0.5, true), 0);
    return places;
  };
  const std::map<ElementId, XYZ> before = findPlaces();
  for (const char* way : {"upside down", "back"}) {
    edit([&] { stairs->flip(&document); });
    const std::map<ElementId, XYZ> now = findPlaces();
    EXPECT_EQ(now.size(), before.size()) << way;
    for (const auto& [id, place] : now) {
      const auto distance = [&](const auto& entry) { return vecDist(entry.second, place); };
      EXPECT_EQ(std::ranges::min_element(before, {}, distance)->first, id) << way;
    }
  }
}

// Also while there are none, and others than before when they come back.
TEST_F(WinderSupports, ThoseBetweenTheSidesStayWhenTheirFlightBecomesADrawnOne) {
  const auto setNumber = [&](int number) { edit([&] { type().setNumberOfIntermediateSupports(number); }); };
  const std::pair<const char*, std::function<StairsRun&()>> flights[] = {
      {"straight",
       [&]() -> StairsRun& {
         return addRun({}, {7, 0, 0});
       }},
      {"spiral", [&]() -> StairsRun& { return addSpiral(5, 2); }},
      {"winder", [&]() -> StairsRun& { return addWinder(12, 2, true); }},
  };
  edit([&] { type().setHasIntermediateSupport(true); });
  for (const auto& [name, add] : flights) {
    setNumber(3);
    StairsRun& run = add();
    // By what the user gave them.
    std::map<double, std::pair<ElementId, Owner<GCurve>>> before;
    edit([&] {
      for (const ElementId id : run.getSupportsOfSide(2)) {
        auto& support = *document.get<StairsSupport>(id);
        support.setVerticalOffset(0.01 * (before.size() + 1));
        before[support.getVerticalOffset()] = {id, projectCurveOnToPlane(*support.getHostRefCrv(), Plane())};
      }
    });
    const auto expectSame = [&](const char* when, bool isSameElement) {
      std::size_t count = 0;
      for (const ElementId id : run.getSupportsOfSide(2)) {
        const auto& support = *document.get<StairsSupport>(id);
        if (support.getVerticalOffset() == 0) continue;
        ++count;
        const auto& [element, curve] = before.at(support.getVerticalOffset());
        const XYZ middle = atHeight(support.getHostRefCrv()->evaluate(0.5, true), 0);
        EXPECT_LT(curve->closestPoint(middle, false).distance, 1e-6) << name << " " << when;
        EXPECT_EQ(element == id, isSameElement) << name << " " << when;
      }
      EXPECT_EQ(count, before.size()) << name << " " << when;
    };
    edit([&] { run.convertToSketched(&document); });
    expectSame("drawn", true);
    setNumber(4);
    setNumber(3);
    expectSame("as many again", true);
    edit([&] { type().setHasIntermediateSupport(false); });
    setNumber(2);
    edit([&] { type().setHasIntermediateSupport(true); });
    setNumber(3);
    expectSame("there again", false);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(SupportLife, TheyStayBesideASketchedLandingAndOnAFlippedStairs) {
  const double volume = UnitedSupports(stairs()).volume;
  change([&] { EXPECT_EQ(landing(0).convertToSketched(&document), ErrCode::ok); });
  EXPECT_EQ(numSupports(), 8);
  EXPECT_NEAR(UnitedSupports(stairs()).volume, volume, 1e-9);
  change([&] { stairs().flip(&document); });
  EXPECT_EQ(numSupports(), 8);
  EXPECT_EQ(UnitedSupports(stairs()).pieces, 2);
  change([&] { document.deleteElementAndChildren(landings[0]); });
  EXPECT_EQ(numSupports(), 4);
  for (const StairsSupport* one : supportsOf(stairs()))
    EXPECT_FALSE(one->getSupportJoinEndGStep(0) || one->getSupportJoinEndGStep(1));
}

TEST_F(SupportLife, EachListsTheStepsThatFindItsNeighboursAndItsRoom) {
  for (const StairsSupport* one : supportsOf(stairs())) {
    OwnerArr<RegenStep> steps;
    one->getDetermRegenSteps(steps);
    ASSERT_GE(steps.count(), 4);
    EXPECT_EQ(steps[1]->getAtom(), Atom(1003, one->getId()));
    EXPECT_EQ(steps[2]->getAtom(), Atom(977, one->getId()));
    EXPECT_EQ(steps[3]->getAtom(), Atom(1000, one->getId()));
  }
}

TEST_F(SupportLife, AShortOneHasNoSolidUntilThereIsRoomForIt) {
  const StairsSupport& inner = *support(0, 0).getJoinedSupportAtEndRegardlessOfShortness(1).support;
  EXPECT_TRUE(inner.getIsShort());
  EXPECT_TRUE(inner.getGeometry()->geomIsEmpty());
  Trf away;
  away.setToTranslation({-2, 0, 0});
  change([&] { transformElements(document, {runs[0]}, away); });
  EXPECT_FALSE(inner.getIsShort());
  EXPECT_GT(volumeOf(inner), 0.1);
  EXPECT_NEAR(UnitedSupports(stairs()).overlap, 0, 1e-9);
}

TEST_F(SupportLife, ALandingsSupportMayHaveATypeOfItsOwn) {
  auto& own = *document.get<StairsSupport>(support(0, 1).getNonShortJoinedSupportAtEnd(1).support->getId());
  ElementId deeper;
  change([&] {
    StairsSupportType& made = *StairsSupportType::create(&document);
    made.setTopsideSurfaceType(StairsSupportTopsideSurfaceType::Closed);
    made.setTotalDepth(1.25);
    own.setTypeId(deeper = made.getId());
  });
  const auto height = [&] {
    return own.getGeometry()->computeBBox()->getMax().z - own.getGeometry()->computeBBox()->getMin().z;
  };
  EXPECT_NEAR(height(), 1, 1e-9);
  change([&] { own.setIsTypeOverridden(true); });
  EXPECT_NEAR(height(), 1.25, 1e-9);
  change([&] { document.deleteElementAndChildren(deeper); });
  EXPECT_EQ(numSupports(), 7);
}

TEST_F(SupportLife, OneThatOnlyItsOwnTypeKeepsGoesWithTheOverride) {
  auto& own = *document.get<StairsSupport>(support(0, 1).getNonShortJoinedSupportAtEnd(1).support->getId());
  change([&] { own.setIsTypeOverridden(true); });
  change([&] {
    StairsType& type = *document.get<StairsType>(stairs().getTypeId());
    type.setLeftSupportStyle(StairsSupportStyle::None);
    type.setRightSupportStyle(StairsSupportStyle::None);
  });
  EXPECT_EQ(numSupports(), 1);
  change([&] { own.setIsTypeOverridden(false); });
  EXPECT_EQ(numSupports(), 0);
}

TEST_F(SupportLife, APickedCurveOffersItsWholeSide) {
  const GeomRef picked = support(0, 1).getSupportGeomRef().getGeomRef();
  OwnerArr<GenericCandidate> candidates;
  StairsSupportUtils::findCandidatesChainByGeomRef(&document, picked, stairsId, &candidates, true);
  EXPECT_TRUE(candidates.empty());
  StairsSupportUtils::findCandidatesChainByGeomRef(&document, picked, stairsId, &candidates, false);
  ASSERT_EQ(candidates.size(), 1);
  EXPECT_EQ(static_cast<PickChainCand&>(*candidates[0]).picks.size(), 4);
}

TEST_F(SupportLife, AWalkOverShortOnesEndsInARing) {
  Transaction scratch(&document, "ring");
  const std::vector<StairsSupport*> ring = supportsOf(stairs());
  for (std::size_t i = 0; i < 3; ++i) {
    ring[i]->setIsShort(true);
    ring[i]->setJoinedSupportId(1, ring[(i + 1) % 3]->getId());
    ring[i]->setJoinedSupportEnd(1, 0);
  }
  Arr<ElementId> skipped;
  EXPECT_FALSE(ring[0]->getNonShortJoinedSupportAtEnd(1, &skipped));
  EXPECT_EQ(skipped.size(), 2);
  scratch.rollBack();
}

TEST_F(SupportLife, ALandingsOwnSupportIsSetOffByItsParameterOrAShiftAcrossItsSide) {
  auto& own = *document.get<StairsSupport>(support(0, 1).getNonShortJoinedSupportAtEnd(1).support->getId());
  const ElementId offset(-1151701), isOverridden(-1151709);
  const auto outside = [&] { return own.getSideFace(1)->evaluateAtCenterOfEnvelope()->point.y; };
  const double flush = outside();
  change([&] { EXPECT_EQ(editParameter(own, offset, DoubleParameterValue(0.25)), ErrCode::ok); });
  EXPECT_NEAR(outside(), flush, 1e-9) << "the stairs type decides";
  change([&] { EXPECT_EQ(editParameter(own, isOverridden, IntegerParameterValue(1)), ErrCode::ok); });
  EXPECT_NEAR(outside(), flush - 0.25, 1e-9);
  change([&] { EXPECT_EQ(MoveHelper::genericTrfOneElem(own, TrfInfo(Trf{.origin = {7, -0.1, 0}}), nullptr), 0); });
  EXPECT_NEAR(own.getParameterValue(offset)->asDouble(), 0.15, 1e-9);
}

TEST_F(SupportLife, TheUserDeletesOnlyThoseAtTheSidesOfAnOpenStairs) {
  useCarriages(1);
  const auto deletes = [&](const Arr<Pick>& picks) {
    bool done = false;
    change([&] { done = deletePicks(document, picks); });
    return done;
  };
  const Pick middle(support(0, 2).getId());
  EXPECT_FALSE(deletes({middle}));
  EXPECT_TRUE(deletes({middle, Pick(support(0, 2).getHostCompId())})) << "it goes with its flight";
  document.undo();
  EXPECT_TRUE(deletes({Pick(support(0, 1).getId())}));
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  EXPECT_FALSE(deletes({Pick(support(0, 0).getId())}));
  EXPECT_EQ(numSupports(), 9);
  EXPECT_TRUE(deletes({Pick(support(0, 0).getId()), Pick(stairsId)}));
}

TEST_F(SupportLife, ASideGetsItsSupportsBackWhenAnotherTypeFollowsADeletedOne) {
  const std::size_t all = numSupports();
  ElementId own;
  change([&] {
    StairsSupportType& made = *StairsSupportType::create(&document);
    made.setTopsideSurfaceType(StairsSupportTopsideSurfaceType::Closed);
    type().setRightSideSupportType(own = made.getId());
  });
  change([&] { document.deleteElementAndChildren(own); });
  EXPECT_EQ(numSupports(), all / 2);
  change([&] { type().setRightSupportStyle(StairsSupportStyle::None); });
  change([&] {
    type().setRightSupportStyle(StairsSupportStyle::Stringer);
    type().setRightSideSupportType(type().getLeftSideSupportTypeId());
  });
  EXPECT_EQ(numSupports(), all);
}

TEST_F(SupportLife, AnOverriddenTypeCanBeChanged) {
  auto& own = *document.get<StairsSupport>(support(0, 1).getNonShortJoinedSupportAtEnd(1).support->getId());
  const ElementId before = own.getTypeId();
  ElementId other;
  change([&] {
    other = StairsSupportType::create(&document)->getId();
    EXPECT_NE(own.changeTypeId(other), ErrCode::ok) << "the stairs type decides";
  });
  EXPECT_EQ(own.getTypeId(), before);
  change([&] {
    own.setIsTypeOverridden(true);
    EXPECT_EQ(own.changeTypeId(other), ErrCode::ok);
  });
  EXPECT_EQ(own.getTypeId(), other);
}

// The user took the one beyond the lower run.
TEST_F(SupportLife, ALandingThatBecomesADrawnOneHasTheSupportsThatItHad) {
  const StairsSupport& outer = *support(0, 1).getNonShortJoinedSupportAtEnd(1).support;
  const std::array<XYZ, 2> bare = outer.getHostRefCrv()->getEnds();
  change([&] { document.deleteElementAndChildren(outer.getId()); });
  const auto expectOneBareEdge = [&] {
    ASSERT_TRUE(landing(0).isSketchedLanding());
    for (const StairsSupportGeomRef& edge : landing(0).getAllSupportGeomRefs()) {
      const std::array<XYZ, 2> ends = landing(0).getSupportPathCurveFromTag(edge.getTag())->getEnds();
      EXPECT_EQ(!landing(0).getSupportFromTag(edge.getTag()),
                vecDist(ends[0], bare[0]) < 1e-6 && vecDist(ends[1], bare[1]) < 1e-6);
    }
  };
  change([&] { EXPECT_EQ(landing(0).convertToSketched(&document), ErrCode::ok); });
  expectOneBareEdge();
  document.undo();
  change([&] { document.deleteElementAndChildren(runs[1]); });
  expectOneBareEdge();
}
