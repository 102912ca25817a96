/*
 * Checks the translation between keys of several numbers and the single ids that curves and faces
 * carry. A local generator hands out an id for a key, the same one when the key comes again, and
 * can turn it back into the key. Some key types first swap sketch line ids for indexes from a
 * table that is installed globally. Bad input leaves warnings, which the tests collect and
 * compare.
 */
#include "curves/GeneratedIds.h"

#include <gtest/gtest.h>

#include "Orbisk/Face.h"
#include "curves/CurveElemIdTable.h"
#include "fixtures/Loops.h"
#include "stairs/reference/ReferenceGeometry.h"

using namespace StairsRailingGRepConstructionUtils;

namespace {
// Sketch lines 70 and 80 have the indexes 3 and 4 while it lives.
class InstalledTable {
 public:
  // The helper gets the address of a member, so it must let go of it before the table dies; that
  // also keeps the table out of later tests.
  InstalledTable() { ElementIdToIndexHelper::setInstance(&m_table); }
  ~InstalledTable() { ElementIdToIndexHelper::setInstance(nullptr); }

 private:
  CurveElemIdTable m_table{{ElementId(70), ElementId(80)}, {3, 4}};
};

TEST(GeneratedIds, TagsLeadBackToTheirElements) {
  const int tag = registerUniqueTagForElementId(ElementId(4711));
  EXPECT_EQ(registerUniqueTagForElementId(ElementId(4711)), tag);
  EXPECT_EQ(findElementIdForUniqueTag(tag), ElementId(4711));
  EXPECT_FALSE(findElementIdForUniqueTag(4712));
}

TEST(GeneratedIds, KeysOfSomeTypesHoldIndexesOfSketchLines) {
  const InstalledTable table;
  const struct {
    int type;
    unsigned first, second;
    CurveHist key;
  } cases[] = {{39, 70, 80, {39, 3, 4}},   {40, 70, 80, {40, 3, 80}},  {38, 70, 80, {38, 70, 80}},
               {47, 70, 80, {47, 70, 80}}, {-1, 70, 80, {-1, 70, 80}}, {16, 90, 80, {16, 90, 80}}};
  // Type 39 turns both ids into indexes, 40 only the first, and 38, 47 and -1 neither; 90 is not
  // in the table and stays.
  for (const auto& c : cases) {
    CurveHist key;
    makeCurveTagKey(c.type, c.first, c.second, &key);
    EXPECT_EQ(key, c.key) << c.type;
  }
  LocalGeomGenerator generator;
  // 70 becomes 3 here and 3 stays as it is, so both calls end at one key.
  EXPECT_EQ(getGeomGeneratorCurveId(&generator, 40, 70, 1), getGeomGeneratorCurveId(&generator, 40, 3, 1));
  EXPECT_TRUE(takeWarnings().empty());
}

TEST(GeneratedIds, LoopsAreNamedByTheirPresentIds) {
  CurveLoop loop = closedPolyline({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}});
  // Copied before the generator's ids are assigned, so it still holds 1, 2 and 3 and leads to the
  // same keys, {5, 1, 7} to {5, 3, 7}.
  Owner<CurveLoop> same = loop.copy();
  LocalGeomGenerator generator;
  assignGeomGeneratorCurveIds(&generator, &loop, 5, 7);
  assignGeomGeneratorCurveIds(&generator, same.get(), 5, 7);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(static_cast<int>(loop.getCurve(i)->getId()), generator.getCurveId({5, i + 1, 7}));
    EXPECT_EQ(loop.getCurve(i)->getId(), same->getCurve(i)->getId());
  }
  // Without a generator each of the three curves loses its id and leaves one warning.
  assignGeomGeneratorCurveIds(nullptr, &loop, 5, 7);
  EXPECT_EQ(loop.getCurve(2)->getId(), noCurveId);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>(3, "No GeomGenerator."));
}

TEST(GeneratedIds, OnlyFacesAreFoundAsFaces) {
  class Generator : public LocalGeomGenerator {
   public:
    const GNode* getGeomFromId(int id) const override {
      // The cast gives the branches a common type, which pointers to Face and GLine lack.
      return id == getFaceId({3, 1, 0}) ? static_cast<const GNode*>(&face) : id == noGeomId ? nullptr : &line;
    }
    Face face;
    GLine line;
  } generator;
  generator.updateForFace(nullptr, {3, 1, 0});
  generator.updateForFace(nullptr, {3, 2, 0});
  EXPECT_EQ(getGeneratedFace(&generator, 3, 1, 0), &generator.face);
  EXPECT_EQ(getGeneratedFace(&generator, 3, 2, 0), nullptr) << "the node is a line";
  // No key was registered for this one, so its id is noGeomId and the node is null.
  EXPECT_EQ(getGeneratedFace(&generator, 3, 5, 0), nullptr);
  EXPECT_EQ(getElementFace(nullptr, 3, 1, 0), nullptr);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"pElem is null"});
}

TEST(CurveHistKeys, NameCurvesByPlaceOrOwnId) {
  LocalGeomGenerator generator;
  const auto keysOf = [&](const Arr<int>& keys, CurveKey last) {
    CurveLoop loop = polyline({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
    loop.getCurveArray()[1] = nullptr;
    assignCurveHistKeys(&loop, &generator, keys, last);
    std::string text;
    for (const auto& curve : loop.getCurveArray()) {
      CurveHist h;
      if (curve && generator.getCurveHistForId(static_cast<int>(curve->getId()), h) == ErrCode::ok)
        text += "(" + std::to_string(h.type) + "," + std::to_string(h.first) + "," + std::to_string(h.second) + ")";
    }
    return text;
  };
  EXPECT_EQ(keysOf({2, 7}, CurveKey::Position), "(2,7,0)(2,7,2)") << "a missing curve has its place";
  EXPECT_EQ(keysOf({2, 7}, CurveKey::OwnId), "(2,7,1)(2,7,3)");
  // The own id takes the place of the first -1; without one it goes behind the given keys, as
  // above.
  EXPECT_EQ(keysOf({2, -1}, CurveKey::OwnId), "(2,1,-1)(2,3,-1)");
}

TEST(CurveHistKeys, CurvesKeepTheirIdsWhenThereAreTooManyKeysOrNoId) {
  LocalGeomGenerator generator;
  CurveLoop loop = polyline({{0, 0, 0}, {1, 0, 0}});
  assignCurveHistKeys(&loop, &generator, {2, 7, 7, 7, 7}, CurveKey::OwnId);
  EXPECT_EQ(loop.first()->getId(), 1u);
  loop.first()->setId(noCurveId);
  assignCurveHistKeys(&loop, &generator, {2}, CurveKey::OwnId);
  EXPECT_EQ(loop.first()->getId(), noCurveId);
  // Neither call got as far as asking the generator for an id.
  EXPECT_EQ(generator.getMaxId(), noGeomId);
  EXPECT_EQ(takeWarnings(), (std::vector<std::string>{"size of keyArr should be less than 5.", "invalid curve tag"}));
}
}  // namespace
