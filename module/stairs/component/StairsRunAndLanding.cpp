#include "stairs/component/StairsRunAndLanding.h"

#include "Sorvik/FamilyInstance.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/GroupHelper.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/StairsRailsWarningsTable.h"
#include "frame/Warn.h"
#include "stairs/component/FacePatternHelper.h"
#include "stairs/component/StairsRunAndLandingSketchHelper.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupport.h"

RUNTIME_CLASS_IMPL(StairsRunAndLanding, 5, makeADDEntry("m_stairsId", &Self::m_stairsId),
                   makeADDEntry("m_triserSymId", &Self::m_triserSymId),
                   makeADDEntry("m_baseRiserIndex", &Self::m_baseRiserIndex, Measure::Count),
                   makeADDEntry("m_stringerArr", &Self::m_stringerArr),
                   makeADDEntry("m_logicJoinInfo", &Self::m_logicJoinInfo),
                   makeADDEntry("m_compatibleCrvInfo", &Self::m_compatibleCrvInfo),
                   makeADDEntry("m_notchDrvCrv", &Self::m_notchDrvCrv, Slots::MayBeEmpty),
                   makeADDEntry("m_leftBdry", &Self::m_leftBdry), makeADDEntry("m_rightBdry", &Self::m_rightBdry),
                   makeADDEntry("m_stairsTreadInfoArr", &Self::m_stairsTreadInfoArr),
                   makeADDEntry("m_stairsRunInfoArr", &Self::m_stairsRunInfoArr),
                   makeADDEntry("m_oSupportPathCurveLoops", &Self::m_oSupportPathCurveLoops),
                   makeADDEntry("m_supportExistenceStatusMap", &Self::m_supportExistenceStatusMap),
                   makeADDEntry("m_isMirrored", &Self::m_isMirrored),
                   makeADDEntry("m_isComponentizing", &Self::m_isComponentizing))

namespace DebugModes {
static DebugMode Stairs_SuppressComponentsTempDimCache("Stairs_SuppressComponentsTempDimCache", 3,
                                                       "Suppress the temp dimensions between stairs components.");
}

StairsRunAndLanding::StairsRunAndLanding() = default;

StairsRunAndLanding::StairsRunAndLanding(const ControlledDocAccess& access, ElementId stairsId)
    : Element(access), m_stairsId(stairsId) {
  if (getOther<StairsElement>(stairsId))
    StairsRunAndLanding::getOrCreatePatternHelper();
  else
    warn("No stairs element.");
}

StairsRunAndLanding::~StairsRunAndLanding() = default;

PatternHelper* StairsRunAndLanding::getOrCreatePatternHelper() {
  if (!getPatternHelper()) addCell(makeOwner<StairsRunAndLandingPatternHelper>());
  return getPatternHelperForWrite();
}

void StairsRunAndLanding::getSelectionFilterPath_(Arr<AString>& path) const {
  if (const auto* stairs = getOther<StairsElement>(m_stairsId))
    return FamilyUtil::getStairsRailingSelectionFilterPath(stairs->getCategoryId(), getCategoryId(), path);
  warn("No stairs?");
  Element::getSelectionFilterPath_(path);
}

// -- Stored data

void StairsRunAndLanding::flipMirror() { changeField(m_isMirrored, !m_isMirrored); }

StairsRunLayoutInfo& StairsRunAndLanding::getCompatibleCrvInfoForWrite() {
  preTouchElement();
  markAtomTouched(StairsComponentAtom::layoutInfo);
  return m_compatibleCrvInfo;
}

StairsLogicJoinInfo& StairsRunAndLanding::getLogicJoinInfoFW() {
  preTouchElement();
  return m_logicJoinInfo;
}

OwnerArr<GCurve>& StairsRunAndLanding::getNotchDrvCrvArrForWrite() {
  preTouchElement();
  return m_notchDrvCrv;
}

OwnerArr<StairsRunInfo>& StairsRunAndLanding::getStairsRunInfosFW() {
  preTouchElement();
  markAtomTouched(StairsComponentAtom::treadRunInfo);
  return m_stairsRunInfoArr;
}

OwnerArr<StairsTreadInfo>& StairsRunAndLanding::getStairsTreadInfosFW() {
  preTouchElement();
  markAtomTouched(StairsComponentAtom::treadRunInfo);
  return m_stairsTreadInfoArr;
}

StairsRailsWarningsTable& StairsRunAndLanding::getStairsWarnings() {
  if (!m_warnings) m_warnings = makeOwner<StairsRailsWarningsTable>(getDocAccess(), m_stairsId);
  return *m_warnings;
}

// -- The stairs and its types

const StairsElement* StairsRunAndLanding::getStairs() const {
  const auto* stairs = getOther<StairsElement>(m_stairsId);
  if (!stairs && !isTransient()) warn("No stairs element.");
  return stairs;
}

const StairsType* StairsRunAndLanding::getStairsType() const {
  const StairsElement* stairs = getStairs();
  return stairs ? stairs->getStairsType() : nullptr;
}

double StairsRunAndLanding::getElevationOfRiserLine(int index) const {
  const StairsElement* stairs = getStairs();
  return stairs ? stairs->getStairsBottomElevation() + index * stairs->getActualRiserHeight() : 0;
}

ElementId StairsRunAndLanding::getRunTypeIdFromStairsType() const {
  const StairsType* type = getStairsType();
  return type ? type->getRunTypeId() : invalidElementId;
}

const StairsRunType* StairsRunAndLanding::getRunTypeFromStairsType() const {
  return getOther<StairsRunType>(getRunTypeIdFromStairsType());
}

