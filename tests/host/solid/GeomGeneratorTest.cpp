/*
 * Checks how keys that describe the origin of curves, faces and edges are turned into ids. A
 * generator looks a key up in its own table and takes a new id from its counter when the key is
 * new. Generators that share a counter never give the same id to different keys, and tables can be
 * stored, copied, searched by pattern or taken over without disturbing the ids given before.
 */
#include "Orbisk/GeomGenerator.h"

#include <gtest/gtest.h>

#include "Tarvek/ADDTable.h"

namespace {

TEST(GeomGenerator, EqualKeysHaveEqualIdsOverAllStepsOfAnElement) {
  GeomIdCounter counter;
  GeomGenerator layout, solid;
  layout.setIdCounter(&counter);
  solid.setIdCounter(&counter);

  const int path = layout.updateForCurve(nullptr, {162, 0, 7});
  // The id of a curve becomes part of the keys of the faces made from it.
  const int cap = solid.updateForFace(nullptr, {FaceHistType::startCap, path});
  const int side = solid.updateForFace(nullptr, {FaceHistType::side, 4, path});
  EXPECT_EQ(path, 1);
  EXPECT_EQ(cap, 2);
  EXPECT_EQ(layout.updateForCurve(nullptr, {162, 0, 7}), path);
  // Curve, face and edge keys with the same numbers are different.
  EXPECT_EQ(solid.updateForCurve(nullptr, {FaceHistType::startCap, path}), 4);
  // The ids run on over both generators: 1 to 3 above, then 4 for the curve key and 5 for the edge
  // key.
  EXPECT_EQ(solid.updateForEdge(nullptr, {FaceHistType::startCap, path}), 5);
  EXPECT_EQ(solid.getFaceId({FaceHistType::endCap, path}), noGeomId);

  FaceHist hist{9, 9, 9};
  // The counter is shared but the tables are not, so layout cannot explain an id that solid gave.
  EXPECT_EQ(layout.getFaceHistForId(cap, hist), ErrCode::failed);
  EXPECT_EQ(solid.getFaceHistForIdAndType(side, FaceHistType::endCap, hist), ErrCode::failed);
  // Neither of the failed lookups may touch the output.
  EXPECT_EQ(hist, (FaceHist{9, 9, 9}));
  EXPECT_EQ(solid.getFaceHistForId(side, hist), ErrCode::ok);
  EXPECT_EQ(hist, (FaceHist{FaceHistType::side, 4, path}));
}

TEST(GeomGenerator, KeepsItsTableWhenStoredAndCopied) {
  GeomIdCounter counter;
  GeomGenerator step;
  step.setIdCounter(&counter);
  for (int i = 0; i < 20; ++i) step.updateForCurve(nullptr, {162, i});
  // The id 4 moves to the new key, and the old key no longer has one.
  EXPECT_EQ(step.replaceCurveHist({162, 3}, {50, 3}), ErrCode::ok);
  // {50, 3} is in use by now, so a second key cannot be renamed to it.
  EXPECT_EQ(step.replaceCurveHist({162, 4}, {50, 3}), ErrCode::failed);

  LoadContext context;
  Owner<AObject> loaded = loadObject(storeObject(step), context);
  Owner<GeomGenerator> copied = cloneAs(step);
  for (GeomGenerator* again : {as<GeomGenerator>(loaded.get()), copied.get()}) {
    // Loaded and copied generators are given the counter again before they are asked for ids.
    again->setIdCounter(&counter);
    EXPECT_EQ(again->getCurveId({162, 3}), noGeomId);
    EXPECT_EQ(again->getCurveId({50, 3}), 4);
    EXPECT_EQ(again->updateForCurve(nullptr, {162, 19}), 20);
  }
  EXPECT_EQ(copied->updateForCurve(nullptr, {162, 20}), 21);
}

TEST(GeomGenerator, WalksMatchingKeysInTheOrderOfTheirIds) {
  LocalGeomGenerator generator;
  for (int profile : {8, 3, 5})
    for (int path : {1, 2}) generator.updateForFace(nullptr, {FaceHistType::side, profile, path});
  std::vector<int> profiles;
  // -1 matches any profile. The keys with path 2 have the ids 2, 4 and 6, so the profiles come as
  // 8, 3, 5 and not sorted.
  for (const auto& [id, hist] : MatchingFaceHistTableIter(generator, {FaceHistType::side, -1, 2}))
    profiles.push_back(hist.first);
  EXPECT_EQ(profiles, (std::vector{8, 3, 5}));
}

TEST(GeomGenerator, TakesOverAHistoryWithoutReusingItsIds) {
  LocalGeomGenerator from, to;
  for (int i = 0; i < 5; ++i) from.updateForCurve(nullptr, {26, i});
  to.copyHistory(from);
  EXPECT_EQ(to.getCurveId({26, 4}), 5);
  // Starting again at 1 would repeat an id from the copied table, so numbering goes on after 5.
  EXPECT_EQ(to.updateForCurve(nullptr, {26, 5}), 6);
}

}  // namespace
