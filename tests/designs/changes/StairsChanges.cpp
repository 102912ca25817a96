#include "Orbisk/Face.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Command.h"
#include "Velkin/Controls.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "designs/changes/StairsParts.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingCellBase.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"

// Sizes, types and places of the stairs, and of its first and last parts.

namespace {

template <class T>
const T* findPart(const ADocument& document, bool last) {
  const std::vector<const T*> parts = findParts<T>(document);
  return parts.empty() ? nullptr : last ? parts.back() : parts.front();
}
const StairsRun* lastRun(const ADocument& document) { return findPart<StairsRun>(document, true); }
const StairsLanding* lastLanding(const ADocument& document) { return findPart<StairsLanding>(document, true); }

// -- Sizes

MaybeChange beginHigher(const Situation& situation) {
  return add(theStairs(situation), &StairsElement::getBaseLevelOffset, &StairsElement::setBaseLevelOffset, 0.25);
}

MaybeChange endLower(const Situation& situation) {
  return add(theStairs(situation), &StairsElement::getTopLevelOffset, &StairsElement::setTopLevelOffset, -0.2);
}

MaybeChange changeTreadDepth(const Situation& situation) {
  return add(theStairs(situation), &StairsElement::getActualTreadDepth, &StairsElement::setActualTreadDepth, 0.1);
}

// What a storey of a tower keeps of it is the riser height, which the old count does not set back at another height.
MaybeChange changeRiserCount(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  const MaybeChange change =
      add(stairs, &StairsElement::getDesiredNumberOfRisers, &StairsElement::setDesiredNumberOfRisers, 1);
  return stairs && stairs->getMultistoryStairsId().isValid() ? onlyUndone(change) : change;
}

// Between the last flight and the one before it, where the two turn back beside each other.
double findWell(const Design& design) {
  if (design.flights.size() < 2) return HUGE_VAL;
  const Flight &last = design.flights.back(), &before = design.flights.end()[-2];
  const XYZ ahead(std::cos(before.heading), std::sin(before.heading), 0);
  if (std::cos(last.heading - before.heading) > -0.9) return HUGE_VAL;
  return std::abs(vecCross2d(ahead, last.start - before.start)) - (last.width + before.width) / 2;
}

MaybeChange changeWidth(const Situation& situation) {
  const auto* run = lastRun(situation.document);
  if (!run || run->isSketchedRun()) return {};
  return add(run, &StairsRun::getActualRunWidth, &StairsRun::setActualRunWidthForAPI, findWidening(situation.design));
}

template <bool atTop>
MaybeChange changeEndRiser(const Situation& situation) {
  const auto* run = findPart<StairsRun>(situation.document, atTop);
  if (!run || !run->isStraightRun()) return {};
  return atTop ? toggle(run, &StairsRun::getEndWithRiser, &StairsRun::setEndWithRiser)
               : toggle(run, &StairsRun::getBeginWithRiser, &StairsRun::setBeginWithRiser);
}

// -- Types

// A storey takes the risers of its new type only with its next height.
MaybeChange changeType(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  if (!stairs || stairs->getMultistoryStairsId().isValid()) return {};
  const ElementId old = stairs->getTypeId();
  Arr<ElementId> others;
  for (const StairsType* type : situation.document.all<StairsType>())
    if (type->getId() != old) others.append(type->getId());
  const ElementId other = others[situation.choice % others.count()];
  return change<StairsElement>(
      stairs, [=](StairsElement& it) { refuseOn(it.changeTypeId(other)); },
      [=](StairsElement& it) { refuseOn(it.changeTypeId(old)); });
}

// Between precast flights and landings, where the flight ends with a tread.
MaybeChange cutNotches(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  const auto* run = lastRun(situation.document);
  if (!stairs || !run->isStraightRun() || stairs->getMultistoryStairsId().isValid() ||
      stairs->getStairsType()->getConstructionMethod() != StairsConstructionMethod::Precast)
    return {};
  const auto cut = [type = stairs->getTypeId(), id = run->getId(), begins = run->getBeginWithRiser()](bool notches) {
    return [=](StairsElement& it) {
      auto* last = it.getDocument()->get<StairsRun>(id);
      if (!last) throw RefusedDesign("it is gone");
      last->setBeginWithRiser(!notches && begins);
      if (!notches) return refuseOn(it.changeTypeId(type));
      giveOwnType<StairsType>(
          it, [](StairsType& own) { own.setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch); });
    };
  };
  return change<StairsElement>(stairs, cut(true), cut(false));
}

