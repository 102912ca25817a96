/*
 * Collects what went wrong with a stairs or railing as numbered flags and turns them into warnings
 * in one pass. setWarning changes only the flags in memory; postWarnings walks through them and
 * updates the element's warnings through the stored document access. Both rely on the flag's
 * number, which is also the position of its warning type in the list, so posting belongs after the
 * last setWarning of a run.
 */
#include "frame/StairsRailsWarningsTable.h"

#include "TolvaneDB/PostedWarning.h"
#include "frame/Warn.h"

void StairsRailsWarningsTable::setWarning(int index, bool on) {
  // Flags run from 0 to 33; for -1 or 34 the call only reports the mistake and leaves the flags as
  // they were. getWarning differs: its at() throws.
  if (index < 0 || index >= numWarnings) return warn("Incorrect warning in StairsRailsWarningsTable::setWarning");
  m_flags[static_cast<std::size_t>(index)] = on;
}

void StairsRailsWarningsTable::postWarnings() const {
  using enum BasicWarningType::Enum;
  // Flag 0 posts StairsMissTop, flag 4 RampMissesTop and flag 33 DoubtfulRampTurn. Inserting or
  // removing an entry shifts the meaning of the flags behind it. An entry too many does not
  // compile, but one too few silently leaves a zero value at the end, so change numWarnings and
  // this list together.
  constexpr std::array<BasicWarningType::Enum, numWarnings> types = {StairsMissTop,
                                                                     StringerIgnoresFrontProfile,
                                                                     OnlyWithdrawn15,
                                                                     StringerPieceMissing,
                                                                     RampMissesTop,
                                                                     RampMissesTopWithOffset,
                                                                     OnlyWithdrawn19,
                                                                     OnlyWithdrawn20,
                                                                     BalusterMissing,
                                                                     BalusterSequence,
                                                                     BalusterPatternMissing,
                                                                     RailingPieceMissing,
                                                                     RailOffset,
                                                                     BalusterOffset,
                                                                     OnlyWithdrawn27,
                                                                     RailMissing,
                                                                     RailingIncomplete,
                                                                     BalusterPatterns,
                                                                     BalusterFillSpacing,
                                                                     BalusterHeight,
                                                                     SideStringer,
                                                                     MiddleStringer,
                                                                     LandingCarriage,
                                                                     MonolithicBody,
                                                                     Stringers,
                                                                     StairsFiller,
                                                                     TreadMissing,
                                                                     NosingMissing,
                                                                     RiserMissing,
                                                                     RailHeightsOnRamp,
                                                                     RailHeights,
                                                                     StringerHeights,
                                                                     ThinRearRiser,
                                                                     DoubtfulRampTurn};
  // Unset flags are passed on too: that is how a warning from an earlier run goes away once its
  // cause is gone.
  for (std::size_t i = 0; i < types.size(); ++i)
    BasicWarning(m_elementId, types[i]).updateWarning(m_access, m_flags[i]);
}
