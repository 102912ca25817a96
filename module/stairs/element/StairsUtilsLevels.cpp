// Levels between which a stairs is repeated.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/PostedWarning.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "stairs/element/StairsUtils.h"

namespace {

constexpr int mostFlights = 100000;

// Whole flights between the base and the level; the last may end short of it by a rounding error a flight.
struct FlightCount {
  int flights = 0;
  double height = 0;  // of the flights and the one after them
};

std::optional<FlightCount> countFlights(double distance, double flightHeight) {
  FlightCount count{0, flightHeight};
  while (count.height < distance + count.flights * almostZero) {
    if (count.flights > mostFlights) return std::nullopt;
    count.height += flightHeight;
    ++count.flights;
  }
  return count;
}

}  // namespace

Err StairsUtils::getNumFlightsForStair(const ControlledDocAccess& access, ElementId stairs, ElementId upToLevel,
                                       ElementId topLevel, ElementId baseLevel, double topElevation,
                                       double flightHeight, int* numFlights, bool* levelError, bool updateWarning,
                                       bool postFailure) {
  const auto postIfWanted = [&](bool wanted, const FailureDefinitionId& failure) {
    if (ADocument* document = access.getDocument(); document && wanted)
      document->postFailure(makeOwner<FailureMessage>(failure, stairs));
  };
  if (levelError) *levelError = false;
  *numFlights = 1;
  const auto* upTo = as<Level>(access.getElement(upToLevel));
  const auto* base = as<Level>(access.getElement(baseLevel));
  const BasicWarning missesTop(stairs, BasicWarningType::FlightsMissMultistoryTop);
  if (!upTo || !base) return updateWarning ? missesTop.updateWarning(access, false) : ErrCode::ok;
  if (const auto* top = as<Level>(access.getElement(topLevel))) topElevation = top->getElevation();

  if (upTo->getElevation() <= std::max(topElevation, base->getElevation()) + almostZero) {
    if (levelError) *levelError = true;
    postIfWanted(levelError != nullptr, AscendraFailures::MultistoryLevelBelowTopbottomLevel);
    postIfWanted(!levelError && postFailure, AscendraFailures::MultistoryLevelBelowTopbottomLevelError);
    return levelError ? ErrCode::failed : ErrCode::ok;
  }

  const double distance = upTo->getElevation() - base->getElevation();
  const auto count = flightHeight < almostZero ? std::nullopt : countFlights(distance, flightHeight);
  if (!count) {
    if (levelError) *levelError = true;
    return ErrCode::ok;
  }
  *numFlights = count->flights;
  if (!updateWarning) return ErrCode::ok;
  // Compared by the flight, so that the tolerance does not grow with the height.
  const int flights = std::max(count->flights, 1);
  const bool endsAtLevel = doublesAlmostEqual((distance + flightHeight) / flights, count->height / flights);
  return missesTop.updateWarning(access, !endsAtLevel);
}

void StairsUtils::sortLevelsByElevation(const ADocument* pADoc, Arr<ElementId>& levels) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const auto others = std::stable_partition(levels.begin(), levels.end(), [&](ElementId id) {
    return pADoc->get<Level>(id) || warnAnd("Where is the level?", false);
  });
  std::sort(levels.begin(), others, [&](ElementId a, ElementId b) {
    return pADoc->get<Level>(a)->getElevation() < pADoc->get<Level>(b)->getElevation();
  });
}
