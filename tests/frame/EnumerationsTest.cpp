#include "frame/Enumerations.h"

#include <gtest/gtest.h>

#include "TolvaneDB/ParamDef.h"

namespace {

template <class E>
const char* nameOf(int value) {
  return Enum::getNameAsConstChar<E>(static_cast<typename E::Enum>(value));
}

// The numbers of the texts, in the order of the members; 0 for a member without a text.
template <class E>
std::vector<int> textNumbers() {
  std::vector<int> numbers;
  for (const EnumMember& member : E::members) numbers.push_back(member.hasText ? Enum::textNumber<E>(member) : 0);
  return numbers;
}

TEST(Enumerations, ValuesOutsideHaveNoName) {
  EXPECT_STREQ(nameOf<RailIndex>(4), "RightSecondary");
  EXPECT_EQ(nameOf<RailIndex>(5), nullptr);
  EXPECT_EQ(nameOf<RailIndex>(-1), nullptr);
  EXPECT_EQ(nameOf<StairsTags>(1000000), nullptr);
  EXPECT_STREQ(nameOf<StairsTags>(1000001), "RunLeftBoundary");
  EXPECT_TRUE(Enum::isValid<StairsComponentLogicJoinEndType>(StairsComponentLogicJoinEndType::ET_Invalid));
  EXPECT_FALSE(Enum::isValid<RailTypeDefaultJoinOption>(static_cast<RailTypeDefaultJoinOption::Enum>(2)));
}

TEST(Enumerations, TextsAreNumberedByName) {
  EXPECT_EQ(textNumbers<CutLineType>(), (std::vector{6106, 6105}));
  EXPECT_EQ(textNumbers<StairsSupportJoinType>(), (std::vector{6654, 6652, 6653, 6655}));
  EXPECT_EQ(textNumbers<InternalRunType>(), (std::vector{0, 6300, 6304, 6301, 6303, 6302, 0}));
  EXPECT_EQ(Enum::getText<InternalRunType>(InternalRunType::Common), "Common");
  EXPECT_TRUE(Enum::getText<InternalRunType>(InternalRunType::MaxValue).isEmpty());
  EXPECT_TRUE(Enum::getText<StairsRiserStyle>(static_cast<StairsRiserStyle::Enum>(0)).isEmpty());
}

template <class E>
std::vector<int> choices() {
  const Owner<ParamDef> definition = makeEnumParamDef<E>(ElementId(-1));
  std::vector<int> values;
  for (const auto& choice : dynamic_cast<const ParamDefComboStatic&>(*definition).getChoices())
    values.push_back(choice.value);
  return values;
}

TEST(Enumerations, ChoicesAreTheValuesWithAText) {
  EXPECT_EQ(choices<StairsUndersideSurfaceType>(), (std::vector{0, 1}));
  EXPECT_EQ(choices<StairsRiserStyle>(), (std::vector{1, 2}));
  EXPECT_EQ(choices<RailJoinOption>(), (std::vector{-1, 0, 1}));
}

}  // namespace
