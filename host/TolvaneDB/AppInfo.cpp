#include "TolvaneDB/AppInfo.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/UndoStack.h"

RUNTIME_CLASS_IMPL(AppInfo, 1)

void AppInfo::preTouchAppInfo() {
  if (!m_document) return;
  if (getInfoType() != AppInfoType::docWarnings) m_document->islands().buildAll();
  m_document->undoStack().recordChange(*this);
}

const AppInfo* AppInfo::getAppInfo(const ADocument* document, int type) {
  return document ? document->getAppInfo(type) : nullptr;
}

AppInfo* AppInfo::getAppInfoFW(ADocument* document, int type) {
  AppInfo* info = document ? document->getAppInfo(type) : nullptr;
  if (info) info->preTouchAppInfo();
  return info;
}
