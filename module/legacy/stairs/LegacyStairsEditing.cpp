// Moving, turning, mirroring, flipping and pasting an older stairs.
#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Lumora/Pick.h"
#include "Orbisk/Plane.h"
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "TolvaneDB/LeaderHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/PatternHelper.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Dimension.h"
#include "Velkin/Sketch.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/stairs/Stairs_LegacyMoveHelper.h"
#include "railing/element/BaseRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/element/StairsRailings.h"

namespace {

// A pick that ends in the symbol may be a line of a surface pattern.
const PatternHelper* findPickedPattern(const Stairs_Legacy& stairs, const Pick& pick) {
  const Element* symbol = stairs.getOtherElement(stairs.getStairsSymbolId());
  return symbol && pick.last() && pick.last()->getElementId() == symbol->getId() ? symbol->getPatternHelper() : nullptr;
}

Pick reduceToLastEntry(Pick pick) {
  while (pick.getEntries().count() > 1) pick.dropFirst();
  return pick;
}

// None when the pick is no line of a pattern.
std::optional<Err> transformPickedPattern(const Stairs_Legacy& stairs, const Pick& pick, const Trf& trf,
                                          Arr<Atom>* atoms) {
  const PatternHelper* pattern = findPickedPattern(stairs, pick);
  if (!pattern) return {};
  return pattern->getElement()->getPatternHelperForWrite()->genericTrfPatternHelperImpl(reduceToLastEntry(pick),
                                                                                        TrfInfo(trf), atoms);
}

void transformLabelOffsets(Stairs_Legacy& stairs, const Trf& trf) {
  stairs.setUpOffset(trf.transformVector(stairs.getUpOffset()));
  stairs.setDownOffset(trf.transformVector(stairs.getDownOffset()));
}

void exchangeSidesOf(Stairs_Legacy& stairs) {
  stairs.setLeadBoundaryIsLeft(!stairs.isLeadBoundaryLeft());
  for (RunBoundaryInfo& run : stairs.getRunArrForWrite()) std::swap(run.m_leftBdryId, run.m_rightBdryId);
}

class Stairs_LegacyPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  void addDummyParents(ElementIdSet* parents) const override {
    const ElementId symbol = as<Stairs_Legacy>(getElement())->getStairsSymbolId();
    if (parents && symbol.isValid()) parents->insert(symbol);
    PasteHelper::addDummyParents(parents);
  }
  // On the last storey a copy has none above it to which it could repeat.
  Err replaceDummyParents(ADocument* document, const ElementIdSet& dummies, const FindNewHostArgs* args) override {
    auto& stairs = static_cast<Stairs_Legacy&>(*getElement());
    if (stairs.getMultistoryTopId().isValid() && stairs.getMultistoryTopId() == stairs.getTopId())
      stairs.setMultistoryTopId(invalidElementId);
    return PasteHelper::replaceDummyParents(document, dummies, args);
  }
};

class Stairs_LegacyLeaderHelper : public LeaderHelper {
 public:
  using LeaderHelper::LeaderHelper;
  void getLeaderAnchor(const DBView& view, Owner<GCurve>& curve, const XYZ&) const override {
    const GCurve* runCurve = findSketchCurve(*getElement(), as<Stairs_Legacy>(getElement())->getOneRunId(0));
    if (runCurve && as<DBViewPlan>(&view)) curve = runCurve->copy();
  }
};

class Stairs_LegacyAssemblyHelper : public AssemblyHelper {
 public:
  using AssemblyHelper::AssemblyHelper;
  std::optional<AssemblyComponentDescriptor> getAssemblyComponentDescriptor_() const override {
    const GRep* graphics = getElement()->getGRep();
    return AssemblyComponentDescriptor{
        std::shared_ptr<const GRep>(graphics ? GCopyTrfVisitor().exec(*graphics).relinquish() : nullptr),
        getElement()->getCategoryId(), getElement()->getTypeId()};
  }
  void getAssemblyComponentDescriptorParents_(Arr<Atom>& parents) const override {
    parents.append(Atom(AtomKind::element, getElement()->getId()));
  }
};

const HelperImpl::HelperFactory<Stairs_LegacyAssemblyHelper, AssemblyHelper::FactorySlot> legacyStairsAssemblies(
    Stairs_Legacy::s_GetARunTimeClass());

}  // namespace

MoveHelper* Stairs_Legacy::getMoveHelper() { return keepHelper<Stairs_LegacyMoveHelper>(); }
PasteHelper* Stairs_Legacy::getPasteHelper() { return keepHelper<Stairs_LegacyPasteHelper>(); }
LeaderHelper* Stairs_Legacy::getLeaderHelper() { return keepHelper<Stairs_LegacyLeaderHelper>(); }

void Stairs_Legacy::addParentsToTweak(const DBView& view, Arr<ElementId>& ids) const {
  ids.append(getId());
  Element::addParentsToTweak(view, ids);
}

