// Which faces and curves of straight, spiral and winder runs the user can drag, and where their handles stand.
#include "Orbisk/Face.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/Vectors.h"
#include "Velkin/DBView.h"
#include "frame/Warn.h"
#include "layout/winder/WinderChains.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/editing/Handles.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsStraightRunCell.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace DebugModes {
// Read once, in RunEndFace::offer. While it is off, the inner face of a joined end can still be
// picked, but no handle is offered for it.
static DebugMode ECO_EnableRunHollowDotControl("ECO_EnableRunHollowDotControl", 3,
                                               "Show the hollow dot control at the joined ends of a run.");
}

namespace {

// The end indexes the array directly, so it must be 0 or 1: 0 asks for the component before the
// run, 1 for the one after it. Both flags start out false.
bool isJoinedAt(const StairsRun& run, int end) {
  bool hasNeighbour[2] = {};
  StairsRunAndLandingUtils::hasPrevAndNextComp(run.getDocAccess(), run.getId(), &hasNeighbour[0], &hasNeighbour[1]);
  return hasNeighbour[end];
}

// Half of the actual height above the bottom. A run from 2 with a height of 10 gives 7.
double getMiddleHeight(const StairsRun& run) { return run.getBottomElevation() + run.getActualHeight() / 2; }

// A face across an end of the run. The inner one changes the number of treads there, the outer one pushes the run.
struct RunEndFace {
  // 0 is the front, where the run starts, and 1 the back. isJoinedAt and getHandleHeightAtEnd take
  // the same number.
  int end;
  bool isOuter;

  // Compares pointers, not geometry, so the face must be the very object that the run returns.
  // Null is sorted out first, or it would match a reference face that the run doesn't have. Side,
  // top, bottom and center faces give an empty result, which callers use to go on to their next
  // case.
  static std::optional<RunEndFace> of(const StairsRun& run, const Face* face) {
    if (!face) return {};
    if (face == run.getFrontRefFace()) return RunEndFace{0, false};
    if (face == run.getBackRefFace()) return RunEndFace{1, false};
    if (face == run.getFronterRefFace()) return RunEndFace{0, true};
    if (face == run.getBackerRefFace()) return RunEndFace{1, true};
    return {};
  }

  // Takes only the place in plan from its caller and sets the height itself, so the handles of all
  // kinds of runs stand equally high at an end. An outer face gets an arrow along the normal of
  // its plane, reversed at end 1. False means that this end shows no handle.
  bool offer(const StairsRun& run, const Plane& plane, const XYZ& inPlan, ShapeHandleControlData* data) const {
    const XYZ position = atHeight(inPlan, run.getHandleHeightAtEnd(end));
    if (isOuter) return offerHandle(data, HandleKind::Arrow, position, end == 0 ? plane.getNorm() : -plane.getNorm());
    if (isJoinedAt(run, end))
      return DebugModes::ECO_EnableRunHollowDotControl.isOn() && offerHandle(data, HandleKind::HollowDot, position);
    // The free ends of a straight run have controls of their own.
    return !run.isStraightRun() && offerHandle(data, HandleKind::Dot, position);
  }

  // For runs whose location consists of lines: the handle stands where the line passes through the
  // face. A line that misses the plane, such as a parallel one, leaves no place for it, so the
  // result is false after a warning.
  bool offerOnLine(const StairsRun& run, const Plane& plane, const GLine& line, ShapeHandleControlData* data) const {
    const std::optional<XYZ> crossing = plane.intersectWithLine(line);
    return crossing ? offer(run, plane, *crossing, data) : warnAnd("location path didn't intersect with face", false);
  }
};

// The inner faces are picked at both ends, the outer ones just at free ends. RunEndFace::offer
// doesn't repeat this test for an outer face, so the arrow of a joined end is kept away here.
void addEndFacePicks(const StairsRun& run, crs::Set<Pick>& picks) {
  addHandlePick(run, run.getFrontRefFace(), picks);
  addHandlePick(run, run.getBackRefFace(), picks);
  if (!isJoinedAt(run, 0)) addHandlePick(run, run.getFronterRefFace(), picks);
  if (!isJoinedAt(run, 1)) addHandlePick(run, run.getBackerRefFace(), picks);
}

// Takes the first face of each side. A winder has one for each leg and therefore collects its
// sides itself.
void addEndAndSideFacePicks(const StairsRun& run, crs::Set<Pick>& picks) {
  addEndFacePicks(run, picks);
  addHandlePick(run, run.getLeftRefFace(0), picks);
  addHandlePick(run, run.getRightRefFace(0), picks);
}

// Null stands both for a missing face and for a surface that isn't a plane. Callers that must tell
// the two apart look at the face again.
const Plane* getPlaneOf(const Face* face) { return face ? as<Plane>(face->getSurface()) : nullptr; }

}  // namespace

