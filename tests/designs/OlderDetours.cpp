#include "Tarvek/ParameterValue.h"
#include "Tarvek/Vectors.h"
#include "designs/DetourTools.h"
#include "fixtures/StairsSketcher.h"
#include "frame/BuiltInParameters.h"
#include "layout/RunBoundaryInfo.h"
#include "legacy/stairs/StairsAttributes.h"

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
             0.3);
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

MaybeChange turnOlderUpsideDown(const Situation& situation) {
  const auto flip = [](Stairs_Legacy& stairs) { stairs.flipStairsOrientation(); };
  return change<Stairs_Legacy>(theOlderStairs(situation.document, true), flip, flip);
}

}  // namespace

std::vector<Detour> olderDetours() {
  using enum Detour::Company;
  return {
      {"tread depth of an older stairs", changeTreadDepthOfOlder, MovesEnds},
      {"riser count of an older stairs", changeRiserCountOfOlder, Alone},
      {"offset of an older stairs at the ground", changeOffsetOfOlder<StairsParameter::baseLevelOffset>},
      {"offset of an older stairs at the top", changeOffsetOfOlder<StairsParameter::topLevelOffset>},
      {"width of an older stairs", changeWidthOfOlder},
      {"type of an older stairs", changeTypeOfOlder, MovesEnds},
      {"value of the type of an older stairs", changeValueOfType<Stairs_Legacy>},
      {"place of an older flight", moveRunLine, MovesEnds},
      {"riser of an older flight", moveRiser, MovesEnds},
      {"direction of an older stairs", turnOlderUpsideDown, LastBackFirst},
  };
}