// -- Places

MaybeChange moveFlight(const Situation& situation) {
  const Design& design = situation.design;
  const auto* run = lastRun(situation.document);
  if (!run || design.flights.size() < 2) return {};
  return shift(findWayUp(design, design.flights.back()) * 0.4, [id = run->getId()](ADocument& document, const Trf& by) {
    refuseOn(transformElements(document, {id}, by));
  });
}

// By the arrow at an end, as far as a tread is deep.
template <bool atTop>
MaybeChange dragEnd(const Situation& situation) {
  const Design& design = situation.design;
  const auto* run = findPart<StairsRun>(situation.document, atTop);
  if (!run || !run->isStraightRun()) return {};
  const XYZ ahead = findWayUp(design, atTop ? design.flights.back() : design.flights.front());
  // A longer flight would take a riser from the next one, and a winder may have none to spare.
  const auto isWinder = [](const StairsRun* each) { return each->isWinderRun(); };
  const bool becomesShorter = atTop && std::ranges::any_of(situation.document.all<StairsRun>(), isWinder);
  const XYZ way = ahead * run->getActualTreadDepth() * (becomesShorter ? -1 : 1);
  return shift(way, [id = run->getId()](ADocument& document, const Trf& by) {
    const StairsRun& dragged = *document.get<StairsRun>(id);
    Pick arrow(id);
    arrow.pushTag((atTop ? dragged.getBackerRefFace() : dragged.getFronterRefFace())->getTag());
    refuseOn(transformPick(document, arrow, by));
  });
}

// The edge of a landing.
MaybeChange dragEdge(const Situation& situation) {
  const auto* landing = lastLanding(situation.document);
  if (!landing) return {};
  crs::Set<Pick> handles;
  landing->getLandingCell()->getPicks4KnownShapeHandleCtrls(handles);
  if (handles.empty()) return {};
  const XYZ way = (findWayUp(situation.design, situation.design.flights.front()) + XYZ(0.1, 0.2, 0)) * 0.3;
  const Pick handle = handles[situation.choice % handles.count()];
  const auto drag = [handle](ADocument& document, const Trf& by) { refuseOn(transformPick(document, handle, by)); };
  std::optional<Change> change = shift(way, drag);
  // One that stops at a flight on its way in would come out farther than it was.
  change->make = [=, id = landing->getId()](ADocument& document) {
    const auto read = [&] {
      ShapeHandleControlData data;
      const auto* cell = document.get<StairsLanding>(id)->getAutomaticLandingCell();
      const bool isShown =
          cell && !cell->isPrevOrNextDragHandleLine(handle.last()->getTag()) && cell->getShapeHandleData(handle, &data);
      return isShown ? std::optional(data) : std::nullopt;
    };
    const auto before = read();
    drag(document, {.origin = way});
    catchUp(&document);
    const auto after = before ? read() : std::nullopt;
    if (!after) return;
    const double wanted = vecDot(way, before->arrow),
                 outwards = vecDot(after->position - before->position, before->arrow);
    if (wanted < 0 && outwards > wanted + drawingTolerance) throw RefusedDesign("it stops at a flight");
  };
  return change;
}

// By a riser, however high it is by then.
MaybeChange raiseLanding(const Situation& situation) {
  const auto raise = [](int risers) {
    return [=](StairsLanding& landing) {
      landing.setRelativeBaseElevation(landing.getRelativeBaseElevation() +
                                       risers * landing.getStairs()->getActualRiserHeight());
    };
  };
  return change<StairsLanding>(lastLanding(situation.document), raise(1), raise(-1));
}

MaybeChange turnUpsideDown(const Situation& situation) {
  const auto flip = [](StairsElement& stairs) { stairs.flip(stairs.getDocument()); };
  return change<StairsElement>(theStairs(situation), flip, flip);
}

