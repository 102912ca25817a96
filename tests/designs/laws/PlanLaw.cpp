#include "designs/laws/PlanLaw.h"

#include <map>

#include "Lumora/CurveTools.h"
#include "Orbisk/HiddenLines.h"
#include "Orbisk/Plane.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "curves/cut/PlaceAtCutLine.h"
#include "designs/building/Building.h"
#include "designs/laws/PlanPoints.h"
#include "designs/laws/RailingLaw.h"
#include "designs/laws/Treads.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"
#include "frame/Categories.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

namespace {

constexpr CategoryPair linePairs[] = {StairsCategory::supports, StairsCategory::nosingLines, StairsCategory::outlines,
                                      StairsCategory::riserLines};
constexpr CategoryPair seenPairs[] = {StairsCategory::supports, StairsCategory::nosingLines, StairsCategory::outlines};
constexpr CategoryPair railPairs[] = {RailingCategory::rails, RailingCategory::topRails, RailingCategory::handRails};
constexpr ElementId filledCategories[] = {StairsCategory::treadsAndRisers, StairsCategory::supports.below};
constexpr double atMark = 0.03;  // so near to the cut mark a line may change its style
// A rail outside a corner passes the mark where it is nearest, no farther off than this.
constexpr double widestCorner = 1, widestRail = 0.4;

// One stairs and its railings in the plans of all levels.
class PlanInspection {
 public:
  PlanInspection(const StairsElement& stairs, bool showsSupports)
      : m_stairs(stairs),
        m_document(*stairs.getDocument()),
        m_model(stairs.getDocument()),
        m_showsSupports(showsSupports) {
    for (const BaseRailing* railing : m_document.all<BaseRailing>())
      if (railing->getHostingStairsElement() == &stairs && !hasHeightsGivenByUser(*railing)) {
        m_railings.push_back(railing);
        m_solids[railing] = collectShownBodies(m_model, *railing);
        for (const ContinuousRail* rail : railing->getContinuousRails())
          m_solids[rail] = collectShownBodies(m_model, *rail);
      }
  }

  std::string run() {
    const double height = m_stairs.getStairsHeight();
    const auto* base = m_document.get<Level>(m_stairs.getBaseLevelId());
    if (!base) return {};
    const double foot = m_stairs.getStairsBottomElevation() - base->getElevation();
    lookAt(*base, 1000);
    m_whole = std::move(m_now);
    const auto isUnderAnother = [&](const Drawing::Area& area) {
      const Outline box = area.face->computeBBox();
      const XYZ middle = (box.getMin() + box.getMax()) / 2;
      return std::ranges::any_of(area.face->getFirstLoop()->getCurveArray(), [&](const Owner<GCurve>& edge) {
        const XYZ inside = middle + (edge->getEnd(0) - middle) * 0.9;
        return m_whole.filled[StairsCategory::treadsAndRisers].findNearest(inside, 0, inside.z + 3, 1e9).has_value();
      });
    };
    m_overlapsItself = std::ranges::any_of(m_whole.stairs.areas, isUnderAnother);
    for (const Level* level : m_document.all<Level>())
      for (const double share : {0.22, 0.47, 0.81, 1.01}) {
        const double cut = foot + share * height, elevation = level->getElevation() + cut;
        if (!isInSight(level->getElevation(), cut)) continue;
        // Nobody cuts a plan through the first riser, as right above a storey through the next one.
        if (elevation - findFootBelow(elevation) < m_stairs.getActualRiserHeight()) continue;
        lookAt(*level, cut);
        inspectLines();
        inspectVisibility();
        inspectFaces();
        inspectRails();
      }
    return m_faults;
  }

 private:
  struct Picture {
    Drawing stairs{GRep()};
    double foot = 0;  // of the storey that is cut
    std::map<ElementId, Treads> filled = {};
    std::map<const Element*, Drawing> rails;  // by the element that draws them
    std::map<const BaseRailing*, std::vector<ShownBody>> balusters;
    std::vector<Owner<CurveLoop>> marks;  // each line, carried on sideways as rails meet it
    // Between the lines of a double mark: as treads, supports and rails are cut.
    std::vector<Polygon> gaps, gapsOfSupports, gapsOfRails;
  };

