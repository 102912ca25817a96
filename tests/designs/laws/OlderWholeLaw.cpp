#include <sstream>

#include "Velkin/DBView3d.h"
#include "designs/building/FlightLines.h"
#include "designs/laws/ShownBodies.h"
#include "designs/laws/WholeLaw.h"
#include "fixtures/Loops.h"
#include "fixtures/Solids.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"

namespace {

class OlderInspection {
 public:
  OlderInspection(const Design& design, const ADocument& document) : m_design(design), m_place(design.place) {
    const DBView3d view(const_cast<ADocument*>(&document));
    for (const Stairs_Legacy* stairs : document.all<Stairs_Legacy>()) {
      std::ranges::move(collectShownBodies(view, *stairs), std::back_inserter(m_bodies));
      m_type = document.get<StairsAttributes>(stairs->getTypeId());
    }
  }

  std::string run() {
    for (const ShownBody& body : m_bodies)
      if (const SolidShapePtr& shape = body.geometry->getSolidBody().getShape(); shape && !isValidShape(*shape))
        m_faults << "a solid is broken\n";
    m_design.element == Design::Ramp ? walkUpRamp() : walkUpStairs();
    if (m_design.element == Design::OlderStairs && m_design.construction.method == Construction::Assembled)
      inspectStringers();
    return m_faults.str();
  }

 private:
  void walkUpStairs() {
    const double riser = m_design.height / m_design.numRisers;
    double height = m_design.place.origin.z;
    OwnerArr<GCurve> before;
    for (const Flight& flight : m_design.flights) {
      FlightLines lines = drawFlight(flight, m_place);
      if (&flight != &m_design.flights.front()) walkOverLanding(before, lines.risers, height);
      for (int i = 0; i < lines.risers.count(); ++i) {
        height += riser;
        // The last one ends under the floor, whose edge may be half as high.
        if (i > 0) expectRiser(*lines.risers[i - 1], *lines.risers[i], height - riser * 0.75);
        if (i + 1 < lines.risers.count())
          for (const double across : {0.1, 0.5, 0.9})
            for (const double along : {0.3, 0.9})
              expectGround(between(*lines.risers[i], *lines.risers[i + 1], along, across), height);
      }
      before = std::move(lines.risers);
    }
  }

  void walkUpRamp() {
    double length = 0, walked = 0;
    for (const Flight& flight : m_design.flights) length += flight.length - flight.movedBy;
    for (const Flight& flight : m_design.flights) {
      const FlightLines lines = drawFlight(flight, m_place);
      const int last = lines.risers.count() - 1;
      walked -= flight.movedBy;
      for (int i = flight.movedRiser + 1; i < last; ++i)
        for (const double across : {0.1, 0.5, 0.9})
          expectGround(
              between(*lines.risers[i], *lines.risers[i + 1], 0.5, across),
              m_design.place.origin.z + m_design.height * (walked + flight.length * (i + 0.5) / last) / length);
      walked += flight.length;
    }
  }

  // From the last riser of one flight to the first one of the next, and past the well when the stairs turns back.
  void walkOverLanding(const OwnerArr<GCurve>& lower, const OwnerArr<GCurve>& upper, double height) {
    constexpr double step = 1.5;  // treads, from the riser before
    for (const double across : {0.1, 0.5, 0.9}) {
      expectLanding(between(*lower.end()[-2], *lower.back(), step, across), height);
      expectLanding(between(*upper[1], *upper[0], step, across), height);
    }
    const XYZ ahead =
        asUnitOrZero(between(*lower.end()[-2], *lower.back(), 1, 0.5) - lower.end()[-2]->evaluate(0.5, true));
    if (vecDot(ahead, asUnitOrZero(upper[1]->evaluate(0.5, true) - upper[0]->evaluate(0.5, true))) > -0.9) return;
    XYZ from, to = XYZ(1e9, 0, 0);
    for (const XYZ& end : lower.back()->getEnds())
      for (const XYZ& other : upper[0]->getEnds())
        if (vecDist(end, other) < vecDist(from, to)) from = end, to = other;
    const double overhang = m_design.construction.nosing * 2 + m_design.construction.riserThickness;
    expectLanding((from + to) / 2 + ahead * (std::abs(vecDot(to - from, ahead)) / 2 + overhang + 0.05), height);
  }

  void expectLanding(const XYZ& point, double height) {
    expectGround(point, height);
    if (m_design.construction.method == Construction::Assembled) return;
    const auto isBody = [&](const ShownBody& body) {
      const auto bottom = body.findBelow(atHeight(point, height - m_type->getTreadThickness() - 0.01));
      return bottom && bottom->normal.z < 0;
    };
    if (std::ranges::none_of(m_bodies, isBody))
      m_faults << "nothing is cast under the landing at " << show(atHeight(point, height)) << "\n";
  }

  static XYZ between(const GCurve& lower, const GCurve& upper, double along, double across) {
    const XYZ from = lower.evaluate(across, true);
    return from + (upper.evaluate(across, true) - from) * along;
  }

  void expectGround(const XYZ& point, double height) {
    double nearest = 1e30;
    for (const ShownBody& body : m_bodies)
      if (const auto hit = body.findBelow(atHeight(point, height + 0.2)))
        nearest = std::min(nearest, std::abs(hit->z - height));
    if (nearest > 1e-3)
      m_faults << "one steps " << nearest << " off the height at " << show(atHeight(point, height)) << "\n";
  }

  // Somebody who comes over the tread before it and kicks against it there hits something.
  void expectRiser(const GCurve& before, const GCurve& riser, double height) {
    constexpr double run = 0.3, reach = 0.6;
    const XYZ place = atHeight(riser.evaluate(0.5, true), height);
    const XYZ ahead = asUnitOrZero(riser.evaluate(0.5, true) - before.evaluate(0.5, true));
    const auto isHit = [&](const ShownBody& body) {
      const SolidShapePtr& shape = body.geometry->getSolidBody().getShape();
      const auto hit = shape ? shape->firstHit(body.toBody.transformPoint(place - ahead * run),
                                               body.toBody.transformVector(ahead), 1e-6)
                             : std::nullopt;
      return hit && hit->second < reach;
    };
    if (std::ranges::none_of(m_bodies, isHit)) m_faults << "there is no riser at " << show(place) << "\n";
  }

  // Each side has one, as has each line between them, and a landing may join them.
  void inspectStringers() {
    const Construction& with = m_design.construction;
    std::vector<SolidShapePtr> pieces;
    for (const ShownBody& body : m_bodies)
      for (const SolidShapePtr& solid : solidsOf(body.geometry->getSolidBody().getShape()))
        if (const Outline& box = solid->box(); box.getMax().z - box.getMin().z > with.supportDepth * 0.9)
          pieces.push_back(solid);
    const std::size_t most = (with.left != 0) + (with.right != 0) + with.numMiddleSupports * m_design.flights.size(),
                      atPost = m_design.flights[0].numWinders;
    // There the inner one goes up in pieces, and the stairs warns that the others break under the long treads.
    if (const auto groups = findTouchingGroups(pieces);
        groups.size() > (atPost ? 2 * most + atPost : most) || groups.empty() != (most == 0))
      m_faults << "there are " << groups.size() << " stringers in place of " << most << "\n";
  }

  const Design& m_design;
  const Place& m_place;
  const StairsAttributes* m_type = nullptr;
  std::vector<ShownBody> m_bodies;
  std::ostringstream m_faults;
};

}  // namespace

std::string findGapsInOlder(const Design& design, const ADocument& document) {
  return OlderInspection(design, document).run();
}
