#include "Tarvek/Engine.h"

#include <gtest/gtest.h>

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/XYZ.h"

namespace {

struct Stud {
  RUNTIME_RECORD(Stud, NoBase)
 public:
  double m_length = 1;
  ElementId m_host;
};

class Panel : public AObject {
  RUNTIME_CLASS(Panel, AObject)
 public:
  enum class Side { Left, Right };
  AString m_name;
  Side m_side = Side::Left;
  XYZ m_origin;
  Arr<bool> m_flags;
  OwnerArr<Stud> m_studs;
  crs::Set<ElementId> m_ids;
  crs::Map<int, ElementId> m_byIndex;
  int m_cache = 0;
  void fieldsReplaced() override { m_cache = 0; }
};

class Door : public ReferenceableClass, public Panel {
  RUNTIME_CLASS(Door, Panel)
 public:
  Owner<Panel> m_leaf;
};

class Truss : public AObject {
  RUNTIME_CLASS(Truss, AObject)
 public:
  Owner<Stud> m_post, m_spare;
  crs::Map<int, OwnerArr<Stud>> m_braces;
};

class Roof : public AObject {
  RUNTIME_CLASS(Roof, AObject)
 public:
  Truss m_truss;
};

}  // namespace

RUNTIME_CLASS_IMPL(Truss, 1, makeADDEntry("m_post", &Self::m_post, Slots::Filled),
                   makeADDEntry("m_spare", &Self::m_spare), makeADDEntry("m_braces", &Self::m_braces))
RUNTIME_CLASS_IMPL(Roof, 1, makeADDEntry("m_truss", &Self::m_truss))
RUNTIME_CLASS_IMPL(Stud, 2, makeADDEntry("m_length", &Self::m_length), makeADDEntry("m_host", &Self::m_host))
RUNTIME_CLASS_IMPL_AS(Panel, "OldPanel", 3, makeADDEntry("m_name", &Self::m_name),
                      makeADDEntry("m_side", &Self::m_side), makeADDEntry("m_origin", &Self::m_origin),
                      makeADDEntry("m_flags", &Self::m_flags),
                      makeADDEntry("m_studs", &Self::m_studs, Slots::MayBeEmpty), makeADDEntry("m_ids", &Self::m_ids),
                      makeADDEntry("m_byIndex", &Self::m_byIndex))
RUNTIME_CLASS_IMPL(Door, 1, makeADDEntry("m_leaf", &Self::m_leaf))

