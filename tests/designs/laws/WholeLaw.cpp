#include "designs/laws/WholeLaw.h"

#include <algorithm>
#include <ranges>
#include <sstream>

#include "curves/DrawnCurves.h"
#include "designs/laws/CastDepth.h"
#include "designs/laws/PlanPoints.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "fixtures/Solids.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/StairsTriserSymbol.h"
#include "stairs/support/StairsSupport.h"

namespace {

constexpr double sliver = 1e-5;    // cubic feet
constexpr double hair = 1e-3;      // the same, of a joint between rounded points
constexpr double nearness = 1e-3;  // feet

// Whether the flights end and begin at the same point, so that the landing between them has no edge on that side. A
// carriage ends under the last tread and begins under the first one, and there nothing carries it on.
bool shareCorner(const StairsRunAndLanding& lower, const StairsRunAndLanding& upper) {
  if (!as<StairsRun>(&lower) || !as<StairsRun>(&upper)) return false;
  const auto ends = riserEndsOf(*as<StairsRun>(&lower)).back(), starts = riserEndsOf(*as<StairsRun>(&upper)).front();
  return vecDist(ends[0], starts[0]) < nearness || vecDist(ends[1], starts[1]) < nearness;
}

// Where several risers spread from a post, the inner support ends before it and begins again as much higher.
bool turnsAtPost(const StairsRunAndLanding& component) {
  const auto* run = as<StairsRun>(&component);
  if (!run) return false;
  const auto ends = riserEndsOf(*run);
  return std::ranges::adjacent_find(ends, [](const auto& one, const auto& next) {
           return vecDist(one[0], next[0]) < nearness || vecDist(one[1], next[1]) < nearness;
         }) != ends.end();
}

// Flights on the two sides of a well lie as far apart as they are drawn, and so do their supports: to that accuracy
// they lie beside each other.
bool lieSideBySide(const StairsSupport& one, const StairsSupport& other) {
  const XYZ aside = vecCross(one.getPathEnd(0).planDirection(), zAxis) * drawingTolerance;
  return std::ranges::any_of(std::array{aside, -aside}, [&](const XYZ& way) {
    return commonVolume(shapeOf(&one), shapeOf(&other)->transformed({.origin = way})) < sliver;
  });
}

class Inspection {
 public:
  explicit Inspection(const ADocument& document) : m_document(document) {}

  std::string run() {
    for (const StairsElement* stairs : m_document.all<StairsElement>()) inspect(*stairs);
    return m_faults.str();
  }

 private:
  std::ostream& fault(const Element& element) {
    return m_faults << element.getRuntimeClass_()->getClassName() << " " << element.getId().asInteger64() << " ";
  }

  void inspect(const StairsElement& stairs) {
    m_bodies.clear();
    m_treads.clear();
    m_overhang = m_treadThickness = 0;
    double nosing = 0, riser = 0, lean = 0;
    for (ElementId id : stairs.getStairsRunsAndLandings()) {
      const auto& component = *m_document.get<StairsRunAndLanding>(id);
      if (const SolidShapePtr body = shapeOf(&component)) m_bodies.push_back(body);
      if (const SolidShapePtr treads = shapeOf(m_document.getElement(component.getTriserSymId())))
        m_treads.push_back(treads);
      m_treadThickness = std::max(m_treadThickness, component.getTreadThickness());
      nosing = std::max(nosing, component.getNosingLength());
      riser = std::max(riser, component.getRiserThickness());
      if (component.getStairsRiserIsSlanted()) lean = std::max(lean, component.getNosingLength());
    }
    m_overhang = nosing + riser + lean;
    std::vector<SolidShapePtr> bodiesWithBoards = m_bodies;
    for (const SolidShapePtr& treads : m_treads)
      std::ranges::copy(solidsOf(treads), std::back_inserter(bodiesWithBoards));
    for (ElementId id : stairs.getStairsRunsAndLandings()) {
      const auto& component = *m_document.get<StairsRunAndLanding>(id);
      requireValid(component);
      if (const Element* treads = m_document.getElement(component.getTriserSymId())) requireValid(*treads);
      inspectTreads(component);
      if (component.hasMonolithicSupport())
        inspectBody(component);
      else
        inspectHold(component);
      if (const auto* run = as<StairsRun>(&component); run && run->hasMonolithicSupport())
        m_faults << findFaultInDepth(*run, bodiesWithBoards, m_overhang);
    }
    inspectJoints(stairs);
    inspectSupports(stairs);
  }

