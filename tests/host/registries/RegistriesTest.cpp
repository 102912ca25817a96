/*
 * Checks tables that fill up as objects are constructed: parameter definitions, symbol groups,
 * debug switches, journal data and singletons. The tests register something in a local, look it up
 * by id or name, and then check what is left or which entry won. Parameter definitions last as
 * long as the object that registered their builder, so the builder runs anew for each test that
 * needs it.
 */
#include <gtest/gtest.h>

#include "Tarvek/AObject.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/DllStatics.h"
#include "Tarvek/JournalData.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/FormatLength.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/SymbolIdMgrTable.h"

namespace {

struct Riser {
  enum Enum { Slanted = 2, Straight = 1, None = 0 };
  static constexpr const char* enumName = "Riser";
  static constexpr int firstText = 6634;
  // The entries are not in order of value and None is marked false, so the choices have to come
  // out as 1, 2 with None left out.
  static constexpr EnumMember members[] = {{None, "None", false}, {Slanted, "Slanted"}, {Straight, "Straight"}};
};

void build(ParamTable& table) {
  table.add<ParamDefValue>(-1, SpecTypeId::Length, AllowedValues::NotNegative);
  table.add<ParamDefValue>(-2, SpecTypeId::Length, 2, false);
  table.add<ParamDefYesNo>(-3);
  table.addChoices<Riser>(-4);
  table.add<ParamDefLevel>(-5);
  table.addReadOnly<ParamDefInt>(-6, 1, 100);
  // The id -1 belongs to the first entry. The duplicate is turned down with 1, which leaves six
  // definitions and keeps -1 a Double.
  EXPECT_EQ(table.addParam(makeOwner<ParamDefString>(ElementId(-1), true)), 1);
}

TEST(ParamTable, HoldsDefinitionsWhileTheirBuilderIsRegistered) {
  const auto before = ParamTable::get().getDefinitions().size();
  {
    const ParamTableInit registration(build);
    EXPECT_EQ(ParamTable::get().getDefinitions().size(), before + 6);
    EXPECT_EQ(ParamTable::get().find(ElementId(-1))->getStorageType_(), ParamStorageType::Double);
  }
  EXPECT_EQ(ParamTable::get().find(ElementId(-1)), nullptr);
}

TEST(ParamTable, DefinitionsLimitWhatAnEditorMayEnter) {
  const ParamTableInit registration(build);
  // NaN compares false with any bound, so a plain test for less than zero would let it through.
  const DoubleParameterValue minus(-1), zero(0), half(0.5), notANumber(std::nan(""));
  const IntegerParameterValue one(1), two(2), three(3);
  const ElementIdParameterValue id(ElementId(7));
  // Values of the wrong kind are refused like those out of range, yet an integer 2 will do for a
  // length. The last row refuses 1 although it lies within 1 to 100, because that parameter is
  // read-only.
  const struct {
    int param;
    std::vector<const ParameterValue*> allowed, refused;
  } cases[] = {
      {-1, {&zero, &half, &two}, {&minus, &notANumber, &id}},
      {-2, {&half}, {&zero, &minus}},
      {-3, {&one}, {&two, &half}},
      {-4, {&one, &two}, {&three}},
      {-5, {&id}, {&one}},
      {-6, {}, {&one}},
  };
  for (const auto& c : cases) {
    const ParamDef* definition = ParamTable::get().find(ElementId(c.param));
    for (const ParameterValue* value : c.allowed) EXPECT_TRUE(definition->allows(*value)) << c.param;
    for (const ParameterValue* value : c.refused) EXPECT_FALSE(definition->allows(*value)) << c.param;
  }
}

TEST(ParamTable, EnumerationsGiveTheirTextsInOrderOfValue) {
  const Owner<ParamDef> definition = makeEnumParamDef<Riser>(ElementId(-4));
  const auto& combo = dynamic_cast<const ParamDefComboStatic&>(*definition);
  ASSERT_EQ(combo.getChoices().size(), 2u);
  EXPECT_EQ(combo.getChoices()[0].value, 1);
  EXPECT_EQ(combo.getChoices()[0].text, "String_Generated_Enum_Riser_Straight");
  EXPECT_EQ(combo.getEnumVersion(), (std::array{1, 0, 0}));
}

TEST(TypeNames, LengthsAreFractionalInchesOrMillimetres) {
  const AUnits imperial(DisplayUnitSystem::Imperial), metric(DisplayUnitSystem::Metric);
  // Lengths come in feet: 7.5 / 12 ft are 7 1/2 inches.
  EXPECT_EQ(formatLength(7.5 / 12, imperial), "7 1/2\"");
  EXPECT_EQ(formatLength(11.0 / 12, imperial), "11\"");
  // Below one inch the fraction stands alone, without a leading 0.
  EXPECT_EQ(formatLength(-0.75 / 12, imperial), "-3/4\"");
  // 7 inches are 177.8 mm, rounded to the whole millimetre.
  EXPECT_EQ(formatLength(7.0 / 12, metric), "178 mm");
}

TEST(TypeNames, FirstRegistrationOfAGroupCounts) {
  // Both are alive under one number, and the earlier one is found.
  const SymbolIdMgrTableInit first(9001, "first", {"", 0}), second(9001, "second", {"", 0});
  EXPECT_STREQ(SymbolIdMgrTableInit::find(9001)->getTableName(), "first");
  EXPECT_EQ(SymbolIdMgrTableInit::find(9002), nullptr);
}

TEST(Switches, ScopeTurnsOnAndPutsBack) {
  const DebugModes::DebugMode mode("TestSwitch", 3, "");
  {
    // The scope finds the switch by its name and needs the mode object above to be registered
    // first.
    const DebugModes::DebugModeScope scope("TestSwitch");
    EXPECT_TRUE(mode.isOn());
  }
  EXPECT_FALSE(mode.isOn());
  EXPECT_FALSE(DebugModes::EnableAttachWallToStairsComponents.isOn());

  const JournalDataBool data("TestDatum");
  EXPECT_FALSE(data.getValue());
  // The result tells whether a datum of that name exists, not which value was played, so playing
  // false returns true.
  EXPECT_TRUE(JournalDataBool::play("TestDatum", false));
  EXPECT_EQ(data.getValue(), false);
  EXPECT_FALSE(JournalDataBool::play("Unknown", true));
}

// Lives outside the test because the factories write to it while they are being destroyed.
std::string destroyed;

class Factory : public Singleton {
 public:
  explicit Factory(char name) : m_name(name) {}
  ~Factory() override { destroyed += m_name; }
  void breakIdentity() override { destroyed += '-'; }

 private:
  char m_name;
};

TEST(Module, SingletonsGoNewestFirst) {
  DllRoots roots;
  for (char name : {'a', 'b', 'c'}) Singleton::_registerSingleton(new Factory(name), roots);
  Singleton::_nukeAllFromOneDll(roots);
  // The list is empty after the first call, so a second one must not delete anything again.
  Singleton::_nukeAllFromOneDll(roots);
  // For each singleton breakIdentity comes directly before its destructor, beginning with the one
  // registered last.
  EXPECT_EQ(destroyed, "-c-b-a");
}

}  // namespace
