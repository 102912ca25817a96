/*
 * Brings a document to the point where runs can be added to an open stairs. The constructor sets
 * up types and levels in a transaction of its own, then starts the edit scope. Afterwards tests
 * change the stairs through edit(), which commits one transaction for each piece of work.
 */
#pragma once
#include <gtest/gtest.h>

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"
#include "run/StairsRun.h"
#include "stairs/StairsEditScope.h"
#include "stairs/StairsElement.h"
#include "type/StairsType.h"
#include "type/StairsUtils.h"

// A stairs from 0 to 10 with treads of 1 and runs 3 wide, open in its edit mode. It has 20 risers of 0.5, unless
// another largest riser is given.
class OpenStairsTest : public testing::Test {
 protected:
  explicit OpenStairsTest(double maxRiserHeight = 0.5) {
    // The warnings are shared by the whole process, so those of an earlier test would show up in
    // this one.
    debugWarnings().clear();
    ElementId ground, upper;
    {
      Transaction transaction(&document, "house");
      StairsUtils::ensureStairsRelatedTypesExist(&document);
      auto* type = document.get<StairsType>(StairsUtils::getDefaultStairsTypeId(&document));
      type->setMaxRiserHeight(maxRiserHeight);
      type->setMinTreadDepth(1);
      type->setMinRunWidth(3);
      ground = document.addElement(makeOwner<Level>(&document, 0.));
      upper = document.addElement(makeOwner<Level>(&document, 10.));
      document.regenerate();
      transaction.commit();
    }
    scope = std::make_unique<StairsEditScope>(&document, "stairs");
    stairs = document.get<StairsElement>(scope->start(ground, upper));
  }

  // In one transaction, regenerated to rest.
  template <class Work>
  void edit(const Work& work) {
    Transaction transaction(&document, "edit");
    work();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    // The second pass must find nothing to do. Work left over shows as rounds above 0, meaning
    // that the first pass did not settle.
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 0) << "something was left to do";
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  // From the elevation of its location line.
  StairsRun& addRun(
      const XYZ& from, const XYZ& to,
      StairsRunLocationPathJustification::Enum justification = StairsRunLocationPathJustification::Center) {
    StairsRun* run = nullptr;
    edit([&] {
      const GLine path(from, to);
      run = StairsRun::createStraightRun(&document, stairs->getId(), &path, justification);
    });
    return *run;
  }
  StairsType& type() { return *document.get<StairsType>(stairs->getTypeId()); }

  ADocument document;
  StairsElement* stairs = nullptr;
  // Declared last and so destroyed first, while the document it works on still exists.
  std::unique_ptr<StairsEditScope> scope;
};