  void lookAt(const Level& level, double cut) {
    DBViewPlan plan(m_stairs.getDocument(), level.getId());
    plan.setViewRange({.topClip = cut + 4, .cutPlane = cut});
    for (const ElementId category : {StairsCategory::supports.below, StairsCategory::supports.above})
      plan.setCategoryHidden(category, !m_showsSupports);
    m_place = "level " + std::to_string(level.getElevation()) + " cut at " + std::to_string(cut);
    m_now = Picture();
    const auto draw = [&](const Element& element) {
      const auto graphics = plan.getGRep_Impl(element.getId());
      return graphics ? Drawing(*graphics) : Drawing(GRep());
    };
    m_now.stairs = draw(m_stairs);
    m_now.foot = findFootBelow(level.getElevation() + cut);
    noteMarks(plan);
    for (const ElementId category : filledCategories) m_now.filled[category];
    for (const Drawing::Area& area : m_now.stairs.areas) m_now.filled[area.category].add(*area.face);
    for (const BaseRailing* railing : m_railings) {
      m_now.rails.emplace(railing, draw(*railing));
      std::ranges::copy_if(collectShownBodies(plan, *railing), std::back_inserter(m_now.balusters[railing]),
                           isBaluster);
      for (const ContinuousRail* rail : railing->getContinuousRails()) m_now.rails.emplace(rail, draw(*rail));
    }
  }

  std::vector<double> findFeetOfStoreys() const {
    const double lowest = m_stairs.getStairsBottomElevation(),
                 base = m_document.get<Level>(m_stairs.getBaseLevelId())->getElevation();
    std::vector<double> feet;
    for (int i = 0; i < m_stairs.getNumberOfStories(); ++i) feet.push_back(lowest + i * m_stairs.getStairsHeight());
    for (const ElementId id : m_stairs.getSortedLevelsOfInstances(false))
      feet.push_back(lowest + m_document.get<Level>(id)->getElevation() - base);
    return feet;
  }
  bool isInSight(double level, double cut) const {
    double top = 0, bottom = 0;
    m_stairs.getTopAndBottomComp(nullptr, nullptr, &top, &bottom);
    return std::ranges::any_of(findFeetOfStoreys(), [&](double foot) {
      const double rise = foot - m_stairs.getStairsBottomElevation();
      return bottom + rise < level + cut && top + rise > level + PlanViewRange().depth;
    });
  }
  // The lowest line of a plan may lie higher: between the lines of a double mark the foot of a support is left out.
  double findFootBelow(double elevation) const {
    double highest = m_stairs.getStairsBottomElevation();
    for (const double foot : findFeetOfStoreys())
      if (foot < elevation) highest = std::max(highest, foot);
    return highest;
  }

  static bool isBaluster(const ShownBody& body) { return body.category == FamilySymbol::balusterCategory; }

  void report(const Element& element, const std::string& fault) {
    m_faults += element.getRuntimeClass_()->getClassName() + std::string(" ") +
                std::to_string(element.getId().asInteger64()) + ", " + m_place + ": " + fault + "\n";
  }

  // Square on the sides of the run, as far as rails lie beyond them.
  static Owner<CurveLoop> carryOnSideways(const CurveLoop& mark, const CurveLoop* drawn, const RunGeomInfo& run) {
    constexpr double reach = 0.6;
    Owner<CurveLoop> line = (drawn ? *drawn : mark).copy();
    const auto [right, left] = StairsGRepUtils::getCurveLoopEndXYZs(*line);
    const auto findWayOut = [&](const CurveLoopPair& side, double sense) {
      const std::optional<SideAtCutLine> atMark = SideAtCutLine::create(mark, side);
      return atMark ? vecCross(atMark->getUpwardsAtMark(), zAxis) * sense * reach : XYZ();
    };
    line->prepend(makeOwner<GLine>(right + findWayOut(run.getRightOuterBoundary(), 1), right));
    line->append(makeOwner<GLine>(left, left + findWayOut(run.getLeftOuterBoundary(), -1)));
    return line;
  }

