#include "railing/editing/RailingSplit.h"

#include <span>

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "railing/editing/RailEditsInPlace.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/SketchOnStairs.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"

namespace {

constexpr double shortestSplitPiece = 0.1875;  // feet

// A curve of the path in its direction, with what the user set for it.
struct PathLink {
  const CurveElem* element = nullptr;
  Owner<GCurve> curve;
  std::optional<RailingCurveOverrides> overrides;
  std::optional<RailingPathCurveJoinOption::Enum> joinToNext;
};
using PathLinks = Arr<PathLink>;

PathLinks readPathLinks(const BaseRailing& railing) {
  Arr<DirectedCurveElem> chain;
  if (railing.gatherSketchCurves(chain, true)) return warnAnd("Sketch curves were not gathered properly.", PathLinks());
  PathLinks links(chain.size());
  for (int i = 0; i < chain.count(); ++i) {
    PathLink& link = links[i];
    link.element = railing.getOther<CurveElem>(chain[i].id);
    link.curve = link.element->getGeomCurve()->copy();
    if (chain[i].reversed) link.curve->flip();
    RailingHeightCorrectionOption::Enum heightType;
    RailingSlopeOption::Enum slopeType;
    if (double height = 0; !railing.getRailCurveOverride(chain[i].id, heightType, slopeType, height))
      link.overrides.emplace(height, heightType, slopeType, chain[i].id);
    if (RailingPathCurveJoinOption::Enum join;
        i + 1 < chain.count() && !railing.getRailCurveConnectionOverride(chain[i].id, chain[i + 1].id, join))
      link.joinToNext = join;
  }
  return links;
}

Arr<const GCurve*> getCurves(const PathLinks& links) {
  Arr<const GCurve*> curves;
  for (const PathLink& link : links) curves.append(link.curve.get());
  return curves;
}

CurveLoop makeLoopOfLinks(std::span<const PathLink> links) {
  CurveLoop loop;
  for (const PathLink& link : links) loop.appendCopy(*link.curve);
  return loop;
}

// -- Where to cut

struct PathPick {
  int link;
  double param;  // of its curve, which may go round more than once
};

int findNearestLink(const PathLinks& links, const XYZ& point) {
  const auto distance = [&](const PathLink& link) { return link.curve->closestPoint(point, false).distance; };
  return links.empty() ? -1 : static_cast<int>(std::ranges::min_element(links, {}, distance) - links.begin());
}

// Of an arc that goes round more than once, on the highest turn below the point.
double findParamUnder(const GCurve& flat, const GCurve& lifted, const XYZ& point) {
  double param = flat.closestPoint(atHeight(point, flat.getEnd(0).z), false).param, turn = 0;
  if (!flat.isParamCyclic(&turn)) return param;
  const auto getDepth = [&](double at) {
    const double depth = point.z - lifted.evaluate(flat.normalisedParam(at), true).z;
    return depth > 0 ? depth : HUGE_VAL;
  };
  for (double at = param - turn * std::floor((param - flat.getEndParam(0)) / turn); at <= flat.getEndParam(1);
       at += turn)
    if (getDepth(at) < getDepth(param)) param = at;
  return param;
}

// Of those that pass the point in plan the nearest one below it on any storey, for a path may lie over itself. From
// higher than a rail the point is meant in plan, and one beside it does not count.
std::optional<PathPick> findPickOnSweepPath(const BaseRailing& railing, const XYZ& point) {
  constexpr double reach = 1, height = 4;  // feet; farther from the path than any rail
  struct Passing {
    PathPick pick;
    double aside, distance;
  };
  std::vector<Passing> passing;
  double nearest = std::numeric_limits<double>::max();
  const RailingSweepPath* path = railing.getBaseRailingSym()->getRailingSweepPath();
  Arr<XYZ> points;  // as seen from the path on each storey
  railing.forEachStairsInstance([&](int, const Trf& storey) { points.append(point - storey.origin); });
  for (int i = 0; path && i < path->getSegmentCount(); ++i)
    for (const auto& piece : path->getSegment(i)->getPieces()) {
      const GCurve* flat = piece->getBoundedFlatCurve();
      if (!flat) continue;  // a path that was stored without it
      const double aside = flat->closestPoint(atHeight(point, flat->getEnd(0).z), false).distance;
      nearest = std::min(nearest, aside);
      const GCurve& lifted = *piece->getProjected3dCurve();
      for (const XYZ& seen : points)
        if (const CurveNearest below = lifted.closestPoint(seen, false); below.point.z < seen.z)
          passing.push_back({{i, findParamUnder(*flat, lifted, seen)}, aside, below.distance});
    }
  const auto isUnderRail = [&](const Passing& each) { return each.aside <= nearest + reach && each.distance < height; };
  const double farthest = nearest + (std::ranges::any_of(passing, isUnderRail) ? reach : vertexTolerance);
  std::erase_if(passing, [&](const Passing& each) { return each.aside > farthest; });
  return passing.empty() ? std::nullopt : std::optional(std::ranges::min(passing, {}, &Passing::distance).pick);
}

PathPick findPick(const BaseRailing& railing, const PathLinks& links, const XYZ& point) {
  const auto onPath = railing.railingHasHost() ? findPickOnSweepPath(railing, point) : std::nullopt;
  const int link = onPath && links.isValidIndex(onPath->link) ? onPath->link : findNearestLink(links, point);
  const GCurve& curve = *links[link].curve;
  double param = curve.closestPoint(point, false).param, turn = 0;
  if (onPath && link == onPath->link && curve.isParamCyclic(&turn))
    param += turn * std::round((onPath->param - param) / turn);
  return {link, param};
}

bool areParallelLines(const PathLink& a, const PathLink& b) {
  const auto *first = as<GLine>(a.curve.get()), *second = as<GLine>(b.curve.get());
  return first && second && findDrawnSense(*first, *second);
}

void cutLinkInTwo(PathLinks& links, int index, double param) {
  PathLink& link = links[index];
  PathLink rest{link.element, link.curve->copy(), link.overrides, std::exchange(link.joinToNext, std::nullopt)};
  link.curve->setEndParam(1, param);
  rest.curve->setEndParam(0, param);
  links.insertAt(static_cast<std::size_t>(index) + 1, std::move(rest));
}

// Makes a joint at the pick, or finds the nearest one. Answers the number of links before it.
int cutLinksAtPick(PathLinks& links, const PathPick& pick, double tolerance) {
  const auto& [picked, param] = pick;
  const XYZ point = links[picked].curve->evaluate(param);
  for (int index : {picked, picked - 1, picked + 1}) {
    if (!links.isValidIndex(index) || (index != picked && !areParallelLines(links[index], links[picked]))) continue;
    if (!links[index].element->canSplitCurveElem(point, tolerance)) continue;
    cutLinkInTwo(links, index, index == picked ? param : links[index].curve->closestPoint(point, false).param);
    return index + 1;
  }
  const GCurve& curve = *links[picked].curve;
  const bool nearerToEnd = vecDist(curve.getEnd(1), point) < vecDist(curve.getEnd(0), point);
  return picked == 0 || (nearerToEnd && picked + 1 < links.count()) ? picked + 1 : picked;
}

// The pieces end with the first link of the gap and begin after its last one. Without a gap both numbers are the same.
struct SplitOfLinks {
  int gapStart = 0, gapEnd = 0;
};

double getLength(std::span<const PathLink> links) {
  double length = 0;
  for (const PathLink& link : links) length += link.curve->approxLength();
  return length;
}

// On a ring the shorter way from pick to pick is meant.
bool isGapOnOtherSide(const PathLinks& links, const SplitOfLinks& split) {
  if (vecDist(links.front().curve->getEnd(0), links.back().curve->getEnd(1)) > shortCurveTolerance) return false;
  const auto start = static_cast<std::size_t>(split.gapStart), end = static_cast<std::size_t>(split.gapEnd);
  return getLength(std::span(links).subspan(start, end - start)) > getLength(links) / 2;
}

std::optional<SplitOfLinks> cutLinks(const BaseRailing& railing, PathLinks& links, const SplitRequest& request) {
  const double tolerance = std::max(request.tolerance, shortestSplitPiece);
  PathPick first = findPick(railing, links, request.point);
  SplitOfLinks split;
  if (!request.secondPoint) {
    split.gapStart = split.gapEnd = cutLinksAtPick(links, first, tolerance);
  } else {
    PathPick last = findPick(railing, links, *request.secondPoint);
    if (std::tie(last.link, last.param) < std::tie(first.link, first.param)) std::swap(first, last);
    // From behind, for a cut moves the links after it.
    split.gapEnd = cutLinksAtPick(links, last, tolerance) - links.count();
    split.gapStart = cutLinksAtPick(links, first, tolerance);
    split.gapEnd += links.count();
    // A gap over the beginning of a ring would leave one piece.
    if (split.gapStart >= split.gapEnd || isGapOnOtherSide(links, split)) return {};
  }
  if (split.gapStart == 0 || split.gapEnd == links.count()) return {};
  return split;
}

// -- The two railings

const StairsElement* findStairsUnder(const BaseRailing& railing) {
  return railing.is9XRailing() ? railing.getHostingStairsElement() : nullptr;
}

struct PieceStand {
  ElementId host;
  std::vector<Interval> heights = {};  // on a stairs
};

// On a stairs each piece stands on the run or landing where it begins, and the second one, where it goes on beside the
// stairs, on the one that it comes from.
std::array<PieceStand, 2> findStandOfPieces(const BaseRailing& railing, const PathLinks& links, int startOfSecond) {
  // A run or landing that repeats on storeys takes no new railing: there the stairs is the host of all pieces.
  const bool repeats = railing.isHostedByStairsInMultistoryStairs();
  const PieceStand whole{repeats ? railing.getHostingStairsElement()->getId() : railing.getHostId()};
  std::array pieces{whole, whole};
  const StairsElement* stairs = findStairsUnder(railing);
  if (!stairs) return pieces;
  SketchOnStairs sketch(*stairs);
  auto stand = SketchOnStairs::Stand::of(railing);
  // Both pieces of a line were drawn at its heights.
  for (std::size_t i = 1; i < links.size() && i <= stand.ofCurves.size(); ++i)
    if (links[i].element == links[i - 1].element)
      stand.ofCurves.insert(stand.ofCurves.begin() + static_cast<std::ptrdiff_t>(i), stand.ofCurves[i - 1]);
  const auto footings = sketch.place(getCurves(links), stand);
  const auto first = std::span(footings).first(static_cast<std::size_t>(startOfSecond)),
             second = std::span(footings).subspan(first.size());
  pieces[0].heights = sketch.findRanges(first);
  pieces[1].heights = sketch.findRanges(second);
  const auto listComponents = [](const auto& curves) {
    Arr<ElementId> ids;
    for (const SketchOnStairs::Footing& curve : curves) std::ranges::copy(curve.components, std::back_inserter(ids));
    return ids;
  };
  const Arr<ElementId> before = listComponents(first), after = listComponents(second);
  if (repeats || (before.empty() && after.empty())) return pieces;
  pieces[0].host = before.empty() ? after.front() : before.front();
  pieces[1].host = after.empty() ? before.back() : after.front();
  return pieces;
}

void giveLinksTo(BaseRailing& railing, std::span<const PathLink> links, const PieceStand& stand, const Arr<int>& keys) {
  railing.setHostId(stand.host);
  railing.setStairsSubelementKeys(keys);
  const CurveLoop loop = makeLoopOfLinks(links);
  railing.setPathInternal(&loop);  // dimensions die with the old curves
  const Arr<ElementId> ids = railing.getSketch()->getAllElements();
  for (std::size_t i = 0; i < links.size(); ++i) {
    if (const auto& own = links[i].overrides)
      railing.setRailCurveOverride(ids[i], own->getHeightType(), own->getSlopeType(), own->getHeight());
    if (links[i].joinToNext && i + 1 < links.size())
      railing.setRailCurveConnectionOverride(ids[i], ids[i + 1], *links[i].joinToNext);
  }
  railing.setHeightsOnStairs(stand.heights);
}

bool hasExtensions(const ContinuousRail* rail) {
  return !rail->getStartExtensionPath().empty() || !rail->getEndExtensionPath().empty();
}

}  // namespace

