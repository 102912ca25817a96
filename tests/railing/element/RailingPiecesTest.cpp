#include "Orbisk/Relations.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "railing/rail/ContinuousRail.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairs.h"

// Pieces of a split railing find their flight again, whatever happens to them or to their stairs.

namespace {

enum class Plan { Straight, BackAgain, Repeated, Spiral, SquareSpiral };

class RailingPieces : public ShapedRunsTest {
 protected:
  void build(Plan plan) {
    dropSupports();
    if (plan == Plan::Straight) {
      addRun({0, 0, 0}, {19, 0, 0});
    } else if (plan == Plan::Spiral) {
      addSpiral(2.5, 9.4);
    } else if (plan == Plan::SquareSpiral) {
      addFlights({{{0, 0, 0}, {3, 0, 0}},
                  {{4.5, 1.5, 2}, {4.5, 4.5, 2}},
                  {{3, 6, 4}, {0, 6, 4}},
                  {{-1.5, 4.5, 6}, {-1.5, 1.5, 6}},
                  {{0, 0, 8}, {3, 0, 8}}});
    } else {
      addFlights({{{0, 0, 0}, {9, 0, 0}}, {{9, 4, 5}, {0, 4, 5}}});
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
  OwnerArr<GCurve> allRails() {
    OwnerArr<GCurve> rails;
    for (const BaseRailing* railing : document.all<BaseRailing>())
      for (Owner<GCurve>& curve : railOf(railing->getId())) rails.append(std::move(curve));
    return rails;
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

 private:
  void addFlights(const std::vector<std::pair<XYZ, XYZ>>& flights) {
    ElementId last;
    for (const auto& [from, to] : flights) {
      const ElementId next = addRun(from, to).getId();
      if (last.isValid()) edit([&] { StairsLanding::createAutomaticLanding(&document, last, next); });
      last = next;
    }
  }
};

class RailingPiecesOnStairs : public RailingPieces, public testing::WithParamInterface<Plan> {};

TEST_P(RailingPiecesOnStairs, LieWhereTheWholeWouldLie) {
  build(GetParam());
  const auto transform = [&](const auto& set) {
    Trf trf;
    set(trf);
    EXPECT_EQ(transformElements(document, {stairs->getId()}, trf), ErrCode::ok);
  };
  using Railings = ElementIdSet;
  const std::pair<const char*, std::function<void(const Railings&)>> edits[] = {
      {"flipped", [&](const Railings&) { stairs->flip(&document); }},
      {"moved", [&](const Railings&) { transform([](Trf& trf) {
                                         trf.setToTranslation({3, 4, 0});
                                       }); }},
      {"turned", [&](const Railings&) { transform([](Trf& trf) { trf.setToRotation(zAxis, 1); }); }},
      {"mirrored", [&](const Railings&) { transform([](Trf& trf) {
                                            trf.setToMirror({0, 7, 0}, {0, 1, 0});
                                          }); }},
      {"raised",
       [&](const Railings&) {
         for (Level* level : document.all<Level>()) level->setElevation(level->getElevation() + 2);
       }},
      {"higher",
       [&](const Railings&) {
         for (Level* level : document.all<Level>()) level->setElevation(level->getElevation() * 1.2);
       }},
      {"copied",
       [&](const Railings& railings) {
         crs::Map<ElementId, ElementId> copies;
         EXPECT_EQ(pasteElements(&document, railings, Trf(), copies), ErrCode::ok);
       }},
  };
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const auto& [name, work] : edits) {
      const ElementId id = railing->getId();
      change([&] { work({id}); });
      const OwnerArr<GCurve> expected = allRails();
      document.undo();
      for (const Owner<GCurve>& curve : railOf(id)) {
        if (curve->approxLength() < 2) continue;
        const XYZ pick = curve->evaluate(0.4, true);
        SCOPED_TRACE(std::string(name) + ", split at " + show(pick));
        const auto pieces = split(id, pick);
        change([&] { work({pieces[0], pieces[1]}); });
        for (const Owner<GCurve>& piece : allRails()) {
          const XYZ middle = piece->evaluate(0.5, true);
          double off = HUGE_VAL;
          for (const Owner<GCurve>& whole : expected) off = std::min(off, whole->closestPoint(middle, false).distance);
          EXPECT_LT(off, 0.01) << show(middle);
        }
        document.undo();
        document.undo();
      }
    }
}

INSTANTIATE_TEST_SUITE_P(Plans, RailingPiecesOnStairs,
                         testing::Values(Plan::Straight, Plan::BackAgain, Plan::Repeated, Plan::Spiral,
                                         Plan::SquareSpiral));

}  // namespace
