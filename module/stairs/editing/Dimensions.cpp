// The temporary dimensions of runs and landings, and what a new value in one of them does.
#include "Orbisk/Face.h"
#include "Tarvek/Checks.h"
#include "Tarvek/ParameterValue.h"
#include "Tarvek/Validation.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDBCore/HostFailures.h"
#include "Velkin/DBView.h"
#include "Velkin/Dimension.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "layout/winder/WinderChains.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/LandingCurves.h"
#include "stairs/landing/LandingCurvesCreationParams.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsStraightRunCell.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {

// To the curve as a whole, or to one of its ends.
SegInPlaneRef referTo(const Element& element, const GCurve& curve, int end = -1) {
  return SegInPlaneRef(GeomRef(element.getId(), static_cast<int>(curve.getId()), end));
}

double getTempDimOffset(const Element& element) {
  return dimOffsetSetting(0, element.getDocAccess().getDocument()->getAUnits_());
}

void appendRefsToBothSides(const StairsRun& run, const GCurve& line, Arr<TempDimData>& references) {
  const XYZ left = vecCross(zAxis, line.unitTangent(0, true));
  for (const XYZ& direction : {left, -left})
    references.append({referTo(run, line), direction, false, getTempDimOffset(run)});
}

// Lengths that are only shown: they follow from the treads. A failure appends none.
Err appendLengthDims(ADocument* document, ElementId viewId, const StairsRun& run, const Arr<GLine>& lines,
                     OwnerArr<Dimension>* dimensions) {
  OwnerArr<Dimension> lengths;
  for (const GLine& line : lines)
    if (const Err err =
            createLengthSelfDim(document, viewId, lengths, run, line, referTo(run, line, 0), referTo(run, line, 1)))
      return err;
  StairsUtils::makeDimTextsNonEditable(&lengths);
  if (dimensions)
    for (Owner<Dimension>& length : lengths) dimensions->append(std::move(length));
  return ErrCode::ok;
}

const GLine* getLeftLine(const StairsRun& run) {
  const CurveLoop* left = run.getLeftBoundary2D();
  if (!left || !left->first()) return nullptr;
  const auto* line = as<GLine>(left->first());
  return line ? line : warnAnd("Fail to get dimension reference line, No dimension will be created", nullptr);
}

// The lines of the outer side of a winder.
struct OuterSide {
  Arr<GLine> lines;
  bool isLeft = false;

  static std::optional<OuterSide> of(const StairsRun& run, const OwnerArr<GCurve>& path) {
    const auto legs = linesOf(path);
    if (path.count() != 2 && path.count() != 3) return warnAnd("location path number is not right", std::nullopt);
    if (!legs) return warnAnd("fail to get location line", std::nullopt);
    OuterSide side{.lines = {}, .isLeft = vecCross2d((*legs)[0].getDirVec(), (*legs)[1].getDirVec()) < 0};
    if (const CurveLoop* boundary = side.isLeft ? run.getLeftBoundary2D() : run.getRightBoundary2D())
      for (const auto& curve : boundary->getCurveArray())
        if (const auto* line = as<GLine>(curve.get())) side.lines.append(*line);
    return side;
  }
};

}  // namespace

void StairsUtils::makeDimTextsNonEditable(OwnerArr<Dimension>* dims) {
  checks(FUNCTION_ID).notNull(dims, "dims");
  for (Owner<Dimension>& dimension : *dims)
    if (dimension) dimension->setSegSizedLikeControl(true);
}

// -- Runs

Err StairsRun::createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType, const DBView* view,
                              OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const {
  if (Element* self = document->getElement(getId())) catchUp(*self);
  if (!getStairsRunCell()) return warnAnd("pCell should not be NULL");
  return getStairsRunCell()->createSelfDims(document, pick, viewId, viewType, view, dimensions, ids);
}

Err StairsRun::getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const {
  if (!getStairsRunCell()) return warnAnd("pCell should not be NULL");
  return getStairsRunCell()->getRefsToDimensionFrom(flag, pick, references);
}

Err StairsCommonRunCell::createRunWidthTempDim(ADocument* ADoc, ElementId viewId, OwnerArr<Dimension>* Dims) const {
  checks(FUNCTION_ID).notNull(ADoc, "ADoc").notNull(Dims, "Dims");
  const StairsRun* run = getStairsRun();
  if (!run) return ErrCode::failed;
  int curveId = -1, ends[2] = {-1, -1};
  Owner<GLine> line;
  if (getDataForRunWidthDimCreation(&curveId, ends, &line) || curveId == -1 || !line)
    return warnAnd("invalid data for run width dim creation");
  return createLengthSelfDim(ADoc, viewId, *Dims, *run, *line, referTo(*run, *line, ends[0]),
                             referTo(*run, *line, ends[1]));
}