namespace {

Door makeDoor() {
  Door door;
  door.m_name = "front";
  door.m_side = Panel::Side::Right;
  door.m_origin = {1, 0.1, -3};
  door.m_flags = {true, false, true};
  door.m_studs.resize(3);
  door.m_studs[1] = makeOwner<Stud>();
  door.m_studs[1]->m_host = ElementId(7);
  door.m_ids = {ElementId(9), ElementId(-5), ElementId(7)};
  door.m_byIndex[4] = ElementId(7);
  door.m_leaf = makeOwner<Door>();
  door.m_cache = 5;
  return door;
}

void expectSame(const Door& a, const Door& b) {
  EXPECT_EQ(a.m_name, b.m_name);
  EXPECT_EQ(a.m_side, b.m_side);
  EXPECT_EQ(a.m_origin, b.m_origin);
  EXPECT_EQ(a.m_flags, b.m_flags);
  ASSERT_EQ(a.m_studs.size(), b.m_studs.size());
  EXPECT_FALSE(b.m_studs[0]);
  EXPECT_EQ(a.m_studs[1]->m_host, b.m_studs[1]->m_host);
  EXPECT_NE(a.m_studs[1].get(), b.m_studs[1].get());
  EXPECT_EQ(a.m_ids, b.m_ids);
  EXPECT_EQ(a.m_byIndex, b.m_byIndex);
  ASSERT_TRUE(b.m_leaf);
  EXPECT_TRUE(b.m_leaf->isKindOf(Door::s_GetARunTimeClass()));
  EXPECT_EQ(b.m_cache, 0);
}

TEST(Engine, ClonesStoresAndLoadsEveryKindOfField) {
  const Door door = makeDoor();
  expectSame(door, *cloneAs(door));

  const StoredObject stored = storeObject(door);
  EXPECT_EQ(stored.parts.front().className.text(), "OldPanel");
  LoadContext context;
  const Owner<AObject> loaded = loadObject(stored, context);
  expectSame(door, *as<Door>(loaded.get()));
}

TEST(Engine, VisitsValuesAtAnyDepthAndKeepsSetsInOrder) {
  Door door = makeDoor();
  crs::Map<ElementId, ElementId> newIds;
  newIds[ElementId(7)] = ElementId(100);
  EXPECT_TRUE(remapElementIds(door, newIds));
  EXPECT_EQ(door.m_studs[1]->m_host, ElementId(100));
  EXPECT_EQ(door.m_ids[2], ElementId(100));
  EXPECT_EQ(door.m_byIndex[4], ElementId(100));
  EXPECT_FALSE(remapElementIds(door, newIds));
}

TEST(Engine, OfEqualKeysTheFirstStays) {
  crs::Map<ElementId, int> levels{{ElementId(3), 1}, {ElementId(5), 2}, {ElementId(7), 3}};
  using Traits = detail::FieldTraits<crs::Map<ElementId, int>>;
  debugWarnings().clear();
  EXPECT_TRUE(Traits::visit(levels, ElementId::s_GetARunTimeClass(), [](void* value) {
    auto& id = *static_cast<ElementId*>(value);
    if (id != ElementId(5)) return false;
    id = ElementId(7);
    return true;
  }));
  EXPECT_EQ(levels, (crs::Map<ElementId, int>{{ElementId(3), 1}, {ElementId(7), 2}}));
  EXPECT_EQ(debugWarnings().size(), 1u);
}

TEST(Engine, RefusesForeignClassesAndWrongKinds) {
  LoadContext context;
  StoredObject stored = storeObject(makeDoor());
  stored.className = "Stud";
  EXPECT_THROW(loadObject(stored, context), CorruptDataException);
  stored.className = "Nothing";
  EXPECT_THROW(loadObject(stored, context), CorruptDataException);
  stored = storeObject(makeDoor());
  stored.parts[0].fields[0].value = {1.5};
  EXPECT_THROW(loadObject(stored, context), CorruptDataException);
}

}  // namespace

TEST(Engine, AClassWithoutObjectsMakesNone) {
  const ARuntimeClass& abstract = *AObject::s_GetARunTimeClass();
  ASSERT_FALSE(abstract.isCreatable());
  EXPECT_THROW(abstract.create(), InternalException);
  EXPECT_THROW(abstract.destroy(nullptr), InternalException);
}

TEST(Engine, EmptySlotsAreNeitherStoredNorLoadedWhereTheTableForbidsThem) {
  Truss truss;
  EXPECT_THROW(storeObject(truss), InternalException);
  truss.m_post = makeOwner<Stud>();
  truss.m_braces[1].append(makeOwner<Stud>());
  const StoredObject sound = storeObject(truss);
  truss.m_braces[1].append(nullptr);
  EXPECT_THROW(storeObject(truss), InternalException);

  LoadContext context;
  EXPECT_TRUE(loadObject(sound, context));
  StoredObject noPost = sound, noBrace = sound;
  noPost.parts.back().fields[0].value = {};
  noBrace.parts.back().fields[2].value =
      StoredValue::listOf(StoredValue::listOf(1L, StoredValue::listOf(StoredValue())));
  EXPECT_THROW(loadObject(noPost, context), CorruptDataException);
  EXPECT_THROW(loadObject(noBrace, context), CorruptDataException);
}

TEST(Engine, WhatIsNotStoredIsHeldAgainstTheTableToo) {
  Roof roof;
  roof.m_truss.m_post = makeOwner<Stud>();
  const StoredObject sound = storeObject(roof);
  LoadContext context;
  EXPECT_TRUE(loadObject(sound, context));
  StoredObject noTruss = sound, noPart = sound, noPartOfTruss = sound;
  noTruss.parts.back().fields.clear();
  noPart.parts.pop_back();
  std::get<StoredObject>(noPartOfTruss.parts.back().fields[0].value.data).parts.pop_back();
  for (const StoredObject& damaged : {noTruss, noPart, noPartOfTruss})
    EXPECT_THROW(loadObject(damaged, context), CorruptDataException);
}