void StairsRunAndLanding::addToMultistoryStairsMembersIfNeeded(ElementId multistoryStairsId) {
  if (!multistoryStairsId.isValid()) return;
  const auto add = [&](const Element* part, const char* refusal) {
    if (part && !MultistoryStairsMembership::isAMember(part))
      MultistoryStairsMembership::addMember(*part, multistoryStairsId, refusal);
  };
  add(this, "Failed to add landings into multistory stairs.");
  for (ElementId support : m_stringerArr)
    add(getOtherElement(support), "Failed to add support into multistory stairs.");
}

int StairsRunAndLanding::getCompIdxInStairs() const {
  int index = -1;
  if (const StairsElement* stairs = getStairs()) stairs->getComponentIndex(getId(), &index);
  return index;
}

void StairsRunAndLanding::dump(ADumpContext& context) const {
  Element::dump(context);
  context.print("Host Stairs Id: %I64d\n", m_stairsId.asInteger64());
  context.print("Total %d Joins:\n", m_logicJoinInfo.getNumOfJoins());
  int i = 0;
  for (const StairsLogicJoin& join : m_logicJoinInfo.getAllJoins())
    context.print("   Join %d: this id (%I64d), this end (%d), peer id (%I64d), peer end (%d).\n", i++,
                  join.getThisElementId().asInteger64(), static_cast<int>(join.getThisJoinEndType()),
                  join.getPeerElementId().asInteger64(), static_cast<int>(join.getPeerJoinEndType()));
}

// -- What runs and landings must answer themselves

StairsComponentType::Enum StairsRunAndLanding::getStairsComponentType() const {
  return warnAnd("this should not be called, the subclass of StairsRunAndLanding should override this method",
                 StairsComponentType::Undefined);
}

double StairsRunAndLanding::getMinHeight() const { return warnAnd("Unimplemented case.", 0.); }

static constexpr const char* ofSubclassText = "Should not call this method directly, sub class should override this.";

Owner<CurveLoop> StairsRunAndLanding::getStairsPath() const { return warnAnd(ofSubclassText, nullptr); }

ElementId StairsRunAndLanding::getSketchId() const { return warnAnd(ofSubclassText, invalidElementId); }
void StairsRunAndLanding::setSketchId(ElementId) { warn(ofSubclassText); }

bool StairsRunAndLanding::isSketchBeingEdited() const {
  const auto* sketch = getOther<Sketch>(getSketchId());
  return sketch && sketch->isBeingEdited();
}

Err StairsRunAndLanding::convertToSketched_(ADocument*) { return warnAnd("Should not be called!"); }

Err StairsRunAndLanding::convertToSketched(ADocument* aDoc) {
  catchUp(*this);
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  const Err err = guarded(FUNCTION_ID, [&] { return convertToSketched_(aDoc); });
  if (err) reportRefusal(*aDoc);
  return err;
}

SketchHelper* StairsRunAndLanding::getSketchHelper() { return keepHelper<StairsRunAndLandingSketchHelper>(); }

int StairsRunAndLanding::getSideIdxFromBdryCrvTag(int) const { return warnAnd("Should not be be here", -1); }

// -- Moves

Err StairsRunAndLanding::transformSketchData(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
  if (!trf && !atoms) return warnAnd("Bad argument");
  if (!getOther<Sketch>(getSketchId())) return warnAnd("The component has no Sketch data!");
  return genericTrfSketchBasedElem(*this, moved, trf ? TrfInfo(*trf) : TrfInfo(), atoms);
}

bool StairsRunAndLanding::suppressGenTrfCheck(const MovePickPredicate& moved) const {
  return !isStairsInEditing(getDocument(), m_stairsId) || moved.isPicked(m_stairsId);
}

Err StairsRunAndLanding::transformLogicalJoinLineRef(const Trf& trf) {
  bool mirrors = false;
  trf.isConformal(&mirrors);
  if (mirrors) return ErrCode::ok;
  Trf horizontal = trf;
  horizontal.origin.z = 0;
  for (StairsLogicJoin& join : getLogicJoinInfoFW().getAllJoinsFW()) join.getJoinLineRefFW().transform(horizontal);
  return ErrCode::ok;
}

// -- Deletion

bool StairsRunAndLanding::canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                                        AString* message) const {
  if (!isStairsInEditing(getDocument(), m_stairsId)) {
    if (!deleted.isPicked(m_stairsId)) {
      if (message) message->loadString({"IDS_PART_OF_STAIRS"});
      return false;
    }
    if (ElementId multistoryId; MultistoryStairsMembership::isAMember(this, &multistoryId)) {
      const auto* multistory = getOther<MultistoryStairs>(multistoryId);
      if (!multistory) return warnAnd("Where is the multistory stairs?", true);
      if (multistory->getStandardStairsId() == m_stairsId) return false;
    }
  }
  return Element::canDeletePick(pick, deleted, picked, message);
}

// -- Service of the module

ElementId DLLAccess_AscendraDBImpl::getStairsIdOfComponent(const Element* element) const {
  if (const auto* support = as<StairsSupport>(element)) return support->getHostStairsId();
  const auto* component = as<StairsRunAndLanding>(element);
  return component ? component->getStairsId() : invalidElementId;
}

bool DLLAccess_AscendraDBImpl::isStairsComponentOrSupport(const ElemRecAccess& record) const {
  return record.isElementKindOf(StairsRunAndLanding::s_GetARunTimeClass()) ||
         record.isElementKindOf(StairsSupport::s_GetARunTimeClass());
}

bool DLLAccess_AscendraDBImpl::isStairsComponentForTempDimCache(const Element* element) const {
  const auto* component = as<StairsRunAndLanding>(element);
  return component && component->isRun() && !DebugModes::Stairs_SuppressComponentsTempDimCache.isOn();
}
