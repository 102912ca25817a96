#include <map>

#include "Lumora/CurveTools.h"
#include "Tarvek/Vectors.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "curves/DrawnCurves.h"
#include "designs/laws/PlanLaw.h"
#include "designs/laws/RailingLaw.h"
#include "designs/laws/Treads.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"
#include "frame/Categories.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "stairs/drawing/StairsCategories.h"

namespace {

// Those of lines that a plan draws in pairs. What an older stairs shows below the cut has the category of the stairs.
constexpr CategoryPair pairs[] = {{StairsCategory::stairs, StairsCategory::outlines.above},
                                  StairsCategory::supports,
                                  RailingCategory::rails,
                                  RailingCategory::topRails,
                                  RailingCategory::handRails};

// One older stairs or ramp and its railings in the plan of its level. It does not pass over itself, so what lies before
// the mark is what lies lower.
class OlderPlanInspection {
 public:
  explicit OlderPlanInspection(const Stairs_Legacy& stairs)
      : m_stairs(stairs), m_document(*stairs.getDocument()), m_base(*m_document.all<Level>()[0]), m_shown{&stairs} {
    const DBView3d model(stairs.getDocument());
    m_bodies = collectShownBodies(model, stairs);
    for (const ShownBody& body : m_bodies) m_treads.add(body);
    for (const BaseRailing* railing : m_document.all<BaseRailing>())
      if (railing->getHost() == &stairs && !hasHeightsGivenByUser(*railing)) {
        m_shown.push_back(railing);
        for (const ContinuousRail* rail : railing->getContinuousRails()) m_shown.push_back(rail);
      }
  }

  std::string run() {
    const Pictures whole = lookAt(1000);
    for (const double share : {0.12, 0.22, 0.32, 0.47, 0.62, 0.81, 1.004}) {
      if (share > 1 && m_stairs.getMultistoryTopId().isValid()) continue;  // it cuts the next storey
      const double cut = m_stairs.getMinHeight() - m_base.getElevation() + share * m_stairs.getHeight();
      m_place = "cut at " + std::to_string(cut);
      const Pictures now = lookAt(cut);
      findMark(now.at(&m_stairs), whole.at(&m_stairs));
      for (const Element* element : m_shown) {
        inspectLines(*element, now.at(element), whole.at(element));
        inspectFaces(*element, now.at(element), whole.at(element));
      }
      if (!m_mark.empty()) inspectStringers(now, whole);
    }
    return m_faults;
  }

 private:
  struct Pictures : std::map<const Element*, Drawing> {
    std::vector<ShownBody> stringers;  // closed ones, below the cut
  };

  Pictures lookAt(double cut) const {
    DBViewPlan plan(m_stairs.getDocument(), m_base.getId());
    plan.setViewRange({.topClip = cut + 1000, .cutPlane = cut});
    Pictures pictures;
    pictures.stringers = collectShownBodies(plan, m_stairs);
    std::erase_if(pictures.stringers,
                  [](const ShownBody& body) { return body.category != StairsCategory::supports.below; });
    for (const Element* element : m_shown) {
      const auto graphics = plan.getGRep_Impl(element->getId());
      pictures.emplace(element, graphics ? Drawing(*graphics) : Drawing(GRep()));
    }
    return pictures;
  }

  void report(const Element& element, const std::string& fault) {
    m_faults += element.getRuntimeClass_()->getClassName() + std::string(" ") +
                std::to_string(element.getId().asInteger64()) + ", " + m_place + ": " + fault + "\n";
  }

  static double distanceTo(const std::vector<Owner<GCurve>>& lines, const XYZ& point) {
    double nearest = 1e9;
    for (const Owner<GCurve>& line : lines)
      nearest = std::min(nearest, line->closestPoint(atHeight(point, 0), false).distance);
    return nearest;
  }
  // Without the outlines of stringers, which only show behind a mark.
  static std::vector<Owner<GCurve>> flatten(const Drawing& drawing) {
    std::vector<Owner<GCurve>> lines;
    for (const Drawing::Line& line : drawing.lines)
      if (isOf(line.category, &CategoryPair::below) ||
          (isOf(line.category, &CategoryPair::above) && line.category != StairsCategory::supports.above))
        if (Owner<GCurve> flat = projectCurveOnToPlane(*line.curve, Plane())) lines.push_back(std::move(flat));
    return lines;
  }
  static bool isOf(ElementId category, ElementId CategoryPair::*side) {
    return std::ranges::count(pairs, category, side) > 0;
  }

  std::optional<double> findGround(const XYZ& point, double highest = 1e9) const {
    const auto tread = m_treads.findNearest(point, 1, -1e9, highest);
    return tread ? std::optional(tread->z) : std::nullopt;
  }

