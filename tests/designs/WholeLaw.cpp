#include "designs/WholeLaw.h"

#include <algorithm>
#include <sstream>

#include "Orbisk/Geometry.h"
#include "Orbisk/ShapeOperations.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/element/StairsType.h"
#include "stairs/solid/StairsTriserSymbol.h"
#include "stairs/support/StairsSupport.h"

namespace {

constexpr double sliver = 1e-5;    // cubic feet
constexpr double nearness = 1e-3;  // feet

SolidShapePtr shapeOf(const Element* element) {
  const Geometry* geometry = element ? element->getGeometry() : nullptr;
  return geometry && !geometry->getSolidBody().isEmpty() ? geometry->getSolidBody().getShape() : nullptr;
}

int countSolids(const SolidShapePtr& shape) { return shape ? static_cast<int>(componentsOf(shape).size()) : 0; }

double commonVolume(const SolidShapePtr& a, const SolidShapePtr& b) {
  if (!a->box().intersects(b->box(), 0)) return 0;
  const auto common = combineShapes({a}, {b}, BooleanKind::Common);
  return common && common->shape->numFaces() ? volumeOf(*common->shape).value_or(0) : 0;
}

// Also along a line or at a point, as two carriages at an inner corner do.
bool touch(const SolidShapePtr& a, const SolidShapePtr& b) {
  if (!a->box().intersects(b->box(), nearness)) return false;
  for (const double x : {-nearness, nearness})
    for (const double y : {-nearness, nearness})
      for (const double z : {-nearness, nearness})
        if (commonVolume(a, b->transformed({.origin = {x, y, z}})) > 0) return true;
  return false;
}

// Whether the flights end and begin at the same point, so that the landing between them has no edge on that side. A
// carriage ends under the last tread and begins under the first one, and there nothing carries it on.
bool shareCorner(const StairsRunAndLanding& lower, const StairsRunAndLanding& upper) {
  if (!as<StairsRun>(&lower) || !as<StairsRun>(&upper)) return false;
  const auto ends = riserEndsOf(*as<StairsRun>(&lower)).back(), starts = riserEndsOf(*as<StairsRun>(&upper)).front();
  return vecDist(ends[0], starts[0]) < nearness || vecDist(ends[1], starts[1]) < nearness;
}

using Polygon = std::vector<XYZ>;

// In plan.
Polygon outlineOf(std::initializer_list<const CurveLoop*> loops) {
  Polygon corners;
  for (const CurveLoop* loop : loops)
    for (int i = 0; loop && i < loop->numCurves(); ++i) {
      const GCurve& curve = *loop->getCurveArray()[i];
      const std::vector<double> params = curve.tessellate(1e-3);
      for (std::size_t k = 0; k + 1 < params.size(); ++k) corners.push_back(atHeight(curve.evaluate(params[k]), 0));
    }
  return corners;
}

// Positive inside.
double distanceInside(const Polygon& outline, const XYZ& point) {
  double nearest = 1e30;
  bool isInside = false;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const XYZ &a = outline[i], &b = outline[(i + 1) % outline.size()], along = b - a;
    const double length = vecDot(along, along);
    const double at = length > 0 ? std::clamp(vecDot(point - a, along) / length, 0., 1.) : 0;
    nearest = std::min(nearest, vecDist(point, a + along * at));
    if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + along.x * (point.y - a.y) / along.y) isInside = !isInside;
  }
  return isInside ? nearest : -nearest;
}

// Near its corners and spread over it, all at least so far from its edge.
std::vector<XYZ> pointsWithin(const Polygon& outline, double clearance) {
  XYZ low(1e30, 1e30, 0), high(-1e30, -1e30, 0);
  for (const XYZ& corner : outline) {
    low = {std::min(low.x, corner.x), std::min(low.y, corner.y), 0};
    high = {std::max(high.x, corner.x), std::max(high.y, corner.y), 0};
  }
  std::vector<XYZ> points;
  const auto offer = [&](const XYZ& point) {
    if (distanceInside(outline, point) > clearance) points.push_back(point);
  };
  constexpr int across = 5;
  for (int i = 1; i < across; ++i)
    for (int j = 1; j < across; ++j)
      offer({low.x + (high.x - low.x) * i / across, low.y + (high.y - low.y) * j / across, 0});
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const XYZ& corner = outline[i];
    const XYZ back = outline[(i + outline.size() - 1) % outline.size()] - corner;
    const XYZ on = outline[(i + 1) % outline.size()] - corner;
    const XYZ inwards = asUnitOrZero(asUnitOrZero(back) + asUnitOrZero(on));
    const double halfAngle = std::acos(std::clamp(vecDot(asUnitOrZero(on), inwards), -1., 1.));
    for (const double side : {1., -1.}) offer(corner + inwards * (side * (clearance + 1e-3) / std::sin(halfAngle)));
  }
  return points;
}