  void requireValid(const Element& element) {
    if (hasBrokenSolid(element)) fault(element) << "has a broken solid\n";
  }

  void inspectTreads(const StairsRunAndLanding& component) {
    if (!component.hasTread() && !component.hasMonolithicSupport()) return;
    if (const auto* landing = as<StairsLanding>(&component))
      return inspectTread(component, outlineOf({landing->getBoundaryCurves().get()}), landing->getBaseElevation());
    const auto& run = *as<StairsRun>(&component);
    double height = run.getBottomElevation() - (run.getBeginWithRiser() ? 0 : run.getActualRiserHeight());
    bool hasRiser = run.getBeginWithRiser();
    for (const TreadContour& tread : run.getTreadContours()) {
      height += run.getActualRiserHeight();
      if (hasRiser) inspectRiser(run, tread, height);
      hasRiser = true;
      const bool isInFloor = height < run.getStairs()->getStairsBottomElevation() + nearness;
      if (isInFloor && run.hasMonolithicSupport()) continue;  // nothing is cast there
      inspectTread(run, outlineOf({tread.lower.get(), tread.right.get(), tread.upper.get(), tread.left.get()}), height);
    }
  }

  // Somebody who steps anywhere on a tread stands at its height, on as much concrete as the type says.
  void inspectTread(const StairsRunAndLanding& component, const Polygon& outline, double height) {
    const SolidShapePtr treads = shapeOf(m_document.getElement(component.getTriserSymId()));
    const double drop = component.getStairs()->getActualRiserHeight() * 0.4;
    for (const XYZ& point : pointsWithin(outline, m_overhang + 0.02)) {
      const XYZ above = atHeight(point, height + drop);
      double surface = std::min(depthBelow(shapeOf(&component), above), depthBelow(treads, above)) - drop;
      // The end of a flight may lie in a notch of the landing.
      if (surface > nearness)
        for (const auto& shapes : {m_bodies, m_treads})
          for (const SolidShapePtr& shape : shapes) surface = std::min(surface, depthBelow(shape, above) - drop);
      if (std::abs(surface) > nearness) {
        fault(component) << "has no tread at " << show(atHeight(point, height)) << " but " << -surface << "\n";
        return;
      }
      if (!component.hasMonolithicSupport()) continue;
      const auto depthAt = [&](const XYZ& point) {
        return thicknessBelow(m_bodies, point, drop + m_treadThickness) - drop;
      };
      double depth = depthAt(above);
      if (constexpr double widestPlay = 0.01; component.getStairsType()->createNotch_())  // beside the tab of a flight
        for (const XYZ& aside : {XYZ(widestPlay, 0, 0), XYZ(0, widestPlay, 0)})
          depth = std::max(depth, depthAt(above + aside));
      if (const double wanted = findDepth(component, atHeight(point, height)); depth < wanted - nearness) {
        fault(component) << "is " << depth << " in place of " << wanted << " thick under "
                         << show(atHeight(point, height)) << "\n";
        return;
      }
    }
  }

  // The least under a point of a tread.
  static double findDepth(const StairsRunAndLanding& component, const XYZ& point) {
    if (const auto* landing = as<StairsLanding>(&component)) return findDepthOfLanding(*landing, point);
    const auto& run = *as<StairsRun>(&component);
    // What it stands on cuts it off.
    return std::min(run.getStairsRunType()->getTotalDepth(),
                    point.z - std::max(run.getBottomElevation(), run.getCutPlaneElev()));
  }

  // The underside of a thinner flight above it goes on downwards under the landing, up to that of the landing.
  static double findDepthOfLanding(const StairsLanding& landing, const XYZ& point) {
    double depth = landing.getThickness();
    Arr<ElementId> above;
    landing.getPrevAndNextComponentIds(nullptr, &above);
    for (const ElementId id : above)
      if (const auto* run = landing.getOther<StairsRun>(id)) {
        const double before = vecLength2d(run->getStartRiser2D()->closestPoint(point, false).point - point);
        const double slope = run->getActualRiserHeight() / run->getActualTreadDepth();
        depth = std::min(depth, run->getStairsRunType()->getTotalDepth() + before * slope);
      }
    return depth;
  }

