#pragma once
#include <gtest/gtest.h>

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "landing/StairsLanding.h"
#include "run/StairsRun.h"
#include "stairs/StairsEditScope.h"
#include "stairs/StairsElement.h"
#include "support/Loops.h"

// A stairs from 0 to 10 with 20 risers of 0.5, treads of 1 and runs 3 wide, open in its edit mode.
class LandingTest : public testing::Test {
 protected:
  LandingTest();
  ~LandingTest() override;

  template <class Work>
  void edit(const Work& work) {
    Transaction transaction(&document, "edit");
    work();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 0) << "something was left to do";
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  }

  // Along its centre line, from the elevation of the line.
  StairsRun& run(const XYZ& from, const XYZ& to);
  StairsLanding& landingBetween(const StairsRun& lower, const StairsRun& upper);
  // The lower run goes 7 treads along x and ends at (7, 0, 4), 3 before the upper one.
  StairsLanding& straightLanding();
  // The upper run comes back beside the lower one, 1 apart.
  StairsLanding& uShapedLanding();
  // 4 x 2, at that height above the bottom.
  StairsLanding& sketchedLanding(double baseElevation);

  ADocument document;
  StairsElement* stairs = nullptr;
  StairsRun *lower = nullptr, *upper = nullptr;
  std::unique_ptr<StairsEditScope> scope;
};
