#pragma once
#include "Orbisk/Geometry.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"

// A house whose stairs is of the default type of a construction method.
class SolidHouse : public House {
 public:
  SolidHouse(const FlightPlan& plan, StairsConstructionMethod::Enum method);

  template <class Work>
  void change(const Work& work) {
    EXPECT_EQ(edit(work), TransactionStatus::Committed);
  }
  StairsType& type() { return *document.get<StairsType>(stairs().getTypeId()); }
  StairsRunType& runType() { return *document.get<StairsRunType>(type().getRunTypeId()); }
  StairsLandingType& landingType() { return *document.get<StairsLandingType>(type().getLandingTypeId()); }
  bool warnsOf(const FailureDefinitionId& id) const;
  // Inside a transaction.
  ElementId addProfile(CurveLoop loop);
  ElementId addMaterial();

  // The sizes from which the tests compute by hand.
  struct Sizes {
    double riser, depth, width, tread, riserThickness, nosing, waist;
    double slope() const { return riser / depth; }
    double uprightWaist() const { return waist * std::hypot(1, slope()); }
  };
  Sizes sizes();
};

const Geometry& treadsOf(const StairsRunAndLanding& component);
const Geometry& bodyOf(const StairsRunAndLanding& component);
// Of closed solids; fails the test for others.
double volumeOf(const Geometry& geometry);
double areaOf(const StairsLanding& landing);
// Ids and places of all faces of the treads and bodies of a stairs, as text.
std::string describeSolids(const StairsElement& stairs, bool withPlaces = true);

inline const FlightPlan oneFlight{"OneFlight", {}, 3, 4, {2, -1, 0}, 0.4};
inline const FlightPlan backOnTheLeft{"BackOnTheLeft", {FlightPlan::BackOnTheLeft}, 3, 7, {2, -1, 0}, 0.4};
