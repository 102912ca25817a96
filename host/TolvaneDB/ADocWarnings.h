#pragma once
#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/KeptWarnings.h"

// The warnings that a document keeps.
class ADocWarnings : public AppInfo {
  RUNTIME_CLASS(ADocWarnings, AppInfo)
 public:
  int getInfoType() const override { return AppInfoType::docWarnings; }
  void fieldsReplaced() override { m_kept.forgetIndex(); }

  static const ADocWarnings* get(const ADocument* document);
  // Announces the change; made when missing.
  static ADocWarnings& getForWrite(ADocument& document);
  // After a regeneration and after elements were deleted: drops what no longer holds of these elements.
  static void dropOutdated(ADocument& document, const std::set<ElementId>& changed);

  const KeptWarnings& getKept() const { return m_kept; }
  KeptWarnings& getKept() { return m_kept; }
  // Keeps the record without asking for an equal one.
  void addWarning(const PostedWarning& warning, ElementId = invalidElementId) { m_kept.keep(warning); }

 private:
  KeptWarnings m_kept;
};
