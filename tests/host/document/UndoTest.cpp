/*
 * Tests that rollback, undo and groups return a document to an earlier state. The helper describe
 * turns elements and pending work into one text, which several tests take before a change and
 * compare afterwards. The cases go from one transaction over nested scopes and persistent groups
 * to random edits, where each rolled-back scope is compared with its own opening. Set-up writes
 * need an UnrecordedWrites guard, since writes outside a transaction throw.
 */
#include "TolvaneDB/UndoStack.h"

#include <gtest/gtest.h>

#include <random>

#include "Tarvek/Engine.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Transaction.h"
#include "host/document/Chest.h"

namespace {

// The whole state that a rollback must restore: elements in their stored form, and the work that waits.
std::string describe(const ADocument& document) {
  std::string text;
  // Elements come with their id and stored bytes. The waiting work follows with a different mark
  // for each kind, so an id that moves from one list to another changes the text too.
  for (const auto& [id, element] : document.elements())
    text += std::to_string(id.asInteger64()) + toBytes({storeObject(*element)});
  const PendingWork& pending = document.regeneration().pendingWork();
  for (const Atom& atom : pending.touched)
    text += "|" + std::to_string(atom.kind) + "," + std::to_string(atom.id.asInteger64());
  for (const auto& [id, filter] : pending.queued) text += "?" + std::to_string(id.asInteger64());
  for (ElementId id : pending.deferredDeletions) text += "!" + std::to_string(id.asInteger64());
  return text;
}

TEST(Undo, RollbackKeepsAddressesAndDropsWhatWasAdded) {
  ADocument document;
  const UnrecordedWrites setUp(document);
  Chest* chest = addChest(document, 1);
  const ElementId first = chest->getId();
  // The set-up guard is still alive here, yet the edits inside the transaction must be recorded,
  // or the rollback would have nothing to restore.
  Transaction transaction(&document, "edit");
  chest->setSize(2);
  chest->setName("new");
  chest->addCell(makeOwner<Lock>());
  const ElementId added = addChest(document)->getId();
  transaction.rollBack();

  // The rollback restores the object in place, so the pointer taken before the transaction stays
  // usable.
  EXPECT_EQ(document.getElement(first), chest);
  EXPECT_EQ(chest->getSize(), 1);
  EXPECT_TRUE(chest->getCells().empty());
  EXPECT_EQ(document.getElement(added), nullptr);
  EXPECT_GT(addChest(document)->getId(), added);  // ids are never used again
}

TEST(Undo, WithoutATransactionNothingChanges) {
  ADocument document;
  Chest* chest = addChest(document, 1);
  // The guard inside addChest ended with that call, so from here on a write has neither a guard
  // nor a transaction.
  const std::string before = describe(document);
  // One write for each way into the document: a field, a cell, a new element, both kinds of
  // deletion, and an info fetched for writing.
  const std::function<void()> writes[] = {
      [&] { chest->setSize(2); },
      [&] { chest->addCell(makeOwner<Lock>()); },
      [&] { document.addElement(makeOwner<Chest>(&document)); },
      [&] { document.deleteElementAndChildren(chest->getId()); },
      [&] { document.deleteElementDeferred(chest->getId()); },
      [&] { AppInfo::getAppInfoFW(&document, AppInfoType::symbolIdMgr); },
  };
  for (const auto& write : writes) {
    EXPECT_THROW(write(), InvalidOperationException);
    // Compared after each write, so one that throws only after it has changed or queued something
    // is noticed.
    EXPECT_EQ(describe(document), before);
  }
}

TEST(Undo, ANamedTransactionThatCannotStartThrows) {
  ADocument document;
  const Transaction outer(&document, "outer");
  // The constructor itself throws, and the transaction that is already open must not be harmed by
  // it.
  EXPECT_THROW(Transaction(&document, "inner"), InvalidOperationException);
  EXPECT_TRUE(outer.hasStarted());

  ADocument readOnly;
  readOnly.setReadOnly(true);
  EXPECT_THROW(Transaction(&readOnly, "edit"), InvalidOperationException);
}

// The size goes 1, 2 in a committed inner scope, 3, then 4 in a scope that is left open.
// Destroying that scope gives 3 again, and the outer rollback must go back to 1, not to the 2 that
// the inner commit left.
TEST(Undo, OuterScopeRestoresTheOlderState) {
  ADocument document;
  const UnrecordedWrites setUp(document);
  Chest* chest = addChest(document, 1);
  Transaction transaction(&document, "edit");
  {
    SubTransaction inner(&document);
    inner.start();
    chest->setSize(2);
    inner.commit();
  }
  chest->setSize(3);
  {
    SubTransaction inner(&document);
    inner.start();
    chest->setSize(4);  // destroyed while open
  }
  EXPECT_EQ(chest->getSize(), 3);
  transaction.rollBack();
  EXPECT_EQ(chest->getSize(), 1);
}

TEST(Undo, DeletionComesBackWithEverythingThatHungOnIt) {
  ADocument document;
  const UnrecordedWrites setUp(document);
  Chest* base = addChest(document);
  Chest* top = addChest(document);
  Chest* neighbour = addChest(document);
  top->setBase(base->getId());
  neighbour->setNeighbour(top->getId());
  // Clears the work from the set-up, so that the state to return to has none pending.
  document.regenerate();
  const std::string before = describe(document);

  Transaction transaction(&document, "delete");
  // The top chest stands on the base and dies with it. The third chest has the top one as its
  // neighbour, so it stays and loses just the reference, which leaves one element.
  document.deleteElementAndChildren(base->getId());
  EXPECT_EQ(document.elements().size(), 1u);
  EXPECT_EQ(neighbour->getNeighbour(), invalidElementId);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);