  // Somebody who kicks straight against it in its middle hits something.
  void inspectRiser(const StairsRun& run, const TreadContour& tread, double height) {
    if (!run.hasRiser() && !run.hasMonolithicSupport()) return;
    constexpr double before = 0.3, reach = 0.6;
    const GCurve& riser = *tread.lower->getCurve(0);
    const XYZ place = atHeight(riser.evaluate(0.5, true), height - run.getActualRiserHeight() / 2);
    XYZ ahead = asUnitOrZero(vecCross(riser.unitTangent(0.5, true), zAxis));
    if (vecDot(ahead, tread.upper->getCurve(0)->evaluate(0.5, true) - place) < 0) ahead = -ahead;
    for (const SolidShapePtr& shape : {shapeOf(&run), shapeOf(m_document.getElement(run.getTriserSymId()))})
      if (const auto hit = shape ? shape->firstHit(place - ahead * before, ahead, 1e-6) : std::nullopt;
          hit && hit->second < reach)
        return;
    fault(run) << "has no riser at " << show(place) << "\n";
  }

  // A carriage reaches a tread behind the board of its riser alone. Where treads run to a point, that may be thicker
  // than all of the tread that lies over the carriage.
  static bool hasRoomBehindRiser(const StairsRun& run, const TreadContour& tread,
                                 const std::vector<SolidShapePtr>& carriages) {
    const GCurve &lower = *tread.lower->getCurve(0), &upper = *tread.upper->getCurve(0);
    const double board = run.computeTreadRearOffset() - run.getNosingLength();
    constexpr int numPlaces = 500;
    for (int i = 0; i <= numPlaces; ++i) {
      const XYZ place = upper.evaluate(static_cast<double>(i) / numPlaces, true);
      if (vecLength2d(lower.closestPoint(place, false).point - place) > board &&
          std::ranges::any_of(carriages, [&](const SolidShapePtr& carriage) {
            return depthBelow(carriage, atHeight(place, carriage->box().getMax().z + 1)) < 1e9;
          }))
        return true;
    }
    return false;
  }

  // A tread beside a corner may lie on its other supports alone, but not two one after another. Along a drawn line
  // supports have one slope, however uneven the treads are.
  void inspectHold(const StairsRunAndLanding& component) {
    const auto* run = as<StairsRun>(&component);
    if (!run || !run->hasTread() || run->isSketchedRun()) return;
    const double riser = run->getActualRiserHeight();
    std::map<long, SolidShapePtr> treads;  // by their risers, without those beside a landing or floor
    for (const SolidShapePtr& board : solidsOf(shapeOf(m_document.getElement(run->getTriserSymId())))) {
      const XYZ low = board->box().getMin(), high = board->box().getMax();
      const double top = high.z - run->getBottomElevation();
      const bool isTread = high.z - low.z < run->getTreadThickness() + nearness;
      if (isTread && top > nearness && top < run->getRunHeight() - riser + nearness)
        treads.emplace(std::lround(top / riser), board);
    }
    const Arr<TreadContour> contours = run->getTreadContours();
    for (const int side : {0, 1}) {
      std::vector<SolidShapePtr> supports;
      bool areCarriages = false;
      for (const ElementId id : run->getSupportsOfSide(side))
        if (const auto* support = m_document.get<StairsSupport>(id); SolidShapePtr shape = shapeOf(support)) {
          supports.push_back(std::move(shape));
          areCarriages = support->isOpenCarriage();
        }
      const auto hangs = [&](const auto& tread) {
        const auto& [number, board] = tread;
        return std::ranges::none_of(supports, std::bind_front(touch, board)) &&
               (!areCarriages ||
                hasRoomBehindRiser(*run, contours[static_cast<int>(number) - run->getBeginWithRiser()], supports));
      };
      if (!supports.empty())
        if (const auto free = std::ranges::adjacent_find(
                treads, [&](const auto& one, const auto& next) { return hangs(one) && hangs(next); });
            free != treads.end())
          fault(*run) << "has treads that side " << side << " does not hold from " << free->first << "\n";
    }
  }

  // There a flight may end below the slab, and the stairs warns that notches do not work.
  bool hasRiserAtNotchedLanding(const StairsElement& stairs) const {
    return stairs.getStairsType()->createNotch_() && std::ranges::any_of(stairs.getStairsRuns(), [&](ElementId id) {
             const auto& run = *m_document.get<StairsRun>(id);
             const auto isLanding = [&](ElementId other) { return m_document.get<StairsLanding>(other) != nullptr; };
             Arr<ElementId> below, above;
             run.getPrevAndNextComponentIds(&below, &above);
             return (run.getBeginWithRiser() && std::ranges::any_of(below, isLanding)) ||
                    (run.getEndWithRiser() && std::ranges::any_of(above, isLanding));
           });
  }