Err StairsCommonRunCell::createSelfDims(ADocument* document, const Pick&, ElementId viewId, int, const DBView*,
                                        OwnerArr<Dimension>* dimensions, Arr<ElementId>*) const {
  return createRunWidthTempDim(document, viewId, dimensions);
}

Err StairsCommonRunCell::getRefsToDimensionFrom(bool, const Pick&, Arr<TempDimData>& references) const {
  const StairsRun* run = getStairsRun();
  if (!run) return ErrCode::ok;
  if (!run->getStartRiser2D() || !run->getEndRiser2D()) return warnAnd("The run has no start or end riser.");
  for (const GCurve* riser : {run->getStartRiser2D(), run->getEndRiser2D()})
    appendRefsToBothSides(*run, *riser, references);
  return ErrCode::ok;
}

Err StairsStraightRunCell::createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType,
                                          const DBView* view, OwnerArr<Dimension>* dimensions,
                                          Arr<ElementId>* ids) const {
  const GLine* left = getStairsRun() ? getLeftLine(*getStairsRun()) : nullptr;
  if (!left) return ErrCode::failed;
  if (const Err err = appendLengthDims(document, viewId, *getStairsRun(), {*left}, dimensions)) return err;
  return StairsCommonRunCell::createSelfDims(document, pick, viewId, viewType, view, dimensions, ids);
}

Err StairsStraightRunCell::getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const {
  if (const StairsRun* run = getStairsRun()) {
    const GLine* left = getLeftLine(*run);
    if (!left) return ErrCode::failed;
    appendRefsToBothSides(*run, *left, references);
  }
  return StairsCommonRunCell::getRefsToDimensionFrom(flag, pick, references);
}

Err StairsSpiralRunCell::createSelfDims(ADocument* document, const Pick&, ElementId viewId, int viewType, const DBView*,
                                        OwnerArr<Dimension>* dimensions, Arr<ElementId>*) const {
  if (const Err err = createRunWidthTempDim(document, viewId, dimensions)) return err;
  const StairsRun& run = *getStairsRun();
  const Face* centre = run.getCenterRefFace();
  if (viewType == static_cast<int>(DBViewKind::Section) || !centre || !getBaseHelix()) return ErrCode::ok;
  if (centre->getTag() < 0) return warnAnd("Could not find reference for spiral run temp dim.", ErrCode::ok);
  Owner<GArc> arc = projectCylindricalHelixOntoBasePlane(*getBaseHelix());
  arc->move({0, 0, run.getBottomElevation() - arc->getCenter().z});
  return createArcSelfDim(document, viewId, *dimensions, run, *arc, run.getActualRunWidth(), centre->getTag());
}

Err StairsWinderRunCell::createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType,
                                        const DBView* view, OwnerArr<Dimension>* dimensions,
                                        Arr<ElementId>* ids) const {
  auto side = getStairsRun() ? OuterSide::of(*getStairsRun(), getBasePath()) : std::nullopt;
  if (!side) return ErrCode::failed;
  // A dimension stands to the left of its line.
  if (!side->isLeft)
    for (GLine& line : side->lines) line.flip();
  if (const Err err = appendLengthDims(document, viewId, *getStairsRun(), side->lines, dimensions)) return err;
  return StairsCommonRunCell::createSelfDims(document, pick, viewId, viewType, view, dimensions, ids);
}

Err StairsWinderRunCell::getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const {
  const StairsRun* run = getStairsRun();
  if (const auto side = run ? OuterSide::of(*run, getBasePath()) : std::nullopt)
    for (int leg = 0; leg < std::min(side->lines.count(), getBasePath().count()); ++leg)
      for (int end : {0, 1}) {
        const GLine& line = side->lines[leg];
        references.append({referTo(*run, line, end), vecCross(zAxis, line.getDirVec()), false, getTempDimOffset(*run)});
      }
  return StairsCommonRunCell::getRefsToDimensionFrom(flag, pick, references);
}

bool StairsUtils::areTempRunWidthDimRefs(const StairsRun* Run, const SegInPlaneRef& first,
                                         const SegInPlaneRef& second) {
  checks(FUNCTION_ID).notNull(Run, "Run");
  if (!Run->getStairsRunCell()) return warnAnd("Invalid Run", false);
  int curveId = -1, ends[2] = {-1, -1};
  if (Run->getStairsRunCell()->getDataForRunWidthDimCreation(&curveId, ends, nullptr) || curveId == -1)
    return warnAnd("invalid data for run width dim creation", false);
  const int measured[] = {first.reference.getIndex(), second.reference.getIndex()};
  return first.reference.getReferenceId() == curveId && second.reference.getReferenceId() == curveId &&
         std::ranges::is_permutation(measured, ends);
}

// -- Landings

Err StairsLanding::createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType,
                                  const DBView* view, OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const {
  if (Element* self = document->getElement(getId())) catchUp(*self);
  if (!getLandingCell()) return ErrCode::failed;
  return getLandingCell()->createSelfDims(document, pick, viewId, viewType, view, dimensions, ids);
}

