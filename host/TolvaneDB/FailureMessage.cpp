/*
 * Looks up severity and text in the definition at each request; an unknown id gives severity None
 * and so is no error.
 */
#include "TolvaneDB/FailureMessage.h"

#include "Tarvek/DebugLog.h"

FailureSeverity::Enum FailureMessage::getSeverity() const {
  const FailureDefinition* definition = FailureDefinition::find(m_id);
  return definition ? definition->getSeverity() : FailureSeverity::None;
}

AString FailureMessage::getDescriptionText() const {
  // The message's own text wins and needs no definition.
  if (!m_text.isEmpty()) return m_text;
  const FailureDefinition* definition = FailureDefinition::find(m_id);
  if (!definition) return dbgWarnAnd(AString(), __FILE__, __LINE__, "The failure has no definition.");
  AString text;
  text.loadString(definition->getMessage());
  return text;
}

void FailureMessage::addResolution(int type, Owner<FailureResolution> resolution) {
  // A null resolution is dropped, so it is never offered.
  if (resolution) m_resolutions.append({type, std::move(resolution)});
}