  // The mark is what is not there in a plan that is not cut.
  void findMark(const Drawing& now, const Drawing& whole) {
    m_mark.clear();
    m_onRiser = 0;
    m_markHeights = {1e9, -1e9};
    const auto known = flatten(whole);
    std::vector<Owner<GCurve>> others;
    for (Owner<GCurve>& line : flatten(now)) {
      // The mark may pass over a riser in any one of them.
      const auto isKnown = [&](double at) { return distanceTo(known, line->evaluate(at, true)) < 1e-3; };
      (std::ranges::all_of(std::array{0.21, 0.37, 0.83}, isKnown) ? others : m_mark).push_back(std::move(line));
    }
    // Where it lies on a riser, only its zigzag is new.
    const auto meet = [](const XYZ& a, const XYZ& b) { return vecDist(a, b) < 1e-4; };
    std::vector<XYZ> tips;
    for (const Owner<GCurve>& line : m_mark)
      for (const XYZ& end : line->getEnds())
        if (std::ranges::count_if(m_mark, [&](const Owner<GCurve>& each) {
              return meet(each->getEnd(0), end) || meet(each->getEnd(1), end);
            }) == 1)
          tips.push_back(end);
    for (Owner<GCurve>& line : others)
      if (const auto [start, end] = line->getEnds();
          tips.size() == 2 && std::abs(vecCross2d(end - start, tips[1] - tips[0])) < 1e-3 &&
          std::ranges::any_of(tips, [&](const XYZ& tip) { return meet(start, tip) || meet(end, tip); }))
        m_onRiser += vecDist(tips[0], tips[1]) / 2 + line->approxLength(), m_mark.push_back(std::move(line));
    for (const Owner<GCurve>& line : m_mark)
      for (const double at : {0., 0.25, 0.5, 0.75, 1.})
        if (const auto ground = findGround(line->evaluate(at, true)))
          m_markHeights = {std::min(m_markHeights.start, *ground), std::max(m_markHeights.end, *ground)};
  }

  // Whether the ground there may lie on that side of the mark.
  bool mayBe(bool below, const XYZ& point) const {
    const double slack = m_stairs.getRiserHeight() + 0.01;
    const Interval side{below ? -1e9 : m_markHeights.start - slack, below ? m_markHeights.end + slack : 1e9};
    // What is shown before the mark keeps its height, so that no flight far over it is its ground.
    const double highest = below ? point.z + slack : 1e9;
    // A rail may go on past the end of its flight, where one that is longer lies beside it.
    if (constexpr double reach = 1.4; !m_treads.findNearest(point, drawingTolerance, -1e9, highest))
      return m_treads.findNearest(point, reach, side.start, std::min(side.end, highest)) ||
             !m_treads.findNearest(point, reach, -1e9, highest);
    constexpr double beside = 0.4;  // two flights may share an edge, over which rails and stringers lie
    const std::array steps{XYZ(beside, 0, 0), XYZ(0, beside, 0), XYZ(-beside, 0, 0), XYZ(0, -beside, 0)};
    return std::ranges::any_of(steps, [&](const XYZ& step) {
      const auto ground = findGround(point + step, highest);
      return ground && *ground > side.start && *ground < side.end;
    });
  }

  void inspectLines(const Element& element, const Drawing& now, const Drawing& whole) {
    for (const CategoryPair& pair : pairs) {
      inspectTouches(element, now, pair);
      double length = 0;
      for (const Drawing::Line& line : now.lines) {
        const bool isBelow = line.category == pair.below;
        if ((!isBelow && line.category != pair.above) || isOnMark(*line.curve)) continue;
        length += flatLength(*line.curve);
        const XYZ middle = line.curve->evaluate(0.5, true);
        if (m_mark.empty() || mayBe(isBelow, middle)) continue;
        report(element, "a line of " + std::to_string(line.category.asInteger64()) +
                            " lies on the wrong side of the mark at " + show(middle));
        break;
      }
      const double all = whole.lengthOf({pair.below});
      // A rail that the mark meets at a corner is closed on either side of it, square to its edges.
      constexpr double widestRail = 0.17, alongMark = 0.01;  // of a line that meets the mark at a narrow angle
      const double additional = &element == &m_stairs ? 0 : 4 * widestRail;
      if (all > 0 && (length < all - m_onRiser - alongMark || length > all + additional + 1e-3))
        report(element, "lines of " + std::to_string(pair.below.asInteger64()) + " are " + std::to_string(length) +
                            " long in place of " + std::to_string(all));
    }
  }

