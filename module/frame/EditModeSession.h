#pragma once
#include <functional>

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/EditModeMgr.h"

// How each edit mode of the module is entered and left. Everything that is done in a mode belongs to the persistent
// group of the document, and neither step ends halfway.
namespace EditModeSession {

// The document's mode of a kind, made at its first use, for which no transaction needs to be open. Its setters
// announce.
template <class Mode>
Mode* getOrAddMode(ADocument* document, int infoType) {
  if (!document) return nullptr;
  if (!document->getAppInfo(infoType)) {
    const UnrecordedWrites ofClosedMode(*document);
    document->addAppInfo(makeOwner<Mode>());
  }
  return as<Mode>(document->getAppInfo(infoType));
}

// Opens the group and lets the work enter the mode. When the work fails, all is undone, the open transaction too, and
// no mode is left open; a mode object that was made in that transaction is gone then.
Err enter(ADocument& document, const std::function<Err()>& work);

// Leaves the open mode with the closing work, in one transaction. When the work or the commit fails, the mode is open
// as it was before.
Err leave(ADocument& document, EditModeMgr& mode, const AString& transactionName, FinishEditingOptions& options,
          const std::function<Err()>& work);

}  // namespace EditModeSession
