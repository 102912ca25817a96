/*
 * Tells family documents from projects by whether they carry this info.
 */
#include "TolvaneDB/FamilyDocumentInfo.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"

RUNTIME_CLASS_IMPL(FamilyDocumentInfo, 1)

bool ADocument::isFamilyOwned() const { return AppInfo::getAppInfo(this, FamilyDocumentInfo::infoType); }
