/*
 * Registers two join failures as errors, with this resolution as a way out of either, and carries
 * it out by taking one logic join off the two components it ties together. The registration
 * happens as the array at namespace scope is initialised, so nothing has to call it.
 */
#include "stairs/component/UnJoinStairsRunAndLanding.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureDefinition.h"
#include "frame/AscendraFailures.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/landing/StairsLanding.h"

RUNTIME_CLASS_TEST_ONLY(UnJoinStairsRunAndLanding)

namespace {
// As a default argument the line is taken at the place of the call, so the two definitions carry
// different lines.
FailureRegistration define(const FailureDefinitionId& id, const char* message, int messageNumber,
                           int line = __builtin_LINE()) {
  return FailureDefinition::createFailureDefinition(id, FailureSeverity::Error, {message, messageNumber},
                                                    {__FILE__, line})
      .addResolutionType(FailureResolutionType::UnJoinRunAndLanding, {"IDS_UNJOIN", 10540},
                         UnJoinStairsRunAndLanding::s_GetARunTimeClass());
}

const FailureRegistration failures[] = {
    define(AscendraFailures::StairsComponentJoinFailure, "String_Ascendra_StairsComponentJoinFailure", 6181),
    define(AscendraFailures::MultistoryStairsComponentJoinFailure,
           "String_Ascendra_MultistoryStairsComponentJoinFailure", 6146),
};
}  // namespace

Err UnJoinStairsRunAndLanding::execute(ADocument* document) {
  // The second pass takes the mirrored join, to remove it from the other component as seen from
  // there. A component that is gone is skipped, and the other still loses the join.
  for (const StairsLogicJoin& join : {m_join, m_join.mirrored()}) {
    auto* component = document->get<StairsRunAndLanding>(join.getThisElementId());
    if (!component) continue;
    StairJoinUtils::removeOneLogicJoin(component, join);
    // An automatic landing is shaped by what it joins.
    const auto isPeer = [&](ElementId id) { return id == join.getPeerElementId(); };
    auto* landing = as<StairsLanding>(component);
    if (landing && landing->shouldConvertAutoToSketch(isPeer)) landing->convertToSketched_(document);
  }
  return ErrCode::ok;
}
