#include "Drumvel/Floor.h"
#include "Lumora/GRep.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "Velkin/DBViewPlan.h"
#include "fixtures/Railings.h"
#include "frame/BuiltInParameters.h"

namespace {

class RailingPathTest : public FreeRailingTest {
 protected:
  BaseRailing& addOnFloor(const CurveLoop& path) {
    OwnerArr<CurveLoop> outline;
    outline.append(owned(closedPolyline({{-20, -20, 0}, {20, -20, 0}, {20, 20, 0}, {-20, 20, 0}})));
    floor = CeilingAndFloor::create<Floor>(&document, level, outline, 1);
    BaseRailing& railing = add(path);
    railing.setHostId(floor->getId());
    regenerate();
    return railing;
  }
  // Replaces the curves as a user does.
  Err redraw(BaseRailing& railing, const std::vector<std::array<XYZ, 2>>& lines) {
    Sketch& sketch = *railing.getSketch();
    sketch.startEditing();
    for (ElementId id : sketch.getAllElements()) document.deleteElementAndChildren(id);
    for (const auto& [from, to] : lines) sketch.drawCurve(makeOwner<GLine>(from, to));
    return sketch.finishEditing();
  }
  static ElementId curveElem(const BaseRailing& railing, int i) { return railing.getSketch()->getAllElements()[i]; }

