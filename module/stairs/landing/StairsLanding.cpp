#include "stairs/landing/StairsLanding.h"

#include "Orbisk/Geometry.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/GeomStep.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/landing/StairsSketchedLandingCell.h"
#include "stairs/reference/StairsLandingRefGStep.h"
#include "stairs/reference/SupportPathGSteps.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"

RUNTIME_CLASS_IMPL(StairsLanding, 4, makeADDEntry("m_baseElevation", &Self::m_baseElevation),
                   makeADDEntry("m_oBoundary", &Self::m_oBoundary),
                   makeADDEntry("m_oTopFaceGeom", &Self::m_oTopFaceGeom),
                   makeADDEntry("m_oSplitBdryCurve", &Self::m_oSplitBdryCurve),
                   makeADDEntry("m_landingRisersMap", &Self::m_landingRisersMap),
                   makeADDEntry("m_oUndersideSupportPathCurve", &Self::m_oUndersideSupportPathCurve),
                   makeADDEntry("m_sideFaceArr", &Self::m_sideFaceArr))

StairsLanding::StairsLanding() = default;

StairsLanding::StairsLanding(const ControlledDocAccess& access, ElementId stairsId)
    : StairsRunAndLanding(access, stairsId) {
  if (stairsId.isValid())
    addGeomSteps();
  else
    warn("Landing exists without host!");
}

StairsLanding::~StairsLanding() = default;

// The steps run in this order: the risers first, then the body below the tread, the reference geometry and the paths of
// the supports.
void StairsLanding::addGeomSteps() {
  GeomStepList& steps = getGeomStepsForWrite();
  steps.addGStep(makeOwner<StairsLandingRiserRecognitionGStep>());
  steps.addGStep(makeOwner<StairsCompMonolithicSupportGStep>());
  steps.addGStep(makeOwner<StairsLandingRefGStep>());
  steps.addGStep(makeOwner<StairsLandingSupportPathGStep>());
}

// -- Kind

const StairsLandingCellBase* StairsLanding::getLandingCell() const { return getCell<StairsLandingCellBase>(); }

const StairsAutomaticLandingCell* StairsLanding::getAutomaticLandingCell() const {
  return as<StairsAutomaticLandingCell>(getLandingCell());
}
const StairsSketchedLandingCell* StairsLanding::getSketchedLandingCell() const {
  return as<StairsSketchedLandingCell>(getLandingCell());
}

StairsAutomaticLandingCell* StairsLanding::getAutomaticLandingCellForWrite() {
  return getIsAutomatic() ? static_cast<StairsAutomaticLandingCell*>(getCellForWrite<StairsLandingCellBase>())
                          : nullptr;
}
StairsSketchedLandingCell* StairsLanding::getSketchedLandingCellForWrite() {
  return isSketchedLanding() ? static_cast<StairsSketchedLandingCell*>(getCellForWrite<StairsLandingCellBase>())
                             : nullptr;
}

bool StairsLanding::isUShape() const {
  const StairsAutomaticLandingCell* cell = getAutomaticLandingCell();
  return cell && cell->isUShape();
}

bool StairsLanding::isBeingConvertedToSketched() const {
  const StairsAutomaticLandingCell* cell = getAutomaticLandingCell();
  return cell && cell->getBeingCovertedToSketchedLanding();
}

bool StairsLanding::isEditingLandingSketch() const { return isSketchBeingEdited(); }

ElementId StairsLanding::getSketchId() const {
  const StairsSketchedLandingCell* cell = getSketchedLandingCell();
  return cell ? cell->getSketchId() : invalidElementId;
}

void StairsLanding::setSketchId(ElementId id) {
  if (StairsSketchedLandingCell* cell = getSketchedLandingCellForWrite()) cell->setSketchId(id);
}

// -- Type. The stairs names the type of its landings.

ElementId StairsLanding::getTypeId_() const {
  const StairsType* type = getStairsType();
  return type ? type->getLandingTypeId() : invalidElementId;
}

bool StairsLanding::isValidTypeImpl(const ARuntimeClass* type) const {
  return StairsLandingType::stairsLandingSymbolTest(type);
}

const StairsLandingType* StairsLanding::getStairsLandingType() const {
  const auto* type = getOther<StairsLandingType>(getTypeId());
  return type ? type : warnAnd("No stairs type.", nullptr);
}

double StairsLanding::getThickness() const {
  const StairsLandingType* type = getStairsLandingType();
  return type ? type->getThickness() + getTreadThickness() : 0;
}

ElementId StairsLanding::getFillerMaterialId() const {
  const auto* type = getOther<StairsLandingType>(getTypeId());
  return type ? type->getLandingMaterialId() : warnAnd("No landing type.", invalidElementId);
}

bool StairsLanding::validateCutPlanePos() const { return m_baseElevation - almostZero > getCutPlaneElev(); }

