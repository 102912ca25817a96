#include "designs/PlanLaw.h"

#include <map>

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "designs/Building.h"
#include "designs/Treads.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"
#include "frame/Categories.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"

namespace {

constexpr CategoryPair linePairs[] = {StairsCategory::supports, StairsCategory::nosingLines, StairsCategory::outlines,
                                      StairsCategory::riserLines};
constexpr CategoryPair railPairs[] = {RailingCategory::rails, RailingCategory::topRails, RailingCategory::handRails};
constexpr ElementId filledCategories[] = {StairsCategory::treadsAndRisers, StairsCategory::supports.below};
constexpr double atMark = 0.03;  // so near to the cut mark a line may change its style
// A rail that the mark meets at a corner is cut beside it, square to its edges, as far off as it is wide from corner to
// corner.
constexpr double besideMark = 0.24, widestCorner = 0.7;
// So near to a corner a rail already rises to the next flight, and only the place tells the side of the mark.
constexpr double climbBeforeCorner = 0.7;

// One stairs and its railings in the plans of all levels.
class PlanInspection {
 public:
  explicit PlanInspection(const StairsElement& stairs)
      : m_stairs(stairs), m_document(*stairs.getDocument()), m_model(stairs.getDocument()) {
    for (const BaseRailing* railing : m_document.all<BaseRailing>())
      if (railing->getHostingStairsElement() == &stairs) {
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
        lookAt(*level, foot + share * height);
        inspectLines();
        inspectFaces();
        inspectRails();
      }
    return m_faults;
  }

 private:
  struct Picture {
    Drawing stairs{GRep()};
    double foot = 1e9;  // of what is drawn of the stairs
    std::map<ElementId, Treads> filled = {};
    std::map<const Element*, Drawing> rails;  // by the element that draws them
    std::map<const BaseRailing*, std::vector<ShownBody>> balusters;
  };

  void lookAt(const Level& level, double cut) {
    DBViewPlan plan(m_stairs.getDocument(), level.getId());
    plan.setViewRange({.topClip = cut + 4, .cutPlane = cut});
    m_place = "level " + std::to_string(level.getElevation()) + " cut at " + std::to_string(cut);
    m_now = Picture();
    const auto draw = [&](const Element& element) {
      const auto graphics = plan.getGRep_Impl(element.getId());
      return graphics ? Drawing(*graphics) : Drawing(GRep());
    };
    m_now.stairs = draw(m_stairs);
    for (const Drawing::Line& line : m_now.stairs.lines)
      m_now.foot = std::min({m_now.foot, line.curve->getEnd(0).z, line.curve->getEnd(1).z});
    for (const ElementId category : filledCategories) m_now.filled[category];
    for (const Drawing::Area& area : m_now.stairs.areas) m_now.filled[area.category].add(*area.face);
    for (const BaseRailing* railing : m_railings) {
      m_now.rails.emplace(railing, draw(*railing));
      std::ranges::copy_if(collectShownBodies(plan, *railing), std::back_inserter(m_now.balusters[railing]),
                           isBaluster);
      for (const ContinuousRail* rail : railing->getContinuousRails()) m_now.rails.emplace(rail, draw(*rail));
    }
  }

  static bool isBaluster(const ShownBody& body) { return body.category == FamilySymbol::balusterCategory; }

  void report(const Element& element, const std::string& fault) {
    m_faults += element.getRuntimeClass_()->getClassName() + std::string(" ") +
                std::to_string(element.getId().asInteger64()) + ", " + m_place + ": " + fault + "\n";
  }

