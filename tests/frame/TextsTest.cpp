#include <gtest/gtest.h>

#include <filesystem>

#include "Tarvek/Files.h"
#include "Tarvek/TextTable.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/PostedWarning.h"
#include "frame/AscendraFailures.h"
#include "frame/Enumerations.h"

namespace {

// The names that stand as literals in the sources of a folder, but for the beginnings of composed ones.
std::set<std::string> resourcesNamedIn(const char* folder) {
  std::set<std::string> names;
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
    const std::string source = readFile(file.path()).value_or("");
    for (const char* start : {"\"String_", "\"IDS_"})
      for (std::size_t at = source.find(start); at != std::string::npos; at = source.find(start, at + 1)) {
        const std::string name = source.substr(at + 1, source.find('"', at + 1) - at - 1);
        if (!name.ends_with('_')) names.insert(name);
      }
  }
  return names;
}

template <class... E>
std::set<std::string> resourcesOfEnumerations() {
  std::set<std::string> names;
  const auto add = [&]<class One>() {
    for (const EnumMember& member : One::members)
      if (member.hasText) names.insert(Enum::textName<One>(member));
  };
  (add.template operator()<E>(), ...);
  return names;
}

TEST(Texts, EveryResourceHasOne) {
  std::set<std::string> names = resourcesNamedIn("module");
  ASSERT_GT(names.size(), 100u);
  names.merge(resourcesNamedIn("host"));
  names.merge(
      resourcesOfEnumerations<
          BasicWarningType, CutLineType, CutMarkSymbol, HandRailPosition, InternalRunType, LineShape,
          NumberSystemDisplayRule, NumberSystemJustify, NumberSystemJustifyOption, NumberSystemTagType,
          RailAngledJoinOption, RailConnectionOption, RailExtensionStyle, RailIndex, RailJoinOption,
          RailSupportJustification, RailSupportsLayout, RailTagentJoinOption, RailTransitionOption,
          RailTypeDefaultJoinOption, RailingHeightCorrectionOption, RailingPathCurveJoinOption,
          RailingPlacementPosition, RailingSlopeOption, SketchedCurveSlopeOption, StairsComponentLogicJoinEndType,
          StairsComponentType, StairsConstructionMethod, StairsGeomUnjoinedEndCutStyle, StairsLandingSupportType,
          StairsNosingPlacement, StairsNotchWidthStyle, StairsNumberSystemReferenceOption, StairsPathDirection,
          StairsRiserStyle, StairsRiserToTreadConnection, StairsRunLocationPathJustification, StairsRunWidthMeasurement,
          StairsSupportEndCondition, StairsSupportExistenceType, StairsSupportJoinType, StairsSupportStyle,
          StairsSupportTopsideSurfaceType, StairsSupportTrim, StairsUndersideSurfaceType, StairsWinderAlignment,
          StairsWinderStepFrontMeasurement, StairsWinderStyle, TextOrientation, WinderPathErr>());
  for (const FailureDefinition* failure : FailureDefinition::all()) names.insert(failure->getMessage().name);
  for (const std::string& name : names) EXPECT_TRUE(TextTable::find(name)) << name << " has no text in host/Texts";

  for (const Owner<ParamDef>& definition : ParamTable::get().getDefinitions())
    if (const auto* combo = dynamic_cast<const ParamDefComboStatic*>(definition.get()))
      for (const auto& choice : combo->getChoices())
        EXPECT_FALSE(choice.text.utf8().starts_with("String_")) << choice.text.utf8() << " has no text in host/Texts";
}

TEST(Texts, NoResourceHasTwo) {
  std::set<std::string_view> names;
  for (const TextTable* table : TextTable::all())
    for (const auto& [name, text] : table->getEntries()) EXPECT_TRUE(names.insert(name).second) << name;
}

TEST(Texts, ReachTheUser) {
  EXPECT_EQ(FailureMessage(AscendraFailures::StairsTopLowerThanBaseFailure).getDescriptionText(),
            "The top of the stairs must lie above its base. Check its levels and offsets.");
  EXPECT_EQ(AString::formatRes({"String_Ascendra_CommonRailingXxx"}, 2), "Railing 2");
  const auto textOf = [](BasicWarningType::Enum type) {
    return BasicWarning(ElementId(1), type).createBasicFailureMessage(nullptr, false)->getDescriptionText();
  };
  EXPECT_EQ(textOf(BasicWarningType::RiserMissing),
            "A riser cannot be made. Check the riser profile and its thickness.");
  EXPECT_EQ(textOf(static_cast<BasicWarningType::Enum>(12345)),
            "The element breaks a rule of its type or does not fit its place. Check its values.");
}

}  // namespace