Err StairsLanding::generateTreadRunInfo() {
  OwnerArr<StairsRunInfo>& records = getStairsRunInfosFW();
  if (records.count() != 1) {
    records.clear();
    records.append(makeOwner<StairsRunInfo>());
  }
  StairsRunInfo& record = *records[0];
  record.m_runType = StairsRunInfoType::Flat;
  record.m_origin.z = m_baseElevation;
  record.m_firstRiser = 0;
  record.m_lastRiser = 1;
  record.m_cutElev = m_baseElevation - getThickness();
  return ErrCode::ok;
}

// -- Stored geometry

Owner<CurveLoop>& StairsLanding::getBoundaryCurvesRefFW() {
  preTouchElement();
  return m_oBoundary;
}

Owner<CurveLoop>& StairsLanding::getSplitBdryCurveFW() {
  preTouchElement();
  return m_oSplitBdryCurve;
}

StairsLanding::RisersMap& StairsLanding::getLandingRisersMapFW() {
  preTouchElement();
  return m_landingRisersMap;
}

const Face* StairsLanding::getTopFace() const {
  if (!m_oTopFaceGeom) return nullptr;
  const auto faces = m_oTopFaceGeom->getFaces();
  return faces.empty() ? nullptr : faces.front();
}

Owner<Geometry>& StairsLanding::getTopFaceGeomFW() {
  preTouchElement();
  return m_oTopFaceGeom;
}

OwnerArr<Face>& StairsLanding::getSideFaceArrFW() {
  preTouchElement();
  return m_sideFaceArr;
}

void StairsLanding::acquireUndersideSupportPathCurve(GCurve* pPathCrv) {
  checks(FUNCTION_ID).notNull(pPathCrv, "pPathCrv");
  preTouchElement();
  m_oUndersideSupportPathCurve.acquire(pPathCrv);
}

// -- Flip

void StairsLanding::flip() { reverseJoinEnds(); }

// The runs that are flipped say themselves which ends they join.
void StairsLanding::flipAbout(double elevation) { setBaseElevation_(2 * elevation - m_baseElevation); }

void StairsLanding::reverseJoinEnds(ElementId onlyRun) {
  const bool liesBetweenRuns = getIsAutomatic() && getLogicJoinInfo().getNumOfJoins() > 1;
  const auto findPrevious = [&] {
    return liesBetweenRuns ? StairsRunAndLandingUtils::getPrevOrNextRunFromAutomaticLanding(this, true) : nullptr;
  };
  const StairsRun* previous = findPrevious();
  getLogicJoinInfoFW().reverseJoinEnds(onlyRun);
  if (findPrevious() != previous) getAutomaticLandingCellForWrite()->exchangeRuns();
}

// -- Deletion

void StairsLanding::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                       ElementIdSet* weak) const {
  if (weak) {
    const auto add = [&](ElementId id) {
      if (id.isValid()) weak->insert(id);
    };
    const StairsLandingType* type = getStairsLandingType();
    if (type && type->getUseSameTriserAsRun()) add(getRunTypeIdFromStairsType());
    for (const auto& [run, range] : m_landingRisersMap) add(run);
    if (const Face* top = getTopFace()) add(top->getMaterialId());
    if (const StairsSketchedLandingCell* cell = getSketchedLandingCell())
      for (const StringerCurveOverrides& stringer : cell->getStringerCurveOverrides()) add(stringer.m_curveElemId);
  }
  StairsRunAndLanding::addDeletionParents(args, strong, sets, weak);
}

void StairsLanding::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                      ADocument* document) {
  if (shouldConvertAutoToSketch(isDeleted)) getAutomaticLandingCellForWrite()->setBeingCovertedToSketchedLanding(true);
  const auto isGone = [&](const auto& riser) { return isDeleted(riser.first); };
  if (std::ranges::any_of(m_landingRisersMap, isGone)) std::erase_if(getLandingRisersMapFW(), isGone);
  if (const StairsSketchedLandingCell* cell = getSketchedLandingCell())
    for (const StringerCurveOverrides& stringer : Arr<StringerCurveOverrides>(cell->getStringerCurveOverrides()))
      if (isDeleted(stringer.m_curveElemId))
        getSketchedLandingCellForWrite()->removeStringerCurveOverride(stringer.m_curveElemId);
  StairsRunAndLanding::updateForDeletion(args, isDeleted, document);
}

void StairsLanding::dump(ADumpContext& context) const {
  context.print("\n-------------------------------------------------\n");
  StairsRunAndLanding::dump(context);
  context.print("Height: %f\n", m_baseElevation);
}

// -- Service of the module

bool DLLAccess_AscendraDBImpl::isStairsLanding(const Element* element) const { return as<StairsLanding>(element); }
