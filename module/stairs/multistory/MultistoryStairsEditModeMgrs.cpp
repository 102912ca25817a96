#include "stairs/multistory/MultistoryStairsEditModeMgrs.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/EditModeEvents.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/EditModeSession.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/support/StairsSupport.h"

RUNTIME_CLASS_IMPL(MultistoryStairsConnectedLevelsEditModeMgr, 2,
                   makeADDEntry("m_excludedBaseLevels", &Self::m_excludedBaseLevels))
RUNTIME_CLASS_IMPL(MultistoryStairsLevelLandingsEditModeMgr, 1)

namespace {

using LevelsMode = MultistoryStairsConnectedLevelsEditModeMgr;
using LandingsMode = MultistoryStairsLevelLandingsEditModeMgr;

const char* const invalidLevelsMode = "Invalid status of MultistoryStairsConnectedLevelsEditModeMgr!";
const char* const invalidLandingsMode = "Invalid status of MultistoryStairsLevelLandingsEditModeMgr!";
// For the list of what can be undone.
const char* const levelsTransaction = "Connect levels";
const char* const landingsTransaction = "Edit level landings";

const DebugModes::DebugMode onlyStoryLevels("OnlyAllowPickingStoryLevelForMS", 1,
                                            "When connecting levels for multistory stairs, only levels with 'Building "
                                            "Story' checked are allowed to be selected.");

// That aligning turned a level landing into a sketched one is nothing that the user needs to hear.
class ResolveLevelLandingConvertToSketchedWarnings : public IFailuresPreprocessor {
 public:
  int preprocessFailures(FailuresAccessor& accessor) override {
    if (!accessor.isActive() || accessor.getSeverity() != FailureSeverity::Warning) return 0;
    const FailureDefinitionId converted = AscendraFailures::AutomaticLandingConvertedToSketchedLandingWarning;
    for (const FailureMessage* message : accessor.getFailureMessages())
      if (message->getFailureDefinitionId() == converted && message->getFailingElements().count() == 2)
        accessor.deleteFailure(message);
    return 0;
  }
};

// The user reads the reason, the developer the warning.
Err refuseMode(ADocument* document, const char* reason, const char* warning) {
  if (document) reportRefusal(*document, reason);
  return warnAnd(warning);
}

const char* const isModeOpen = "An edit mode is open already.";
const char* const isNoModeOpen = "The edit mode is not open.";

// The work gives the mode its element.
Err enterMode(ADocument& document, const EditModeMgr& mode, const char* name, int startOption,
              const std::function<Err()>& work) {
  Transaction transaction(&document);
  if (transaction.start(name) != TransactionStatus::Started) {
    reportRefusal(document, "The edit mode cannot start while a transaction is open.");
    return ErrCode::failed;
  }
  return EditModeSession::enter(document, [&]() -> Err {
    if (work()) return ErrCode::failed;
    OnStartEditingEvent(&mode, &document, startOption).raise();
    return transaction.commit() == TransactionStatus::Committed ? ErrCode::ok : ErrCode::failed;
  });
}

void editMembers(ADocument* document, const ElementIdSet& stairsIds, const char* regenerationName,
                 const std::function<void(StairsElement&)>& edit) {
  if (!document) return warn("Where is the document?");
  Transaction transaction(document);
  if (transaction.start(landingsTransaction) != TransactionStatus::Started) return;
  for (ElementId id : stairsIds)
    if (auto* stairs = document->get<StairsElement>(id))
      edit(*stairs);
    else
      warn("Where is the stairs?");
  if (document->regenerate(regenerationName) == ErrCode::ok) transaction.commit();
}

}  // namespace

// -- Access

const LevelsMode* getMultistoryStairsConnectedLevelsEditModeMgr(const ADocument* document) {
  return AppInfo::get<LevelsMode>(document, AppInfoType::connectedLevels);
}
LevelsMode* getMultistoryStairsConnectedLevelsEditModeMgrForWrite(ADocument* document) {
  return EditModeSession::getOrAddMode<LevelsMode>(document, AppInfoType::connectedLevels);
}
const LandingsMode* getMultistoryStairsLevelLandingsEditModeMgr(const ADocument* document) {
  return AppInfo::get<LandingsMode>(document, AppInfoType::levelLandings);
}
LandingsMode* getMultistoryStairsLevelLandingsEditModeMgrForWrite(ADocument* document) {
  return EditModeSession::getOrAddMode<LandingsMode>(document, AppInfoType::levelLandings);
}

