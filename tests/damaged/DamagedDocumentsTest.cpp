#include <gtest/gtest.h>

#include "Lumora/GRep.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/DBView.h"
#include "Velkin/Level.h"
#include "damaged/Specimens.h"
#include "damaged/Vandal.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/Settings.h"
#include "stairs/element/StairsElement.h"

namespace {

Vandal& vandal() {
  static Vandal vandal(makeSpecimens());
  return vandal;
}

TEST(DamagedDocuments, TheSpecimensHoldEveryClassOfTheModule) {
  // Controls on the screen, a step of a computation, and definitions of parameters.
  const std::set<std::string> neverStored{"StairsRunEndControl",
                                          "StairsLandingDragControl",
                                          "StairsLockControl",
                                          "RunEndControl",
                                          "RampLandingRunGeometryParams",
                                          "ParamDefBalusterSymbol",
                                          "StairsParamDefSystemType",
                                          "StairsParamDefTypeCombo"};
  for (const ARuntimeClass* record : ARuntimeClass::all())
    if (record->isCreatable() && isOfTheModule(record))
      EXPECT_NE(vandal().holds(record->getClassPersistentName()) || vandal().holds(record->getClassName()),
                neverStored.contains(record->getClassName()))
          << record->getClassName();
}

// It is drawn, gets deeper treads, follows its levels, loses its elements, and is stored again. An edit may be refused.
void use(ADocument& document) {
  for (const DBView* view : document.all<DBView>()) view->draw();
  Transaction transaction(&document, "use");
  for (const auto& [id, element] : document.elements()) document.addDetermStepsToRegen(element.get());
  for (StairsElement* stairs : document.all<StairsElement>())
    stairs->setActualTreadDepth_(stairs->getActualTreadDepth() + 0.1);
  for (Level* level : document.all<Level>()) level->setElevation(level->getElevation() * 1.1 + 0.1);
  transaction.commit();
  const std::string bytes = document.toBytes();
  transaction.start("delete");
  for (const ElementId level : document.idsOf(Level::s_GetARunTimeClass())) document.deleteElementAndChildren(level);
  transaction.commit();
  while (document.undo()) continue;
  ADocument::fromBytes(bytes);
}

// False when it is refused.
bool openAndUse(const std::string& bytes) {
  std::unique_ptr<ADocument> document;
  try {
    document = ADocument::fromBytes(bytes);
  } catch (const CorruptDataException&) {
    return false;
  }
  use(*document);
  return true;
}

TEST(DamagedDocuments, ThoseThatOnceCrashedOrHung) {
  const auto opens = [](const std::string& bytes, const char* damage) {
    return openAndUse(toBytes(OlderDocument(*ADocument::fromBytes(bytes)).with(damage).stored()));
  };
  EXPECT_TRUE(opens(olderStairsWithRails(), "BaseRailingSym { m_baseRailingId = @Level }"));
  EXPECT_TRUE(opens(olderStairsWithRails(), "without every StairsRailingAttr"));
  EXPECT_TRUE(opens(olderStairsWithRails(), "StairsAttributes { m_useStairCalc = 1 } without every Sketch"));
  EXPECT_TRUE(opens(olderStairsWithRails(), "Stairs_Legacy { m_version = 3  m_stairsSymbolId = @Level }"));
  EXPECT_TRUE(opens(annotatedStoreys(), "BaseRailingSym { m_baseRailingId = @Level }"));
  EXPECT_TRUE(opens(annotatedStoreys(), "without every StairsRunType"));
  EXPECT_TRUE(opens(annotatedStoreys(), "without every StairsType"));
  EXPECT_TRUE(opens(annotatedStoreys(), "without CurveElem.2"));
  EXPECT_TRUE(opens(railingsOnHosts(), "BaseRailing { m_baseRailingSymbolId = @Level }"));
  EXPECT_TRUE(opens(annotatedStoreys(), "FamilyInstance { m_computedSymbolId = @BaseRailingSym }"));
  EXPECT_TRUE(opens(railingsOnHosts(), "without every RoofBase"));
  EXPECT_TRUE(opens(annotatedStoreys(), "StairsSupport { m_hostCompId = @Level }"));
  EXPECT_TRUE(opens(annotatedStoreys(), "StairsElement { m_actualRiserHeight = -1.0 }"));
  EXPECT_FALSE(opens(annotatedStoreys(), "BaseRailingSym { drop m_oProjected3dCurve }"));
  EXPECT_FALSE(opens(annotatedStoreys(), "StairsElement { m_runAndLandings = [@StairsElement] }"));
  EXPECT_TRUE(opens(castStairsOnFloor(), "StairsRun { m_stairsRunInfoArr.0.m_slope = 1.0e300 }"));
  EXPECT_TRUE(opens(castStairsOnFloor(), "StairsRun { m_stairsId = @Level }"));
  EXPECT_TRUE(opens(castStairsOnFloor(), "StairsRun { m_cells.StairsCommonRunCell.m_baseLines = [] }"));
  // The curve of a support's path has the id of a face.
  EXPECT_TRUE(opens(castStairsOnFloor(), "StairsRun { StairsRunSupportPathGStep.m_geomTable.m_keys.0.0 = 100 }"));
  EXPECT_FALSE(opens(annotatedStoreys(), "StairsElement { m_stairsRailingPaths.0.m_curves.1 = none }"));
  EXPECT_TRUE(opens(olderStairsWithRails(), "StairsRailingAttr { param -1008602 = 100000.0 }"));
  EXPECT_FALSE(opens(olderStairsWithRails(), "CurveElem { m_driver.m_curve = none }"));
  EXPECT_TRUE(opens(castStairsOnFloor(), "StairsLanding { m_stairsRunInfoArr.0.m_runType = 31 }"));
  EXPECT_FALSE(opens(annotatedStoreys(), "HandRailType { m_height = -1.0e300 }"));
  EXPECT_FALSE(opens(annotatedStoreys(), "StairsElement { m_end = -1.0e300 }"));
  EXPECT_TRUE(openAndUse(toBytes(OlderDocument("stairs/repeated").with("StairsType { m_flags = 4 }").stored())));
}

// DAMAGED_SEED is the first seed and DAMAGED_SEEDS their number. The last line before a crash names its damage.
TEST(DamagedDocuments, AreRefusedOrOpenSound) {
  const int firstSeed = setting("DAMAGED_SEED", 1), numSeeds = setting("DAMAGED_SEEDS", 30);
  int numOpened = 0;
  for (int seed = firstSeed; seed < firstSeed + numSeeds; ++seed) {
    const auto [bytes, report] = vandal().damage(static_cast<unsigned>(seed));
    std::fprintf(stderr, "seed %d, %s\n", seed, report.c_str());
    EXPECT_NO_THROW(numOpened += openAndUse(bytes));
  }
  std::printf("%d documents, %d of them opened\n", numSeeds, numOpened);
  if (numSeeds >= 30) EXPECT_GT(numOpened, numSeeds / 3);
}

// DAMAGED_FIRST is the first one, and DAMAGED_STEP how many lie between two that are tried; 1 tries all.
TEST(DamagedDocuments, EachNumberAndSlotInTurn) {
  const auto step = static_cast<std::size_t>(setting("DAMAGED_STEP", 200));
  for (auto i = static_cast<std::size_t>(setting("DAMAGED_FIRST", 0)); i < vandal().numSingleDamages(); i += step) {
    const auto [bytes, report] = vandal().damageSingly(i);
    std::fprintf(stderr, "%zu, %s\n", i, report.c_str());
    EXPECT_NO_THROW(openAndUse(bytes));
  }
}

}  // namespace
