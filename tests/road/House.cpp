/*
 * Builds a document with two levels and a stairs between them from a flight plan, and examines
 * documents built this way. The constructor adds the levels first, opens the stairs edit scope
 * between them and then lays out flights and landings from the bottom up. The inspection goes
 * through the elements and gathers every broken rule as a line of text. The last functions turn a
 * document or a stairs into text that can be compared.
 */
#include "road/House.h"

#include "Tarvek/DebugLog.h"
#include "Tarvek/Engine.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/AppInfo.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "support/Loops.h"
#include "type/StairsType.h"

namespace {

constexpr double gap = 0.5;         // between neighbouring flights
constexpr double tolerance = 1e-6;  // of places and heights

// A quarter turn counterclockwise seen from above: (1, 0) becomes (0, 1). The result is
// horizontal.
XYZ toTheLeft(const XYZ& direction) { return {-direction.y, direction.x, 0}; }

}  // namespace

House::House(const FlightPlan& plan) : document(plan.units) {
  // The list of warnings is shared, so entries from earlier work must go before this house adds
  // its own.
  debugWarnings().clear();
  edit([&] {
    ground = document.addElement(makeOwner<Level>(&document, plan.ground));
    upper = document.addElement(makeOwner<Level>(&document, plan.ground + plan.height));
  });
  // The scope needs the ids of both levels, so they are added in an edit of their own beforehand.
  // The flights follow in a second edit, while the scope is open.
  scope = std::make_unique<StairsEditScope>(&document, "Stairs");
  stairsId = scope->start(ground, upper);
  edit([&] { build(plan); });
}

Level& House::level(ElementId id) const { return *document.get<Level>(id); }

void House::build(const FlightPlan& plan) {
  const double tread = stairs().getActualTreadDepth(), riser = stairs().getActualRiserHeight();
  const double width = stairs().getStairsType()->getMinRunWidth();
  // Each turn lies between two flights, so two turns make three flights.
  const int numRisers = stairs().getDesiredNumberOfRisers(), numFlights = static_cast<int>(plan.turns.size()) + 1;
  XYZ place = plan.start, direction(std::cos(plan.direction), std::sin(plan.direction), 0);
  int risersBelow = 0;
  for (int i = 0; i < numFlights; ++i) {
    if (i) {
      const FlightPlan::Turn turn = plan.turns[static_cast<std::size_t>(i) - 1];
      const bool isLeft = turn == FlightPlan::Left || turn == FlightPlan::BackOnTheLeft;
      const XYZ side = isLeft ? toTheLeft(direction) : -toTheLeft(direction);
      if (turn == FlightPlan::Straight) {
        place += direction * width;
      } else if (turn == FlightPlan::Left || turn == FlightPlan::Right) {
        // With a width of 1 and a gap of 0.5, a left turn while heading along x moves the start by
        // (1, 1). The new flight then begins 0.5 beyond the side of the old one, and its near edge
        // lies 0.5 past the old end. The place must be moved before the direction changes, as it
        // uses the old one.
        place += (direction + side) * (width / 2 + gap);
        direction = side;
      } else {
        // The centre lines lie a width and a gap apart, which leaves just the gap between the two
        // flights.
        place += side * (width + gap);
        direction = -direction;
      }
    }
    // Shares out the risers by a running total: 17 risers over 3 flights give 5, 11 and 17, so
    // flights of 5, 6 and 6. The last total is always the full number, so rounding loses no riser.
    const int risersAbove = numRisers * (i + 1) / numFlights;
    place.z = plan.ground + risersBelow * riser;
    // A flight has one tread fewer than risers: 5 risers span 4 treads. It needs at least two
    // risers, or the path has no length.
    const XYZ end = place + direction * ((risersAbove - risersBelow - 1) * tread);
    const GLine path(place, end);
    runs.append(
        StairsRun::createStraightRun(&document, stairsId, &path, StairsRunLocationPathJustification::Center)->getId());
    // A landing joins two existing runs, so it can only follow once the upper one is there.
    if (i) landings.append(StairsLanding::createAutomaticLanding(&document, runs[i - 1], runs[i]).front());
    place = end;
    risersBelow = risersAbove;
  }
}

// -- What must hold

