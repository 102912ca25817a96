#pragma once
#include <gtest/gtest.h>

#include "Lumora/GCurve.h"
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Transaction.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Level.h"
#include "component/StairJoinUtils.h"
#include "landing/StairsLanding.h"
#include "run/StairsRun.h"
#include "run/StairsStraightRunCell.h"
#include "stairs/StairsEditScope.h"
#include "stairs/StairsElement.h"
#include "type/StairsType.h"
#include "type/StairsUtils.h"

// A stairs from 0 to 10 with treads of 1, open in its edit mode, and its default type. It has 20 risers of 0.5, unless
// another largest riser is given.
class RunTest : public testing::Test {
 protected:
  using Justification = StairsRunLocationPathJustification;
  explicit RunTest(double maxRiserHeight = 0.5);
  ~RunTest() override;

  template <class Work>
  void edit(const Work& work) {
    Transaction transaction(&document, "edit");
    work();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 0) << "something was left to do";
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  // Along x from that point.
  StairsRun& straightRun(int numTreads, const XYZ& start = {},
                         Justification::Enum justification = Justification::Center);
  static const GLine& baseLineOf(const StairsRun& run) {
    return *static_cast<const StairsStraightRunCell*>(run.getStairsRunCell())->getBaseLine();
  }
  StairsType& type() { return *document.get<StairsType>(stairs->getTypeId()); }

  ADocument document;
  StairsElement* stairs = nullptr;
  std::unique_ptr<StairsEditScope> scope;
};

// "0..4 over 0..7": elevations over the base line's x.
std::string placeOf(const StairsRun& run);

// Two runs in a line, from 0 to 4 and from 4 to 7.5, with an automatic landing between them.
class JoinedRunsTest : public RunTest {
 protected:
  JoinedRunsTest();
  std::string places() const;  // of the lower run, the landing and the upper run

  StairsRun &lower, &upper;
  StairsLanding* landing = nullptr;
};
