// What runs and landings keep of their supports, and how they show where supports may stand.
#include "Lumora/GRep.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GeomStep.h"
#include "frame/AtomKinds.h"
#include "frame/PartSettings.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsSketchedLandingCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunCellBase.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/support/StairsSupport.h"

using Existence = StairsSupportExistenceType;

namespace DebugModes {
static DebugMode Stairs_JournalSupportStatusChange("Stairs_JournalSupportStatusChange", 2,
                                                   "Journal the support existence status change.");
}

// -- Paths

void StairsRunAndLanding::acquireOneSupportPathCurveLoop(CurveLoop* supportPathCurve) {
  checks(FUNCTION_ID).notNull(supportPathCurve, "supportPathCurve");
  preTouchElement();
  m_oSupportPathCurveLoops.append(Owner<CurveLoop>(supportPathCurve));
}

OwnerArr<CurveLoop> StairsRunAndLanding::deleteAllSupportPathCurveLoops() {
  preTouchElement();
  return std::exchange(m_oSupportPathCurveLoops, {});
}

const GCurve* StairsRunAndLanding::getSupportPathCurveFromTag(int tag) const {
  return as<GCurve>(getGeometryFromId(tag));
}

const GCurve* StairsRunAndLanding::getAdjacentSupportPathCurve(int tag, int end) const {
  const int adjacent = getAdjacentSupportGeomRefTag(tag, end);
  return adjacent < 0 ? nullptr : getSupportPathCurveFromTag(adjacent);
}

int StairsRunAndLanding::getAdjacentSupportGeomRefTag(int, int) const {
  return warnAnd("Should not be called.", -1, 5);
}

std::optional<int> StairsRunAndLanding::getSupportSideIndex(int) const {
  return warnAnd("This base method should not be reached!", std::nullopt);
}

Err StairsRunAndLanding::getSupportPathCrvOverride_(int, int*, double*) const {
  return warnAnd("Should call override of derived class!", ErrCode::notApplicable);
}

Err StairsRunAndLanding::getSupportPathCrvOverride(int tag, int* pSlopeType, double* shift) const {
  checks(FUNCTION_ID).notNull(pSlopeType, "pSlopeType").reset(pSlopeType).reset(shift);
  return guarded(FUNCTION_ID, [&] { return getSupportPathCrvOverride_(tag, pSlopeType, shift); });
}

Err StairsRunAndLanding::getStringerCurveOverride(ElementId curveElemId, int* pSlopeType, double* pShift) const {
  checks(FUNCTION_ID).notNull(pSlopeType, "pSlopeType").notNull(pShift, "pShift").reset(pSlopeType, pShift);
  if (const auto* run = as<StairsRun>(this); run && run->isSketchedRun())
    return run->getStairsRunCell()->getStringerCurveOverride(curveElemId, pSlopeType, pShift);
  if (const auto* cell = as<StairsSketchedLandingCell>(getCell<StairsLandingCellBase>()))
    return cell->getStringerCurveOverride(curveElemId, pSlopeType, pShift);
  return ErrCode::ok;
}

double StairsRunAndLanding::getRunCarriageHeightAdjusted(double slope) const {
  const StairsRunType* type = ownTypes().run;
  if (!type) return warnAnd("bad argument", 0.);
  return type->getStructuralDepth() + std::sin(std::atan(slope)) * computeTreadRearOffset();
}

// -- Supports

void StairsRunAndLanding::addStringer(ElementId id) {
  preTouchElement();
  m_stringerArr.append(id);
}

bool StairsRunAndLanding::removeStringer(ElementId id) {
  const auto at = std::ranges::find(m_stringerArr, id);
  if (at == m_stringerArr.end()) return false;
  preTouchElement();
  m_stringerArr.erase(at);
  return true;
}

bool StairsRunAndLanding::hasSupportTypeForTag(int tag) const {
  if (tag < 0) return warnAnd("Invalid curve tag.", false, 5);
  const StairsType* type = getStairsType();
  return type && type->getSupportTypeIdOfSide(getSupportSideIndex(tag).value_or(-1)).isValid();
}

bool StairsRunAndLanding::getSupportSideIndex(const StairsSupportGeomRef* geomRef, int& side) const {
  checks(FUNCTION_ID).notNull(geomRef, "geomRef");
  const std::optional<int> found = getSupportSideIndex(geomRef->getTag());
  side = found.value_or(0);
  return found.has_value();
}