namespace {

// Gathers faults without stopping at the first, so one pass reports them all. The overloads of
// inspect choose the rules by the type of element.
class Inspection {
 public:
  explicit Inspection(const ADocument& document) : m_document(document) {}

  std::string run() {
    for (const StairsElement* stairs : m_document.all<StairsElement>()) inspect(*stairs);
    for (const StairsRun* run : m_document.all<StairsRun>()) inspect(*run);
    for (const StairsLanding* landing : m_document.all<StairsLanding>()) inspect(*landing);
    for (const auto& [id, element] : m_document.elements()) inspectReferences(*element);
    for (const Sketch* sketch : m_document.all<Sketch>())
      expect(sketch->getUser(), *sketch, "is a sketch without a user");
    for (const CurveElem* curve : m_document.all<CurveElem>())
      expect(curve->getSketch(), *curve, "is a curve without a sketch");
    // Elements still waiting for regeneration count as faults, so a document has to be regenerated
    // before it is inspected.
    for (ElementId id : m_document.regeneration().findStaleElements())
      expect(false, *m_document.getElement(id), "is stale");
    return m_faults;
  }

 private:
  void expect(bool condition, const Element& element, const std::string& fault) {
    if (condition) return;
    m_faults += element.getRuntimeClass_()->getClassName() + std::string(" ") +
                std::to_string(element.getId().asInteger64()) + " " + fault + "\n";
  }

  void inspectReferences(const Element& element) {
    // Only values of the class ElementId are handed to the callback, which is what makes the cast
    // valid.
    readValues(element, ElementId::s_GetARunTimeClass(), [&](const void* value) {
      const ElementId id = *static_cast<const ElementId*>(value);
      // An id that is not valid stands for no reference and passes.
      expect(!id.isValid() || m_document.getElement(id), element,
             "names " + std::to_string(id.asInteger64()) + ", which does not exist");
    });
  }

  void inspect(const StairsElement& stairs) {
    for (ElementId id : stairs.getStairsRunsAndLandings())
      expect(m_document.get<StairsRunAndLanding>(id), stairs, "has a component that does not exist");
  }

  void inspectComponent(const StairsRunAndLanding& component) {
    const auto* stairs = m_document.get<StairsElement>(component.getStairsId());
    // The link must hold both ways: the component names its stairs, and the stairs lists the
    // component.
    expect(stairs && stairs->getStairsRunsAndLandings().contains(component.getId()), component, "has no stairs");
    expect(!component.getTriserSymId().isValid() || m_document.getElement(component.getTriserSymId()), component,
           "lost its symbol");
    for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins()) {
      const auto* peer = m_document.get<StairsRunAndLanding>(join.getPeerElementId());
      // The peer must hold the same join seen from its own side; a join known to one side only is
      // a fault.
      const auto isMirrored = [&](const StairsLogicJoin& other) { return other == join.mirrored(); };
      expect(peer && std::ranges::any_of(peer->getLogicJoinInfo().getAllJoins(), isMirrored), component,
             "has a join of which the other side knows nothing");
    }
  }

  void expectOnRiserLine(const StairsRunAndLanding& component, double elevation) {
    const StairsElement* stairs = component.getStairs();
    // Missing stairs are already reported by inspectComponent.
    if (!stairs) return;
    // Measures the height in risers: with risers of 0.5 above a bottom at 10, an elevation of 11.2
    // gives 2.4 and is a fault. The tolerance is therefore a fraction of a riser here.
    const double risers = (elevation - stairs->getStairsBottomElevation()) / stairs->getActualRiserHeight();
    expect(std::abs(risers - std::round(risers)) < tolerance, component,
           "lies " + std::to_string(risers) + " risers high");
  }

  void inspect(const StairsRun& run) {
    inspectComponent(run);
    expectOnRiserLine(run, run.getBottomElevation());
    expectOnRiserLine(run, run.getTopElevation());
    // The layout also has a line at an end without a riser, so each such end takes one off: 6
    // lines with a riser only at the beginning make 5 risers.
    const int numRisers = run.getNumOfRisersLinesInLayoutInfo() - !run.getBeginWithRiser() - !run.getEndWithRiser();
    expect(numRisers == run.getActualNumberOfRisers(), run,
           "has " + std::to_string(run.getActualNumberOfRisers()) + " risers but " + std::to_string(numRisers) +
               " in its layout");
    const Owner<CurveLoop> path = run.getStairsPath();
    if (!path) return expect(false, run, "has no path");
    double length = 0;
    for (const auto& curve : path->getCurveArray()) {
      const XYZ step = curve->getEnd(1) - curve->getEnd(0);
      // Only the length in plan counts, as treads are measured horizontally.
      length += std::hypot(step.x, step.y);
    }
    expect(
        std::abs(length - run.getActualNumberOfTreads() * run.getActualTreadDepth()) < tolerance, run,
        "has " + std::to_string(run.getActualNumberOfTreads()) + " treads over a length of " + std::to_string(length));
  }