bool isMultistoryStairsInEditing(const ADocument* document, ElementId multistoryStairsId) {
  const LevelsMode* mode = getMultistoryStairsConnectedLevelsEditModeMgr(document);
  return mode && multistoryStairsId.isValid() && mode->getEditedElemId() == multistoryStairsId;
}

// -- Connected levels

Err LevelsMode::startEditing(ADocument* document, ElementId id, int startOption) {
  LevelsMode* mode = getMultistoryStairsConnectedLevelsEditModeMgrForWrite(document);
  if (!mode || document->getOpenEditMode()) return refuseMode(document, isModeOpen, invalidLevelsMode);
  return enterMode(*document, *mode, levelsTransaction, startOption, [&]() -> Err {
    StairsUtils::ensureMultistoryStairsTypeExist(document);
    const MultistoryStairs* multistory = document->get<MultistoryStairs>(id);
    if (const auto* stairs = document->get<StairsElement>(id)) {
      if (const char* refusal = MultistoryStairs::findRefusalOf(*stairs)) {
        reportRefusal(*document, refusal);
        return ErrCode::failed;
      }
      multistory = MultistoryStairs::create(document, id, false, 0);
      if (!multistory) return warnAnd("Where is the stairs?");
    }
    if (!multistory) return ErrCode::failed;
    mode->setEditedElemId(multistory->getId());
    mode->syncData();
    return document->regenerate("MultistoryStairsConnectedLevelsEditModeMgr::startEditing");
  });
}

Err LevelsMode::endEditing(ADocument* document) {
  LevelsMode* mode = getMultistoryStairsConnectedLevelsEditModeMgrForWrite(document);
  if (!mode || !mode->inEditMode()) return refuseMode(document, isNoModeOpen, invalidLevelsMode);
  FinishEditingOptions options{true, levelsTransaction, makeOwner<ResolveLevelLandingConvertToSketchedWarnings>()};
  const Err err = EditModeSession::leave(*document, *mode, levelsTransaction, options,
                                         [&] { return mode->applyLevels(*document); });
  if (!err) setEditorType(NoPicking);
  return err;
}

Err LevelsMode::applyLevels(ADocument& document) {
  MultistoryStairs* multistory = getMultistoryStairs();
  setEditedElemId(invalidElementId);
  if (!multistory) return warnAnd("Where is the multistory stairs?");
  if (multistory->getExcludedBaseLevelIds() != m_excludedBaseLevels)
    multistory->getExcludedBaseLevelIdsForWrite() = m_excludedBaseLevels;
  multistory->markAtomTouched(MultistoryStairsAtom::integrity);
  if (const Err err = multistory->alignStairsToLevels(getConnectedLevels(), s_alignWithFirstRiser)) return err;
  setConnectedLevels({});
  setExcludedLevels({});
  return document.regenerate("MultistoryStairsConnectedLevelsEditModeMgr::endEditing");
}

Err LevelsMode::cancelEditing(ADocument* document) {
  LevelsMode* mode = getMultistoryStairsConnectedLevelsEditModeMgrForWrite(document);
  if (!mode || !mode->inEditMode()) return refuseMode(document, isNoModeOpen, invalidLevelsMode);
  setEditorType(NoPicking);
  return mode->cancel(document);
}

MultistoryStairs* LevelsMode::getMultistoryStairs() const { return as<MultistoryStairs>(getEditedElem()); }

void LevelsMode::syncData() {
  const MultistoryStairs* multistory = getMultistoryStairs();
  if (!multistory) return warn("Where is the MultistoryStairs?");
  setConnectedLevels(multistory->getAllConnectedLevels());
  setExcludedLevels(multistory->getExcludedBaseLevelIds());
}

void LevelsMode::setExcludedLevels(const ElementIdSet& levels) {
  if (levels == m_excludedBaseLevels) return;
  preTouchAppInfo();
  m_excludedBaseLevels = levels;
}

void LevelsMode::addConnectedLevels(const ElementIdSet& levels) {
  ConnectLevelsEditModeMgr::addConnectedLevels(levels);
  for (ElementId level : ElementIdSet(levels)) m_excludedBaseLevels.erase(level);
}