const CurveElem* findSketchCurveToSplit(const BaseRailing& railing, const XYZ& point, double tolerance) {
  if (!railing.hasValidRailingSym()) return warnAnd("Invalid railing symbol", nullptr);
  const PathLinks links = readPathLinks(railing);
  if (links.empty()) return nullptr;
  const PathPick pick = findPick(railing, links, point);
  const PathLink& link = links[pick.link];
  const XYZ place = link.curve->evaluate(pick.param);
  const auto isJoint = [&](int end) {
    return links.isValidIndex(end ? pick.link + 1 : pick.link - 1) &&
           vecDist(place, link.curve->getEnd(end)) < std::max(tolerance, shortCurveTolerance);
  };
  return link.element->canSplitCurveElem(place, tolerance) || isJoint(0) || isJoint(1) ? link.element : nullptr;
}

Err splitRailingElem(BaseRailing& railing, const SplitRequest& request, ElementId* newId) {
  if (!railing.hasValidRailingSym()) return warnAnd("Invalid railing symbol");
  if (std::ranges::any_of(railing.getContinuousRails(), hasExtensions)) {
    postFailure(railing, AscendraFailures::CannotSplitRailingWithExtensions);
    return ErrCode::failed;
  }
  PathLinks links = readPathLinks(railing);
  const bool isSplittable = !links.empty() && links.front().curve->isBound();
  const std::optional<SplitOfLinks> split = isSplittable ? cutLinks(railing, links, request) : std::nullopt;
  if (!split) return warnAnd("Split was not successfull", ErrCode::badArgument);
  const auto before = std::span(links).first(static_cast<std::size_t>(split->gapStart)),
             upToGapEnd = std::span(links).first(static_cast<std::size_t>(split->gapEnd)),
             after = std::span(links).subspan(upToGapEnd.size());
  const CurveLoop first = makeLoopOfLinks(before), second = makeLoopOfLinks(after);
  if (!BaseRailing::examineCurveLoop(&first, false))
    return warnAnd("Left CurveLoop is not valid", ErrCode::badArgument);
  if (!BaseRailing::examineCurveLoop(&second, false))
    return warnAnd("Right CurveLoop is not valid", ErrCode::badArgument);
  const auto stands = findStandOfPieces(railing, links, split->gapEnd);
  const Arr<int> keys = railing.getStairsSubelementKeys();

  const RailEditsInPlace railEdits(railing);
  SubTransaction pieces(railing.getDocument());
  if (pieces.start() != TransactionStatus::Started) return ErrCode::failed;
  railing.unregisterRailing();
  BaseRailing* copy = railing.getBaseRailingCopy();
  if (!copy) return warnAnd("New railing was not created");
  giveLinksTo(railing, before, stands[0], keys);
  giveLinksTo(*copy, after, stands[1], keys);
  const ElementId copyId = copy->getId();
  if (const Err err = railEdits.giveTo(*railing.getDocument(), {railing.getId(), copyId})) return err;
  assignOutput(newId, copyId);
  pieces.commit();
  return ErrCode::ok;
}