// The far end stands at the full height. The start stands one riser up if the run begins with a
// riser, else at the bottom. With a bottom of 0, risers of 0.5 and a height of 5, the start gives
// 0.5 or 0 and the end 5.
double StairsRun::getHandleHeightAtEnd(int end) const {
  return m_bottomElevation + (end != 0 ? getActualHeight() : m_beginWithRiser ? getActualRiserHeight() : 0);
}

// -- All common runs

bool StairsCommonRunCell::getShapeHandleControlDataImpl(const ADocument*, const DBView*, const Pick&,
                                                        ShapeHandleControlData*) const {
  // The cells of straight, spiral and winder runs below have versions of their own; landing here
  // means that a kind of run lacks one.
  return warnAnd("Should not call this in StairsCommonRunCell", false);
}

void StairsCommonRunCell::getPicks4KnownShapeHandleCtrls(crs::Set<Pick>&) const {
  warn("Should not call this in StairsCommonRunCell");
}

// The ends of a run of lines move along them.
Err StairsCommonRunCell::getSpecialAllowedDir(const Pick* pick, XYZ& direction, bool* flag, const DBView*) const {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("where is the run?");
  // A spiral or sketched run is an ordinary case without a special direction, hence no warning,
  // unlike a missing run or tag.
  if (!run->isStraightRun() && !run->isWinderRun()) return ErrCode::notApplicable;
  if (getPickedTag(pick) == -1) return warnAnd("GeomRef has no tag!");
  const auto face = RunEndFace::of(*run, getPickedFace(pick));
  // An outer face moves the whole run, so it isn't bound to the direction of the first or last
  // line.
  if (!face || face->isOuter) return ErrCode::notApplicable;
  const auto lines = linesOf(m_baseLines);
  if (!lines || lines->empty()) return warnAnd("Unexpected location line type");
  // Both ends get the direction of the line itself, so at the start it isn't turned to point out
  // of the run. In a winder of three legs, end 0 takes the first line and end 1 the third.
  direction = (face->end == 0 ? lines->front() : lines->back()).getDirVec();
  if (flag) *flag = false;
  return ErrCode::ok;
}

// -- Straight runs

void StairsStraightRunCell::getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const {
  if (!getStairsRun()) return warn("pRun should not be NULL!");
  addEndAndSideFacePicks(*getStairsRun(), picks);
}

// Ends are tried before sides, and a face that is neither gives no handle. Each of these faces has
// to be planar, which is why the plane is fetched before the cases part.
bool StairsStraightRunCell::getShapeHandleControlDataImpl(const ADocument*, const DBView*, const Pick& pick,
                                                          ShapeHandleControlData* data) const {
  const StairsRun* run = getStairsRun();
  if (!run || getPickedTag(&pick) == -1) return warnAnd("No tag found!", false);
  const Face* face = getPickedFace(&pick);
  if (!face) return warnAnd("Where is the run face reference?", false);
  const Plane* plane = getPlaneOf(face);
  if (!plane) return warnAnd("Where is plane for the run face reference?", false);
  const Owner<GLine> location = getLocationLine();
  if (!location) return false;

  if (const auto endFace = RunEndFace::of(*run, face)) return endFace->offerOnLine(*run, *plane, *location, data);
  if (face != run->getLeftRefFace(0) && face != run->getRightRefFace(0)) return false;
  // The arrow points from the base line to the side, flattened so that a difference in height
  // can't tilt it. A side point (3, 2, 5) with its foot at (3, 0, 0) gives the direction (0, 2,
  // 0).
  const XYZ onSide = plane->getOrigin(), foot = getBaseLine()->closestPoint(onSide, true).point;
  return offerHandle(data, HandleKind::SideArrows, atHeight(onSide, getMiddleHeight(*run)), atHeight(onSide - foot, 0));
}

