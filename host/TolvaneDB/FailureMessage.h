#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/FailureDefinition.h"
#include "TolvaneDB/FailureResolution.h"

// One occurrence of a failure: what it is about and the ways out that are offered. It may be handed about without being
// posted; once posted, the open transaction owns it.
class FailureMessage {
 public:
  explicit FailureMessage(const FailureDefinitionId& id) : m_id(id) {}
  FailureMessage(const FailureDefinitionId& id, ElementId failing) : m_id(id), m_failing{failing} {}
  FailureMessage(const FailureDefinitionId& id, ElementIdSet failing) : m_id(id), m_failing(std::move(failing)) {}

  const FailureDefinitionId& getFailureDefinitionId() const { return m_id; }
  FailureSeverity::Enum getSeverity() const;  // None for an unknown definition
  bool isError() const { return getSeverity() >= FailureSeverity::Error; }
  // The text of the definition, or the message's own one.
  AString getDescriptionText() const;
  void setDescriptionText(AString text) { m_text = std::move(text); }

  // What is wrong; a kept warning names its elements below.
  const ElementIdSet& getFailingElements() const { return m_failing; }
  void setFailingElements(ElementIdSet ids) { m_failing = std::move(ids); }
  // What to show of it.
  const ElementIdSet& getRefsToShow() const { return m_toShow; }
  void setRefsToShow(ElementIdSet ids) { m_toShow = std::move(ids); }

  // Only what is added here is offered; the definition alone gives no way out.
  struct Resolution {
    int type;
    Owner<FailureResolution> object;
  };
  void addResolution(int type, Owner<FailureResolution> resolution);
  Arr<Resolution>& getResolutions() { return m_resolutions; }
  const Arr<Resolution>& getResolutions() const { return m_resolutions; }

  // Such messages replace each other: checks post again in every pass.
  bool isSameFailure(const FailureMessage& other) const { return m_id == other.m_id && m_failing == other.m_failing; }

 private:
  FailureDefinitionId m_id;
  AString m_text;
  ElementIdSet m_failing, m_toShow;
  Arr<Resolution> m_resolutions;
};