  void noteMarks(const DBView& plan) {
    constexpr double widestGap = 2;
    const auto straighten = [](const CurveLoop& line) {
      auto straight = makeOwner<CurveLoop>();
      straight->append(makeOwner<GLine>(line.first()->getEnd(0), line.last()->getEnd(1)));
      return straight;
    };
    // The run may have a corner there.
    const auto alongSide = [](const XYZ& from, const XYZ& to, const RunGeomInfo* run) {
      auto way = makeOwner<CurveLoop>();
      way->append(makeOwner<GLine>(from, to));
      for (const int side : {0, 1})
        if (const CurveLoop* boundary = run ? run->getOuterBoundary(side).first.get() : nullptr) {
          const auto start = StairsGRepUtils::findCurveIndexContainingPoint(from, *boundary),
                     end = StairsGRepUtils::findCurveIndexContainingPoint(to, *boundary);
          if (!start || !end || start->curveIndex == end->curveIndex) continue;
          way = StairsGRepUtils::extractCurveLoopBetween(*start, *end);
          if (end->isBefore(*start)) way->flip();
        }
      return way;
    };
    const auto between = [&](const CurveLoop& one, const CurveLoop& other, const RunGeomInfo* run = nullptr) {
      Owner<CurveLoop> back = other.copy();
      back->flip();
      return outlineOf({&one, alongSide(one.last()->getEnd(1), back->first()->getEnd(0), run).get(), back.get(),
                        alongSide(back->last()->getEnd(1), one.first()->getEnd(0), run).get()});
    };
    for (const auto& [runId, mark] : m_stairs.getOrCreateCachedCutMarkInfo(plan)->getCutMarkInfos()) {
      const auto& run = *m_document.get<StairsRun>(runId);
      const RunGeomInfo geometry(run);
      const CurveLoop *first = mark.getPrimaryCutLine(), *second = mark.getSecondaryCutLine();
      if (!first) {
        report(run, "it is cut, but has no cut line");
        continue;
      }
      m_now.marks.push_back(carryOnSideways(*first, mark.getExtendedPrimaryCutLine(), geometry));
      if (!second) continue;
      m_now.marks.push_back(carryOnSideways(*second, mark.getExtendedSecondaryCutLine(), geometry));
      const Owner<CurveLoop> straight = straighten(*first), next = straighten(*second);
      if (straight->first()->closestPoint(next->first()->getEnd(0), true).distance > widestGap) continue;
      m_now.gaps.push_back(between(*first, *second, &geometry));
      m_now.gapsOfSupports.push_back(between(*straight, *next, &geometry));
      m_now.gapsOfRails.push_back(between(**(m_now.marks.end() - 2), *m_now.marks.back()));
    }
  }

  // Of the lines of one category in plan.
  static double measureWithin(const std::vector<Polygon>& gaps, const Drawing& drawing, ElementId category) {
    constexpr double step = 0.01, onEdge = 0.05;  // a curved side bulges beyond the ends of the lines
    double length = 0;
    for (const Polygon& gap : gaps) {
      Outline box;
      for (const XYZ& corner : gap) box.grow(corner);
      for (const Drawing::Line& line : drawing.lines) {
        if (line.category != category || !flattened(line.curve->computeBBox()).intersects(box, onEdge)) continue;
        const double all = line.curve->approxLength() * vecLength2d(asUnitOrZero(line.curve->unitTangent(0.5, true)));
        const int count = static_cast<int>(all / step) + 1;
        for (int i = 0; i < count; ++i)
          if (distanceInside(gap, atHeight(line.curve->evaluate((i + 0.5) / count, true), 0)) > -onEdge)
            length += all / count;
      }
    }
    return length;
  }
  static Outline flattened(const Outline& box) { return {atHeight(box.getMin(), 0), atHeight(box.getMax(), 0)}; }

