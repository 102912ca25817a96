#pragma once
#include "Orbisk/Relations.h"
#include "RailingsOnStairs.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/SplitHelper.h"
#include "curves/CurveLoopUtils.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "railing/rail/ContinuousRail.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairs.h"

enum class Plan {
  Straight,
  InLine,
  BackAgain,
  NarrowWell,
  BackWithoutAWell,
  Stacked,
  Repeated,
  Spiral,
  SquareSpiral,
  RoundAWell,
  Winder
};

inline double measureDistance(const OwnerArr<GCurve>& curves, const XYZ& point) {
  double least = HUGE_VAL;
  for (const Owner<GCurve>& curve : curves) least = std::min(least, curve->closestPoint(point, false).distance);
  return least;
}

class RailingPieces : public ShapedRunsTest {
 protected:
  void build(Plan plan) {
    dropSupports();
    if (plan == Plan::Straight) {
      addRun({0, 0, 0}, {19, 0, 0});
    } else if (plan == Plan::InLine) {
      addFlights({{{0, 0, 0}, {5, 0, 0}}, {{8, 0, 3}, {13, 0, 3}}});
    } else if (plan == Plan::Spiral) {
      addSpiral(2.5, 9.4);
    } else if (plan == Plan::Winder) {
      addWinder(18, 3, true);
    } else if (plan == Plan::SquareSpiral) {
      addFlights({{{0, 0, 0}, {3, 0, 0}},
                  {{4.5, 1.5, 2}, {4.5, 4.5, 2}},
                  {{3, 6, 4}, {0, 6, 4}},
                  {{-1.5, 4.5, 6}, {-1.5, 1.5, 6}},
                  {{0, 0, 8}, {3, 0, 8}}});
    } else if (plan == Plan::RoundAWell) {
      addFlights({{{0, 0, 0}, {4, 0, 0}},
                  {{5.5, 1.5, 2.5}, {5.5, 5.5, 2.5}},
                  {{4, 7, 5}, {0, 7, 5}},
                  {{-1.5, 5.5, 7.5}, {-1.5, 1.5, 7.5}}});
    } else if (plan == Plan::Stacked) {
      addFlights({{{0, 0, 0}, {5, 0, 0}}, {{5, 3, 3}, {0, 3, 3}}, {{0, 0, 6}, {5, 0, 6}}});
    } else {
      const double aside = plan == Plan::BackWithoutAWell ? 3 : plan == Plan::NarrowWell ? 3.5 : 4;
      addFlights({{{0, 0, 0}, {9, 0, 0}}, {{9, aside, 5}, {0, aside, 5}}});
    }
    const ElementId id = stairs->getId();
    scope->commit();
    if (plan == Plan::Repeated)
      edit([&] {
        const ElementId roof = document.addElement(makeOwner<Level>(&document, 20.));
        MultistoryStairs::create(stairs)->connectLevels({roof});
      });
    edit([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  }

  OwnerArr<GCurve> railOf(ElementId railing) {
    return document.get<ContinuousRail>(document.get<BaseRailing>(railing)->getTopRail())->getPath();
  }
  ElementId draw(const CurveLoop& line, ElementId host = invalidElementId) {
    ElementId id;
    change([&] {
      auto* railing = BaseRailing::create(&document, &line, defaultRailingType(document), stairs->getBaseLevelId());
      railing->setHostId(host.isValid() ? host : stairs->getId());
      id = railing->getId();
    });
    return id;
  }
  std::string showRail(ElementId railing) {
    std::string rail;
    for (const Owner<GCurve>& curve : railOf(railing)) rail += show(curve->getEnd(0)) + show(curve->getEnd(1));
    return rail;
  }
  OwnerArr<GCurve> allRails() {
    OwnerArr<GCurve> rails;
    for (const BaseRailing* railing : document.all<BaseRailing>())
      for (Owner<GCurve>& curve : railOf(railing->getId())) rails.append(std::move(curve));
    return rails;
  }
  static std::vector<double> findHeights(const OwnerArr<GCurve>& rails) {
    std::vector<double> heights;
    for (const Owner<GCurve>& curve : rails)
      for (const int end : {0, 1}) heights.push_back(curve->getEnd(end).z);
    return heights;
  }
  static void expectHeights(const OwnerArr<GCurve>& rails, const std::vector<double>& expected) {
    const std::vector<double> heights = findHeights(rails);
    ASSERT_EQ(heights.size(), expected.size());
    for (std::size_t i = 0; i < heights.size(); ++i) EXPECT_NEAR(heights[i], expected[i], 0.01) << i;
  }
  template <class Work>
  void change(const Work& work) {
    Transaction transaction(&document, "change");
    work();
    ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  // The first piece, which keeps the id, and the second one.
  std::array<ElementId, 2> split(ElementId railing, const XYZ& pick) {
    ElementId rest;
    change([&] {
      auto& rail = *document.get<ContinuousRail>(document.get<BaseRailing>(railing)->getTopRail());
      EXPECT_EQ(splitElement(rail, {pick}, &rest), ErrCode::ok);
    });
    return {railing, rest};
  }

  // With the usual width.
  void drawAgain(ElementId run) {
    const ElementId id = stairs->getId();
    const GLine line = lineOf(*document.get<StairsRun>(run));
    StairsEditScope again(&document, "again");
    again.start(id);
    change([&] { document.deleteElementAndChildren(run); });
    change([&] { StairsRun::createStraightRun(&document, id, &line, StairsRunLocationPathJustification::Center); });
    EXPECT_EQ(again.commit(), ErrCode::ok);
  }

  // The first one, which climbs along +X, gets steps before it.
  void lengthenFirstFlight(int numSteps) {
    StairsRun& run = *document.get<StairsRun>(stairs->getStairsRuns()[0]);
    const GLine line = lineOf(run), longer(line.getEnd(0) - XYZ(numSteps, 0, 0), line.getEnd(1));
    StairsEditScope again(&document, "again");
    again.start(stairs->getId());
    change([&] { EXPECT_TRUE(StairsRun::setLocationPathForStraightRun(&run, &longer)); });
    EXPECT_EQ(again.commit(), ErrCode::ok);
  }

  void addFlights(const std::vector<std::pair<XYZ, XYZ>>& flights) {
    ElementId last;
    for (const auto& [from, to] : flights) {
      const ElementId next = addRun(from, to).getId();
      if (last.isValid()) edit([&] { StairsLanding::createAutomaticLanding(&document, last, next); });
      last = next;
    }
  }
};
