/*
 * Finds the kept warnings among the application information of a document and removes those that
 * no longer hold. Reading through get may give null; only getForWrite creates the object.
 */
#include "TolvaneDB/ADocWarnings.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Islands.h"

RUNTIME_CLASS_IMPL(ADocWarnings, 1, makeADDEntry("m_kept", &Self::m_kept))

const ADocWarnings* ADocWarnings::get(const ADocument* document) {
  return as<ADocWarnings>(AppInfo::getAppInfo(document, AppInfoType::docWarnings));
}

ADocWarnings& ADocWarnings::getForWrite(ADocument& document) {
  if (!get(&document)) document.addAppInfo(makeOwner<ADocWarnings>());
  return *as<ADocWarnings>(AppInfo::getAppInfoFW(&document, AppInfoType::docWarnings));
}

void ADocWarnings::dropOutdated(ADocument& document, const std::set<ElementId>& changed) {
  const ADocWarnings* warnings = get(&document);
  if (!warnings) return;
  const Islands::Pause pause(document);
  const Arr<int> outdated = warnings->getKept().findOutdated(changed, &document);
  // Write access is asked for only when something goes, so a document whose warnings all still
  // hold sees no change.
  if (!outdated.empty()) getForWrite(document).getKept().removeAt(outdated);
}
