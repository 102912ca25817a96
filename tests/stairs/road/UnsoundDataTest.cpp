// What must get neither into a document nor out of a file.
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamEditing.h"
#include "fixtures/House.h"
#include "layout/SketchedStairsCurveData.h"

namespace {

// The first field of that name that holds a list with items.
StoredValue::List* findStoredList(StoredValue& value, const StoredName& name) {
  if (auto* list = std::get_if<StoredValue::List>(&value.data))
    for (StoredValue& item : *list)
      if (auto* found = findStoredList(item, name)) return found;
  if (auto* object = std::get_if<StoredObject>(&value.data))
    for (StoredPart& part : object->parts)
      for (StoredField& field : part.fields) {
        auto* list = std::get_if<StoredValue::List>(&field.value.data);
        if (field.name == name && list && !list->empty()) return list;
        if (auto* found = findStoredList(field.value, name)) return found;
      }
  return nullptr;
}

class UnsoundData : public testing::Test {
 protected:
  UnsoundData() { house.scope->commit(); }
  House house{{"", {FlightPlan::Left}}};
  ADocument& document = house.document;
};

TEST_F(UnsoundData, EmptySlotsAndGapsAreRefusedWhileLoading) {
  const auto emptied = [](StoredValue::List& list) { list[0] = {}; };
  const auto keyedWrongly = [](StoredValue::List& map) {
    std::get<StoredValue::List>(map.back().data)[0] = {std::int64_t(7)};
  };
  const std::pair<const char*, std::function<void(StoredValue::List&)>> cases[] = {
      {"m_baseLines", emptied}, {"m_oSupportPathCurveLoops", emptied}, {"m_cells", emptied}, {"m_impl", keyedWrongly}};
  const StoredValue sound = fromBytes(document.toBytes());
  for (const auto& [field, damage] : cases) {
    StoredValue tree = sound;
    StoredValue::List* list = findStoredList(tree, field);
    ASSERT_TRUE(list) << field;
    damage(*list);
    EXPECT_THROW(ADocument::fromBytes(toBytes(tree)), CorruptDataException) << field;
  }
}

TEST_F(UnsoundData, AReadOnlyDocumentStaysAsItIs) {
  const std::string before = storedForm(document);
  document.setReadOnly(true);
  EXPECT_THROW(document.deleteElementAndChildren(house.stairsId), InvalidOperationException);
  EXPECT_THROW(document.deleteElementDeferred(house.stairsId), InvalidOperationException);
  EXPECT_FALSE(document.undo());
  EXPECT_TRUE(storedForm(document) == before);
}

TEST_F(UnsoundData, ReferencesOfTypesNameElementsThatExist) {
  Transaction transaction(&document, "edit");
  Element& type = *document.getElement(house.run(0).getTypeId());
  const std::string before = storedForm(document);
  int numReferences = 0;
  for (ElementId parameter : type.listAllParams()) {
    if (const auto value = type.getParameterValue(parameter); !value || !value->isElementId()) continue;
    ++numReferences;
    EXPECT_NE(editParameter(type, parameter, ElementIdParameterValue(ElementId(99999))), ErrCode::ok);
  }
  EXPECT_GT(numReferences, 0);
  EXPECT_TRUE(storedForm(document) == before);
}

TEST_F(UnsoundData, NumbersAreFinite) {
  StairsEditScope scope(&document, "Stairs");
  auto& empty = *document.get<StairsElement>(scope.start(house.ground, house.upper));
  Transaction transaction(&document, "edit");
  const GLine line({0, 0, 0}, {1, 0, 0});
  for (const double number : {double(NAN), double(INFINITY)}) {
    EXPECT_THROW(empty.setBaseLevelOffset(number), ArgumentException);
    EXPECT_THROW(empty.setTopLevelOffset(number), ArgumentException);
    EXPECT_THROW(SketchedStairsCurveData(&line, number, SketchedCurveSlopeOption::Auto), ArgumentException);
  }
  EXPECT_EQ(empty.getStairsTopElevation() - empty.getStairsBottomElevation(), 10);
}

}  // namespace
