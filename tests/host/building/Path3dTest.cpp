/*
 * Checks how a path of joined curves is ordered into loops and how it follows edits, undo,
 * copying, loading, splitting and deletion. The fixture builds a path owned by a reader element,
 * which depends on the path and writes its loops into a string each time it regenerates. Tests
 * change curves or planes inside edit() and then compare that string, so a pass shows both that
 * the geometry is right and that the change reached the dependent element. Two small cell and data
 * classes supply the behaviour for joins that come apart and for ends resting inside other curves.
 */
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/MultiPlaneJoinData.h"
#include "Velkin/Path3d.h"
#include "Velkin/RefPlane.h"
#include "Velkin/SketchPlane.h"
#include "Velkin/UserElemCurveData.h"
#include "host/building/Building.h"

// Reads its path in a step, as a rail does.
class PathReader : public Element {
  RUNTIME_CLASS(PathReader, Element)
 public:
  using Element::Element;
  ElementId pathId;
  AString seen;

  // This dependency makes a change of the path regenerate the reader; without it the text would go
  // stale.
  void getParentsAtomic(Arr<Atom>& parents) const override { parents.append(Atom(AtomKind::path3d, pathId)); }
  bool isAtomic() const override { return true; }
  Err regenAtomic() override {
    std::string text;
    for (const Owner<CurveLoop>& loop : getOther<Path3d>(pathId)->getCurveLoops()) text += "[" + show(loop) + "]";
    // The text goes through changeField rather than plain assignment; the tests rely on undo
    // bringing the old text back.
    changeField(seen, AString(text.c_str()));
    return ErrCode::ok;
  }
  // The reader has no geometry of its own, so a move is passed on to its path.
  Err move(const XYZ& vector, Arr<Atom>* atoms) override { return getOtherElement(pathId)->move(vector, atoms); }
};
RUNTIME_CLASS_IMPL(PathReader, 1, makeADDEntry("pathId", &Self::pathId), makeADDEntry("seen", &Self::seen))

// Closes each gap by a line.
class BridgingJoins : public MultiPlaneJoinData {
  RUNTIME_CLASS(BridgingJoins, MultiPlaneJoinData)
 public:
  // Holds ids and ends instead of curves, and looks the curves up in run(), so the line spans the
  // gap as it stands at that time.
  struct Bridge : AfterExecutionCallback {
    Bridge(ElementId pathId, CDJoin join) : pathId(pathId), join(join) {}
    Err run(ADocument* document) override {
      const auto at = [&](EndInfo end) { return document->get<CurveElem>(end.id)->getGeomCurve()->getEnd(end.end); };
      auto line = makeOwner<GLine>(at(join.first), at(join.second));
      const ElementId id = document->addElement(makeOwner<CurveElem>(document, std::move(line), pathId, ElementId()));
      // The negation turns a nonzero result into 0, which stands for success in an Err.
      return !document->get<Path3d>(pathId)->addPath3dMember(*document->getElement(id));
    }
    ElementId pathId;
    CDJoin join;
  };
  // The cell sits on a curve, so its element is cast to CurveElem to find the path.
  ElementId getJoinsPath3dId() const override { return as<CurveElem>(getElement_())->getPath3dId(); }
  Owner<AfterExecutionCallback> makeJoinsCallback(const Arr<CDJoin>& joins) const override {
    // One bridge is made, for the first join; further entries in joins are not looked at.
    return makeOwner<Bridge>(getJoinsPath3dId(), joins[0]);
  }
};
RUNTIME_CLASS_IMPL(BridgingJoins, 1)

class RestingData : public UserElemCurveData {
  RUNTIME_CLASS(RestingData, UserElemCurveData)
 public:
  // Lets autoJoin attach an end of this curve to the inside of another curve, not just to its
  // ends.
  AutojoinType autojoinType() const override { return AutojoinType::AlsoInside; }
};
RUNTIME_CLASS_IMPL(RestingData, 1)