  EXPECT_TRUE(document.undo());
  EXPECT_EQ(describe(document), before);
  // Reading the id through `top` also needs the deleted chest to come back as the same object.
  EXPECT_EQ(neighbour->getNeighbour(), top->getId());
  document.regenerate();
  // The undo returns to a regenerated state, so there is nothing left to compute.
  EXPECT_EQ(document.regeneration().trace().rounds, 0);
}

TEST(Undo, PersistentGroupSpansTransactions) {
  ADocument document;
  const UnrecordedWrites setUp(document);
  Chest* chest = addChest(document, 1);
  document.regenerate();
  const auto edit = [&](double size) {
    Transaction transaction(&document, "edit");
    chest->setSize(size);
    transaction.commit();
  };
  // Made before the group starts, so rolling the group back must stop at 2 and not go on to 1.
  edit(2);
  document.undoStack().startGroup();
  edit(3);
  edit(4);
  document.undoStack().rollBackGroup();
  EXPECT_EQ(chest->getSize(), 2);

  document.undoStack().startGroup();
  edit(5);
  edit(6);
  // Joins the edits to 5 and 6 into one entry, so a single undo goes from 6 back to 2.
  document.undoStack().assimilateGroup("all");
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(chest->getSize(), 2);
}

TEST(Undo, AnUndoneEndOfAGroupOpensItAgain) {
  ADocument document;
  Chest* chest = addChest(document, 1);
  document.regenerate();
  document.undoStack().startGroup();
  for (double size : {2, 3, 4}) {
    Transaction transaction(&document, "edit");
    chest->setSize(size);
    transaction.commit();
  }
  document.undoStack().commitGroup();
  // One undo takes back the end of the group together with its last edit, from 4 to 3. The group
  // is then open again, and rolling it back also removes the edits to 3 and 2.
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(chest->getSize(), 3);
  EXPECT_TRUE(document.undoStack().isGroupOpen());
  document.undoStack().rollBackGroup();
  EXPECT_EQ(chest->getSize(), 1);
  EXPECT_FALSE(document.undoStack().isGroupOpen());
}