  static double distanceInPlan(XYZ point, const CurveLoop& loop) {
    // An empty loop leaves this huge value, which fails any check against the tolerance.
    double nearest = 1e30;
    for (const auto& curve : loop.getCurveArray()) {
      const XYZ start = atHeight(curve->getEnd(0), 0), along = atHeight(curve->getEnd(1), 0) - start;
      point.z = 0;
      // Where the nearest point lies along the line between the curve's ends, from 0 to 1. For a
      // line from (0, 0) to (4, 0) and the point (5, 1) this is 20 / 16, cut to 1, so the distance
      // is taken to the end (4, 0).
      const double position = std::clamp(vecDot(point - start, along) / vecDot(along, along), 0., 1.);
      nearest = std::min(nearest, vecDist(point, start + along * position));
    }
    return nearest;
  }

  void inspect(const StairsLanding& landing) {
    inspectComponent(landing);
    expectOnRiserLine(landing, landing.getBaseElevation());
    const Owner<CurveLoop> boundary = landing.getBoundaryCurves();
    if (!boundary) return expect(false, landing, "has no boundary");
    for (const StairsLogicJoin& join : landing.getLogicJoinInfo().getAllJoins()) {
      const auto* run = m_document.get<StairsRun>(join.getPeerElementId());
      // Peers other than runs have no riser to compare; a peer that does not exist was reported by
      // inspectComponent.
      if (!run) continue;
      // A landing joined to the start of a run lies at its bottom, otherwise at its top.
      const bool isStart = join.getPeerJoinEndType() == StairsComponentLogicJoinEndType::ET_RunStart;
      const double elevation = isStart ? run->getBottomElevation() : run->getTopElevation();
      expect(std::abs(elevation - landing.getBaseElevation()) < tolerance, landing, "lies apart from a run in height");
      if (!landing.getIsAutomatic()) continue;  // a drawn one stays as it is
      Owner<CurveLoop> first, last;
      run->getFirstAndLastRiserCuves(&first, &last);
      const CurveLoop* riser = isStart ? first.get() : last.get();
      // Both ends of the riser line must touch the boundary; one alone would let a landing pass
      // that covers only part of the run's width.
      expect(riser && distanceInPlan(riser->first()->getEnd(0), *boundary) < tolerance &&
                 distanceInPlan(riser->last()->getEnd(1), *boundary) < tolerance,
             landing, "lies apart from a run in plan");
    }
  }

  // Only a reference, so the document must outlive the inspection.
  const ADocument& m_document;
  std::string m_faults;
};

}  // namespace

// An empty result means that every rule held.
std::string findFaults(const ADocument& document) { return Inspection(document).run(); }

// Ids and stored bytes are joined in the order of the elements, so a change to any stored value or
// id shows in the text.
std::string storedForm(const ADocument& document) {
  std::string text;
  for (const auto& [id, element] : document.elements())
    text += std::to_string(id.asInteger64()) + toBytes({storeObject(*element)});
  return text;
}

std::string describe(const StairsElement& stairs) {
  std::string text = std::to_string(stairs.getActualNumberOfRisers()) + " risers over " +
                     std::to_string(stairs.getStairsHeight()) + "\n";
  for (ElementId id : stairs.getStairsRunsAndLandings()) {
    const auto* component = stairs.getOther<StairsRunAndLanding>(id);
    text += std::to_string(component->getMinHeight()) + ".." + std::to_string(component->getTopElevation()) + ": ";
    // A run is described by its width and path, a landing by its boundary.
    if (component->isRun())
      text += std::to_string(component->getActualRunWidth()) + " wide " + show(component->getStairsPath()) + "\n";
    else
      text += show(component->getBoundaryCurves()) + "\n";
  }
  return text;
}