  // In plan, the mark going straight on beyond its ends.
  double distanceToMark(const Picture& picture, const XYZ& point) const {
    const auto holdsPoint = [&](const Polygon& gap) { return distanceInside(gap, atHeight(point, 0)) > 0; };
    if (std::ranges::any_of(picture.gaps, holdsPoint)) return 0;
    double nearest = 1e9;
    for (const Drawing::Line& line : picture.stairs.lines)
      if (line.category == StairsCategory::cutMarks.below || line.category == StairsCategory::cutMarks.above) {
        const bool isShort = vecDist(point, line.curve->evaluate(0.5, true)) > 3;
        nearest =
            std::min(nearest, line.curve->closestPoint(atHeight(point, line.curve->getEnd(0).z), !isShort).distance);
      }
    return nearest;
  }
  // Where the mark ends in the corner between two supports, they change at their joint.
  bool isAtJointOfSupports(const Picture& picture, ElementId category, const XYZ& point) const {
    return category == StairsCategory::supports.below &&
           std::ranges::any_of(picture.stairs.lines, [&](const Drawing::Line& line) {
             return line.category == StairsCategory::cutMarks.below &&
                    std::ranges::any_of(line.curve->getEnds(), [&](const XYZ& end) {
                      return vecLength2d(end - point) < findLengthOfJoint(picture, end);
                    });
           });
  }
  // It is the longer, the sharper the corner.
  double findLengthOfJoint(const Picture& picture, const XYZ& corner) const {
    double widestSupport = 0;
    for (const ElementId id : m_stairs.getStairsSupports())
      widestSupport =
          std::max(widestSupport, 1.01 * m_document.get<StairsSupport>(id)->getStairsSupportType()->getWidth());
    std::vector<XYZ> directions;
    for (const Drawing::Line& line : picture.stairs.lines)
      if (line.category == StairsCategory::supports.below || line.category == StairsCategory::supports.above)
        if (const CurveNearest foot = line.curve->closestPoint(atHeight(corner, line.curve->getEnd(0).z), false);
            vecLength2d(foot.point - corner) < widestSupport)
          directions.push_back(asUnitOrZero(atHeight(line.curve->unitTangent(foot.param), 0)));
    double sharpest = pi / 2;
    for (const XYZ& a : directions)
      for (const XYZ& b : directions)
        if (const double sine = std::abs(vecCross2d(a, b)); sine > 0.3) sharpest = std::min(sharpest, std::asin(sine));
    return widestSupport / std::sin(sharpest / 2);
  }
  // A rail changes its style where it crosses the mark, or where it is nearest: to the mark as it is carried on, or,
  // where the rail turns about an end of the mark, to that end.
  bool isWhereRailPasses(const XYZ& place, std::initializer_list<const GCurve*> adjoining) const {
    const auto isNearest = [&](const auto& measureToLine) {
      const auto distance = [&](const XYZ& point) {
        double nearest = 1e9;
        for (const Owner<CurveLoop>& line : m_now.marks) nearest = std::min(nearest, measureToLine(point, *line));
        return nearest;
      };
      const double there = distance(place);
      if (there < atMark) return true;
      constexpr int numPlaces = 20;
      return there < widestCorner && std::ranges::none_of(adjoining, [&](const GCurve* curve) {
               for (int i = 0; i <= numPlaces; ++i)
                 if (distance(curve->evaluate(i / double(numPlaces), true)) < there - atMark) return true;
               return false;
             });
    };
    return isNearest(measureToCutLine) || isNearest([](const XYZ& point, const CurveLoop& line) {
             return std::min(vecLength2d(point - line.first()->getEnd(1)), vecLength2d(point - line.last()->getEnd(0)));
           });
  }
  static bool liesOnEdge(const Drawing& whole, const CategoryPair& pair, const XYZ& point) {
    constexpr double onEdge = 1e-3;
    return std::ranges::any_of(whole.lines, [&](const Drawing::Line& edge) {
      const Owner<GCurve> plan = edge.category == pair.below ? projectCurveOnToPlane(*edge.curve, Plane()) : nullptr;
      return plan && plan->closestPoint(atHeight(point, 0), false).distance < onEdge;
    });
  }
  // The lines that close a rail at the mark lie on none of its edges, unless it ends there anyway.
  double measureClosings(const Drawing& drawing, const Drawing& whole, const CategoryPair& pair) const {
    double length = 0;
    for (const Drawing::Line& line : drawing.lines) {
      if (line.category != pair.below && line.category != pair.above) continue;
      const XYZ middle = line.curve->evaluate(0.5, true);
      const double all = vecLength2d(line.curve->getEnd(1) - line.curve->getEnd(0));
      const bool isAtMark = isWhereRailPasses(middle, {line.curve.get()});
      if (all < widestRail ? isAtMark || !liesOnEdge(whole, pair, middle)
                           : isAtMark && !liesOnEdge(whole, pair, middle))
        length += all;
    }
    return length;
  }
  // Of the lines that lie so near to the mark, as those do that close a rail there.
  double measureAtMark(const Picture& picture, const Drawing& drawing, const CategoryPair& pair, double reach) const {
    const auto isOnMark = [&](const XYZ& point) { return distanceToMark(picture, point) < reach; };
    double length = 0;
    for (const Drawing::Line& line : drawing.lines)
      if ((line.category == pair.below || line.category == pair.above) &&
          std::ranges::all_of(line.curve->getEnds(), isOnMark))
        length += vecLength2d(line.curve->getEnd(1) - line.curve->getEnd(0));
    return length;
  }