int StairsRunAndLanding::getSupportSideIdx(const StairsSupportGeomRef& geomRef) const {
  if (geomRef.getTag() < 0) return warnAnd("Invalid host ref curve tag.", -1, 5);
  return isLanding() ? 1 : getSupportSideIndex(geomRef.getTag()).value_or(-1);
}

Arr<StairsSupportGeomRef> StairsRunAndLanding::makeSupportGeomRefs(const OwnerArr<CurveLoop>& paths) const {
  Arr<StairsSupportGeomRef> references;
  for (const Owner<CurveLoop>& path : paths)
    for (const Owner<GCurve>& curve : path->getCurveArray()) {
      if (!curve || static_cast<int>(curve->getId()) < 0)
        return warnAnd(curve ? "Invalid curve tag." : "Null curve pointer.", references, 5);
      references.append({getId(), static_cast<int>(curve->getId())});
    }
  return references;
}

Arr<StairsSupportGeomRef> StairsRunAndLanding::getAllSupportGeomRefs() const {
  return makeSupportGeomRefs(m_oSupportPathCurveLoops);
}

const StairsSupport* StairsRunAndLanding::getSupportFromTag(int tag) const {
  for (const ElementId id : m_stringerArr)
    if (const auto* support = getOther<StairsSupport>(id); support && tag >= 0 && support->getHostRefCrvTag() == tag)
      return support;
  return nullptr;
}

Err StairsRunAndLanding::createAutoSupports(ADocument* aDoc, ElementId id, ElementIdSet* created) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  if (!id.isValid()) return warnAnd("Bad argument", ErrCode::badArgument);
  auto* component = aDoc->get<StairsRunAndLanding>(id);
  if (!component) return warnAnd("The specified element is not Run or Landing!", ErrCode::notApplicable);
  const StairsType* type = component->getStairsType();
  if (!type) return warnAnd(component->getStairs() ? "No stairs type found!" : "No stairs!", ErrCode::badArgument);
  if (!type->getSupportTypeIdOfSide(0).isValid() && !type->getSupportTypeIdOfSide(1).isValid())
    return ErrCode::notApplicable;
  const Arr<StairsSupportGeomRef> references = component->getAllSupportGeomRefs();
  if (references.empty())
    return warnAnd(
        "The Run/Landing has no any reference for support creation! maybe you need to regenerate "
        "document before calling this method!",
        ErrCode::notApplicable, 5);

  ElementIdSet made;
  for (const StairsSupportGeomRef& reference : references) {
    if (!component->wantsAutoSupport(reference.getTag())) continue;
    component->setSupportExistenceStatusMap(reference.getTag(), Existence::Existing);
    const StairsSupport* support = StairsSupport::create(aDoc, id, reference);
    if (!support) return warnAnd("Fail to create support!");
    made.insert(support->getId());
  }
  if (created) *created = std::move(made);
  return ErrCode::ok;
}

bool StairsRunAndLanding::wantsAutoSupport(int tag) const {
  if (const StairsSupport* support = getSupportFromTag(tag); support && !support->isMoribund()) return false;
  const int side = getSupportSideIndex(tag).value_or(-1);
  if ((side != 0 && side != 1) || !hasSupportTypeForTag(tag)) return false;
  const Existence::Enum* status = m_supportExistenceStatusMap.lookup(tag);
  return status ? *status != Existence::Deleted : warnAnd("The referenced curve is not found.", false);
}

// -- Which automatic supports exist

// The user deletes none between the sides, which have no status.
void StairsRunAndLanding::keepWhatComesBack(const StairsSupport& deleted) {
  const int tag = deleted.getHostRefCrvTag();
  const Existence::Enum* status = m_supportExistenceStatusMap.lookup(tag);
  if (!status || *status == Existence::AutoCreating) PartSettingsCell::keep(*this, tag, deleted.getSettings());
}

