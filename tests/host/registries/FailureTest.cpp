/*
 * Checks how failure definitions are registered and how messages draw on them. A registration
 * object keeps its definition listed until it is destroyed, and a message finds severity and text
 * through the id it is given. The tests share one id, so registrations are held in locals and are
 * gone before the next test looks.
 */
#include <gtest/gtest.h>

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDBCore/HostFailures.h"

namespace {

constexpr FailureIdConstant tooSteep = "{00112233-4455-6677-8899-AABBCCDDEEFF}";

FailureRegistration define(int severity, const char* text) {
  return FailureDefinition::createFailureDefinition(tooSteep, severity, {text, 1}, {__FILE__, __LINE__})
      .addResolutionType(3, {"delete", 2}, DeleteElements::s_GetARunTimeClass());
}

TEST(Failures, IdsHoldTheBytesOfTheirGuid) {
  // The first three groups of the GUID are stored low byte first, so 00112233 becomes 33 22 11 00.
  // The last two groups keep the order in which they are written.
  constexpr std::array<std::uint8_t, 16> bytes{0x33, 0x22, 0x11, 0x00, 0x55, 0x44, 0x77, 0x66,
                                               0x88, 0x99, 0xAA, 0xBB, 0xCC, 0xDD, 0xEE, 0xFF};
  static_assert(tooSteep.bytes == bytes);
  EXPECT_TRUE(FailureDefinitionId(tooSteep).isValid());
  EXPECT_FALSE(FailureDefinitionId().isValid());
}

TEST(Failures, DefinitionsLiveAsLongAsTheirRegistrations) {
  EXPECT_EQ(FailureDefinition::find(tooSteep), nullptr);
  const auto count = FailureDefinition::all().size();
  {
    debugWarnings().clear();
    const FailureRegistration first = define(2, "first");
    EXPECT_TRUE(debugWarnings().empty());
    // The id is already taken, so this adds one debug warning, and find goes on returning the
    // first definition.
    const FailureRegistration second = define(1, "second");
    EXPECT_EQ(debugWarnings().size(), 1u);
    const FailureDefinition* found = FailureDefinition::find(tooSteep);
    ASSERT_NE(found, nullptr);
    EXPECT_STREQ(found->getMessage().name, "first");
    EXPECT_EQ(found->getResolutions().at(0).resolutionClass, DeleteElements::s_GetARunTimeClass());
  }
  EXPECT_EQ(FailureDefinition::all().size(), count);
}

TEST(Failures, MessagesTakeTextAndSeverityFromTheDefinition) {
  const FailureRegistration registration = define(3, "Too steep.");
  FailureMessage message(tooSteep, ElementId(4));
  EXPECT_TRUE(message.isError());
  EXPECT_EQ(message.getDescriptionText(), "Too steep.");
  EXPECT_TRUE(message.getResolutions().empty());
  message.addResolution(3, makeOwner<DeleteElements>(ElementId(4)));
  EXPECT_EQ(message.getResolutions().size(), 1u);
  // Id and elements decide here; the resolution added above makes no difference.
  EXPECT_TRUE(message.isSameFailure(FailureMessage(tooSteep, ElementIdSet{ElementId(4)})));
  EXPECT_FALSE(message.isSameFailure(FailureMessage(tooSteep, ElementId(5))));

  // An id without a definition gives severity 0 and an empty text rather than an error.
  const FailureMessage unknown{FailureDefinitionId()};
  EXPECT_EQ(unknown.getSeverity(), 0);
  EXPECT_TRUE(unknown.getDescriptionText().isEmpty());
}

}  // namespace