void Stairs_Legacy::flipStairsOrientation() {
  catchUp(*this);
  for (int type : {StairsCurveData::Run, StairsCurveData::Boundary, StairsCurveData::Riser})
    for (CurveElem* line : getSketchLines(type)) line->flipCurveWithJoins();
  Arr<RunBoundaryInfo>& runs = getRunArrForWrite();
  std::ranges::reverse(runs);
  for (int i = 0; i < runs.count(); ++i) {
    std::ranges::reverse(runs[i].m_orderedRiserIds);
    // A landing is kept by the run that leads to it.
    runs[i].m_landingCenterLineIds = i + 1 < runs.count() ? runs[i + 1].m_landingCenterLineIds : Arr<ElementId>();
    std::ranges::reverse(runs[i].m_landingCenterLineIds);
  }
  exchangeSidesOf(*this);
  const Arr<ElementId> railings = m_registeredRailings;
  for (ElementId id : railings) {  // they stay where they are
    auto* railing = getOther<BaseRailing>(id);
    if (!railing || railing->getRegisteredLocation() < 0) continue;
    railing->makeRegistered(1 - railing->getRegisteredLocation());
    if (BaseRailingSym* symbol = railing->getBaseRailingSym()) symbol->flipOrientation();
  }
  std::swap(m_upOffset, m_downOffset);
  markAtomTouched(AtomKind::element);
}

// -- Moving

Err Stairs_Legacy::move(const XYZ& vector, Arr<Atom>* atoms) {
  return getSketch() ? getSketch()->move(vector, atoms) : ErrCode::ok;
}

Err Stairs_Legacy::movePick(const XYZ& vector, const Pick& pick, Arr<Atom>* atoms) {
  for (const auto& [tag, offset] : {std::pair{upLabelTag, &m_upOffset}, std::pair{downLabelTag, &m_downOffset}}) {
    if (std::ranges::none_of(pick.getEntries(),
                             [&](const ElemPick& e) { return std::ranges::count(e.getTags(), tag); }))
      continue;
    if (atoms)
      atoms->append(Atom(AtomKind::element, getId()));
    else
      setField(*offset, atHeight(*offset + vector, 0), AtomKind::element);
    return ErrCode::ok;
  }
  Trf trf;
  trf.setToTranslation(vector);
  const std::optional<Err> ofPattern = transformPickedPattern(*this, pick, trf, atoms);
  return ofPattern ? *ofPattern : move(vector, atoms);
}

Err Stairs_Legacy::getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const {
  return pick.getEntries().count() == 1 && !pick.isSubPick() && getSketch()
             ? getSketch()->getPreferredMoveNormVector(pick, normal, isBinding)
             : Element::getPreferredMoveNormVector(pick, normal, isBinding);
}

// -- Turning and mirroring

Stairs_Legacy& Stairs_LegacyMoveHelper::getStairs() const { return static_cast<Stairs_Legacy&>(*getElement()); }

void Stairs_LegacyMoveHelper::expandMovePick(const Pick*, ElementIdSet& ids) const {
  for (ElementId railing : RailingUtils::getHostedRailings(getStairs())) ids.insert(railing);
}

Err Stairs_LegacyMoveHelper::rotate(const GLine& axis, double angle, Arr<Atom>* atoms) {
  if (const Err err = rotateSketchBasedElem(getStairs(), axis, angle, atoms); err || atoms) return err;
  Trf trf;
  trf.setToRotation(axis.getDirVec(), angle);
  transformLabelOffsets(getStairs(), trf);
  return ErrCode::ok;
}

Err Stairs_LegacyMoveHelper::rotatePick(const GLine& axis, double angle, const Pick& pick, Arr<Atom>* atoms) {
  Trf trf;
  trf.setToRotationAtPoint(axis.formulaOrigin(), axis.getDirVec(), angle);
  const std::optional<Err> ofPattern = transformPickedPattern(getStairs(), pick, trf, atoms);
  return ofPattern ? *ofPattern : rotate(axis, angle, atoms);
}

bool Stairs_LegacyMoveHelper::canRotatePick(const Pick& pick, const PickPredicate& selection, AString* message,
                                            const ADocument* document) const {
  const PatternHelper* pattern = findPickedPattern(getStairs(), pick);
  const std::optional<bool> ofPattern = pattern ? pattern->canRotatePick(reduceToLastEntry(pick)) : std::nullopt;
  return ofPattern ? *ofPattern : canRotatePickDefault(getElement(), pick, selection, message, document);
}

Err Stairs_LegacyMoveHelper::mirror(const Plane& plane, const MovePickPredicate& moved, Arr<Atom>* atoms) {
  Stairs_Legacy& stairs = getStairs();
  if (!stairs.getSketch()) return ErrCode::ok;
  if (!atoms) {
    catchUp(stairs);
    // Risers are to run from left to right in the image, too.
    for (CurveElem* line : stairs.getSketchLines(StairsCurveData::Riser)) {
      line->flipCurveWithJoins();
      for (ElementId id : ElemDepFunctions::getChildren(*stairs.getDocument(), line->getId()))
        if (auto* dimension = stairs.getOther<Dimension>(id)) dimension->switchCurveElemEndRefs(line->getId());
    }
    exchangeSidesOf(stairs);
    Trf trf;
    trf.setToMirror({}, plane.getNorm());
    transformLabelOffsets(stairs, trf);
  }
  return mirrorSketchBasedElem(stairs, plane, moved, atoms);
}