bool StairsRunAndLanding::setSupportExistenceStatusMap(int tag, Existence::Enum status) {
  checks(FUNCTION_ID).inEnum<Existence>(status, "status");
  const Existence::Enum* old = m_supportExistenceStatusMap.lookup(tag);
  if (old && *old == status) return false;
  if (DebugModes::Stairs_JournalSupportStatusChange.isOn()) {
    const auto name = [](Existence::Enum value) { return Enum::getNameAsConstChar<Existence>(value); };
    FYI::fyiComment(
        old ? AString::format("Support Status change: from <%d, %s> to <%d, %s>", tag, name(*old), tag, name(status))
            : AString::format("Support Status change: add <%d, %s>", tag, name(status)));
  }
  preTouchElement();
  m_supportExistenceStatusMap[tag] = status;
  return true;
}

PartSettings StairsRunAndLanding::findSupportSettings(int tag) const {
  if (const StairsSupport* support = getSupportFromTag(tag)) return support->getSettings();
  const PartSettings* waiting = PartSettingsCell::find(*this, tag);
  return waiting ? *waiting : PartSettings();
}

bool StairsRunAndLanding::isSupportDeleted(int tag) const {
  const Existence::Enum* status = m_supportExistenceStatusMap.lookup(tag);
  return status && *status == Existence::Deleted;
}

// What he entered, such as a mark, is of one support.
bool StairsRunAndLanding::areSupportsAlike(int tag, int other) const {
  if (isSupportDeleted(tag) || isSupportDeleted(other)) return isSupportDeleted(tag) == isSupportDeleted(other);
  PartSettings given = findSupportSettings(tag);
  const PartSettings ofOther = findSupportSettings(other);
  given.m_values = ofOther.m_values;
  return given == ofOther;
}

void StairsRunAndLanding::forgetSupport(int tag) {
  preTouchElement();
  m_supportExistenceStatusMap.erase(tag);
}

void StairsRunAndLanding::makeSupportLike(int tag, int other) {
  setSupportExistenceStatusMap(tag, isSupportDeleted(other) ? Existence::Deleted : Existence::AutoCreating);
  PartSettings settings = findSupportSettings(other);
  settings.m_values = findSupportSettings(tag).m_values;
  PartSettingsCell::take(*this, tag);
  PartSettingsCell::keep(*this, tag, std::move(settings));
}

void StairsRunAndLanding::updateSupportExistenceStatusMap() {
  for (const StairsSupportGeomRef& reference : getAllSupportGeomRefs()) {
    const int tag = reference.getTag();
    const Existence::Enum* status = m_supportExistenceStatusMap.lookup(tag);
    if (!status)
      setSupportExistenceStatusMap(tag, Existence::AutoCreating);
    else if (*status != Existence::AutoCreating)
      setSupportExistenceStatusMap(tag, getSupportFromTag(tag) ? Existence::Existing : Existence::Deleted);
  }
}

// -- Graphics

Err StairsRunAndLanding::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    parents->append(Atom(AtomKind::element, m_triserSymId));
    const ElementId material = getFillerMaterialId();
    if (material.isValid()) parents->append(Atom(AtomKind::element, material));
    parents->append(Atom(StairsAtom::elevationSpan, getStairsId()));  // the box reaches as high as the stairs
  } else {
    GRep& graphics = *getOrCreateAndAddBaseGRep();
    graphics.setVisibleType(VisibleType::Shown);
    // Supports are drawn and picked along these curves.
    const auto attach = [&](const GCurve& curve) {
      Owner<GCurve> copy = curve.copy();
      copy->setVisibleType(VisibleType::ReferenceOnly);
      graphics.attachSubNode(std::move(copy));
    };
    const auto* landing = as<StairsLanding>(this);
    if (const GCurve* underside = landing ? landing->getUndersideSupportPathCurve() : nullptr) attach(*underside);
    for (const auto& loop : m_oSupportPathCurveLoops) {
      if (!loop) return warnAnd("No support curve loop.");
      for (const auto& curve : loop->getCurveArray()) {
        if (!curve) return warnAnd("No curve.");
        attach(*curve);
      }
    }
    StairsUtils::matchGRepBBoxWithStairs(&graphics, getStairs());
  }
  if (!getStairs()) return warnAnd("The host stairs do not exist.");
  return Element::finishOrGetParents(parents);
}

void StairsRunAndLanding::getParentAtom(Arr<Atom>* parents) const {
  if (!parents) return;
  const StairsRunType* type = ownTypes().run;
  for (ElementId id : {getNosingProfileId(), getTreadProfileId(), type ? type->getRiserProfileTypeId() : ElementId()})
    if (id.isValid()) parents->append(Atom(AtomKind::element, id));
}