// One that lies between others, in the sketch of a flight.
MaybeChange moveRiserOfDrawnFlight(const Situation& situation) {
  const auto* run = lastRun(situation.document);
  if (!run || !run->isSketchedRun()) return {};
  const ElementId sketchId = run->getSketchId();
  Arr<ElementId> risers;
  for (const ElementId line : situation.document.get<Sketch>(sketchId)->getAllElements())
    if (StairsCurveData::getStairsCurveType(*situation.document.getElement(line)) == StairsCurveData::Riser)
      risers.append(line);
  if (risers.count() < 3) return {};
  const ElementId riser = risers[1 + situation.choice % (risers.count() - 2)];
  const auto [left, right] = situation.document.get<CurveElem>(riser)->getGeomCurve()->getEnds();
  return shift(asUnitOrZero(vecCross(zAxis, right - left)) * 0.1, [=](ADocument& document, const Trf& by) {
    Sketch& sketch = *document.get<Sketch>(sketchId);
    sketch.startEditing();
    refuseOn(transformElements(document, {riser}, by));
    refuseOn(sketch.finishEditing());
  });
}

// -- One-way ones

template <class T>
MaybeChange deletePart(const Situation& situation) {
  return deleteIt(choosePart<T>(situation).first);
}

MaybeChange convertToSketch(const Situation& situation) {
  const auto* run = lastRun(situation.document);
  if (!run || !run->canConvertToSketchedRun()) return {};
  return change<StairsRun>(run, [](StairsRun& it) { refuseOn(it.convertToSketched(it.getDocument())); });
}

}  // namespace

// A well that closes takes its railing with it.
double findWidening(const Design& design) { return findWell(design) > 0.3 ? 0.3 : -0.3; }

std::vector<ChangeKind> stairsChanges() {
  using enum ChangeKind::Company;
  return {
      {"offset at the ground", beginHigher},
      {"offset at the top", endLower},
      {"tread depth", changeTreadDepth, MovesEnds},
      {"riser count", changeRiserCount, LastBackFirst},
      {.name = "width", .prepare = changeWidth, .isInEditMode = true, .mayLackRoom = true},
      {"riser at the end", changeEndRiser<true>, LastBackFirst, true},
      {"riser at the beginning", changeEndRiser<false>, LastBackFirst, true},
      {.name = "type", .prepare = changeType, .changesNosings = true},
      {.name = "value of the type", .prepare = changeValueOfType<StairsElement>, .changesNosings = true},
      {.name = "value of the type of flights", .prepare = changeValueOfType<StairsRun>, .changesNosings = true},
      {"value of the type of landings", changeValueOfType<StairsLanding>},
      {"value of the type of supports", changeValueOfType<StairsSupport>},
      {"notches", cutNotches, MovesEnds, true},
      {.name = "place of a flight",
       .prepare = moveFlight,
       .company = MovesEnds,
       .isInEditMode = true,
       .mayLackRoom = true},
      {"top", dragEnd<true>, MovesEnds, true},
      {"foot", dragEnd<false>, MovesEnds, true},
      {.name = "edge of a landing",
       .prepare = dragEdge,
       .company = MovesEnds,
       .isInEditMode = true,
       .mayLackRoom = true},
      {.name = "height of a landing",
       .prepare = raiseLanding,
       .company = MovesEnds,
       .isInEditMode = true,
       .mayLackRoom = true},
      {.name = "drawn riser",
       .prepare = moveRiserOfDrawnFlight,
       .company = MovesEnds,
       .isInEditMode = true,
       .mayLackRoom = true},
      {"direction", turnUpsideDown, LastBackFirst},
      {.name = "number of landings",
       .prepare = deletePart<StairsLanding>,
       .company = Alone,
       .isInEditMode = true,
       .leavesGaps = true},
      {.name = "number of flights",
       .prepare = deletePart<StairsRun>,
       .company = Alone,
       .isInEditMode = true,
       .leavesGaps = true},
      {.name = "number of supports",
       .prepare = deletePart<StairsSupport>,
       .company = Alone,
       .isInEditMode = true,
       .leavesGaps = true,
       .mayLackRoom = true},
      {"kind of flight", convertToSketch, Alone, true},
  };
}
