#include "Orbisk/Face.h"
#include "Tarvek/Vectors.h"
#include "Velkin/Controls.h"
#include "designs/changes/StairsParts.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"

// What is dragged of spirals and of the landings between flights.

namespace {

// About its axis, by treads.
XYZ turnAboutAxis(const StairsRun& run, const XYZ& point, double treads) {
  const auto& cell = *as<StairsSpiralRunCell>(run.getStairsRunCell());
  Trf turn;
  turn.setToRotationAtPoint(cell.getBasePoint(), zAxis, treads * cell.getAnglePerTread());
  return turn.transformPoint(point);
}

// An end by a tread, in plan or upwards. A side changes the radius, and comes back but for a hair.
MaybeChange dragEndOfSpiral(const Situation& situation) {
  const auto [run, choice] = choosePart<StairsRun>(situation);
  if (!run || !run->isSpiralRun() || theStairs(situation)->getMultistoryStairsId().isValid()) return {};
  const auto faces = {&StairsRun::getFrontRefFace,  &StairsRun::getBackRefFace,   &StairsRun::getFronterRefFace,
                      &StairsRun::getBackerRefFace, &StairsRun::getBottomRefFace, &StairsRun::getTopRefFace};
  const int end = choice % 2;
  const auto getFace = *(faces.begin() + choice % 6);
  const bool isLevel = choice % 6 > 3;
  const auto drag = [=](double treads) {
    return [=](StairsRun& it) {
      const Face* face = (it.*getFace)();
      if (!face) throw RefusedDesign("it is gone");
      const XYZ point = as<StairsSpiralRunCell>(it.getStairsRunCell())->getLocationHelix()->getEnd(end);
      const XYZ way = isLevel ? zAxis * (treads * it.getActualRiserHeight()) : turnAboutAxis(it, point, treads) - point;
      Pick handle(it.getId());
      handle.pushTag(face->getTag());
      refuseOn(transformPick(*it.getDocument(), handle, {.origin = way}));
    };
  };
  return change<StairsRun>(run, drag(1), drag(-1));
}

// A side outwards or a flight away from it, and back.
MaybeChange dragHandleOfLanding(const Situation& situation) {
  const auto [landing, choice] = choosePart<StairsLanding>(situation);
  if (!landing || !landing->getIsAutomatic()) return {};
  const auto& cell = *landing->getAutomaticLandingCell();
  crs::Set<Pick> handles;
  cell.getPicks4KnownShapeHandleCtrls(handles);
  std::vector<std::pair<Pick, XYZ>> shown;
  for (const Pick& handle : handles)
    if (ShapeHandleControlData control; cell.getShapeHandleData(handle, &control))
      shown.emplace_back(handle, asUnitOrZero(atHeight(control.arrow, 0)) * 0.25);
  if (shown.empty()) return {};
  const auto [handle, way] = shown[static_cast<std::size_t>(choice) % shown.size()];
  return shift(
      way, [handle = handle](ADocument& document, const Trf& by) { refuseOn(transformPick(document, handle, by)); });
}

// At little more than a right angle a landing ends soon at the corner of its flights, and has no depth beyond.
bool hasDepthAt(const StairsLanding& landing, double deeper) {
  const auto& cell = *landing.getAutomaticLandingCell();
  GLine outer(*cell.getUShapeOuterMiddleLine());
  outer.move(vecCross(cell.getUShapeOuterMiddleDragLine()->getDirVec(), zAxis) * deeper);
  int numLeft = 0, numRight = 0;
  return !landing.calculateLandingBoundary(cell.getUShapeInnerMiddleLine(), &outer, cell.getOffsets(), nullptr, nullptr,
                                           &numLeft, &numRight, nullptr, nullptr) &&
         std::max(numLeft, numRight) == 3;
}

MaybeChange deepenLanding(const Situation& situation) {
  const auto* landing = choosePart<StairsLanding>(situation).first;
  if (!landing || !landing->getIsAutomatic() || !landing->getAutomaticLandingCell()->isUShape() ||
      !hasDepthAt(*landing, 0.4))
    return {};
  const auto give = [](double depth) {
    return [=](StairsLanding& it) { refuseOn(it.getAutomaticLandingCellForWrite()->changeLandingDepth(depth)); };
  };
  const double depth = landing->getAutomaticLandingCell()->getLandingDepth();
  return change<StairsLanding>(landing, give(depth + 0.4), give(depth));
}

}  // namespace

std::vector<ChangeKind> handleChanges() {
  using enum ChangeKind::Company;
  return {
      {.name = "end of a spiral",
       .prepare = dragEndOfSpiral,
       .company = LastBackFirst,
       .isInEditMode = true,
       .mayLackRoom = true},
      {.name = "handle of a landing",
       .prepare = dragHandleOfLanding,
       .company = LastBackFirst,
       .isInEditMode = true,
       .mayLackRoom = true},
      {"depth of a landing", deepenLanding, LastBackFirst, true},
  };
}
