#pragma once
#include "fixtures/Railings.h"

inline const FlightPlan lowStraight{.height = 3};
inline const FlightPlan lowTurn{.turns = {FlightPlan::Left}, .height = 4};

// Along which the straight run was drawn, at the height of its bottom.
inline GLine lineOf(const StairsRun& run) {
  const Owner<CurveLoop> path = run.getStairsPath();
  return {atHeight(path->first()->getEnd(0), run.getBottomElevation()),
          atHeight(path->last()->getEnd(1), run.getBottomElevation())};
}

// A railing path of the stairs in plan, from its lower end.
inline std::string showStairsPath(const StairsElement& stairs, int location) {
  Owner<CurveLoop> path = stairs.getStairsRailingPaths()[location]->copy();
  if (path->first()->getEnd(0).z > path->last()->getEnd(1).z) path->flip();
  std::vector<XYZ> corners{atHeight(path->first()->getEnd(0), 0)};
  for (const Owner<GCurve>& curve : path->getCurveArray())
    if (const XYZ end = atHeight(curve->getEnd(1), 0); vecDist(end, corners.back()) > 1e-6) corners.push_back(end);
  return show(polyline(corners));
}

// One railing on each path, turned towards the stairs, and nothing left to do.
inline void expectRailingsFollow(ADocument& document, const StairsElement& stairs) {
  ASSERT_EQ(stairs.getRegisteredRailings().count(), stairs.getStairsRailingPaths().count());
  crs::Set<int> locations;
  for (ElementId id : stairs.getRegisteredRailings()) {
    const BaseRailing& railing = *document.get<BaseRailing>(id);
    const int location = railing.getRegisteredLocation();
    EXPECT_TRUE(locations.insert(location).second);
    EXPECT_EQ(showPath(railing), showStairsPath(stairs, location));
    const CurveLoop& path = *stairs.getStairsRailingPaths()[location];
    EXPECT_EQ(railing.isFlipped(), path.first()->getEnd(0).z > path.last()->getEnd(1).z);
  }
  EXPECT_EQ(findFaults(document), "");
  Transaction again(&document, "again");
  document.regenerate();
  EXPECT_EQ(document.regeneration().trace().rounds, 0);
}
inline void expectRailingsFollow(House& house) { expectRailingsFollow(house.document, house.stairs()); }

// From the landing of an L, in its edit mode.
inline void addBranch(House& house) {
  const XYZ start = house.run(1).getStairsPath()->first()->getEnd(0);
  const double height = house.stairs().getStairsBottomElevation() + house.run(1).getBottomElevation();
  const double edge = -house.run(0).getActualRunWidth() / 2;
  const GLine path({start.x, edge, height}, {start.x, edge - 2, height});
  StairsRun::createStraightRun(&house.document, house.stairsId, &path, StairsRunLocationPathJustification::Center);
}
