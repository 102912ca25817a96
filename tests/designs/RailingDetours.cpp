#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "Velkin/SplitHelper.h"
#include "designs/DetourTools.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/PostPattern.h"
#include "stairs/element/StairsElement.h"

namespace {

// On the lowest storey. A stairs that is pinned to another one loses its own.
const BaseRailing* someRailing(const Situation& situation) {
  Arr<BaseRailing*> all = situation.document.all<BaseRailing>();
  std::erase_if(all, [&](const BaseRailing* railing) {
    const StairsElement* host = railing->getHostingStairsElement();
    return host && host != situation.document.all<StairsElement>()[0];
  });
  return all.count() ? all[situation.choice % all.count()] : nullptr;
}

MaybeChange changeRailHeight(const Situation& situation) {
  return situation.design.railing.exists
             ? add(lastOf<BaseRailingAttr>(situation.document), &BaseRailingAttr::getTopRailHeight,
                   &BaseRailingAttr::setTopRailHeight, 0.2)
             : MaybeChange();
}

MaybeChange changeTopRail(const Situation& situation) {
  const auto* railing = someRailing(situation);
  return toggle(railing ? railing->getBaseRailingAttr() : nullptr, &BaseRailingAttr::getHasTopRail,
                &BaseRailingAttr::setHasTopRail);
}

MaybeChange changeRailingType(const Situation& situation) {
  return exchangeType<BaseRailingAttr>(someRailing(situation), [](BaseRailingAttr& type) {
    type.setTopRailHeight(type.getTopRailHeight() - 0.3);
    type.getPostPattern()->acquireCornerPost(nullptr);
  });
}

MaybeChange flipRailing(const Situation& situation) {
  const auto flip = [](BaseRailing& railing) { railing.flip(); };
  return change<BaseRailing>(someRailing(situation), flip, flip);
}

// Of one line of its path, given by the user.
MaybeChange raisePart(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->getPath().empty()) return {};
  const ElementId line = railing->getOverrideCurveElemId(situation.choice % railing->getPath().count());
  auto option = RailingHeightCorrectionOption::ByType;
  auto slope = RailingSlopeOption::ByHost;
  double height = 0;
  railing->getRailCurveOverride(line, option, slope, height);
  return change<BaseRailing>(
      railing,
      [=](BaseRailing& it) { it.setRailCurveOverride(line, RailingHeightCorrectionOption::Custom, slope, 0.2); },
      [=](BaseRailing& it) { it.setRailCurveOverride(line, option, slope, height); });
}

// A flight or landing that repeats on storeys takes no new railing.
MaybeChange takeOffHost(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || !railing->railingHasHost() || railing->isRegisteredRailing()) return {};
  if (!railing->railingCanBeHostedByElement(railing->getHostId())) return {};
  return change<BaseRailing>(
      railing, [](BaseRailing& it) { it.removeHost(); },
      [host = railing->getHostId()](BaseRailing& it) { it.setHostId(host); });
}

// Along its first line, in the sketch.
MaybeChange drawLonger(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->isRegisteredRailing() || railing->getPath().empty()) return {};
  const DirectedCurveElem first = railing->getSketchBegining();
  const auto* line = situation.document.get<CurveElem>(first.id);
  if (!line || !as<GLine>(line->getGeomCurve())) return {};
  const auto [start, end] = line->getGeomCurve()->getEnds();
  const XYZ longer = (end - start) * (first.reversed ? 1.1 : 0.9);
  const auto draw = [=, id = first.id](const XYZ& from, const XYZ& to) {
    return [=](BaseRailing& it) {
      it.getSketch()->startEditing();
      CDUtil::setLineEnds(*it.getOther<CurveElem>(id), from, to);
      refuseOn(it.getSketch()->finishEditing());
    };
  };
  return change<BaseRailing>(railing, first.reversed ? draw(start, start + longer) : draw(end - longer, end),
                             draw(start, end));
}

MaybeChange splitRailing(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->getPath().empty()) return {};
  const OwnerArr<GCurve> path = railing->getPath();
  const XYZ middle = path[situation.choice % path.count()]->evaluate(0.4, true);
  return change<BaseRailing>(railing, [=](BaseRailing& it) { refuseOn(splitElement(it, {middle})); }, {});
}

}  // namespace

std::vector<Detour> railingDetours() {
  using enum Detour::Company;
  return {
      {"rail height", changeRailHeight},
      {"top rail", changeTopRail},
      {"type of a railing", changeRailingType},
      {"value of the type of a railing", changeValueOfType<BaseRailing>},
      {"value of the type of a rail", changeValueOfType<ContinuousRail>},
      {"side of a railing", flipRailing},
      {"height of a part of a railing", raisePart},
      {"host of a railing", takeOffHost, LastBackFirst},
      {"length of a drawn railing", drawLonger, LastBackFirst},
      {"number of railings", deleteLast<BaseRailing>, Alone, false, "a new one is drawn by hand"},
      {"one railing", splitRailing, Alone, false, "two pieces stay two"},
  };
}
