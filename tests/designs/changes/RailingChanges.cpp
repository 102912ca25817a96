#include "Tarvek/ParameterValue.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ParamEditing.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "Velkin/SplitHelper.h"
#include "designs/changes/ChangeTools.h"
#include "frame/BuiltInParameters.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/PostPattern.h"
#include "stairs/element/StairsElement.h"

// Railings, and the lines along which they are drawn.

// A stairs that is pinned to another one loses its own.
const BaseRailing* someRailing(const Situation& situation) {
  Arr<BaseRailing*> all = situation.document.all<BaseRailing>();
  std::erase_if(all, [&](const BaseRailing* railing) {
    const StairsElement* host = railing->getHostingStairsElement();
    return host && host != situation.document.all<StairsElement>()[0];
  });
  return all.count() ? all[situation.choice % all.count()] : nullptr;
}

namespace {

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
struct PartOverride {
  RailingHeightCorrectionOption::Enum option = RailingHeightCorrectionOption::ByType;
  RailingSlopeOption::Enum slope = RailingSlopeOption::ByHost;
  double height = 0;
};

template <class Value>
MaybeChange changePart(const Situation& situation, Value PartOverride::*field, Value value) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->getPath().empty()) return {};
  const ElementId line = railing->getOverrideCurveElemId(situation.choice % railing->getPath().count());
  const auto read = [=](const BaseRailing& it) {
    PartOverride part;
    it.getRailCurveOverride(line, part.option, part.slope, part.height);
    if (part.option == RailingHeightCorrectionOption::ByType) part.height = 0;
    return part;
  };
  const auto set = [=](Value to) {
    return [=](BaseRailing& it) {
      PartOverride part = read(it);
      part.*field = to;
      if (std::is_same_v<Value, double>)
        part.option = part.height != 0 ? RailingHeightCorrectionOption::Custom : RailingHeightCorrectionOption::ByType;
      it.setRailCurveOverride(line, part.option, part.slope, part.height);
    };
  };
  return change<BaseRailing>(railing, set(value), set(read(*railing).*field));
}

MaybeChange raisePart(const Situation& situation) { return changePart(situation, &PartOverride::height, 0.2); }
MaybeChange slopePart(const Situation& situation) {
  const auto* railing = someRailing(situation);
  return railing && railing->railingHasHost() ? changePart(situation, &PartOverride::slope, RailingSlopeOption::Flat)
                                              : MaybeChange();
}

// At a step in height.
MaybeChange joinParts(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->getPath().count() < 2) return {};
  const int first = situation.choice % (railing->getPath().count() - 1);
  const ElementId a = railing->getOverrideCurveElemId(first), b = railing->getOverrideCurveElemId(first + 1);
  if (railing->findRailCurveOverride(a) >= 0) return {};  // the user has given it a height
  const auto join = [=](RailingHeightCorrectionOption::Enum height, RailingPathCurveJoinOption::Enum option) {
    return [=](BaseRailing& it) {
      it.setRailCurveOverride(a, height, RailingSlopeOption::ByHost, 0.3);
      it.setRailCurveConnectionOverride(a, b, option);
    };
  };
  using enum RailingPathCurveJoinOption::Enum;
  const std::array options{ExtendRailsToMeet, AddVerticalOrHorizontalSegments, NoConnector};
  return change<BaseRailing>(
      railing,
      join(RailingHeightCorrectionOption::Custom, options[static_cast<std::size_t>(situation.choice) % options.size()]),
      join(RailingHeightCorrectionOption::ByType, RailingPathCurveJoinOption::ByType));
}

MaybeChange changeValueOfRailing(const Situation& situation) {
  return changeAnyValue(someRailing(situation), situation.choice);
}

MaybeChange changeLevel(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->railingHasHost()) return {};
  const Arr<Level*> levels = situation.document.all<Level>();
  const ElementId old = railing->getAssocLevelId(), other = levels[levels[0]->getId() == old ? 1 : 0]->getId();
  const auto put = [](ElementId level) {
    return [=](BaseRailing& it) {
      refuseOn(editParameter(it, ElementId(RailingParameter::baseLevel), ElementIdParameterValue(level)));
    };
  };
  return change<BaseRailing>(railing, put(other), put(old));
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

// -- In its sketch

const BaseRailing* someDrawnRailing(const Situation& situation) {
  const auto* railing = someRailing(situation);
  return railing && !railing->isRegisteredRailing() ? railing : nullptr;
}

struct DrawnLine {
  ElementId id;
  int start;  // of the curve, in the order of the path
  XYZ from, to;
};

// Up to the first curved one.
std::vector<DrawnLine> findStraightLines(const BaseRailing* railing) {
  Arr<DirectedCurveElem> chain;
  if (!railing || railing->gatherSketchCurves(chain, true) != ErrCode::ok) return {};
  std::vector<DrawnLine> lines;
  for (const DirectedCurveElem& each : chain) {
    const GCurve& curve = *railing->getOther<CurveElem>(each.id)->getGeomCurve();
    if (!as<GLine>(&curve)) break;
    lines.push_back({each.id, each.reversed, curve.getEnd(each.reversed), curve.getEnd(!each.reversed)});
  }
  return lines;
}

