#include "designs/Detours.h"

#include "Tarvek/Vectors.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/Level.h"
#include "designs/Building.h"
#include "fixtures/OlderStairs.h"
#include "frame/BuiltInParameters.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRun.h"

namespace {

using WayBack = std::function<void()>;

// Null for a document without one.
template <class T>
T* lastOf(const ADocument& document) {
  const Arr<T*> all = document.all<T>();
  return all.count() ? all[all.count() - 1] : nullptr;
}

template <class T, class Value>
WayBack change(T* element, Value (T::*get)() const, void (T::*set)(Value), Value change) {
  if (!element) return {};
  const Value old = (element->*get)();
  (element->*set)(old + change);
  return [=] { (element->*set)(old); };
}

WayBack changeParameter(Stairs_Legacy& stairs, std::int64_t parameter, const ParameterValue& value) {
  const auto old = std::make_shared<Owner<ParameterValue>>(stairs.getParameterValue(ElementId(parameter)));
  stairs.setParameterValue(ElementId(parameter), value);
  return [=, &stairs] { stairs.setParameterValue(ElementId(parameter), **old); };
}

WayBack changeStorey(ADocument& document, const Design&) {
  return change(lastOf<Level>(document), &Level::getElevation, &Level::setElevation, 0.3);
}

WayBack changeTreadDepth(ADocument& document, const Design& design) {
  if (auto* stairs = lastOf<Stairs_Legacy>(document); stairs && !stairs->isARamp())
    return changeParameter(*stairs, StairsParameter::actualTreadDepth, DoubleParameterValue(design.treadDepth + 0.1));
  return change(lastOf<StairsElement>(document), &StairsElement::getActualTreadDepth,
                &StairsElement::setActualTreadDepth, 0.1);
}

WayBack changeRiserCount(ADocument& document, const Design& design) {
  if (auto* stairs = lastOf<Stairs_Legacy>(document); stairs && !stairs->isARamp())
    return changeParameter(*stairs, LegacyStairsParameter::desiredNumberOfRisers,
                           IntegerParameterValue(design.numRisers + 1));
  return change(lastOf<StairsElement>(document), &StairsElement::getDesiredNumberOfRisers,
                &StairsElement::setDesiredNumberOfRisers, 1);
}

// Between the last flight and the one before it, where the two turn back beside each other.
double findWell(const Design& design) {
  if (design.flights.size() < 2) return HUGE_VAL;
  const Flight &last = design.flights.back(), &before = design.flights.end()[-2];
  const XYZ ahead(std::cos(before.heading), std::sin(before.heading), 0);
  if (std::cos(last.heading - before.heading) > -0.9) return HUGE_VAL;
  return std::abs(vecCross2d(ahead, last.start - before.start)) - (last.width + before.width) / 2;
}

WayBack changeWidth(ADocument& document, const Design& design) {
  if (auto* stairs = lastOf<Stairs_Legacy>(document))
    return change(stairs, &Stairs_Legacy::getTreadWidth, &Stairs_Legacy::setTreadWidth, 0.3);
  auto* run = lastOf<StairsRun>(document);
  if (!run || run->isSketchedRun()) return {};
  // A well that closes takes its railing with it.
  const double wider = findWell(design) > 0.3 ? 0.3 : -0.3;
  return change(run, &StairsRun::getActualRunWidth, &StairsRun::setActualRunWidthForAPI, wider);
}

WayBack changeEndRiser(ADocument& document, const Design&) {
  auto* run = lastOf<StairsRun>(document);
  if (!run || !run->isStraightRun()) return {};
  const bool old = run->getEndWithRiser();
  run->setEndWithRiser(!old);
  return [=] { run->setEndWithRiser(old); };
}

WayBack changeType(ADocument& document, const Design&) {
  if (auto* older = lastOf<Stairs_Legacy>(document)) {
    const ElementId old = older->getTypeId();
    auto* other =
        document.get<ElementType>(document.addSymbol(document.get<ElementType>(old)->createIdenticalSymbol()));
    other->postDocAdd();
    if (auto* ofStairs = as<StairsAttributes>(other)) ofStairs->setMinTreadDepth(ofStairs->getMinTreadDepth() + 0.1);
    older->changeTypeId(other->getId());
    return [=] { older->changeTypeId(old); };
  }
  auto* stairs = lastOf<StairsElement>(document);
  if (!stairs) return {};
  const ElementId old = stairs->getTypeId();
  for (const StairsType* type : document.all<StairsType>())
    if (type->getId() != old) stairs->changeTypeId(type->getId());
  return [=] { stairs->changeTypeId(old); };
}

// All sizes of the types, and what supports there are.
WayBack changeConstruction(ADocument& document, const Design& design) {
  Design other = design;
  Construction& with = other.construction;
  with.depth *= 1.2;
  with.nosing += 0.03;
  with.treadThickness *= 0.8;
  with.riserThickness = with.treadThickness > 0 && with.riserThickness == 0 ? 0.1 : 0;
  with.supportWidth *= 1.3;
  with.left = with.left ? Construction::None : with.right;
  setStairsTypes(document, other);
  return [&] { setStairsTypes(document, design); };
}

// In its sketch.
WayBack moveRunLine(ADocument& document, const XYZ& shift) {
  const auto& stairs = *lastOf<Stairs_Legacy>(document);
  if (!stairs.getNumRuns()) return {};
  const auto move = [&document, &stairs](const XYZ& by) {
    stairs.getSketch()->startEditing();
    if (transformElements(document, {stairs.getPrevRunId()}, {.origin = by}) != ErrCode::ok ||
        StairsSketcher(const_cast<Stairs_Legacy&>(stairs)).finish() != ErrCode::ok)
      throw RefusedDesign("it cannot be moved");
  };
  move(shift);
  return [=] { move(-shift); };
}

WayBack moveFlight(ADocument& document, const Design& design) {
  if (design.flights.size() < 2) return {};
  const double heading = design.flights.back().heading;
  const XYZ ahead = design.place.trf().transformVector({std::cos(heading), std::sin(heading), 0});
  if (design.element != Design::Stairs) return moveRunLine(document, ahead * 0.4);
  auto* run = lastOf<StairsRun>(document);
  if (!run) return {};
  const auto move = [&document, id = run->getId()](const XYZ& shift) {
    if (transformElements(document, {id}, {.origin = shift}) != ErrCode::ok) throw RefusedDesign("it cannot be moved");
  };
  move(ahead * 0.4);
  return [=] { move(ahead * -0.4); };
}

WayBack changeRailHeight(ADocument& document, const Design& design) {
  if (!design.railing.exists) return {};
  return change(lastOf<BaseRailingAttr>(document), &BaseRailingAttr::getTopRailHeight,
                &BaseRailingAttr::setTopRailHeight, 0.2);
}

WayBack flipRailing(ADocument& document, const Design&) {
  auto* railing = lastOf<BaseRailing>(document);
  if (!railing) return {};
  railing->flip();
  return [=] { railing->flip(); };
}

}  // namespace

std::span<const Detour> allDetours() {
  static const Detour detours[] = {
      {"storey height", changeStorey},      {"tread depth", changeTreadDepth},
      {"riser count", changeRiserCount},    {"width", changeWidth},
      {"riser at the end", changeEndRiser}, {"type", changeType},
      {"construction", changeConstruction}, {"place of a flight", moveFlight},
      {"rail height", changeRailHeight},    {"side of a railing", flipRailing},
  };
  return detours;
}