double depthBelow(const SolidShapePtr& shape, const XYZ& point) {
  const auto hit = shape ? shape->firstHit(point, -zAxis, 1e-6) : std::nullopt;
  return hit ? hit->second : 1e30;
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
    for (ElementId id : stairs.getStairsRunsAndLandings()) {
      const auto& component = *m_document.get<StairsRunAndLanding>(id);
      requireValid(component);
      if (const Element* treads = m_document.getElement(component.getTriserSymId())) requireValid(*treads);
      inspectTreads(component);
      if (component.hasMonolithicSupport()) inspectBody(component);
    }
    inspectSupports(stairs);
  }

  void requireValid(const Element& element) {
    const SolidShapePtr shape = shapeOf(&element);
    if (shape && (!isValidShape(*shape) || volumeOf(*shape).value_or(0) <= 0)) fault(element) << "has a broken solid\n";
  }

  // Somebody who steps anywhere on a tread stands at its height.
  void inspectTreads(const StairsRunAndLanding& component) {
    if (const auto* landing = as<StairsLanding>(&component))
      return inspectTread(component, outlineOf({landing->getBoundaryCurves().get()}), landing->getBaseElevation());
    const auto& run = *as<StairsRun>(&component);
    double height = run.getBottomElevation() - (run.getBeginWithRiser() ? 0 : run.getActualRiserHeight());
    for (const TreadContour& tread : run.getTreadContours()) {
      height += run.getActualRiserHeight();
      const bool isInFloor = height < run.getStairs()->getStairsBottomElevation() + nearness;
      if (isInFloor && run.hasMonolithicSupport()) continue;  // nothing is cast there
      inspectTread(run, outlineOf({tread.lower.get(), tread.right.get(), tread.upper.get(), tread.left.get()}), height);
    }
  }

  void inspectTread(const StairsRunAndLanding& component, const Polygon& outline, double height) {
    const SolidShapePtr body = shapeOf(&component), treads = shapeOf(m_document.getElement(component.getTriserSymId()));
    const double overhang = component.getNosingLength() + component.getRiserThickness();
    for (const XYZ& point : pointsWithin(outline, overhang + 0.02)) {
      const double drop = component.getStairs()->getActualRiserHeight() * 0.4;
      const XYZ above = atHeight(point, height + drop);
      const double surface = std::min(depthBelow(body, above), depthBelow(treads, above)) - drop;
      if (std::abs(surface) > nearness) {
        fault(component) << "has no tread at " << show(atHeight(point, height)) << " but " << -surface << "\n";
        return;
      }
    }
  }

  void inspectBody(const StairsRunAndLanding& component) {
    if (const int count = countSolids(shapeOf(&component)); count != 1)
      fault(component) << "has a body of " << count << " pieces\n";
  }

  void inspectSupports(const StairsElement& stairs) {
    std::vector<const StairsSupport*> supports;
    // Those between the sides belong to their run.
    std::map<std::pair<int, ElementId>, std::vector<const StairsSupport*>> sides;
    for (ElementId id : stairs.getStairsSupports()) {
      const auto* support = m_document.get<StairsSupport>(id);
      const SolidShapePtr shape = shapeOf(support);
      if (!shape) continue;  // a short one
      requireValid(*support);
      if (const int count = countSolids(shape); count != 1) fault(*support) << "is in " << count << " pieces\n";
      for (const StairsSupport* other : supports)
        if (const double volume = commonVolume(shape, shapeOf(other)); volume > sliver)
          fault(*support) << "shares " << volume << " cubic feet with " << other->getId().asInteger64() << "\n";
      supports.push_back(support);
      const ElementId run = support->isMiddleSupport() ? support->getHostCompId() : invalidElementId;
      sides[{support->getSideIdxFromUserPerspective(), run}].push_back(support);
    }
    for (const auto& [side, members] : sides) inspectSide(stairs, members);
  }

  void inspectSide(const StairsElement& stairs, const std::vector<const StairsSupport*>& supports) {
    std::vector<std::pair<std::size_t, std::size_t>> links;
    for (std::size_t i = 0; i < supports.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (touch(shapeOf(supports[i]), shapeOf(supports[j])) ||
            (supports[i]->isOpenCarriage() &&
             shareCorner(*supports[j]->getHostComponent(), *supports[i]->getHostComponent())))
          links.emplace_back(j, i);
    const auto groups = linkedGroups(supports.size(), links);
    if (groups.size() < 2) return;
    fault(stairs) << "has supports on one side that do not meet:";
    for (const auto& group : groups) {
      for (const std::size_t i : group)
        m_faults << " " << supports[i]->getId().asInteger64() << " of " << supports[i]->getHostCompId().asInteger64();
      m_faults << (&group == &groups.back() ? "\n" : " |");
    }
  }

  const ADocument& m_document;
  std::ostringstream m_faults;
};

}  // namespace

std::string findGaps(const ADocument& document) { return Inspection(document).run(); }
