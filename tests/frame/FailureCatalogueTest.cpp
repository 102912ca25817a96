#include <gtest/gtest.h>

#include "TolvaneDB/FailureDefinition.h"
#include "TolvaneDB/FailureResolution.h"
#include "frame/AscendraFailures.h"

namespace {

TEST(FailureCatalogue, EveryDefinitionHasAnIdOfItsOwn) {
  std::map<FailureDefinitionId, int> count;
  for (const FailureDefinition* definition : FailureDefinition::all()) ++count[definition->getId()];
  for (const auto& [id, times] : count) EXPECT_EQ(times, 1) << FailureDefinition::find(id)->getMessage().name;
}

// What a user meets, as "severity message number [resolution caption]".
std::string described(const FailureDefinitionId& id) {
  const FailureDefinition* definition = FailureDefinition::find(id);
  if (!definition) return "unknown";
  std::string text = std::to_string(definition->getSeverity()) + " " + definition->getMessage().name + " " +
                     std::to_string(definition->getMessage().number);
  for (const auto& resolution : definition->getResolutions())
    text += std::string(" ") + resolution.resolutionClass->getClassName() + " " + resolution.caption.name;
  return text;
}

TEST(FailureCatalogue, FormsOfOneFailureShareTheirMessageAlone) {
  using namespace AscendraFailures;
  EXPECT_EQ(described(CannotCreateRail),
            "3 String_Ascendra_CantCreateRail 6086 DeleteElements String_Ascendra_DeleteRailing");
  EXPECT_EQ(described(CannotCreateRailWarn), "1 String_Ascendra_CantCreateRail 6086");
  EXPECT_EQ(described(MultusegmentRampRiser),
            "3 String_Ascendra_MultusegmentRampRiser 6091 QuitSketchMode String_Tolvane_QuitSketching");
  EXPECT_EQ(described(SketchFailures::StairClosedBoundariesError),
            "2 String_Ascendra_ClosedBdrys 6116 DeleteElements IDS_DELETE_ELEMENTS");
  EXPECT_EQ(described(AscendraFailures::RailingNotConnected), "3 IDS_RAILING_NOT_CONNECTED 38799");
}

// An unknown failure counts as nothing: a transaction that posts it would go through.
TEST(FailureCatalogue, WhatIsPostedBesideItIsDefinedToo) {
  for (const FailureDefinitionId id :
       {AscendraFailures::ContinuousRailNotContinuous, AscendraFailures::IntermediateLandingHigherThanTopRunFailure,
        AscendraFailures::MultistoryStairsComponentJoinFailure, AscendraFailures::StairsComponentJoinFailure,
        SketchFailures::RunInvalidSketch})
    EXPECT_NE(described(id), "unknown");
}

}  // namespace
