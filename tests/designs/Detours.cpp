#include "designs/Detours.h"

#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Deletion.h"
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
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"

namespace {

using MaybeChange = std::optional<Change>;

// Null for a document without one.
template <class T>
T* lastOf(const ADocument& document) {
  const Arr<T*> all = document.all<T>();
  return all.count() ? all[all.count() - 1] : nullptr;
}

void refuseOn(Err error) {
  if (error != ErrCode::ok) throw RefusedDesign("it is refused");
}

template <class T, class Value>
MaybeChange give(T* element, Value (T::*get)() const, void (T::*set)(Value), std::type_identity_t<Value> more) {
  if (!element) return {};
  const Value old = (element->*get)();
  return Change{[=] { (element->*set)(old + more); }, [=] { (element->*set)(old); }};
}

template <class T>
MaybeChange toggle(T* element, bool (T::*get)() const, void (T::*set)(bool)) {
  if (!element) return {};
  const bool old = (element->*get)();
  return Change{[=] { (element->*set)(!old); }, [=] { (element->*set)(old); }};
}

MaybeChange enter(Stairs_Legacy& stairs, std::int64_t parameter, const ParameterValue& value) {
  const ElementId id(parameter);
  const auto old = std::make_shared<Owner<ParameterValue>>(stairs.getParameterValue(id));
  return Change{[=, &stairs] { stairs.setParameterValue(id, value); },
                [=, &stairs] { stairs.setParameterValue(id, **old); }};
}

// There and, by the opposite way, back.
MaybeChange shift(const XYZ& way, const std::function<void(const Trf& motion)>& move) {
  return Change{[=] { move({.origin = way}); }, [=] { move({.origin = -way}); }};
}

// -- The storey

MaybeChange raiseUpperLevel(ADocument& document, const Design&) {
  return give(lastOf<Level>(document), &Level::getElevation, &Level::setElevation, 0.3);
}

MaybeChange lowerGround(ADocument& document, const Design&) {
  return give(document.all<Level>()[0], &Level::getElevation, &Level::setElevation, -0.2);
}

MaybeChange beginHigher(ADocument& document, const Design&) {
  return give(lastOf<StairsElement>(document), &StairsElement::getBaseLevelOffset, &StairsElement::setBaseLevelOffset,
              0.25);
}

// -- Sizes

MaybeChange changeTreadDepth(ADocument& document, const Design& design) {
  if (auto* stairs = lastOf<Stairs_Legacy>(document); stairs && !stairs->isARamp())
    return enter(*stairs, StairsParameter::actualTreadDepth, DoubleParameterValue(design.treadDepth + 0.1));
  return give(lastOf<StairsElement>(document), &StairsElement::getActualTreadDepth, &StairsElement::setActualTreadDepth,
              0.1);
}

MaybeChange changeRiserCount(ADocument& document, const Design& design) {
  if (auto* stairs = lastOf<Stairs_Legacy>(document); stairs && !stairs->isARamp())
    return enter(*stairs, LegacyStairsParameter::desiredNumberOfRisers, IntegerParameterValue(design.numRisers + 1));
  return give(lastOf<StairsElement>(document), &StairsElement::getDesiredNumberOfRisers,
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

MaybeChange changeWidth(ADocument& document, const Design& design) {
  if (auto* stairs = lastOf<Stairs_Legacy>(document))
    return give(stairs, &Stairs_Legacy::getTreadWidth, &Stairs_Legacy::setTreadWidth, 0.3);
  auto* run = lastOf<StairsRun>(document);
  if (!run || run->isSketchedRun()) return {};
  // A well that closes takes its railing with it.
  const double wider = findWell(design) > 0.3 ? 0.3 : -0.3;
  return give(run, &StairsRun::getActualRunWidth, &StairsRun::setActualRunWidthForAPI, wider);
}

template <bool atTop>
MaybeChange changeEndRiser(ADocument& document, const Design&) {
  auto* run = atTop                               ? lastOf<StairsRun>(document)
              : document.all<StairsRun>().count() ? document.all<StairsRun>()[0]
                                                  : nullptr;
  if (!run || !run->isStraightRun()) return {};
  return atTop ? toggle(run, &StairsRun::getEndWithRiser, &StairsRun::setEndWithRiser)
               : toggle(run, &StairsRun::getBeginWithRiser, &StairsRun::setBeginWithRiser);
}

// -- Types

ElementType& copyType(ADocument& document, ElementId type) {
  auto* copy = document.get<ElementType>(document.addSymbol(document.get<ElementType>(type)->createIdenticalSymbol()));
  copy->postDocAdd();
  return *copy;
}

MaybeChange changeType(ADocument& document, const Design&) {
  if (auto* older = lastOf<Stairs_Legacy>(document)) {
    const ElementId old = older->getTypeId();
    return Change{[=, &document] {
                    ElementType& other = copyType(document, old);
                    if (auto* type = as<StairsAttributes>(&other))
                      type->setMinTreadDepth(type->getMinTreadDepth() + 0.1);
                    older->changeTypeId(other.getId());
                  },
                  [=] { older->changeTypeId(old); }};
  }
  auto* stairs = lastOf<StairsElement>(document);
  if (!stairs) return {};
  const ElementId old = stairs->getTypeId();
  ElementId other = old;
  for (const StairsType* type : document.all<StairsType>())
    if (type->getId() != old) other = type->getId();
  return Change{[=] { stairs->changeTypeId(other); }, [=] { stairs->changeTypeId(old); }};
}

// All sizes of the types, and what supports there are.
MaybeChange changeConstruction(ADocument& document, const Design& design) {
  Design other = design;
  Construction& with = other.construction;
  with.depth *= 1.2;
  with.nosing += 0.03;
  with.treadThickness *= 0.8;
  with.riserThickness = with.treadThickness > 0 && with.riserThickness == 0 ? 0.1 : 0;
  with.supportWidth *= 1.3;
  with.left = with.left ? Construction::None : with.right;
  return Change{[=, &document] { setStairsTypes(document, other); }, [&] { setStairsTypes(document, design); }};
}

// -- Places

// In its sketch.
MaybeChange moveRunLine(ADocument& document, const XYZ& way) {
  const auto& stairs = *lastOf<Stairs_Legacy>(document);
  if (!stairs.getNumRuns()) return {};
  return shift(way, [&](const Trf& motion) {
    stairs.getSketch()->startEditing();
    refuseOn(transformElements(document, {stairs.getPrevRunId()}, motion));
    refuseOn(StairsSketcher(const_cast<Stairs_Legacy&>(stairs)).finish());
  });
}

XYZ findWayOfLastFlight(const Design& design) {
  const double heading = design.flights.back().heading;
  return design.place.trf().transformVector({std::cos(heading), std::sin(heading), 0});
}

MaybeChange moveFlight(ADocument& document, const Design& design) {
  if (design.flights.size() < 2) return {};
  const XYZ way = findWayOfLastFlight(design) * 0.4;
  if (design.element != Design::Stairs) return moveRunLine(document, way);
  const auto* run = lastOf<StairsRun>(document);
  if (!run) return {};
  return shift(
      way, [&document, id = run->getId()](const Trf& motion) { refuseOn(transformElements(document, {id}, motion)); });
}

MaybeChange moveAll(ADocument& document, const Design&) {
  ElementIdSet picked;
  for (const auto* stairs : document.all<StairsElement>()) picked.insert(stairs->getId());
  for (const auto* stairs : document.all<Stairs_Legacy>()) picked.insert(stairs->getId());
  for (const auto* railing : document.all<BaseRailing>())
    if (!railing->railingHasHost()) picked.insert(railing->getId());
  return shift({2, -3, 0},
               [&document, picked](const Trf& motion) { refuseOn(transformElements(document, picked, motion)); });
}

// By the arrow at an end, as far as a tread is deep.
template <bool atTop>
MaybeChange dragEnd(ADocument& document, const Design& design) {
  const Arr<StairsRun*> runs = document.all<StairsRun>();
  if (!runs.count()) return {};
  const StairsRun& run = *runs[atTop ? runs.count() - 1 : 0];
  if (!run.isStraightRun()) return {};
  const double heading = (atTop ? design.flights.back() : design.flights.front()).heading;
  const XYZ ahead = design.place.trf().transformVector({std::cos(heading), std::sin(heading), 0});
  return shift(ahead * run.getActualTreadDepth(), [&](const Trf& motion) {
    Pick arrow(run.getId());
    arrow.pushTag((atTop ? run.getBackerRefFace() : run.getFronterRefFace())->getTag());
    refuseOn(transformPick(document, arrow, motion));
  });
}

// By a riser, however high it is by then.
MaybeChange raiseLanding(ADocument& document, const Design&) {
  auto* landing = lastOf<StairsLanding>(document);
  if (!landing) return {};
  const auto raise = [=](int risers) {
    landing->setRelativeBaseElevation(landing->getRelativeBaseElevation() +
                                      risers * landing->getStairs()->getActualRiserHeight());
  };
  return Change{[=] { raise(1); }, [=] { raise(-1); }};
}

MaybeChange turnUpsideDown(ADocument& document, const Design&) {
  if (auto* older = lastOf<Stairs_Legacy>(document)) {
    const auto flip = [=] { older->flipStairsOrientation(); };
    return Change{flip, flip};
  }
  auto* stairs = lastOf<StairsElement>(document);
  if (!stairs) return {};
  const auto flip = [=, &document] { stairs->flip(&document); };
  return Change{flip, flip};
}

// -- Supports and railings

MaybeChange changeRailHeight(ADocument& document, const Design& design) {
  if (!design.railing.exists) return {};
  return give(lastOf<BaseRailingAttr>(document), &BaseRailingAttr::getTopRailHeight, &BaseRailingAttr::setTopRailHeight,
              0.2);
}

MaybeChange changeRailingType(ADocument& document, const Design&) {
  auto* railing = lastOf<BaseRailing>(document);
  if (!railing) return {};
  const ElementId old = railing->getTypeId();
  return Change{[=, &document] {
                  ElementType& other = copyType(document, old);
                  as<BaseRailingAttr>(&other)->setTopRailHeight(as<BaseRailingAttr>(&other)->getTopRailHeight() - 0.3);
                  railing->changeTypeId(other.getId());
                },
                [=] { railing->changeTypeId(old); }};
}

MaybeChange flipRailing(ADocument& document, const Design&) {
  auto* railing = lastOf<BaseRailing>(document);
  if (!railing) return {};
  const auto flip = [=] { railing->flip(); };
  return Change{flip, flip};
}

// -- One-way ones

template <class T>
MaybeChange deleteLast(ADocument& document, const Design&) {
  const auto* element = lastOf<T>(document);
  if (!element) return {};
  return Change{[&document, id = element->getId()] {
    if (!deletePicks(document, {Pick(id)})) throw RefusedDesign("it stays");
  }};
}

MaybeChange convertToSketch(ADocument& document, const Design&) {
  auto* run = lastOf<StairsRun>(document);
  if (!run || !run->canConvertToSketchedRun()) return {};
  return Change{[=, &document] { refuseOn(run->convertToSketched(&document)); }};
}

}  // namespace

std::span<const Detour> allDetours() {
  using enum Detour::Company;
  static const Detour detours[] = {
      {"upper level", raiseUpperLevel},
      {"ground level", lowerGround},
      {"offset at the ground", beginHigher},
      {"tread depth", changeTreadDepth, MovesEnds},
      {"riser count", changeRiserCount, Alone},
      {"width", changeWidth, InAnyOrder, true},
      {"riser at the end", changeEndRiser<true>, Alone, true},
      {"riser at the beginning", changeEndRiser<false>, Alone, true},
      {"type", changeType},
      {"construction", changeConstruction},
      {"place of a flight", moveFlight, MovesEnds, true},
      {"place", moveAll},
      {"top", dragEnd<true>, MovesEnds, true},
      {"foot", dragEnd<false>, MovesEnds, true},
      {"height of a landing", raiseLanding, MovesEnds, true},
      {"direction", turnUpsideDown, TurnsRound},
      {"rail height", changeRailHeight},
      {"type of a railing", changeRailingType},
      {"side of a railing", flipRailing},
      {"number of landings", deleteLast<StairsLanding>, Alone, true, "a new one has new railings"},
      {"number of flights", deleteLast<StairsRun>, Alone, true, "a new one has new railings"},
      {"number of supports", deleteLast<StairsSupport>, Alone, true, "the system makes it no more"},
      {"number of railings", deleteLast<BaseRailing>, Alone, false, "a new one is drawn by hand"},
      {"kind of flight", convertToSketch, Alone, true, "a sketch stays one"},
  };
  return detours;
}