  // Between the lines of a double mark, wherever it goes on, nothing is drawn.
  static bool isInGap(const Picture& picture, const XYZ& point) {
    constexpr double widestGap = 2, longestPieceOfSymbol = 0.9;
    const auto isMark = [](const Drawing::Line& line) {
      return (line.category == StairsCategory::cutMarks.below || line.category == StairsCategory::cutMarks.above) &&
             line.curve->approxLength() > longestPieceOfSymbol;
    };
    for (const Drawing::Line& one : picture.stairs.lines)
      for (const Drawing::Line& other : picture.stairs.lines) {
        if (&one == &other || !isMark(one) || !isMark(other)) continue;
        const XYZ along = asUnitOrZero(atHeight(one.curve->unitTangent(0.5, true), 0)), start = one.curve->getEnd(0),
                  across = atHeight(other.curve->getEnd(0) - start, 0);
        const double width = vecCross2d(along, across), place = vecCross2d(along, atHeight(point - start, 0)) / width;
        if (std::abs(vecCross2d(along, atHeight(other.curve->unitTangent(0.5, true), 0))) < 1e-6 &&
            std::abs(width) > 1e-3 && std::abs(width) < widestGap && place > 0 && place < 1)
          return true;
      }
    return false;
  }
  // Of the lines of a plan that is not cut.
  double measureInGap(const Drawing& whole, const CategoryPair& pair) const {
    constexpr double step = 0.01;
    double length = 0;
    if (m_hasDoubleMark)
      for (const Drawing::Line& line : whole.lines)
        if (line.category == pair.below) {
          const double all = vecLength2d(line.curve->getEnd(1) - line.curve->getEnd(0));
          const int count = static_cast<int>(all / step) + 1;
          for (int i = 0; i < count; ++i)
            if (isInGap(m_now, line.curve->evaluate((i + 0.5) / count, true))) length += all / count;
        }
    return length;
  }