bool LevelsMode::canAddConnectedLevel(const Element* element) const {
  const auto* level = as<Level>(element);
  if (!level || (onlyStoryLevels.isOn() && !level->isBuildingStory())) return false;
  const MultistoryStairs* multistory = getMultistoryStairs();
  if (!multistory) return warnAnd("Where is the edited element?", false);
  const ElementId id = level->getId();
  if (m_excludedBaseLevels.contains(id)) return true;
  if (StairsUtils::improvedMultiSelection()) {
    if (getConnectedLevels().contains(id)) return false;
    if (multistory->getAllConnectedLevels().contains(id)) return true;
  }
  return multistory->canConnectLevel(id);
}

bool LevelsMode::canRemoveConnectedLevel(const Element* element) const {
  if (!element) return false;
  const MultistoryStairs* multistory = getMultistoryStairs();
  if (!multistory) return warnAnd("Where is the Multistory Stairs?", false);
  const ElementId id = element->getId();
  if (StairsUtils::improvedMultiSelection()) {
    if (!getConnectedLevels().contains(id)) return false;
    if (!multistory->getAllConnectedLevels().contains(id)) return true;
  }
  return multistory->canDisconnectLevel(id);
}

// -- Level landings

Err LandingsMode::startEditing(ADocument* document, ElementId multistoryStairsId, int startOption) {
  LandingsMode* mode = getMultistoryStairsLevelLandingsEditModeMgrForWrite(document);
  if (!mode || document->getOpenEditMode()) return refuseMode(document, isModeOpen, invalidLandingsMode);
  return enterMode(*document, *mode, landingsTransaction, startOption, [&]() -> Err {
    if (!document->get<MultistoryStairs>(multistoryStairsId)) return warnAnd("Where is the multistory stairs?");
    mode->setEditedElemId(multistoryStairsId);
    return ErrCode::ok;
  });
}

Err LandingsMode::endEditing(ADocument* document) {
  LandingsMode* mode = getMultistoryStairsLevelLandingsEditModeMgrForWrite(document);
  if (!mode || !mode->inEditMode()) return refuseMode(document, isNoModeOpen, invalidLandingsMode);
  FinishEditingOptions options{true, landingsTransaction, nullptr};
  return EditModeSession::leave(*document, *mode, landingsTransaction, options, [&] {
    mode->setEditedElemId(invalidElementId);
    return document->regenerate("MultistoryStairsLevelLandingsEditModeMgr::endEditing");
  });
}

Err LandingsMode::cancelEditing(ADocument* document) {
  LandingsMode* mode = getMultistoryStairsLevelLandingsEditModeMgrForWrite(document);
  if (!mode || !mode->inEditMode()) return refuseMode(document, isNoModeOpen, invalidLandingsMode);
  return mode->cancel(document);
}

void LandingsMode::addLevelLandings(ADocument* document, const ElementIdSet& stairsIds) {
  editMembers(document, stairsIds, "MultistoryStairsLevelLandingsEditModeMgr::addLevelLandings",
              [&](StairsElement& stairs) { stairs.addLevelLandings(document); });
}

void LandingsMode::removeLevelLandings(ADocument* document, const ElementIdSet& stairsIds) {
  editMembers(document, stairsIds, "MultistoryStairsLevelLandingsEditModeMgr::removeLevelLandings",
              [&](StairsElement& stairs) { document->deleteElementsAndChildren(Members::levelLandings(stairs)); });
}

bool LandingsMode::allowElementInMultistoryStairsLevelLandingsEditMode(const ADocument* document,
                                                                       const Element* element) const {
  const StairsElement* stairs = as<StairsElement>(element);
  if (const auto* component = as<StairsRunAndLanding>(element)) stairs = component->getStairs();
  if (const auto* support = as<StairsSupport>(element)) stairs = support->getHostStairs();
  if (!stairs || !document) return false;
  const auto* multistory = document->get<MultistoryStairs>(getEditedElemId());
  if (!multistory) return warnAnd("Where is the edited element?", false);
  return (s_editorType == AddLandings && multistory->canAddLevelLanding(stairs->getId())) ||
         (s_editorType == RemoveLandings && multistory->canRemoveLevelLanding(stairs->getId()));
}

bool LandingsMode::isOutOfModeElement(const Element& element) const {
  return !allowElementInMultistoryStairsLevelLandingsEditMode(getDocument(), &element);
}