TEST(Undo, GroupClosesWithTheTransactionThatStartedIt) {
  ADocument document;
  Transaction transaction(&document, "start");
  // The start of the group belongs to the open transaction, so the rollback must take it back as
  // well.
  document.undoStack().startGroup();
  transaction.rollBack();
  EXPECT_FALSE(document.undoStack().isGroupOpen());
}

// Random edits in nested scopes: whatever happens inside, a rollback gives the state from its opening.
class RandomEdits {
 public:
  // The seed makes a run repeatable; the failure message of the test names it.
  RandomEdits(ADocument& document, unsigned seed) : m_document(document), m_random(seed) {}

  // Makes one to eight edits in a scope of its own, since pick(8) gives 0 to 7 and the loop
  // includes 0. After an edit it goes one level deeper in about a third of the cases, down to
  // depth 4. Half of the scopes are rolled back, and these must then match the text from their
  // opening, whatever the inner scopes committed.
  void run(int depth) {
    const std::string before = describe(m_document);
    SubTransaction scope(&m_document);
    ASSERT_EQ(scope.start(), TransactionStatus::Started);
    for (int i = pick(8); i >= 0; --i) {
      edit();
      if (depth < 4 && pick(3) == 0) run(depth + 1);
    }
    if (pick(2)) {
      scope.commit();
    } else {
      scope.rollBack();
      ASSERT_EQ(describe(m_document), before);
    }
  }

 private:
  // Needs a count above 0. The remainder is taken unsigned, so the result lies between 0 and count
  // - 1.
  int pick(int count) { return static_cast<int>(m_random() % static_cast<unsigned>(count)); }
  // Deletions may have removed all chests; then a new one is added, so the result can be used
  // without a check.
  Chest* any() {
    const auto chests = m_document.all<Chest>();
    return chests.empty() ? addChest(m_document) : chests[static_cast<std::size_t>(pick(chests.count()))];
  }
  void edit() {
    Chest* chest = any();
    // The numbers 0 to 8 have their own case, while 9 and 10 both fall to the default, so
    // regeneration comes twice as often as any single edit.
    switch (pick(11)) {
      case 0:
        return void(addChest(m_document, pick(100)));
      case 1:
        return chest->setSize(pick(5));
      case 2:
        return chest->setName(AString::format("%d", pick(5)));
      case 3: {
        const ElementId other = any()->getId();
        // A base always has a lower id than the chest on it, so chests cannot stand on each other
        // in a circle.
        return chest->setBase(other < chest->getId() ? other : invalidElementId);
      }
      case 4:
        return chest->setNeighbour(any()->getId());
      case 5:
        return void(chest->addCell(makeOwner<Lock>()));
      case 6:
        // A chest without a lock gives null, and the edit is then skipped.
        if (Lock* lock = chest->getCellForWrite<Lock>()) lock->setCode(pick(9));
        return;
      case 7:
        // The helper must exist before it can be fetched for writing.
        if (!chest->getGroupHelper()) chest->addCell(makeOwner<GroupHelper>());
        chest->getGroupHelperForWrite()->addMembers(&m_document, {any()->getId(), any()->getId()});
        return;
      case 8:
        return m_document.deleteElementAndChildren(chest->getId());
      default:
        return void(m_document.regenerate());
    }
  }

  ADocument& m_document;
  std::mt19937 m_random;
};

TEST(Undo, RandomNestedScopesAreExact) {
  for (unsigned seed = 1; seed <= 40; ++seed) {
    ADocument document;
    const UnrecordedWrites setUp(document);
    for (int i = 0; i < 5; ++i) addChest(document);
    document.regenerate();
    const std::string before = describe(document);
    {
      Transaction transaction(&document, "random");
      RandomEdits edits(document, seed);
      // A failed ASSERT in run leaves just that call, so the loop has to ask for the failure
      // itself.
      for (int i = 0; i < 5 && !testing::Test::HasFatalFailure(); ++i) edits.run(0);
      ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
    }
    // Undoes until nothing is left, which must lead back to the state before the random
    // transaction.
    while (document.undo()) {
    }
    ASSERT_EQ(describe(document), before) << "seed " << seed;
  }
}

}  // namespace
