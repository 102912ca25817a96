#include "Tarvek/ParameterValue.h"
#include "Tarvek/Vectors.h"
#include "Velkin/Level.h"
#include "designs/changes/ChangeTools.h"
#include "fixtures/StairsSketcher.h"
#include "frame/BuiltInParameters.h"
#include "layout/RunBoundaryInfo.h"
#include "legacy/stairs/StairsAttributes.h"

// Older stairs and ramps, which are one sketch.

namespace {

const Stairs_Legacy* theOlderStairs(const ADocument& document, bool mayBeRamp = false) {
  const auto* stairs = lastOf<Stairs_Legacy>(document);
  return stairs && (mayBeRamp || !stairs->isARamp()) ? stairs : nullptr;
}

MaybeChange enter(const Stairs_Legacy* stairs, std::int64_t parameter, const ParameterValue& value) {
  if (!stairs) return {};
  const ElementId id(parameter);
  const ParameterValue old = *stairs->getParameterValue(id);
  return change<Stairs_Legacy>(
      stairs, [=](Stairs_Legacy& it) { it.setParameterValue(id, value); },
      [=](Stairs_Legacy& it) { it.setParameterValue(id, old); });
}

MaybeChange changeTreadDepthOfOlder(const Situation& situation) {
  return enter(theOlderStairs(situation.document), StairsParameter::actualTreadDepth,
               DoubleParameterValue(situation.design.treadDepth + 0.1));
}

MaybeChange changeRiserCountOfOlder(const Situation& situation) {
  return enter(theOlderStairs(situation.document), LegacyStairsParameter::desiredNumberOfRisers,
               IntegerParameterValue(situation.design.numRisers + 1));
}

template <std::int64_t parameter>
MaybeChange changeOffsetOfOlder(const Situation& situation) {
  return enter(theOlderStairs(situation.document, true), parameter, DoubleParameterValue(0.2));
}

MaybeChange changeWidthOfOlder(const Situation& situation) {
  return add(theOlderStairs(situation.document, true), &Stairs_Legacy::getTreadWidth, &Stairs_Legacy::setTreadWidth,
             findWidening(situation.design));
}

// It takes the tread depth of its new type, so that one of its own does not come back.
MaybeChange changeTypeOfOlder(const Situation& situation) {
  const auto* stairs = theOlderStairs(situation.document, true);
  const auto* present = stairs ? stairs->getOther<StairsAttributes>(stairs->getTypeId()) : nullptr;
  if (present && !doublesAlmostEqual(stairs->getTreadDepth(), present->getMinTreadDepth())) return {};
  return exchangeType<ElementType>(stairs, [](ElementType& type) {
    if (auto* stairs = as<StairsAttributes>(&type)) stairs->setMinTreadDepth(stairs->getMinTreadDepth() + 0.1);
  });
}

// In the sketch.
MaybeChange moveLine(ElementId line, const XYZ& way) {
  return shift(way, [=](ADocument& document, const Trf& by) {
    auto& stairs = *lastOf<Stairs_Legacy>(document);
    stairs.getSketch()->startEditing();
    refuseOn(transformElements(document, {line}, by));
    refuseOn(StairsSketcher(stairs).finish());
  });
}

MaybeChange moveRunLine(const Situation& situation) {
  const auto* stairs = theOlderStairs(situation.document, true);
  if (!stairs || stairs->getNumRuns() < 2) return {};
  return moveLine(stairs->getPrevRunId(), findWayUp(situation.design, situation.design.flights.back()) * 0.4);
}

// The end of the last one is dragged by a tread.
MaybeChange drawFlightLonger(const Situation& situation) {
  const auto* stairs = theOlderStairs(situation.document);
  const auto* line =
      stairs && stairs->getNumRuns() ? situation.document.get<CurveElem>(stairs->getPrevRunId()) : nullptr;
  if (!line || !as<GLine>(line->getGeomCurve())) return {};
  const auto [start, end] = line->getGeomCurve()->getEnds();
  const auto draw = [id = line->getId(), start](const XYZ& to) {
    return [=](Stairs_Legacy& it) {
      it.getSketch()->startEditing();
      CDUtil::setLineEnds(*it.getOther<CurveElem>(id), start, to);
      refuseOn(StairsSketcher(it).finish());
    };
  };
  return change<Stairs_Legacy>(stairs, draw(end + asUnitOrZero(end - start) * stairs->getTreadDepth()), draw(end));
}

// One that lies between others, in a straight flight.
MaybeChange moveRiser(const Situation& situation) {
  const auto* stairs = theOlderStairs(situation.document);
  if (!stairs || stairs->getNumRuns() == 0) return {};
  const RunBoundaryInfo& run = *stairs->getRunInfo(situation.choice % stairs->getNumRuns());
  const Arr<ElementId>& risers = run.m_orderedRiserIds;
  const auto* line = situation.document.get<CurveElem>(run.m_runId);
  if (risers.count() < 3 || !line || !as<GLine>(line->getGeomCurve())) return {};
  const ElementId riser = risers[1 + situation.choice % (risers.count() - 2)];
  const auto [left, right] = situation.document.get<CurveElem>(riser)->getGeomCurve()->getEnds();
  return moveLine(riser, asUnitOrZero(vecCross(zAxis, right - left)) * 0.1);
}

// The side of a flight or landing.
const CurveElem* someBoundary(const Situation& situation) {
  const auto* stairs = theOlderStairs(situation.document, true);
  if (!stairs) return nullptr;
  const Arr<CurveElem*> lines = stairs->getSketchLines(StairsCurveData::Boundary);
  const CurveElem* line = lines[situation.choice % lines.count()];
  return as<GLine>(line->getGeomCurve()) ? line : nullptr;
}

// Risers that were drawn to end a hair beside it end on it afterwards. It no longer follows the width of its flight,
// unless it comes to lie just where that has its side.
MaybeChange moveBoundary(const Situation& situation) {
  const CurveElem* line = situation.design.place.roundedTo > 0 ? nullptr : someBoundary(situation);
  if (!line) return {};
  const auto [start, end] = line->getGeomCurve()->getEnds();
  return moveLine(line->getId(), asUnitOrZero(vecCross(zAxis, end - start)) * 0.17);
}

MaybeChange raiseStringer(const Situation& situation) {
  const CurveElem* line = someBoundary(situation);
  const auto* stairs = theOlderStairs(situation.document, true);
  if (!line || !stairs->hasAnyStringers()) return {};
  int slopeType = 0;
  double old = 0;
  stairs->getStringerCurveOverride(line->getId(), &slopeType, &old);
  const auto raise = [id = line->getId()](double height) {
    return [=](Stairs_Legacy& it) {
      it.getSketch()->startEditing();
      it.setStringerCurveOverride(id, 0, height);
      refuseOn(StairsSketcher(it).finish());
    };
  };
  return change<Stairs_Legacy>(stairs, raise(old + 0.2), raise(old));
}

template <std::int64_t parameter>
MaybeChange toggleLabel(const Situation& situation) {
  const auto* stairs = theOlderStairs(situation.document, true);
  if (!stairs) return {};
  return enter(stairs, parameter, IntegerParameterValue(!stairs->getParameterValue(ElementId(parameter))->asInteger()));
}

// On the storey above, for which there is a level meanwhile.
MaybeChange repeatOlder(const Situation& situation) {
  const auto* stairs = theOlderStairs(situation.document);
  if (!stairs || stairs->getMultistoryTopId().isValid()) return {};
  const double roof = stairs->getMaxHeight() + stairs->getHeight();
  return change<Stairs_Legacy>(
      stairs,
      [=](Stairs_Legacy& it) {
        it.setMultistoryTopId(it.getDocument()->addElement(makeOwner<Level>(it.getDocument(), roof)));
      },
      [](Stairs_Legacy& it) {
        const ElementId level = it.getMultistoryTopId();
        it.setMultistoryTopId(invalidElementId);
        it.getDocument()->deleteElementAndChildren(level);
      });
}

MaybeChange turnOlderUpsideDown(const Situation& situation) {
  const auto flip = [](Stairs_Legacy& stairs) { stairs.flipStairsOrientation(); };
  return change<Stairs_Legacy>(theOlderStairs(situation.document, true), flip, flip);
}

}  // namespace