Err StairsAutomaticLandingCell::getTreadDepthTempDimRefs(Arr<SegInPlaneRef>& references) const {
  if (!getStairsLanding()) return warnAnd("no landing?");
  if (!m_oUShapeInnerMiddleDragLine || !m_oUShapeOuterMiddleDragLine) return ErrCode::failed;
  references = {referTo(*getElement(), *m_oUShapeInnerMiddleDragLine),
                referTo(*getElement(), *m_oUShapeOuterMiddleDragLine)};
  return ErrCode::ok;
}

Err StairsAutomaticLandingCell::createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int,
                                               const DBView*, OwnerArr<Dimension>* dimensions, Arr<ElementId>*) const {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("landing should not be null");
  const auto* view = document ? document->get<DBView>(viewId) : nullptr;
  if (!isUShape() || !dimensions || !landing->isElemPick(pick) || !view || !looksVertically(*view))
    return ErrCode::failed;
  Arr<SegInPlaneRef> references;
  if (const Err err = getTreadDepthTempDimRefs(references)) return err;
  const XYZ from = m_oUShapeInnerMiddleDragLine->evaluate(0.5, true);
  const GLine depth(from, m_oUShapeOuterMiddleDragLine->closestPoint(from, true).point);
  return createLengthSelfDim(document, viewId, *dimensions, *landing, depth, references[0], references[1]);
}

Err StairsAutomaticLandingCell::changeLandingDepth(double depth) {
  StairsLanding* landing = getStairsLanding();
  if (!landing) return ErrCode::failed;
  catchUp(*landing);  // may put another cell in this one's place
  StairsAutomaticLandingCell* cell = landing->getAutomaticLandingCellForWrite();
  return cell ? cell->changeLandingDepth_(depth) : ErrCode::failed;
}

Err StairsAutomaticLandingCell::changeLandingDepth_(double depth) {
  if (!isUShape()) return warnAnd("ushape landing expected here");
  const double current = getLandingDepth();
  if (doublesAlmostEqual(current, depth)) return ErrCode::ok;
  if (!m_oUShapeOuterMiddleDragLine || !DoubleValidation::isLength_(depth)) return ErrCode::failed;
  GLine outer(*m_oUShapeOuterMiddleDragLine);
  outer.move(vecCross(outer.getDirVec(), zAxis) * (std::abs(depth) - current));
  // One that ends before a run does would get a corner there, whatever its depth.
  const auto params =
      LandingCurvesCreationParams::create(*getStairsLanding(), getUShapeInnerMiddleLine(), &outer, getOffsets());
  Owner<GLine> ignored;
  const Owner<LandingCurves> curves = params ? LandingCurves::create(*params, &ignored) : nullptr;
  if (curves && curves->getLandingType() != LandingType::UShape) return ErrCode::failed;
  acquireUShapeOuterMiddleLineViaCopy(&outer);
  return ErrCode::ok;
}

// -- Service of the module

bool DLLAccess_AscendraDBImpl::isStairsComponentSelfDimension(const ElementEvaluator&,
                                                              const Dimension& dimension) const {
  const Arr<SegInPlaneRef>& witnesses = dimension.getWitnesses();
  if (witnesses.count() != 2) return false;
  const ElementId id = witnesses[0].reference.getElementId();
  return id == witnesses[1].reference.getElementId() && dimension.getOther<StairsRunAndLanding>(id);
}

void DLLAccess_AscendraDBImpl::changeStairsComponentByTempDim(const ElementEvaluator& evaluator,
                                                              const Dimension& dimension, double value) {
  if (!isStairsComponentSelfDimension(evaluator, dimension)) return warn("invalid self dimension");
  const Arr<SegInPlaneRef> witnesses = dimension.getWitnesses();  // the dimension may go with what it measures
  ADocument* document = dimension.getDocAccess().getDocument();
  catchUp(document);
  Element* component = document->getElement(witnesses[1].reference.getElementId());
  const auto tellOf = [&](Err err) {
    if (err) reportRefusal(*document, FailureMessage(ParameterFailures::ValueNotAllowed).getDescriptionText());
  };
  if (auto* run = as<StairsRun>(component)) {
    if (StairsUtils::areTempRunWidthDimRefs(run, witnesses[0], witnesses[1]))
      tellOf(run->setParameterValue(ElementId(RunParameter::actualRunWidth), DoubleParameterValue(value)));
    return;
  }
  auto* landing = as<StairsLanding>(component);
  if (!landing) return warn("invalid component");
  if (!landing->getIsAutomatic()) return warn("automatic cell expected");
  Arr<SegInPlaneRef> ofDepth;
  if (!landing->getAutomaticLandingCell()->getTreadDepthTempDimRefs(ofDepth) &&
      std::ranges::is_permutation(witnesses, ofDepth))
    tellOf(landing->getAutomaticLandingCellForWrite()->changeLandingDepth(value));
}