  // Lines that touch have one style, but at the mark. Rails may be cut beside it, square to their edges; one that
  // climbs upright before a corner does not touch itself there.
  void inspectTouches(const Element& element, const Drawing& now, const CategoryPair& pair) {
    const double atMark = &element == &m_stairs ? 0.03 : 0.3, leastClimb = m_stairs.getRiserHeight();
    std::vector<std::pair<const Drawing::Line*, Owner<GCurve>>> lines;
    for (const Drawing::Line& line : now.lines)
      if ((line.category == pair.below || line.category == pair.above) && !isOnMark(*line.curve))
        if (Owner<GCurve> flat = projectCurveOnToPlane(*line.curve, Plane()))
          lines.emplace_back(&line, std::move(flat));
    const auto touches = [&](const XYZ& end, const Drawing::Line& other, const GCurve& flat) {
      const CurveNearest foot = flat.closestPoint(atHeight(end, 0), false);
      const double height = other.curve->evaluate(flat.normalisedParam(foot.param), true).z;
      return foot.distance < 1e-3 && std::abs(height - end.z) < leastClimb;
    };
    // Two flights may share an edge. Each draws its own lines up to there.
    const auto isBetweenFlights = [&](const GCurve& line, const XYZ& end) {
      constexpr double beyondStringers = 0.3;
      const XYZ along = line.unitTangent(line.closestPoint(atHeight(end, 0), false).param) * beyondStringers;
      return std::ranges::any_of(std::array{along, vecCross(zAxis, along)}, [&](const XYZ& step) {
        const auto a = findGround(end + step), b = findGround(end - step);
        return a && b && std::abs(*a - *b) > 1.5 * leastClimb;
      });
    };
    for (const auto& [line, flat] : lines)
      for (const XYZ& end : line->curve->getEnds())
        for (const auto& [other, otherFlat] : lines)
          if (line->category != other->category && distanceTo(m_mark, end) > atMark &&
              touches(end, *other, *otherFlat) && !isBetweenFlights(*flat, end))
            return report(element, "a line of " + std::to_string(pair.below.asInteger64()) +
                                       " changes its style off the mark at " + show(end));
  }

  static double flatLength(const GCurve& curve) {
    const Owner<GCurve> flat = projectCurveOnToPlane(curve, Plane());
    return flat ? flat->exactLengthSlowlyComputed() : 0;
  }
  // What lies between two lines of the mark, near their corner, is not on it.
  bool isOnMark(const GCurve& curve) const {
    return std::ranges::any_of(m_mark, [&](const Owner<GCurve>& line) {
      return std::ranges::all_of(std::array{0., 0.4, 1.}, [&](double at) {
        return line->closestPoint(atHeight(curve.evaluate(at, true), 0), false).distance < 1e-4;
      });
    });
  }

  // What is filled lies before the mark, all of it.
  void inspectFaces(const Element& element, const Drawing& now, const Drawing& whole) {
    Treads filled, all;
    for (const Drawing::Area& area : now.areas) filled.add(*area.face);
    for (const Drawing::Area& area : whole.areas) all.add(*area.face);
    for (const Drawing::Area& area : whole.areas) {
      const auto middle = area.face->evaluateAtCenterOfEnvelope();
      if (!middle || !all.findNearest(middle->point, 0, -1e9, 1e9)) continue;  // beside a curved one
      const XYZ& place = middle->point;
      const bool isFilled = filled.findNearest(place, 0, -1e9, 1e9).has_value();
      if (m_mark.empty() ? isFilled : mayBe(isFilled, place)) continue;
      report(element, "a face " + std::string(isFilled ? "lies beyond the mark" : "is missing") + " at " + show(place));
      break;
    }
  }

  // Before the mark one sees their tops, behind it their outlines.
  void inspectStringers(const Pictures& now, const Pictures& whole) {
    std::vector<Owner<GCurve>> outlines;
    for (const Drawing::Line& line : now.at(&m_stairs).lines)
      if (line.category == StairsCategory::supports.above)
        if (Owner<GCurve> flat = projectCurveOnToPlane(*line.curve, Plane())) outlines.push_back(std::move(flat));
    for (const ShownBody& stringer : whole.stringers)
      for (const Face* face : stringer.geometry->getFaces())
        for (const Owner<CurveLoop>& loop : face->getEdgeLoops())
          for (const Owner<GCurve>& edge : loop->getCurveArray()) {
            const XYZ point = stringer.placement.transformPoint(edge->evaluate(0.4, true));
            const bool isSolid = std::ranges::any_of(
                now.stringers, [&](const ShownBody& body) { return Outline(point, point).intersects(body.box, 0.01); });
            const bool isOutlined = distanceTo(outlines, point) < 0.01;
            if (isSolid      ? mayBe(true, point)
                : isOutlined ? mayBe(false, point)
                             : mayBe(true, point) && mayBe(false, point))
              continue;
            return report(m_stairs, std::string(isSolid      ? "a stringer is drawn as solid beyond the mark"
                                                : isOutlined ? "a stringer is an outline before the mark"
                                                             : "there is no stringer") +
                                        " at " + show(point));
          }
  }

  const Stairs_Legacy& m_stairs;
  const ADocument& m_document;
  const Level& m_base;
  std::vector<const Element*> m_shown;
  std::vector<ShownBody> m_bodies;
  Treads m_treads;
  std::vector<Owner<GCurve>> m_mark;
  Interval m_markHeights;
  double m_onRiser = 0;  // length of the mark where it hides one
  std::string m_place, m_faults;
};

}  // namespace

std::string findOlderPlanFaults(const ADocument& document) {
  std::string faults;
  for (const Stairs_Legacy* stairs : document.all<Stairs_Legacy>()) faults += OlderPlanInspection(*stairs).run();
  return faults;
}