std::vector<ChangeKind> olderChanges() {
  using enum ChangeKind::Company;
  return {
      {"tread depth of an older stairs", changeTreadDepthOfOlder, MovesEnds},
      {"riser count of an older stairs", changeRiserCountOfOlder, Alone},
      {"offset of an older stairs at the ground", changeOffsetOfOlder<StairsParameter::baseLevelOffset>},
      {"offset of an older stairs at the top", changeOffsetOfOlder<StairsParameter::topLevelOffset>},
      {"width of an older stairs", changeWidthOfOlder},
      {"type of an older stairs", changeTypeOfOlder, MovesEnds},
      {"value of the type of an older stairs", changeValueOfType<Stairs_Legacy>},
      {"place of an older flight", moveRunLine, MovesEnds},
      {"length of an older flight", drawFlightLonger, Alone},
      {"riser of an older flight", moveRiser, MovesEnds},
      {"boundary of an older stairs", moveBoundary, LastBackFirst},
      {"stringer of an older stairs", raiseStringer},
      {"upper label of an older stairs", toggleLabel<LegacyStairsParameter::showUpLabel>},
      {"lower label of an older stairs", toggleLabel<LegacyStairsParameter::showDownLabel>},
      {"storeys of an older stairs", repeatOlder},
      {"direction of an older stairs", turnOlderUpsideDown, LastBackFirst},
  };
}