  const XYZ a{0, 0, 0}, b{4, 0, 0}, c{4, 3, 0}, d{0, 3, 0};
  Floor* floor = nullptr;
};

TEST_F(RailingPathTest, IsMadeOnItsLevelFromLevelLinesAndArcsOnly) {
  const BaseRailing& railing = add(polyline({a, b, c}));
  EXPECT_EQ(show(railing.getPathLoop(false, true)), "(0,0,10)-(4,0,10)-(4,3,10)");
  EXPECT_TRUE(railing.isNew2013Railing());
  EXPECT_DOUBLE_EQ(railing.getLength(), 7);
  EXPECT_EQ(railing.listAllParams().front(), ElementId(RailingParameter::length));

  CurveLoop apart = polyline({a, b}), unbounded;
  apart.append(makeOwner<GLine>(c, d));
  unbounded.append(makeOwner<GArc>());
  const CurveLoop unfit[] = {CurveLoop(),
                             polyline({a, {1e6, 0, 0}}),
                             polyline({a, b, {4, 0.001, 0}}),
                             polyline({a, {4, 0, 1}}),
                             polyline({a, b, c, d, b}),
                             std::move(apart),
                             std::move(unbounded)};
  for (const CurveLoop& path : unfit)
    EXPECT_THROW(BaseRailing::create(&document, &path, type, level), ArgumentException);
  const CurveLoop line = polyline({a, b});
  EXPECT_THROW(BaseRailing::create(&document, &line, level, level), ArgumentException);
  EXPECT_THROW(BaseRailing::create(&document, &line, type, type), ArgumentException);
}

TEST_F(RailingPathTest, ChainsCurvesDrawnInAnyOrderAndDirection) {
  BaseRailing& railing = add(polyline({a, b}));
  ASSERT_EQ(redraw(railing, {{b, c}, {b, a}, {d, c}}), ErrCode::ok);
  EXPECT_EQ(showPath(railing), "(0,0,0)-(4,0,0)-(4,3,0)-(0,3,0)");
  EXPECT_EQ(railing.getOverrideCurveElemId(0), curveElem(railing, 1));
  EXPECT_EQ(railing.getOverrideCurveElemId(1), curveElem(railing, 0));
  EXPECT_EQ(railing.getOverrideCurveElemId(3), invalidElementId);

  EXPECT_EQ(redraw(railing, {}), ErrCode::noLoops);
  EXPECT_EQ(redraw(railing, {{a, b}, {c, d}}), ErrCode::notOneLoop);
  EXPECT_EQ(redraw(railing, {{a, b}, {b, c}, {b, d}}), ErrCode::notOneLoop);
}

TEST_F(RailingPathTest, ACircleIsTwoHalves) {
  BaseRailing& railing = add(polyline({a, b}));
  Sketch& sketch = *railing.getSketch();
  sketch.startEditing();
  document.deleteElementAndChildren(curveElem(railing, 0));
  sketch.drawCurve(makeOwner<GArc>(a, zAxis, XYZ(1, 0, 0), 2));
  ASSERT_EQ(sketch.finishEditing(), ErrCode::ok);
  const Owner<CurveLoop> path = railing.getPathLoop(false, true);
  EXPECT_EQ(show(path), "(2,0,10)~(-2,0,10)~(2,0,10)");
  EXPECT_FALSE(path->isOpen());
  EXPECT_EQ(path->last()->getId(), path->first()->getId() + 1);
}

TEST_F(RailingPathTest, StartsAtItsStoredBeginning) {
  BaseRailing& open = addOnFloor(polyline({a, b, c}));
  open.setSketchBegining({curveElem(open, 1), true});
  regenerate();
  EXPECT_EQ(showPath(open), "(4,3,0)-(4,0,0)-(0,0,0)");

  BaseRailing& closed = addOnFloor(closedPolyline({a, b, c, d}));
  closed.setSketchBegining({curveElem(closed, 2), false});
  EXPECT_EQ(showPath(closed), "(4,3,0)-(0,3,0)-(0,0,0)-(4,0,0)-(4,3,0)");
  closed.setSketchBegining({curveElem(closed, 1), true});
  EXPECT_EQ(showPath(closed), "(4,3,0)-(4,0,0)-(0,0,0)-(0,3,0)-(4,3,0)");

  const DBViewPlan plan(&document, level);
  EXPECT_EQ(open.getSketchHelper()->getEditingSketchGraphics(plan)->numSubNodes(), 2);
  EXPECT_EQ(closed.getSketchHelper()->getEditingSketchGraphics(plan)->numSubNodes(), 3);

  ASSERT_EQ(redraw(open, {{c, d}, {b, c}}), ErrCode::ok);
  EXPECT_EQ(open.getSketchBegining(), (DirectedCurveElem{curveElem(open, 1), false}));
}

TEST_F(RailingPathTest, OverridesAreCheckedFirstAndDieWithTheirCurves) {
  BaseRailing& railing = add(polyline({a, b, c}));
  const ElementId first = curveElem(railing, 0), second = curveElem(railing, 1);
  EXPECT_THROW(
      railing.setRailCurveOverride(first, RailingHeightCorrectionOption::Custom, RailingSlopeOption::Enum(3), 1),
      ArgumentOutOfRangeException);
  EXPECT_EQ(railing.findRailCurveOverride(first), -1);
  EXPECT_THROW(railing.getSlopeOption(2), ArgumentOutOfRangeException);
  EXPECT_THROW(railing.getRailingPathCurveJoinOption(0), ArgumentOutOfRangeException);

  railing.setRailCurveOverride(first, RailingHeightCorrectionOption::Custom, RailingSlopeOption::Flat, 0.5);
  railing.setRailCurveConnectionOverride(first, second, RailingPathCurveJoinOption::ExtendRailsToMeet);
  railing.setRailCurveConnectionOverride(second, first, RailingPathCurveJoinOption::NoConnector);
  RailingPathCurveJoinOption::Enum option{};
  railing.getRailCurveConnectionOverride(first, second, option);
  EXPECT_EQ(option, RailingPathCurveJoinOption::NoConnector);

  railing.setLockedByRailing(RailIndex::Top, false);
  document.deleteElementAndChildren(second);
  EXPECT_EQ(railing.findRailCurveConnectionOverride(first, second), -1);
  EXPECT_EQ(railing.findRailCurveOverride(first), 0);
  EXPECT_EQ(railing.getContinuousRailOverride(RailIndex::Top), ContinuousRailOverride(false, false));
}

TEST_F(RailingPathTest, RisesByItsOffsetWithoutAHost) {
  BaseRailing& railing = add(polyline({a, b}));
  Trf up;
  up.setToTranslation({1, 0, 0.5});
  ASSERT_EQ(transformElements(document, {railing.getId()}, up), ErrCode::ok);
  EXPECT_EQ(show(railing.getPathLoop(false, true)), "(1,0,10)-(5,0,10)");
  EXPECT_DOUBLE_EQ(railing.getBaseHeight(), 10.5);
}

TEST_F(RailingPathTest, StaysLevel) {
  const BaseRailing& railing = add(polyline({a, b, c}));
  const GLine axis({0, 0, 10}, {1, 0, 10}), upright({0, 0, 10}, {0, 0, 11});
  for (const double angle : {0.5, pi / 2}) {
    EXPECT_NE(transformElements(document, {railing.getId()}, rotationAbout(axis, angle)), ErrCode::ok);
    EXPECT_EQ(show(railing.getPathLoop(false, true)), "(0,0,10)-(4,0,10)-(4,3,10)");
    EXPECT_DOUBLE_EQ(railing.getBaseHeight(), 10);
  }
  EXPECT_EQ(transformElements(document, {railing.getId()}, rotationAbout(upright, pi / 2)), ErrCode::ok);
  EXPECT_EQ(show(railing.getPathLoop(false, true)), "(0,0,10)-(0,4,10)-(-3,4,10)");
}

TEST_F(RailingPathTest, MovesOnceWithItsFloor) {
  BaseRailing& railing = addOnFloor(polyline({a, b}));
  EXPECT_TRUE(railing.is9XRailing());
  EXPECT_FALSE(railing.isParameterModifiable(ElementId(RailingParameter::baseLevel)));
  ASSERT_EQ(transformElements(document, {floor->getId()}, rotationAbout(GLine(b, b + zAxis), pi / 2)), ErrCode::ok);
  EXPECT_EQ(showPath(railing), "(4,-4,0)-(4,0,0)");

  Trf shift, mirror;
  shift.setToTranslation({1, 0, 0});
  ASSERT_EQ(transformElements(document, {floor->getId(), railing.getId()}, shift), ErrCode::ok);
  EXPECT_EQ(showPath(railing), "(5,-4,0)-(5,0,0)");
  mirror.setToMirror(a, {1, 0, 0});
  ASSERT_EQ(transformElements(document, {floor->getId(), railing.getId()}, mirror), ErrCode::ok);
  EXPECT_EQ(showPath(railing), "(-5,-4,0)-(-5,0,0)");
  EXPECT_TRUE(railing.isFlipped());
  EXPECT_TRUE(railing.computeTransformTrf().isIdentity());
  regenerate();
}

TEST_F(RailingPathTest, IsListedByTheGroundOnWhichItStands) {
  const auto addGround = [&] {
    const Arr<XYZ> points{{-9, -9, 10}, {19, -9, 10}, {0, 19, 11}};
    return document.get<SiteSurface>(document.addElement(makeOwner<SiteSurface>(&document, points)));
  };
  SiteSurface *first = addGround(), *second = addGround();
  BaseRailing& railing = add(polyline({a, b}));
  railing.setHostId(first->getId());
  railing.setHostId(second->getId());
  EXPECT_TRUE(first->getHostedRailings().empty());
  EXPECT_EQ(second->getHostedRailings(), Arr<ElementId>{railing.getId()});

  DLLAccess_AscendraDB& service = *DLLAccess_AscendraDB::getInstance();
  service.setRailingHostId(&document, railing.getId(), first->getId());
  service.setRailingHostId(&document, second->getId(), first->getId());
  EXPECT_TRUE(second->getHostedRailings().empty());
  EXPECT_EQ(first->getHostedRailings(), Arr<ElementId>{railing.getId()}) << "a surface is no railing";
}

}  // namespace