// -- Spiral runs

void StairsSpiralRunCell::getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const {
  const StairsRun* run = getStairsRun();
  if (!run) return warn("pRun should not be NULL!");
  addEndAndSideFacePicks(*run, picks);
  for (const Face* face : {run->getBottomRefFace(), run->getTopRefFace(), run->getCenterRefFace()})
    addHandlePick(*run, face, picks);
}

bool StairsSpiralRunCell::getShapeHandleControlDataImpl(const ADocument*, const DBView* view, const Pick& pick,
                                                        ShapeHandleControlData* data) const {
  const StairsRun* run = getStairsRun();
  const Face* face = run ? getPickedFace(&pick) : nullptr;
  if (!face || !getBaseHelix()) return false;

  // The point halfway along the base helix, lifted to half the height of the run. It is the place
  // of the center handle and the start from which the side handles are found.
  const XYZ middle = atHeight(getBaseHelix()->evaluate(0.5, true), getMiddleHeight(*run));
  // The center and the sides come before the search for a plane, since they needn't be planar;
  // further down they would end in the warning.
  if (face == run->getCenterRefFace()) return offerHandle(data, HandleKind::HollowDot, middle);
  if (face == run->getLeftRefFace(0) || face == run->getRightRefFace(0)) {
    // The projection may change the height, so it is put back. Both points then share one height
    // and the arrow lies level.
    const XYZ onSide = atHeight(face->projectPntToSurf(middle).point, middle.z);
    return offerHandle(data, HandleKind::SideArrows, onSide, onSide - middle);
  }

  const Plane* plane = getPlaneOf(face);
  if (!plane) return warnAnd("Where is the plane or surface for the run face reference?", false);
  const Owner<GCylindricalHelix> location = getLocationHelix();
  if (!location) return false;
  // A helix isn't intersected with the end plane as a line is; its end point is projected onto the
  // plane instead, which always gives a place.
  if (const auto endFace = RunEndFace::of(*run, face))
    return endFace->offer(*run, *plane, plane->projectPntToPlane(location->getEnd(endFace->end)), data);
  if (face != run->getTopRefFace() && face != run->getBottomRefFace()) return false;
  // The top and bottom handles are left out of floor plans. Without a view they are offered.
  if (view && view->getKind() == DBViewKind::FloorPlan) return false;
  return offerHandle(data, HandleKind::SideArrows, plane->getOrigin(), plane->getNorm());
}

// -- Winder runs

bool StairsWinderRunCell::isValidShapeControlRefFace(const Face* face) const {
  // Curved faces, such as those that round a corner, don't count as legs. The check stands first
  // because the face is used right after it.
  checks(FUNCTION_ID).notNull(face, "face");
  return face->isPlanar();
}

// Finds the leg by counting the planar faces of a side, the left side first. With a plane of tag
// 11, a cylinder of tag 12 and a plane of tag 13, tag 13 is leg 1 and tag 12 isn't found. Either
// output may be null, and both stay untouched when the result is false.
bool StairsWinderRunCell::isShapeControlSideFaceRef(int faceId, int* legIndex, bool* isLeft) const {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("bad arguments", false);
  for (bool left : {true, false}) {
    int leg = 0;
    for (const Owner<Face>& face : left ? run->getAllLeftRefFaces() : run->getAllRightRefFaces()) {
      if (!isValidShapeControlRefFace(face.get())) continue;
      if (face->getTag() == faceId) {
        if (legIndex) *legIndex = leg;
        if (isLeft) *isLeft = left;
        return true;
      }
      // Skipped faces don't get here, so a rounded corner doesn't shift the numbers of the legs
      // after it.
      ++leg;
    }
  }
  return false;
}

void StairsWinderRunCell::getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const {
  const StairsRun* run = getStairsRun();
  if (!run) return warn("pRun should not be NULL!");
  // A curve is picked by its id cast to int, and findLegOfLeftCurve casts the same way; the two
  // must stay alike. Corner curves are picked too, but find no leg later and so get no handle.
  if (const CurveLoop* left = run->getLeftBoundary2D())
    for (const auto& curve : left->getCurveArray()) addHandlePick(*run, static_cast<int>(curve->getId()), picks);
  addEndFacePicks(*run, picks);
  for (const OwnerArr<Face>* side : {&run->getAllLeftRefFaces(), &run->getAllRightRefFaces()})
    for (const Owner<Face>& face : *side)
      if (isValidShapeControlRefFace(face.get())) addHandlePick(*run, face.get(), picks);
}