  // In plan, the mark going straight on beyond its ends.
  double distanceToMark(const Picture& picture, const XYZ& point) const {
    if (m_hasDoubleMark && isInGap(picture, point)) return 0;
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
  static bool isAtJointOfSupports(const Picture& picture, ElementId category, const XYZ& point) {
    return category == StairsCategory::supports.below &&
           std::ranges::any_of(picture.stairs.lines, [&](const Drawing::Line& line) {
             return line.category == StairsCategory::cutMarks.below &&
                    std::ranges::any_of(line.curve->getEnds(), [&](const XYZ& end) {
                      return vecLength2d(end - point) < findLengthOfJoint(picture, end);
                    });
           });
  }
  // It is the longer, the sharper the corner.
  static double findLengthOfJoint(const Picture& picture, const XYZ& corner) {
    constexpr double widestSupport = 0.27;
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
  // A rail that passes the mark outside a rounded corner changes its style where it is nearest.
  double findReachOfMark(const Picture& picture, const Drawing& drawing, const CategoryPair& pair) const {
    double nearest = 1e9;
    for (const Drawing::Line& line : drawing.lines)
      if (line.category == pair.below || line.category == pair.above)
        for (const XYZ& end : line.curve->getEnds()) nearest = std::min(nearest, distanceToMark(picture, end));
    return besideMark + std::min(nearest, widestCorner);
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

  void inspectPair(const Element& element, const Drawing& drawing, const Drawing& whole, const CategoryPair& pair) {
    const double below = drawing.lengthOf({pair.below}), above = drawing.lengthOf({pair.above}),
                 all = whole.lengthOf({pair.below});
    if (all == 0 && standsOnSomeStoreys(element)) return;
    // A rail may end at the mark by itself, so not all of the lines there need to be additional ones. A nosing on which
    // the mark lies is not drawn.
    const bool isStairs = &drawing == &m_now.stairs;
    const double reach = isStairs ? 0.1 : findReachOfMark(m_now, drawing, pair);
    const double additional = isStairs ? 0 : measureAtMark(m_now, drawing, pair, reach),
                 left = (isStairs ? measureAtMark(m_now, whole, pair, atMark) : 0) + measureInGap(whole, pair),
                 excess = below + above - all;
    if ((excess < -left - 1e-3 && !standsOnSomeStoreys(element)) || excess > additional + 1e-3)
      report(element, "lines of " + std::to_string(pair.below.asInteger64()) + " are " + std::to_string(below) + " + " +
                          std::to_string(above) + " long in place of " + std::to_string(all));
    // Where the mark cuts the corner between a run and its landing, the lines change at the joint.
    for (const Drawing::Line& lower : drawing.lines)
      for (const Drawing::Line& upper : drawing.lines)
        if (lower.category == pair.below && upper.category == pair.above)
          for (const XYZ& end : lower.curve->getEnds())
            for (const XYZ& start : upper.curve->getEnds())
              if (vecLength2d(end - start) < 1e-4 &&
                  std::abs(end.z - start.z) < std::min(0.5, 0.9 * m_stairs.getActualRiserHeight()))
                if (const double distance = distanceToMark(m_now, end); distance > reach &&
                                                                        !isAtJointOfSupports(m_now, pair.below, end) &&
                                                                        !beginsOverAnother(drawing, pair, end))
                  return report(element, "a line of " + std::to_string(pair.below.asInteger64()) +
                                             " changes its style " + std::to_string(distance) + " off the mark at " +
                                             show(end));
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
        if (distanceToMark(m_now, place) < climbBeforeCorner && std::abs(place.z - highest - highestRail) < 3) continue;
        if (lowest < highest && (isBelow ? place.z > highest + highestRail + 1 : place.z < lowest + lowestRail - 1)) {
          report(*element,
                 std::string("a rail is drawn as ") + (isBelow ? "below" : "above") + " the cut at " + show(place));
          break;
        }
      }
    }
    for (const auto& [railing, balusters] : m_now.balusters)
      for (const ShownBody& baluster : balusters) {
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

  // Whether a face lies there, less than a riser from the height above the foot of the stairs. Turns may lie over
  // others, and flights side by side.
  bool covers(const Picture& picture, ElementId category, const XYZ& point, double height) const {
    const double z = picture.foot + height, reach = 0.9 * m_stairs.getActualRiserHeight();
    return picture.filled.at(category).findNearest(point, 0, z - reach, z + reach).has_value();
  }

  void inspectFaces() {
    const bool showsAll = m_now.stairs.lengthOf({StairsCategory::nosingLines.above, StairsCategory::riserLines.above,
                                                 StairsCategory::supports.above}) == 0;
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
    constexpr double edgeItself = 0.02;
    const XYZ along = asUnitOrZero(atHeight(edge.unitTangent(edge.closestPoint(point, false).param), 0));
    std::pair next{1e9, false};
    for (const Drawing::Line& line : m_now.stairs.lines) {
      if (line.category != lines.below && line.category != lines.above) continue;
      const CurveNearest foot = line.curve->closestPoint(point, false);
      const double distance = vecLength2d(foot.point - point);
      if (distance < edgeItself || std::abs(foot.point.z - point.z) > 1) continue;
      const bool isAcross = std::abs(vecDot(atHeight(line.curve->unitTangent(foot.param), 0), along)) < 0.5;
      int end = -1;  // that of a line which ends at the edge
      if (isSupport || (isAcross && line.curve->isParamWithin(foot.param, &end) && end < 0))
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
  std::vector<const BaseRailing*> m_railings;
  std::map<const Element*, std::vector<ShownBody>> m_solids;  // of railings and rails
  const bool m_hasDoubleMark =
      m_document.get<CutMarkType>(m_stairs.getStairsType()->getCutMarkTypeId())->isDoubleCutLineType();
  bool m_overlapsItself = false;
  Picture m_whole, m_now;
  std::string m_place, m_faults;
};

}  // namespace

std::string findPlanFaults(const ADocument& document) {
  std::string faults;
  for (const StairsElement* stairs : document.all<StairsElement>()) faults += PlanInspection(*stairs).run();
  return faults;
}

std::string findPlanFaultsAtMark(const ADocument& document, double angle, bool isDouble) {
  const std::unique_ptr<ADocument> other = ADocument::fromBytes(document.toBytes());
  edit(*other, "cut mark", [&] {
    for (CutMarkType* type : other->all<CutMarkType>()) {
      type->setRotationAngle(angle);
      if (isDouble) type->setCutLineType(CutLineType::DoubleLine);
    }
  });
  return findPlanFaults(*other);
}
