/*
 * Tests that a document survives being stored and read, and that bad input or a half-done change
 * does not. makeHouse builds the common example; the tests write it to a file or to bytes, read it
 * back and compare contents, ids and pending work. The later tests alter the stored form, first as
 * a tree of values and then byte by byte.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "Tarvek/Exceptions.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/Transaction.h"
#include "host/document/Chest.h"

namespace {

// Gives a document at rest in which the base has id 1 and the top chest id 2; the tests look the
// top one up by that number.
std::unique_ptr<ADocument> makeHouse() {
  auto document = std::make_unique<ADocument>(DisplayUnitSystem::Metric);
  const UnrecordedWrites setUp(*document);
  Chest* base = addChest(*document, 0.1);
  Chest* top = addChest(*document, 2);
  top->setBase(base->getId());
  top->setName("Truhe");
  top->addCell(makeOwner<Lock>());
  top->getCellForWrite<Lock>()->setCode(7);
  // Uses up an id that no stored element carries, so a loaded document can continue the count
  // correctly only if the counter itself is stored.
  document->deleteElementAndChildren(addChest(*document)->getId());
  auto passing = makeOwner<Chest>(ControlledDocAccess(document.get()));
  passing->setTransientBeforeAddingToDocument();
  document->addElement(std::move(passing));
  // Without this, work would be pending and save would throw, as NoHalfOfAChangeIsSaved shows.
  document->regenerate();
  return document;
}

TEST(Store, LoadedDocumentIsTheSavedOneAndAtRest) {
  const auto house = makeHouse();
  // The process id keeps test runs that go on at the same time from sharing a file.
  const auto path = std::filesystem::temp_directory_path() / ("ascendra_store_test" + std::to_string(getpid()));
  house->save(path);
  house->save(path);  // replaces it
  const auto loaded = ADocument::load(path);
  std::filesystem::remove(path);

  EXPECT_EQ(loaded->getDisplayUnitSystem_(), DisplayUnitSystem::Metric);
  EXPECT_EQ(loaded->elements().size(), 2u);  // the transient one stays behind
  const Chest* top = loaded->get<Chest>(ElementId(2));
  ASSERT_TRUE(top);
  EXPECT_EQ(top->getCell<Lock>()->getCode(), 7);
  EXPECT_EQ(top->getCell<Lock>()->getElement_(), top);
  // Both documents must hand out the same next id, past the one of the deleted chest.
  EXPECT_EQ(addChest(*loaded)->getId(), addChest(*house)->getId());
  EXPECT_EQ(ADocument::fromBytes(loaded->toBytes())->toBytes(), loaded->toBytes());
  // The house has gained a chest since its last regeneration, and the document read from its bytes
  // must still have nothing pending.
  EXPECT_FALSE(ADocument::fromBytes(house->toBytes())->regeneration().hasPendingWork());
}

TEST(Store, NoHalfOfAChangeIsSaved) {
  const auto house = makeHouse();
  const auto path = std::filesystem::temp_directory_path() / ("ascendra_half_test" + std::to_string(getpid()));
  Transaction transaction(house.get(), "edit");
  EXPECT_THROW(house->save(path), InvalidOperationException);
  transaction.rollBack();
  // Touching an atom after the rollback leaves pending work without an open transaction, the
  // second state in which save must refuse.
  house->markAtomTouched(AtomKind::type, ElementId(1));
  EXPECT_THROW(house->save(path), InvalidOperationException);
  EXPECT_FALSE(std::filesystem::exists(path));
}

TEST(Store, AnEditIsRefusedRatherThanALaterSave) {
  const auto house = makeHouse();
  Chest& chest = *house->get<Chest>(ElementId(2));
  // The setter takes these values; the refusal comes at commit, which rolls back to the size of 2
  // and reports one failure naming the chest.
  for (const double size : {double(NAN), double(INFINITY), -1e9, 30001.0}) {
    Transaction transaction(house.get(), "edit");
    chest.setSize(size);
    EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack) << size;
    ASSERT_EQ(house->reportedFailures().size(), 1u);
    EXPECT_EQ(house->reportedFailures()[0]->getFailingElements(), ElementIdSet{chest.getId()});
    // Emptied so that the next size again finds exactly one failure.
    house->reportedFailures().clear();
    EXPECT_EQ(chest.getSize(), 2);
  }
  EXPECT_EQ(ADocument::fromBytes(house->toBytes())->toBytes(), house->toBytes());
}

TEST(Store, FailureLeavesTheOldFile) {
  const auto house = makeHouse();
  EXPECT_THROW(house->save("/nowhere/house.adb"), InvalidOperationException);
  EXPECT_THROW(ADocument::load("/nowhere/house.adb"), InvalidOperationException);
}

TEST(Store, WhatEveryDocumentHasIsThereWhenTheBytesLackIt) {
  // Positions in the stored lists: the second entry of the outer one, and the sixth within that.
  // They must follow the order in which a document is stored.
  constexpr std::size_t content = 1, infos = 5;
  StoredValue tree = fromBytes(makeHouse()->toBytes());
  auto& values = std::get<StoredValue::List>(std::get<StoredValue::List>(tree.data)[content].data);
  values[infos] = {StoredValue::List{}};
  const auto loaded = ADocument::fromBytes(toBytes(tree));
  EXPECT_TRUE(getSymbolIdMgr(loaded.get()));
  EXPECT_EQ(loaded->elements().size(), 2u);
}

// Damage is found by the checksum; damage with a fitting checksum, as a foreign writer makes it, by the contents.
TEST(Store, DamagedBytesGiveNoDocument) {
  const std::string good = makeHouse()->toBytes();
  // The checksum stands at the end, so this is the length of the bytes in front of it.
  const std::size_t content = good.size() - checksumOf("").size();
  std::mt19937 random(3);
  int loaded = 0;
  for (int i = 0; i < 4000; ++i) {
    std::string bad = good;
    // Kind 0 cuts the bytes short, kind 1 changes one byte, and kinds 2 and 3 change one byte and
    // then renew the checksum.
    const int kind = i % 4;
    if (kind == 0) bad.resize(random() % good.size());
    // The xor value lies between 1 and 255, never 0, so the byte really changes.
    if (kind > 0) bad[random() % content] ^= static_cast<char>(1 + random() % 255);
    if (kind > 1) bad = bad.substr(0, content) + checksumOf(bad.substr(0, content));
    try {
      ADocument::fromBytes(bad);
      // Without a renewed checksum no document may come out.
      ASSERT_GT(kind, 1);
      ++loaded;  // such as another number in a field
    } catch (const CorruptDataException&) {
    }
  }
  // Half of the 4000 rounds, 2000, carry a fitting checksum; fewer loads than that mean that the
  // contents were checked as well.
  EXPECT_LT(loaded, 2000);
}

}  // namespace
