/*
 * Gives drawing tests a finished stairs in a house and the views that show it. The constructor of
 * DrawnHouse adds the plan and sets the type while the edit scope is still open, then commits that
 * scope; tests then cut the plan at a height or add views of their own.
 */
#pragma once
#include "fixtures/Drawings.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/element/StairsType.h"

namespace Category = StairsCategory;

inline CutMarkType& cutMarkTypeOf(const StairsElement& stairs) {
  return *stairs.getOther<CutMarkType>(stairs.getStairsType()->getCutMarkTypeId());
}

// A plan of the stairs alone, without the path that it gets when it is finished.
inline DBViewPlan& addPlanWithoutPaths(ADocument& document, ElementId level) {
  DBViewPlan& plan = addPlan(document, level);
  hideCategories(plan, {TypeKinds::stairsPath.category});
  return plan;
}

// A finished stairs, and the plan of the level on which it stands.
struct DrawnHouse : House {
  explicit DrawnHouse(const FlightPlan& flights, bool isCast = false)
      : House(flights), plan(addPlanWithoutPaths(document, ground)) {
    // Each matching type is applied in turn, so with several cast-in-place types the stairs keeps
    // the last one.
    for (const StairsType* type : document.all<StairsType>())
      if (isCast && type->getConstructionMethod() == StairsConstructionMethod::CastInPlace)
        edit([&] { stairs().changeTypeId(type->getId()); });
    EXPECT_EQ(scope->commit(), ErrCode::ok);
  }
  Drawing planAt(double cutHeight) {
    // The height stays set on the shared plan until the next call replaces it.
    setCutHeight(plan, cutHeight);
    return Drawing(plan);
  }
  template <class View, class... Arguments>
  View& addView(const Arguments&... arguments) {
    ElementId id;
    edit([&] { id = document.addElement(makeOwner<View>(&document, arguments...)); });
    return *document.get<View>(id);
  }

  DBViewPlan& plan;
};

inline const FlightPlan straightFlight{"Straight", {}, 0, 5}, quarterTurn{"QuarterTurn", {FlightPlan::Left}, 0, 7},
    halfTurn{"HalfTurn", {FlightPlan::BackOnTheRight}, 3, 7, {2, -1, 0}, 0.4};
