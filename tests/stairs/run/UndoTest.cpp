#include "TolvaneDB/GroupHelper.h"
#include "stairs/run/RunFixture.h"

TEST_F(RunTest, RolledBackRunLeavesNothing) {
  Transaction transaction(&document, "edit");
  const std::size_t numElements = document.elements().size();
  const ElementId next = document.getNextElementId();
  SubTransaction creation(&document);
  creation.start();
  const GLine path({}, {7, 0, 0});
  ASSERT_TRUE(StairsRun::createStraightRun(&document, stairs->getId(), &path, Justification::Center));
  creation.rollBack();
  EXPECT_EQ(document.elements().size(), numElements);
  EXPECT_EQ(stairs->getGroupHelper()->getNumMembers(), 0);
  EXPECT_FALSE(document.regeneration().hasPendingWork());
  EXPECT_GT(document.getNextElementId(), next);
}

TEST_F(JoinedRunsTest, DeletedStairsComesBackWhole) {
  scope->commit();
  const std::string before = document.toBytes();
  const ElementId stairsId = stairs->getId(), runId = lower.getId();
  {
    Transaction transaction(&document, "delete");
    document.deleteElementAndChildren(stairsId);
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  EXPECT_FALSE(document.getElement(stairsId) || document.getElement(runId));
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(document.toBytes(), before);
  EXPECT_TRUE(document.getElement(runId)->getGRep());
  EXPECT_EQ(document.regenerate(), ErrCode::ok);
  EXPECT_EQ(document.regeneration().trace().rounds, 0);
}