  // The bodies of cast flights and landings lie against each other, and none within another.
  void inspectJoints(const StairsElement& stairs) {
    if (const auto groups = findTouchingGroups(m_bodies); groups.size() > 1 && !hasRiserAtNotchedLanding(stairs))
      fault(stairs) << "is cast in " << groups.size() << " parts that do not touch\n";
    for (auto body = m_bodies.begin(); body != m_bodies.end(); ++body)
      for (auto other = m_bodies.begin(); other != body; ++other)
        if (const double volume = commonVolume(*body, *other); volume > hair)
          fault(stairs) << "has " << volume << " cubic feet cast twice\n";
  }

  void inspectBody(const StairsRunAndLanding& component) {
    if (const auto count = std::ssize(solidsOf(shapeOf(&component))); count != 1)
      fault(component) << "has a body of " << count << " pieces\n";
  }

  void inspectSupports(const StairsElement& stairs) {
    std::vector<const StairsSupport*> supports;
    // Those between the sides belong to their run. Between two arms of a branch the left side of one goes on as the
    // right side of the other.
    const std::size_t numArms = countArms(stairs);
    std::map<std::pair<int, ElementId>, std::vector<const StairsSupport*>> sides;
    for (ElementId id : stairs.getStairsSupports()) {
      const auto* support = m_document.get<StairsSupport>(id);
      const SolidShapePtr shape = shapeOf(support);
      if (!shape) continue;  // a short one
      requireValid(*support);
      if (const auto count = std::ssize(solidsOf(shape)); count != 1)
        fault(*support) << "is in " << count << " pieces\n";
      for (const StairsSupport* other : supports)
        if (const double volume = commonVolume(shape, shapeOf(other));
            volume > sliver && !lieSideBySide(*support, *other))
          fault(*support) << "shares " << volume << " cubic feet with " << other->getId().asInteger64() << "\n";
      supports.push_back(support);
      const bool isBetween = support->isMiddleSupport();
      const int side = numArms > 1 && !isBetween ? 0 : support->getSideIdxFromUserPerspective();
      sides[{side, isBetween ? support->getHostCompId() : invalidElementId}].push_back(support);
    }
    for (const auto& [side, members] : sides)
      inspectSide(stairs, members, numArms > 1 && !side.second.isValid() ? numArms + 1 : 1);
  }

  // Flights that lead on from one landing, at the most; 1 for a stairs without branches.
  std::size_t countArms(const StairsElement& stairs) const {
    std::map<long, std::size_t> numFlights;  // by the height at which they begin
    std::size_t most = 1;
    for (ElementId id : stairs.getStairsRuns())
      most = std::max(most, ++numFlights[std::lround(m_document.get<StairsRun>(id)->getBottomElevation() / nearness)]);
    return most;
  }

  void inspectSide(const StairsElement& stairs, const std::vector<const StairsSupport*>& supports,
                   std::size_t numSides) {
    std::vector<std::pair<std::size_t, std::size_t>> links;
    for (std::size_t i = 0; i < supports.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (touch(shapeOf(supports[i]), shapeOf(supports[j])) ||
            (supports[i]->getHostCompId() == supports[j]->getHostCompId() &&
             turnsAtPost(*supports[i]->getHostComponent())) ||
            (supports[i]->isOpenCarriage() &&
             shareCorner(*supports[j]->getHostComponent(), *supports[i]->getHostComponent())))
          links.emplace_back(j, i);
    const auto groups = linkedGroups(supports.size(), links);
    if (groups.size() <= numSides) return;
    fault(stairs) << "has supports on one side that do not meet:";
    for (const auto& group : groups) {
      for (const std::size_t i : group)
        m_faults << " " << supports[i]->getId().asInteger64() << " of " << supports[i]->getHostCompId().asInteger64();
      m_faults << (&group == &groups.back() ? "\n" : " |");
    }
  }

  const ADocument& m_document;
  std::vector<SolidShapePtr> m_bodies, m_treads;  // of the flights and landings of one stairs
  double m_overhang = 0;                          // so near to its edges a tread is of something else
  double m_treadThickness = 0;                    // of the thickest: over a tab lies that of its flight
  std::ostringstream m_faults;
};

}  // namespace

std::string findGaps(const ADocument& document) { return Inspection(document).run(); }
