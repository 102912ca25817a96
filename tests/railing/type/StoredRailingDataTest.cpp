// The small records of railings, and what older or damaged documents hold.
#include "fixtures/Records.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/element/RailingCurveOverrides.h"
#include "railing/rail/ContinuousRailPathHis.h"
#include "railing/type/RailingTypes.h"

namespace {

using StoredRailingData = RailingTypes;

// The first object at any depth that has a field of this name.
StoredPart* findPartWith(StoredValue& value, const char* name) {
  // Depth first: a match inside an earlier item wins over one in a later item.
  if (auto* list = std::get_if<StoredValue::List>(&value.data))
    for (StoredValue& item : *list)
      if (StoredPart* found = findPartWith(item, name)) return found;
  if (auto* object = std::get_if<StoredObject>(&value.data))
    for (StoredPart& part : object->parts)
      for (StoredField& field : part.fields) {
        // Returns the part and not the field, so that the caller can replace the field in place.
        if (field.name == name) return &part;
        if (StoredPart* found = findPartWith(field.value, name)) return found;
      }
  return nullptr;
}

// Stores the type with some fields in place of others and reads it again.
Owner<BaseRailingAttr> reloadWith(const BaseRailingAttr& type,
                                  std::vector<std::pair<const char*, StoredField>> changes) {
  // The changes are made to a stored copy, and the type passed in stays as it is.
  StoredValue stored{storeObject(type)};
  // Each change searches again from the root and touches only the first part that has the name.
  // The name must occur, as the result is used without a null check. The whole field is replaced,
  // name included, which is how a current field turns into a retired one.
  for (auto& [name, replacement] : changes)
    for (StoredField& field : findPartWith(stored, name)->fields)
      if (field.name == name) field = replacement;
  LoadContext context;
  Owner<AObject> loaded = loadObject(stored.object(), context);
  // Upgrades run once the whole object is loaded, so the callers see the type in its final state.
  context.runUpgrades();
  // The loaded owner lets go first, so that only the returned one deletes the type.
  return Owner<BaseRailingAttr>(static_cast<BaseRailingAttr*>(loaded.relinquish()));
}

TEST_F(StoredRailingData, ReferencesByNameBecomeIds) {
  // The single rail gets the id 2, which the first case expects for "Rail 1".
  setRailsAt(system(), {1.0});
  // "basis" differs from the given "Basis" in case and must still match. "Gone" matches nothing,
  // so the base falls back to the host and the top to the top rail.
  const struct {
    const char* name;
    int base, top;
  } cases[] = {
      {"Rail 1", 2, 2}, {"basis", toHost, toHost}, {"Handlauf", toTopRail, toTopRail}, {"Gone", toHost, toTopRail}};
  for (const auto& c : cases) {
    auto type = reloadWith(system(), {{"m_baseReferenceId", {"m_botHeightBaseRef", {std::string(c.name)}}},
                                      {"m_topReferenceId", {"m_topHeightBaseRef", {std::string(c.name)}}}});
    // The first list holds names for the host, the second names for the top rail; other names are
    // looked up among the rails.
    type->upgradeBalusterReferences({"Basis"}, {"Handlauf"});
    const BalusterInfo& baluster = *type->getBalusterPattern()->getBaluster(0);
    EXPECT_EQ(std::pair(baluster.getBaseReferenceId(), baluster.getTopReferenceId()), std::pair(c.base, c.top))
        << c.name;
  }
}

TEST_F(StoredRailingData, RetiredFieldsReachTheirPlaces) {
  // Each retired field takes the place of a current one, so the loader finds the old name and no
  // longer the new one. The stored condition 1 has to come out as AnglesGreaterThan.
  const auto type = reloadWith(system(), {{"m_patternAngle", {"m_cornerAngle", {0.5}}},
                                          {"m_breakPattern", {"m_cornerBalusterCondition", {std::int64_t{1}}}},
                                          {"m_lastUsedRailId", {"m_railHeights", StoredValue::listOf(1.0, 2.0)}}});
  EXPECT_EQ(type->getPostPattern()->getCornerPostAngle(), 0.5);
  EXPECT_EQ(type->getPostPattern()->getCornerPostCondition(), BreakCornerCondition::AnglesGreaterThan);
  EXPECT_EQ(type->getRailStructure()->getOlderRails().heights, (Arr<double>{1, 2}));
}

TEST_F(StoredRailingData, MissingPartsAreRefused) {
  // The field keeps its name but loses its value; loading must throw and not hand back a type
  // without that part.
  for (const char* name : {"m_oBalusterPlacement", "m_pRailStructure", "m_oPostPattern", "m_oBalusterPattern"})
    EXPECT_THROW(reloadWith(system(), {{name, {name, {}}}}), CorruptDataException) << name;

  RailingCurveLoopData outline;
  // Three corners but four heights: storing accepts the mismatch, and loading has to refuse it.
  outline.m_loop = owned(closedPolyline({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}));
  outline.m_heights = {1, 2, 3, 4};
  StoredObject stored;
  engine::storeParts(outline.s_GetARunTimeClass(), &outline, stored);
  LoadContext context;
  EXPECT_THROW(engine::loadParts(outline.s_GetARunTimeClass(), &outline, stored, context), CorruptDataException);
}

TEST(RailPathIndexes, AreStableAndNeverGivenTwice) {
  Element rail;
  RailPathIdxesMap indexes;
  const auto indexOf = [&](const ContinuousRailPathHis& origin) {
    return reserveOrGetRailPathIdx(rail, indexes, origin);
  };
  EXPECT_EQ(indexOf({1, 5, -1, -1}), 0);
  EXPECT_EQ(indexOf({0, 5, -1, -1}), 1);
  // The number 5 and ElementId(5) make different keys, so this one gets an index of its own, while
  // the repeated first key below gets its 0 again.
  EXPECT_EQ(indexOf({0, ElementId(5), -1, -1}), 2);
  EXPECT_EQ(indexOf({1, 5, -1, -1}), 0);
  // The erase leaves two keys, with the indexes 0 and 2. The next new key gets 3, so neither the
  // freed 1 nor the map's size serves as an index.
  indexes.erase({0, 5, -1, -1});
  EXPECT_EQ(indexOf({2, 0, 0, 0}), 3);
}

TEST(RailPathIndexes, ReadTheKeysOfOlderDocuments) {
  const StoredObject stored{{},
                            {{"ContinuousRailPathHis",
                              5,
                              {{"m_firstRailingPathTag", {std::int64_t{3}}}, {"m_additionalId", {std::int64_t{12}}}}}}};
  // The old tag 3 must arrive in the id field, and the old additional id 12 in both of the newer
  // fields.
  ContinuousRailPathHis key;
  LoadContext context;
  engine::loadParts(key.s_GetARunTimeClass(), &key, stored, context);
  context.runUpgrades();
  EXPECT_EQ(std::tuple(key.m_firstRailingPathTagAsId_t, key.m_additionalIdx, key.m_additionalIdxAsId_t),
            std::tuple(3, 12, 12));
}

TEST(RailingCurveOverrides, CheckTheirOptionsAndAreStored) {
  using Height = RailingHeightCorrectionOption;
  // The height option 2 is out of range, and its message is the one expected even though a slope
  // option is passed as well.
  EXPECT_EQ(thrownBy([] { RailingCurveOverrides(0, Height::Enum(2), RailingSlopeOption::Enum(3), noId); }),
            "Range heightType: Please refer to RailingHeightCorrectionOption.");
  EXPECT_EQ(thrownBy([] { RailingCurveConnectionOverrides{nullptr}; }), "Null pFrom");

  // A height of -1 is accepted and must keep its sign through storing and loading.
  const auto curve =
      storedAndLoaded(RailingCurveOverrides(-1, Height::Custom, RailingSlopeOption::Sloped, ElementId(4)));
  EXPECT_EQ(std::tuple(curve.getHeight(), curve.getHeightType(), curve.getSlopeType(), curve.getCurveElemId()),
            std::tuple(-1.0, Height::Custom, RailingSlopeOption::Sloped, ElementId(4)));
  const auto join = storedAndLoaded(
      RailingCurveConnectionOverrides(RailingPathCurveJoinOption::NoConnector, ElementId(7), ElementId(4)));
  // The join was made with 7 before 4, so the order of the two ids does not matter. Asking for 4
  // twice fails, since both ends have to match.
  EXPECT_TRUE(join.joins(ElementId(4), ElementId(7)));
  EXPECT_FALSE(join.joins(ElementId(4), ElementId(4)));
}

}  // namespace
