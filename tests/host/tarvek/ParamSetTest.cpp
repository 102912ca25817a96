#include "Tarvek/ParamSet.h"

#include <gtest/gtest.h>

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"

namespace {

const DoubleParameterValue half(0.5);
const IntegerParameterValue four(4);
const StringParameterValue name("tread");
const ElementIdParameterValue level(ElementId(12));
const SpecialParameterValue refused(7);

TEST(ParameterValue, AnswersItsOwnKindAndWarnsForOthers) {
  debugWarnings().clear();
  EXPECT_EQ(half.asDouble(), 0.5);
  EXPECT_EQ(four.asDouble(), 4);
  EXPECT_EQ(name.asString(), "tread");
  EXPECT_EQ(level.asElementId(), ElementId(12));
  EXPECT_TRUE(debugWarnings().empty());

  EXPECT_EQ(half.asInteger(), 0);
  EXPECT_EQ(four.asElementId(), invalidElementId);
  EXPECT_EQ(level.asString(), "");
  EXPECT_EQ(debugWarnings().size(), 3u);

  EXPECT_EQ(getErrFromParameterValue(&refused), 7);
  EXPECT_EQ(getErrFromParameterValue(&half), 0);
  EXPECT_EQ(getErrFromParameterValue(nullptr), 11);
}

TEST(ParameterValue, EqualityIsByKindWithATolerance) {
  EXPECT_TRUE(half.isEqual(DoubleParameterValue(0.5 + 1e-10)));
  EXPECT_FALSE(half.isEqual(DoubleParameterValue(0.5 + 1e-8)));
  EXPECT_FALSE(four.isEqual(DoubleParameterValue(4)));
  EXPECT_TRUE(name.isEqual(StringParameterValue("tread")));
}

TEST(ParamSet, EntersReplacesStoresAndLoads) {
  ParamSet set;
  set.add(ElementId(-20), name);
  set.add(ElementId(-20), half);
  set.add(ElementId(-30), level);
  set.add(ElementId(-25), refused);
  EXPECT_EQ(set.set(ElementId(-1), four), 11);
  EXPECT_EQ(set.set(ElementId(-20), four), 0);
  EXPECT_EQ(set.get(ElementId(-1)), nullptr);
  EXPECT_EQ(set.getIds(), (Arr<ElementId>{ElementId(-30), ElementId(-25), ElementId(-20)}));

  StoredObject stored;
  engine::storeParts(ParamSet::s_GetARunTimeClass(), &set, stored);
  ParamSet loaded;
  LoadContext context;
  engine::loadParts(ParamSet::s_GetARunTimeClass(), &loaded, stored, context);
  EXPECT_TRUE(loaded.isEqual(set));
  loaded.remove(ElementId(-20));
  loaded.remove(ElementId(-20));
  EXPECT_FALSE(loaded.isEqual(set));
}

}  // namespace