WorkOn<BaseRailing> redraw(const std::vector<DrawnLine>& lines) {
  return [=](BaseRailing& railing) {
    railing.getSketch()->startEditing();
    for (const auto& [id, start, from, to] : lines)
      CDUtil::setLineEnds(*railing.getOther<CurveElem>(id), start ? to : from, start ? from : to);
    refuseOn(railing.getSketch()->finishEditing());
  };
}

MaybeChange drawLonger(const BaseRailing* railing) {
  std::vector<DrawnLine> lines = findStraightLines(railing);
  if (lines.empty()) return {};
  lines.resize(1);
  std::vector<DrawnLine> longer = lines;
  longer[0].from -= (lines[0].to - lines[0].from) * 0.1;
  return change<BaseRailing>(railing, redraw(longer), redraw(lines));
}

MaybeChange drawDrawnLonger(const Situation& situation) { return drawLonger(someDrawnRailing(situation)); }

MaybeChange dragCorner(const Situation& situation) {
  const auto* railing = someDrawnRailing(situation);
  std::vector<DrawnLine> lines = findStraightLines(railing);
  if (lines.size() < 2) return {};
  lines.resize(2);
  std::vector<DrawnLine> dragged = lines;
  dragged[0].to += {0.3, 0.2, 0};
  dragged[1].from += {0.3, 0.2, 0};
  return change<BaseRailing>(railing, redraw(dragged), redraw(lines));
}

MaybeChange drawAnotherLine(const BaseRailing& railing, const XYZ& from, const XYZ& to) {
  return change<BaseRailing>(
      &railing,
      [=](BaseRailing& it) {
        it.getSketch()->startEditing();
        it.getSketch()->drawCurve(makeOwner<GLine>(from, to));
        refuseOn(it.getSketch()->finishEditing());
      },
      [=](BaseRailing& it) {
        it.getSketch()->startEditing();
        it.getDocument()->deleteElementAndChildren(it.getSketch()->getAllElements().back());
        refuseOn(it.getSketch()->finishEditing());
      });
}

// At its beginning, round a corner.
MaybeChange addLine(const Situation& situation) {
  const auto* railing = someDrawnRailing(situation);
  const std::vector<DrawnLine> lines = findStraightLines(railing);
  if (lines.empty()) return {};
  const XYZ start = lines[0].from, side = asUnitOrZero(vecCross(zAxis, lines[0].to - start)) * 2;
  return drawAnotherLine(*railing, start + side, start);
}

// From its end to its beginning, if that does not lead right back beside it.
MaybeChange closePath(const Situation& situation) {
  const auto* railing = situation.design.element == Design::RailingsOnly ? someDrawnRailing(situation) : nullptr;
  const Owner<CurveLoop> path = railing ? railing->getPathLoop(false, true) : nullptr;
  if (!path || path->numCurves() < 2 || !path->isOpen()) return {};
  constexpr double sharpest = 5 * pi / 6;
  const XYZ end = path->last()->getEnd(1), start = path->first()->getEnd(0);
  if (vecAngle(path->last()->unitTangent(1, true), start - end) > sharpest ||
      vecAngle(start - end, path->first()->unitTangent(0, true)) > sharpest)
    return {};
  return drawAnotherLine(*railing, end, start);
}

// Along its first line, so that it stays at the side of a flight.
MaybeChange moveDrawn(const Situation& situation) {
  const auto* railing = someDrawnRailing(situation);
  const std::vector<DrawnLine> lines = findStraightLines(railing);
  if (lines.empty()) return {};
  return shift(
      asUnitOrZero(lines[0].to - lines[0].from) * 0.3,
      [id = railing->getId()](ADocument& document, const Trf& by) { refuseOn(transformElements(document, {id}, by)); });
}

MaybeChange splitRailing(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->getPath().empty()) return {};
  const OwnerArr<GCurve> path = railing->getPath();
  const XYZ middle = path[situation.choice % path.count()]->evaluate(0.4, true);
  return change<BaseRailing>(railing, [=](BaseRailing& it) { refuseOn(splitElement(it, {middle})); });
}

}  // namespace

MaybeChange takeRailingFromStairs(const Situation& situation) {
  const auto* railing = someRailing(situation);
  return railing && railing->isRegisteredRailing() ? onlyUndone(drawLonger(railing)) : MaybeChange();
}

std::vector<ChangeKind> railingChanges() {
  using enum ChangeKind::Company;
  return {
      {"type of a railing", changeRailingType},
      {.name = "side of a railing", .prepare = flipRailing, .leavesGaps = true},
      {.name = "value of a railing", .prepare = changeValueOfRailing, .leavesGaps = true},
      {"level of a railing", changeLevel},
      {"height of a part of a railing", raisePart},
      {"slope of a part of a railing", slopePart},
      {"joint of a railing", joinParts, LastBackFirst},
      {.name = "host of a railing", .prepare = takeOffHost, .company = LastBackFirst, .leavesGaps = true},
      {"place of a drawn railing", moveDrawn, LastBackFirst},
      {"length of a drawn railing", drawDrawnLonger, LastBackFirst},
      {"corner of a drawn railing", dragCorner, LastBackFirst},
      {.name = "another line of a drawn railing", .prepare = addLine, .company = LastBackFirst, .mayLackRoom = true},
      {"open end of a drawn railing", closePath, LastBackFirst},
      {"length of a railing of a stairs", takeRailingFromStairs, Alone},
      {"number of railings", deleteLast<BaseRailing>, Alone},
      {"one railing", splitRailing, Alone},
  };
}