// Of a side with more curves than legs every second one rounds a corner.
std::optional<int> StairsWinderRunCell::findLegOfLeftCurve(int curveId) const {
  // The run isn't tested here or in getHeightAtMiddleOfLeg, so callers must have done it.
  const CurveLoop* left = getStairsRun()->getLeftBoundary2D();
  if (!left || left->isEmpty())
    return warnAnd("Run face references don't match the boundaries, move controls is n/a!", std::nullopt);
  // Three legs with five curves give a stride of 2: curves 0, 2 and 4 are legs 0, 1 and 2, and the
  // corners 1 and 3 are passed over. Three curves give a stride of 1.
  const int stride = left->numCurves() > getBasePath().count() ? 2 : 1;
  for (int i = 0; i < left->numCurves(); i += stride)
    if (static_cast<int>(left->getCurve(i)->getId()) == curveId) return i / stride;
  return {};
}

std::optional<double> StairsWinderRunCell::getHeightAtMiddleOfLeg(int leg) const {
  Arr<int> counts;
  if (!getTreadNumsByLocationPathSeg(counts))
    return warnAnd("Failed to calculate the tread numbers by location path segment.", std::nullopt);
  if (!counts.isValidIndex(leg)) return warnAnd("Shape controls has no matched references.", std::nullopt);
  const StairsRun& run = *getStairsRun();
  // Counts the risers up to the middle of the leg, one less if the run doesn't begin with a riser.
  // Counts of 4 and 6 give leg 1 a value of 3 + 4 = 7, or 6 without the first riser; at 0.5 each
  // that is 3.5 or 3 above the bottom. The division is in double, so an odd count keeps its half.
  double risers = counts[leg] / 2. - !run.getBeginWithRiser();
  for (int i = 0; i < leg; ++i) risers += counts[i];
  return run.getBottomElevation() + risers * run.getActualRiserHeight();
}

bool StairsWinderRunCell::getShapeHandleControlDataImpl(const ADocument*, const DBView*, const Pick& pick,
                                                        ShapeHandleControlData* data) const {
  const StairsRun* run = getStairsRun();
  const int tag = getPickedTag(&pick);
  if (!run || tag == -1) return warnAnd("The pick has invalid tag!", false);
  if (!hasLegs()) return warnAnd("Unexpected location line number.", false);
  const auto location = linesOf(getLocationPath());
  // Legs are numbered by the base path but looked up in the location path, so both need the same
  // number of lines.
  if (!location || location->count() != getBasePath().count())
    return warnAnd("The size of location line is different with base path.", false);

  // Curves go first: their picks carry a curve id and lead to no face, so the face cases below
  // would drop them.
  if (const std::optional<int> leg = findLegOfLeftCurve(tag)) {
    const auto height = getHeightAtMiddleOfLeg(*leg);
    // The height is tested first, so the location line is evaluated only for a leg that has tread
    // counts.
    return height && offerHandle(data, HandleKind::Move, atHeight((*location)[*leg].evaluate(0.5, true), *height));
  }
  const Face* face = getPickedFace(&pick);
  const Plane* plane = getPlaneOf(face);
  if (!plane) {
    // No face and a cylinder, which rounds a corner, are expected and pass quietly. Other curved
    // surfaces are warned about. The result is false in all three cases.
    const bool hasFillets = face && as<CylSurf>(face->getSurface());
    return face && !hasFillets && warnAnd("Where is plane for the run face reference?", false);
  }
  if (const auto endFace = RunEndFace::of(*run, face))
    return endFace->offerOnLine(*run, *plane, endFace->end == 0 ? location->front() : location->back(), data);
  // What is left is a side face. It is found by its tag, and the leg then gives the height of the
  // arrow.
  int leg = 0;
  if (!isShapeControlSideFaceRef(tag, &leg, nullptr)) return false;
  const auto height = getHeightAtMiddleOfLeg(leg);
  return height && offerHandle(data, HandleKind::Arrow, atHeight(plane->getOrigin(), *height), plane->getNorm());
}