namespace {
// A flight and a landing; the extension before them is added last and lies on a reference plane.
class Paths : public Building {
 protected:
  Paths() {
    edit([&] {
      rail = add<PathReader>();
      path = add<Path3d>(rail->getId());
      rail->pathId = path->getId();
      plane = add<RefPlane>(Plane({-1, 0, 0}, zAxis, {0, 1, 0}, {0, 0, 3}));
      // Makes deletePicks refuse the plane, while deleting the reader can still take it along.
      plane->setDeletionByUserAllowed(false);
      auto* sketchPlane = add<SketchPlane>(newGeomOnPlaneRef(GeomRef(plane->getId(), plane->getRefFaceId())));
      path->addPath3dMember(*sketchPlane);
      path->addPath3dMember(*plane);
      flight = addCurve({0, 0, 3}, {8, 0, 7});
      landing = addCurve({8, 0, 7}, {8, 4, 7});
      // Added last, yet it comes first in asBuilt: a loop follows the points where curves meet,
      // not the order of adding.
      addCurve({-1, 0, 3}, {0, 0, 3}, sketchPlane->getId());
    });
  }
  // Creating a curve with the path's id is followed by addPath3dMember, which enters it in the
  // path. Without a planeId the curve lies on no sketch plane.
  CurveElem* addCurve(const XYZ& from, const XYZ& to, ElementId planeId = invalidElementId) {
    auto* curve = add<CurveElem>(makeOwner<GLine>(from, to), path->getId(), planeId);
    path->addPath3dMember(*curve);
    return curve;
  }
  std::string seen() const { return rail->seen.c_str(); }