  // Where lines of both styles leave a point the same way, a flight begins over another one.
  static bool beginsOverAnother(const Drawing& drawing, const CategoryPair& pair, const XYZ& point) {
    const auto directionsOf = [&](ElementId category) {
      std::vector<XYZ> directions;
      for (const Drawing::Line& line : drawing.lines)
        for (const int end : {0, 1})
          if (line.category == category && vecLength2d(line.curve->getEnd(end) - point) < 1e-4)
            directions.push_back(asUnitOrZero(atHeight(line.curve->unitTangent(end, true), 0)) * (end ? -1 : 1));
      return directions;
    };
    const std::vector<XYZ> above = directionsOf(pair.above);
    return std::ranges::any_of(directionsOf(pair.below), [&](const XYZ& one) {
      return std::ranges::any_of(above, [&](const XYZ& other) { return vecDist(one, other) < 1e-4; });
    });
  }

  void inspectLines() {
    for (const CategoryPair& pair : linePairs) inspectPair(m_stairs, m_now.stairs, m_whole.stairs, pair);
    for (const auto& [element, drawing] : m_now.rails)
      for (const CategoryPair& pair : railPairs) inspectPair(*element, drawing, m_whole.rails.at(element), pair);
  }

  // Seen from above, no step of a single flight covers a line below the cut, but for those of the risers.
  void inspectVisibility() {
    if (m_stairs.getStairsRuns().size() > 1) return;
    constexpr double fineness = 1e-3, shortest = 0.02;  // feet
    constexpr Trf fromAbove{{1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {}};
    const auto turn = [&](const auto& node) {
      auto turned = node.copy();
      turned->transform(fromAbove);
      return turned;
    };
    std::vector<Owner<Face>> faces;
    std::vector<Owner<GCurve>> lines;
    Scene scene;
    for (const Drawing::Area& area : m_now.stairs.areas)
      scene.faces.push_back(faces.emplace_back(turn(*area.face)).get());
    for (const Drawing::Line& line : m_now.stairs.lines)
      if (std::ranges::count(seenPairs, line.category, &CategoryPair::below))
        scene.curves.push_back(lines.emplace_back(turn(*line.curve)).get());
    const std::optional<VisibleParts> visible = findVisibleParts(scene, fineness);
    if (!visible) return report(m_stairs, "nobody can tell what is hidden");
    for (std::size_t i = 0; i < lines.size(); ++i) {
      const GCurve& line = *lines[i];
      double from = line.getEndParams().start;
      std::vector<Interval> parts = visible->curves[i];
      parts.push_back({line.getEndParams().end, line.getEndParams().end});
      for (const Interval& part : parts) {
        const XYZ middle = fromAbove.transformPoint(line.evaluate((from + part.start) / 2));
        const double length = vecLength2d(line.evaluate(part.start) - line.evaluate(std::exchange(from, part.end)));
        const double nextStep = middle.z + 1.1 * m_stairs.getActualRiserHeight();  // not another turn
        if (length > shortest &&
            m_now.filled.at(StairsCategory::treadsAndRisers).findNearest(middle, 0.01, middle.z + 1e-6, nextStep))
          return report(m_stairs, "a step covers a line at " + show(middle));
      }
    }
  }

  void inspectPair(const Element& element, const Drawing& drawing, const Drawing& whole, const CategoryPair& pair) {
    const double below = drawing.lengthOf({pair.below}), above = drawing.lengthOf({pair.above}),
                 all = whole.lengthOf({pair.below});
    if (all == 0 && standsOnSomeStoreys(element)) return;
    // A rail may end at the mark by itself, so not all of the lines there need to be additional ones. A nosing on which
    // the mark lies is not drawn.
    const bool isStairs = &drawing == &m_now.stairs;
    const std::vector<Polygon>& gaps = !isStairs                                      ? m_now.gapsOfRails
                                       : pair.below == StairsCategory::supports.below ? m_now.gapsOfSupports
                                                                                      : m_now.gaps;
    const double additional = isStairs ? 0 : measureClosings(drawing, whole, pair),
                 left = (isStairs ? measureAtMark(m_now, whole, pair, atMark) : 0) +
                        1.1 * measureWithin(gaps, whole, pair.below),
                 excess = below + above - all;
    if ((excess < -left - 1e-3 && !standsOnSomeStoreys(element)) || excess > additional + 1e-3)
      report(element, "lines of " + std::to_string(pair.below.asInteger64()) + " are " + std::to_string(below) + " + " +
                          std::to_string(above) + " long in place of " + std::to_string(all));
    struct Change {
      XYZ place;
      bool isRight;
    };
    std::vector<Change> changes;
    for (const Drawing::Line& lower : drawing.lines)
      for (const Drawing::Line& upper : drawing.lines)
        if (lower.category == pair.below && upper.category == pair.above)
          for (const XYZ& end : lower.curve->getEnds())
            for (const XYZ& start : upper.curve->getEnds())
              if (vecLength2d(end - start) < 1e-4 &&
                  std::abs(end.z - start.z) < std::min(0.5, 0.9 * m_stairs.getActualRiserHeight()))
                // Where the mark cuts the corner between a run and its landing, the lines change at the joint.
                changes.push_back(
                    {end, isStairs ? distanceToMark(m_now, end) < 0.1 || isAtJointOfSupports(m_now, pair.below, end)
                                   : isWhereRailPasses(end, {lower.curve.get(), upper.curve.get()})});
    // Where the mark meets a corner of a rail, it crosses one edge only, and the other one is cut beside it.
    for (const Change& change : changes)
      if (std::ranges::none_of(changes,
                               [&](const Change& other) {
                                 return other.isRight &&
                                        vecLength2d(other.place - change.place) < (isStairs ? 1e-6 : widestRail);
                               }) &&
          !beginsOverAnother(drawing, pair, change.place))
        return report(element, "a line of " + std::to_string(pair.below.asInteger64()) + " changes its style " +
                                   std::to_string(distanceToMark(m_now, change.place)) + " off the mark at " +
                                   show(change.place));
  }

  // Then a plan may show one side of its mark only, or nothing.
  static bool standsOnSomeStoreys(const Element& element) {
    const auto* rail = as<ContinuousRail>(&element);
    const BaseRailing* railing = rail ? rail->getRailing() : as<BaseRailing>(&element);
    return railing && !railing->getStairsSubelementKeys().empty();
  }

  // -- Rails and balusters

  void inspectRails() {
    double lowest = 1e9, highest = -1e9;  // of the stairs at the mark
    for (const Drawing::Line& line : m_now.stairs.lines)
      for (const XYZ& end : line.curve->getEnds())
        if (line.category != StairsCategory::cutMarks.below && distanceToMark(m_now, end) < atMark) {
          lowest = std::min(lowest, end.z);
          highest = std::max(highest, end.z);
        }
    for (const auto& [element, drawing] : m_now.rails) {
      const auto [lowestRail, highestRail] = findRailHeights(*element);
      const auto isNowhere = [&](const XYZ& place) {
        return std::ranges::none_of(m_solids.at(element),
                                    [&](const ShownBody& body) { return contains(body.box, place, 0.1); });
      };
      for (const Drawing::Line& line : drawing.lines) {
        const auto isOf = [&](ElementId CategoryPair::*side) {
          return std::ranges::count(railPairs, line.category, side) > 0;
        };
        const bool isBelow = isOf(&CategoryPair::below);
        if (!isBelow && !isOf(&CategoryPair::above)) continue;
        const XYZ place = line.curve->evaluate(0.5, true);
        if (isNowhere(place)) {
          report(*element, "there is no rail at " + show(place));
          break;
        }
        // A rail may stand upright just before the mark, at a post.
        if (lowest < highest && distanceToMark(m_now, place) > widestRail &&
            (isBelow ? place.z > highest + highestRail + 1 : place.z < lowest + lowestRail - 1)) {
          report(*element,
                 std::string("a rail is drawn as ") + (isBelow ? "below" : "above") + " the cut at " + show(place));
          break;
        }
      }
    }
    for (const auto& [railing, balusters] : m_now.balusters)
      for (const ShownBody& baluster : balusters) {
        const XYZ foot = baluster.box.getMin();
        if (lowest < highest && distanceToMark(m_now, foot) > widestRail && foot.z > highest + 1) {
          report(*railing, "a baluster is drawn above the cut at " + show(foot));
          break;
        }
        const auto holds = [&](const ShownBody& solid) {
          return isBaluster(solid) && contains(solid.box, baluster.box.getMin(), 0.01) &&
                 contains(solid.box, baluster.box.getMax(), 0.01);
        };
        if (!std::ranges::any_of(m_solids.at(railing), holds)) {
          report(*railing, "there is no baluster at " + show(baluster.box.getMin()));
          break;
        }
      }
  }

  static bool contains(const Outline& box, const XYZ& point, double slack) {
    return Outline(point, point).intersects(box, slack);
  }

  static std::pair<double, double> findRailHeights(const Element& element) {
    double height = 0;
    if (const auto* rail = as<ContinuousRail>(&element)) {
      rail->getHeight(&height);
      return {height, height};
    }
    const BaseRailingAttr* type = as<BaseRailing>(&element)->getBaseRailingAttr();
    std::pair<double, double> range{1e9, -1e9};
    for (int i = 0; type && i < type->getNumRails(); ++i)
      range = {std::min(range.first, type->getRailHeight(i)), std::max(range.second, type->getRailHeight(i))};
    return range;
  }

  // -- Faces

  // Whether a face lies there, at most a riser from the height above the foot of the stairs: beyond the edge of a tread
  // that is the next one. Turns may lie over others, and flights side by side.
  bool covers(const Picture& picture, ElementId category, const XYZ& point, double height) const {
    const double z = picture.foot + height, reach = 1.1 * m_stairs.getActualRiserHeight();
    return picture.filled.at(category).findNearest(point, 0, z - reach, z + reach).has_value();
  }

  void inspectFaces() {
    const bool showsAll = std::ranges::all_of(
        linePairs, [&](const CategoryPair& pair) { return m_now.stairs.lengthOf({pair.above}) == 0; });
    for (const ElementId category : filledCategories) {
      const double area = m_now.stairs.areaOf(category), all = m_whole.stairs.areaOf(category);
      if (!showsAll && category == StairsCategory::supports.below && m_overlapsItself)
        continue;  // one face winds over itself
      if (!showsAll)
        inspectEdges(category);
      else if (std::abs(area - all) > 1e-3)
        report(m_stairs, "faces of " + std::to_string(category.asInteger64()) + " cover " + std::to_string(area) +
                             " in place of " + std::to_string(all));
    }
  }

  // Where two flights lie side by side, the other one's tread or support begins there. It is drawn overhead then.
  bool isOfNextFlight(ElementId category, const XYZ& point, const GCurve& edge) const {
    const bool isSupport = category == StairsCategory::supports.below;
    if (!isSupport && covers(m_whole, StairsCategory::supports.below, point, point.z - m_now.foot)) return true;
    const CategoryPair& lines = isSupport ? StairsCategory::supports : StairsCategory::nosingLines;
    constexpr double edgeItself = 0.02, highestStringer = 1.5;  // over the landing beside its flight
    const XYZ along = asUnitOrZero(atHeight(edge.unitTangent(edge.closestPoint(point, false).param), 0));
    std::pair next{1e9, false};
    for (const Drawing::Line& line : m_now.stairs.lines) {
      if (line.category != lines.below && line.category != lines.above) continue;
      const Owner<GCurve> plan = projectCurveOnToPlane(*line.curve, Plane());
      if (!plan) continue;  // an upright one
      const CurveNearest foot = plan->closestPoint(atHeight(point, 0), false);
      const double distance = foot.distance, share = plan->normalisedParam(foot.param);
      if ((isSupport && distance < edgeItself) ||
          std::abs(line.curve->evaluate(share, true).z - point.z) > highestStringer)
        continue;
      const bool isAcross = std::abs(vecDot(plan->unitTangent(foot.param), along)) < 0.5;
      int end = -1;  // that of a line which ends at the edge
      if (isSupport || (isAcross && plan->isParamWithin(foot.param, &end) && end < 0))
        next = std::min(next, {distance, line.category == lines.above});
    }
    return next.second;
  }

  // What is filled ends at the mark, and nowhere else on the stairs.
  void inspectEdges(ElementId category) {
    constexpr double beside = 0.01;
    const auto isFilled = [&](const XYZ& point) { return covers(m_now, category, point, point.z - m_now.foot); };
    const auto sidesOf = [&](const GCurve& edge, double at) {
      const XYZ point = edge.evaluate(at, true), across = asUnitOrZero(vecCross(zAxis, edge.unitTangent(at, true)));
      return std::array{point + across * beside, point - across * beside};
    };
    for (const Drawing::Area& area : m_now.stairs.areas)
      if (area.category == category)
        for (const Owner<CurveLoop>& loop : area.face->getEdgeLoops())
          for (const Owner<GCurve>& edge : loop->getCurveArray())
            for (const XYZ& side : sidesOf(*edge, 0.4))
              if (distanceToMark(m_now, side) > atMark && !isAtJointOfSupports(m_now, category, side) &&
                  !isFilled(side) && covers(m_whole, category, side, side.z - m_now.foot) &&
                  !isOfNextFlight(category, side, *edge))
                return report(m_stairs,
                              "a face of " + std::to_string(category.asInteger64()) + " is missing at " + show(side));
    for (const Drawing::Line& line : m_now.stairs.lines)
      if (line.category == StairsCategory::cutMarks.below)
        if (const auto sides = sidesOf(*line.curve, 0.4); std::ranges::all_of(sides, isFilled))
          return report(m_stairs, "a face of " + std::to_string(category.asInteger64()) +
                                      " goes on beyond the mark at " + show(sides[0]));
  }

  const StairsElement& m_stairs;
  const ADocument& m_document;
  const DBView3d m_model;
  const bool m_showsSupports;
  std::vector<const BaseRailing*> m_railings;
  std::map<const Element*, std::vector<ShownBody>> m_solids;  // of railings and rails
  bool m_overlapsItself = false;
  Picture m_whole, m_now;
  std::string m_place, m_faults;
};

}  // namespace

std::string findPlanFaults(const ADocument& document, bool showsSupports) {
  std::string faults;
  for (const StairsElement* stairs : document.all<StairsElement>())
    faults += PlanInspection(*stairs, showsSupports).run();
  return faults;
}

std::string findPlanFaultsAtMark(const ADocument& document, double angle, bool isDouble, double enlargement) {
  const std::unique_ptr<ADocument> other = ADocument::fromBytes(document.toBytes());
  edit(*other, "cut mark", [&] {
    for (CutMarkType* type : other->all<CutMarkType>()) {
      type->setRotationAngle(angle);
      if (isDouble) type->setCutLineType(CutLineType::DoubleLine);
      type->setCutMarkSymbolSize(type->getCutMarkSymbolSize() * enlargement);
    }
  });
  return findPlanFaults(*other);
}
