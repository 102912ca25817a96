#include "designs/laws/WidthsLaw.h"

#include "curves/DrawnCurves.h"
#include "designs/building/Building.h"
#include "designs/building/FlightLines.h"
#include "designs/laws/PlanLaw.h"
#include "designs/laws/RailingLaw.h"
#include "designs/laws/WholeLaw.h"
#include "legacy/stairs/Stairs_Legacy.h"

namespace {

// Flights that touch would share their room when they were wider, and between others the rails need theirs. A well that
// is narrower than a drawing is accurate is none.
bool haveRoom(const Design& design) {
  std::vector<Outline> taken;
  for (const Flight& flight : design.flights) {
    const FlightLines lines = drawFlight(flight, {});
    Outline space;
    for (const Owner<GCurve>& riser : lines.risers)
      for (const XYZ& end : riser->getEnds())
        for (const double side : {-1., 1.}) space.grow(atHeight(end, side));
    const double leastWell = design.railing.exists ? 0.2 : drawingTolerance;
    constexpr double touching = 0.001;
    const auto leavesNoRoom = [&](const Outline& other) {
      return other.intersects(space, -touching) ||
             (other.intersects(space, leastWell) && !other.intersects(space, touching));
    };
    if (std::ranges::any_of(taken, leavesNoRoom)) return false;
    taken.push_back(space);
  }
  return true;
}

}  // namespace

std::string findFaultsInOtherWidths(const Design& design, const ADocument& document) {
  const auto isStraight = [](const Flight& flight) { return flight.kind == Flight::Straight; };
  if (design.element == Design::Stairs || design.flights.empty() || !std::ranges::all_of(design.flights, isStraight))
    return "";
  const std::unique_ptr<ADocument> edited = ADocument::fromBytes(document.toBytes());
  std::string faults;
  Design other = design;
  for (const double wider : {-0.7, 0.4, 0.}) {
    for (std::size_t i = 0; i < design.flights.size(); ++i) other.flights[i].width = design.flights[i].width + wider;
    if (wider > 0 && !haveRoom(other)) continue;
    std::string found;
    try {
      edit(*edited, "width", [&] { edited->all<Stairs_Legacy>()[0]->setTreadWidth(other.flights[0].width); });
      found = findGapsInOlder(other, *edited) + findRailingFaults(*edited) + findPlanFaults(*edited) +
              findOlderPlanFaults(*edited);
    } catch (const RefusedDesign& refusal) {
      found = refusal.what();
    }
    if (!found.empty()) faults += "when wider by " + std::to_string(wider) + ":\n" + found;
  }
  return faults;
}