  static constexpr const char* asBuilt = "[(-1,0,3)-(0,0,3)-(8,0,7)-(8,4,7)]";
  PathReader* rail = nullptr;
  Path3d* path = nullptr;
  RefPlane* plane = nullptr;
  CurveElem *flight = nullptr, *landing = nullptr;
};

TEST_F(Paths, FollowEditsUndoCopyAndLoad) {
  EXPECT_EQ(seen(), asBuilt);
  // Curve 1 is the second one in the loop, after the extension, hence the flight.
  EXPECT_EQ(path->curveTagToElemId(static_cast<int>(path->getCurveLoops()[0]->getCurve(1)->getId())), flight->getId());
  EXPECT_FALSE(path->curveTagToElemId(1).isValid()) << "the sketch plane";

  // The plane's first axis turns from (-1, 0, 0) to (0, 1, 0), so the extension's free end goes
  // from (-1, 0, 3) to (0, 1, 3) while the end at the origin stays.
  edit([&] { plane->acquireSurface(Plane({0, 1, 0}, zAxis, {1, 0, 0}, {0, 0, 3})); });
  EXPECT_EQ(seen(), "[(0,1,3)-(0,0,3)-(8,0,7)-(8,4,7)]");
  edit([&] { document.deleteElementAndChildren(flight->getId()); });
  // Without the flight the two remaining curves no longer touch and form a loop each.
  EXPECT_EQ(seen(), "[(8,0,7)-(8,4,7)][(0,1,3)-(0,0,3)]");
  // One undo for the deletion, one for the turned plane.
  document.undo();
  document.undo();
  EXPECT_EQ(seen(), asBuilt);

  // Pasting the reader brings a path of its own: moving the copy must leave the first reader's
  // text alone.
  auto* copy = document.get<PathReader>(paste(*rail, Trf()));
  edit([&] { copy->move({0, 10, 1}, nullptr); });
  EXPECT_EQ(seen(), asBuilt);
  const std::unique_ptr<ADocument> loaded = reloaded();
  EXPECT_EQ(show(loaded->get<Path3d>(copy->pathId)->getCurveLoops()[0]), "(-1,10,4)-(0,10,4)-(8,10,8)-(8,14,8)");

  edit([&] {
    EXPECT_FALSE(deletePicks(document, {Pick(plane->getId())}));
    EXPECT_TRUE(deletePicks(document, {Pick(rail->getId()), Pick(copy->getId())}));
  });
  EXPECT_EQ(document.elements().size(), 2u) << "the levels";
}

TEST_F(Paths, AJoinThatComesApartIsLeftToItsCell) {
  edit([&] {
    landing->attachToElem(0, *flight, 1);
    landing->addCell(makeOwner<BridgingJoins>());
    // Lifting the landing by 1 tears the joint at (8, 0, 7); the cell fills it with a line up to
    // (8, 0, 8).
    transformElements(document, {landing->getId()}, shiftBy({0, 0, 1}));
  });
  EXPECT_EQ(seen(), "[(-1,0,3)-(0,0,3)-(8,0,7)-(8,0,8)-(8,4,8)]");
}

TEST_F(Paths, ASplitCurveHandsItsFarJointOn) {
  ElementId rest;
  edit([&] {
    landing->attachToElem(0, *flight, 1);
    // The point is about 0.1 from the flight's start, less than the 0.5 passed, so the split is
    // refused.
    EXPECT_EQ(flight->splitElem({0.1, 0, 3}, 0.5, &rest), ErrCode::badArgument);
    // The point is 1 off the line; the cut falls at its foot, (4, 0, 5).
    EXPECT_EQ(flight->splitElem({4, 1, 5}, 0.5, &rest), 0);
    // Moving the landing must now drag the end of the new piece, since the joint went over to it.
    CDUtil::setLineEnds(*landing, {9, 0, 7}, {9, 4, 7});
  });
  EXPECT_EQ(seen(), "[(-1,0,3)-(0,0,3)-(4,0,5)-(9,0,7)-(9,4,7)]");
  EXPECT_TRUE(flight->getCurveDriver()->isAttachedAtEndToOtherControl(1, rest, 0));
}

TEST_F(Paths, AnEndRestsInsideACurveUntilItIsMovedOff) {
  CurveElem* spur = nullptr;
  ElementId rest;
  const auto restsOn = [&](ElementId id) {
    return spur->getCurveDriver()->isAttachedAtEndToOtherControl(0, id, EndInfo::inside);
  };
  edit([&] {
    (spur = addCurve({8, 3, 7}, {12, 3, 7}))->setUserData(makeOwner<RestingData>());
    EXPECT_EQ(autoJoin(&document, true, {spur->getId(), landing->getId()}), 0);
    // The spur rests at y = 3 and the cut is at y = 2, so the new piece holds the resting point
    // and must take over the attachment.
    landing->splitElem({8, 2, 7}, 0, &rest);
    transformElements(document, {rest}, shiftBy({1, 0, 0}));
    // A shift along the carrying curve slides the end from y = 3 to 3.5 without detaching it.
    transformElements(document, {spur->getId()}, shiftBy({0, 0.5, 0}));
  });
  EXPECT_TRUE(restsOn(rest) && !restsOn(landing->getId()));
  EXPECT_EQ(show(spur->getGeomCurve()->getEnd(0)), "(9,3.5,7)");
  edit([&] {
    // This shift leads away from the carrying curve, from x = 9 to 10, and detaches the end; the
    // shift of rest that follows must not pull it.
    transformElements(document, {spur->getId()}, shiftBy({1, 0, 0}));
    transformElements(document, {rest}, shiftBy({-3, 0, 0}));
  });
  EXPECT_FALSE(restsOn(rest));
  EXPECT_EQ(show(spur->getGeomCurve()->getEnd(0)), "(10,3.5,7)");
}

TEST_F(Paths, TheProfilePlaneStandsAtTheStartOfItsCurve) {
  ProfileRefPlane* profile = nullptr;
  // The default plane is replaced by one at the landing's start, with the landing's direction as
  // normal.
  edit([&] { (profile = add<ProfileRefPlane>(Plane()))->setCurveElemId(landing->getId()); });
  EXPECT_EQ(show(profile->getPlane().getOrigin()) + show(profile->getPlane().getNorm()), "(8,0,7)(0,1,0)");
}
}  // namespace
