/*
 * Runs the mode in which a rail's path is edited and decides what the user may touch meanwhile.
 * The document's manager holds the id of the edited path: starting sets it, ending clears it, and
 * isOutOfModeElement judges by it. Start and end both regenerate the document inside the session
 * call, after the id has changed.
 */
#include "railing/rail/RailPathEditModeMgr.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/EditModeEvents.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/Path3d.h"
#include "Velkin/RefPlane.h"
#include "frame/EditModeSession.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathCurveData.h"

RUNTIME_CLASS_IMPL(RailPathEditModeMgr, 1)

DebugModes::DebugMode DebugModes::EnableContinuousRailPathEdit(
    "EnableContinuousRailPathEdit", 1,
    "Enable continuous rail path edition. Add horizontal planes to the predefined planes list while edition of a "
    "continuous rail path.");

static RailPathEditModeMgr* getOpenRailPathEditMode(const ADocument* document) {
  return document ? as<RailPathEditModeMgr>(document->getOpenEditMode()) : nullptr;
}

const RailPathEditModeMgr* getRailPathEditModeMgr(const ADocument* document) {
  return AppInfo::get<RailPathEditModeMgr>(document, AppInfoType::railPathEditMode);
}

// Creates the manager on the first request for writing. The const getter does not, so reading
// leaves the document unchanged.
RailPathEditModeMgr* getRailPathEditModeMgrFW(ADocument* document) {
  if (!document || !document->isModifiable()) return nullptr;
  if (!getRailPathEditModeMgr(document)) document->addAppInfo(makeOwner<RailPathEditModeMgr>());
  return AppInfo::getForWrite<RailPathEditModeMgr>(document, AppInfoType::railPathEditMode);
}

Err RailPathEditModeMgr::startEditing(ADocument* document, ElementId pathId, int startValue) {
  auto* path = document ? document->get<Path3d>(pathId) : nullptr;
  if (!path || document->isReadOnly() || document->getOpenEditMode()) return ErrCode::failed;
  // Its railing would draw it anew at the end.
  if (const auto* rail = as<ContinuousRail>(path->getUser()); rail && rail->isLocked()) return ErrCode::failed;
  return EditModeSession::enter(*document, [&]() -> Err {
    Transaction own(document);
    // Only when the document is not yet modifiable is a transaction started here, and only that
    // one is committed below. This must come before the manager is fetched, which would otherwise
    // be null.
    if (!document->isModifiable()) own.start("RailPathEditModeMgr_1");
    RailPathEditModeMgr* mode = getRailPathEditModeMgrFW(document);
    if (!mode) return ErrCode::failed;
    mode->setEditedElemId(pathId);
    if (const Err err = document->regenerate("RailPathEditModeMgr::startEditing")) return err;
    // The regeneration may have removed the element, so the pointer from before is not used again.
    if (const Err err = (path = document->get<Path3d>(pathId)) ? path->joinCurveEnds() : ErrCode::failed) return err;
    OnStartEditingEvent(mode, document, startValue).raise();
    return !own.hasStarted() || own.commit() == TransactionStatus::Committed ? ErrCode::ok : ErrCode::failed;
  });
}

Err RailPathEditModeMgr::endEditing(ADocument* document) {
  RailPathEditModeMgr* mode = getOpenRailPathEditMode(document);
  if (!mode) return warnAnd("Should be in edit mode of Rail Path");
  // Fetched before the session call clears the edited id.
  const auto* path = as<Path3d>(mode->getEditedElem());  // null when the rail was deleted meanwhile
  FinishEditingOptions options{.assimilate = false};
  Err ofRegeneration = ErrCode::ok;
  AString name;
  name.loadString({"ID_RAILPATH_EDITMODE_FINISH", 50187});
  const Err err = EditModeSession::leave(*document, *mode, name, options, [&] {
    mode->setEditedElemId(invalidElementId);
    // Without this the next change of the railing would draw the extensions of the type over the user's.
    if (auto* rail = path ? as<ContinuousRail>(path->getUser()) : nullptr)
      rail->getSketchHelper()->endEditingUpdate(document, true);
    return ofRegeneration = document->regenerate("RailPathEditModeMgr::endEditing");
  });
  // An error from the regeneration takes precedence over the result of leaving.
  return ofRegeneration ? ofRegeneration : err;
}

Err RailPathEditModeMgr::cancelEditing(ADocument* document) {
  RailPathEditModeMgr* mode = getOpenRailPathEditMode(document);
  return mode ? mode->cancel(document) : warnAnd("Still in Edit Mode");
}

// The rail itself is in the mode, and so are the members of its path that are marked as
// extensions. Without a valid path or rail the answer is false, after a warning, so nothing counts
// as out of the mode then.
bool RailPathEditModeMgr::isOutOfModeElement(const Element& element) const {
  const auto* path = as<Path3d>(getEditedElem());
  if (!path) return warnAnd("Cannot get Path3d element", false);
  if (!as<ContinuousRail>(path->getUser())) return warnAnd("Invalid System Rail", false);
  if (&element == path->getUser()) return false;
  const auto* data = element.getCell<RailPathCurveData>();
  if (!data || !path->getGroupHelper()->isAMember(element.getId())) return true;
  // Curves of the railing's path and transitions open up only with the debug mode on.
  return !data->isExtension() && !DebugModes::EnableContinuousRailPathEdit.isOn();
}

bool RailPathEditModeMgr::isElementModifiable(const ElemRecAccess& record, bool) const {
  // A record without an element counts as not modifiable.
  return record.getElement() && !isOutOfModeElement(*record.getElement());
}

// Rejects the reference planes of a path that is not being edited, so that the planes at a rail's
// ends stay hidden outside the mode. Other elements pass, as does a plane without path membership.
bool RailPathEditModeMgr::quickRejectElementVisibilityByEditMode(const ElemRecAccess& record) const {
  const auto* plane = as<RefPlane>(record.getElement());
  const auto* membership = plane && !inEditMode() ? plane->getCell<Path3dMembership>() : nullptr;
  const auto* path = membership ? plane->getOther<Path3d>(membership->getGroupId()) : nullptr;
  return path && !path->isBeingEdited();
}
