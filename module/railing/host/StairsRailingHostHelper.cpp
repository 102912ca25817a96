#include "railing/host/StairsRailingHostHelper.h"

#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"
#include "stairs/support/StairsSupportType.h"

bool StairsRailingHostHelper::hasRegisteredRailings() const {
  const StairsElement* stairs = getStairsElement();
  return stairs && !stairs->getRegisteredRailings().empty();
}

void StairsRailingHostHelper::setRailingsCreated() {
  if (StairsElement* stairs = getStairsElement()) stairs->setRailingsCreated(true);
}

std::optional<double> StairsRailingHostHelper::getStringerWidth(bool left) const {
  const StairsSupportType* support = getStairsSideSupportType(getStairsElement(), left);
  return support ? std::optional(support->getWidth()) : std::nullopt;
}

crs::Map<int, Trf> StairsRailingHostHelper::getInstanceTransforms() const {
  constexpr int lastFlight = 100001;
  crs::Map<int, Trf> transforms;
  int numFlights = 0;
  getNumFlights(numFlights);
  for (int flight = 1; flight < numFlights && flight <= lastFlight; ++flight)
    transforms[flight + 1] = getFlightTransform(flight);
  return transforms;
}
