#pragma once
#include <gtest/gtest.h>

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "fixtures/Loops.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

// How a stairs of two runs goes on at its landing.
enum class Shape { OneRun, Straight, LShape, UShape };
enum class Turn { Left = 1, Right = -1 };

// A stairs from 0 to 10 with 20 risers of 0.5 and treads of 1. Its runs are 3 wide; the lower one goes 7 treads along x
// and ends at 4.
class ReferenceTest : public testing::Test {
 protected:
  ReferenceTest();

  // Work in the edit mode, in one transaction, regenerated.
  template <class Work>
  void edit(const Work& work) {
    openStairs();
    change(work);
  }
  // The same, in whatever mode the document is.
  template <class Work>
  void change(const Work& work) {
    Transaction transaction(document.get(), "edit");
    work();
    EXPECT_EQ(document->regenerate(), ErrCode::ok);
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  void openStairs();
  void finishStairs();

  // Finished.
  void build(Shape shape, Turn turn = Turn::Left);
  StairsRun& addRun(const XYZ& from, const XYZ& to);
  StairsRun& run(int i) const { return *document->get<StairsRun>(runIds[static_cast<std::size_t>(i)]); }
  StairsLanding& landing() const { return *document->get<StairsLanding>(landingId); }
  StairsElement& stairs() const { return *document->get<StairsElement>(stairsId); }

  std::unique_ptr<ADocument> document = std::make_unique<ADocument>();
  ElementId stairsId, landingId;
  Arr<ElementId> runIds;
  std::unique_ptr<StairsEditScope> scope;

 private:
  ElementId m_ground, m_top;
};
