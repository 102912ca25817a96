/*
 * Keeps the geometry and the sketch data of one stairs or ramp in an element of its own, which
 * shows nothing in a view. The stairs is looked up by m_stairsId whenever it is needed, and the
 * methods here cope with its absence. createStairsSymbol adds the element first and then links
 * both sides. Later the host asks finishOrGetParents either for what the symbol depends on or for
 * its regeneration. What addDeletionParents reports as weak, updateForDeletion takes out of the
 * fields once it is deleted.
 */
#include "legacy/symbol/StairsSym_Legacy.h"

#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/PurgeUnusedTest.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/GeneratedIds.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/PartitionOfOwner.h"
#include "frame/StairsRailsWarningsTable.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_LegacyPatternHelper.h"
#include "legacy/symbol/SymbolKeys.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/drawing/StairsCategories.h"

namespace {

using StairsSym_LegacyPartitionHelper = PartitionOfOwner<StairsSym_Legacy, &StairsSym_Legacy::getStairsId, true>;

}  // namespace

// The class goes by the name StairsSym here, not by its name in C++. The two detached entries at
// the end have no field of their own: both hand their risers to upgrade_m_orderedStairs_, which
// puts them into m_orderedRisers.
RUNTIME_CLASS_IMPL_AS(StairsSym_Legacy, "StairsSym", 9, makeADDEntry("m_topRiserSegIds", &Self::m_topRiserSegIds),
                      makeADDEntry("m_botRiserSegIds", &Self::m_botRiserSegIds),
                      makeADDEntry("m_savedHeight", &Self::m_savedHeight),
                      makeADDEntry("m_treadRearOffset", &Self::m_treadRearOffset),
                      makeADDEntry("m_treadVolume", &Self::m_treadVolume, Measure::Quantity),
                      makeADDEntry("m_riserVolume", &Self::m_riserVolume, Measure::Quantity),
                      makeADDEntry("m_stringerVolume", &Self::m_stringerVolume, Measure::Quantity),
                      makeADDEntry("m_monolithicVolume", &Self::m_monolithicVolume, Measure::Quantity),
                      makeADDEntry("m_stairsId", &Self::m_stairsId),
                      makeADDEntry("m_stairsBadRiserTread", &Self::m_stairsBadRiserTread),
                      makeADDEntry("m_stairsIncomplete", &Self::m_stairsIncomplete),
                      makeADDEntry("m_useMagentaPainting", &Self::m_useMagentaPainting),
                      makeADDEntry("m_orderedRisers", &Self::m_orderedRisers),
                      makeADDEntry("m_leftBdry", &Self::m_leftBdry), makeADDEntry("m_rightBdry", &Self::m_rightBdry),
                      makeADDEntry("m_riserGRepLoops", &Self::m_riserGRepLoops, Slots::MayBeEmpty),
                      makeADDEntry("m_leftBoundaryGRepCurves", &Self::m_leftBoundaryGRepCurves),
                      makeADDEntry("m_leftBoundaryGRepHeights", &Self::m_leftBoundaryGRepHeights),
                      makeADDEntry("m_rightBoundaryGRepCurves", &Self::m_rightBoundaryGRepCurves),
                      makeADDEntry("m_rightBoundaryGRepHeights", &Self::m_rightBoundaryGRepHeights),
                      makeADDEntry("m_closedStringerGeom", &Self::m_closedStringerGeom),
                      makeADDEntry("m_openStringerGeom", &Self::m_openStringerGeom),
                      makeADDEntry("m_closedStringerGRepLoops", &Self::m_closedStringerGRepLoops),
                      makeADDEntry("m_openStringerGRepLoops", &Self::m_openStringerGRepLoops),
                      makeADDEntry("m_middleStringerGRepLoops", &Self::m_middleStringerGRepLoops),
                      makeADDEntry("m_stairsTreadInfoArr", &Self::m_stairsTreadInfoArr),
                      makeADDEntry("m_stairsRunInfoArr", &Self::m_stairsRunInfoArr),
                      detached("m_orderedStairs", &Self::upgrade_m_orderedStairs_),
                      detached("m_orderedStairsSet", &Self::upgrade_m_orderedStairs_), step(1, &Self::upgrade_1_))
static const PurgeUnusedTestImpl<StairsSym_Legacy> legacySymbolPurgeTest;

// Adds to what is in the set instead of replacing it, since two entries of the table lead here.
// The place of a riser is left to insertIntoSet.
void StairsSym_Legacy::upgrade_m_orderedStairs_(const Arr<IntStairInfo>& risers, const ClassUpgradeContext&) {
  for (const IntStairInfo& riser : risers) IntStairInfo::insertIntoSet(m_orderedRisers, riser);
}

// Makes its own table the current one for as long as this object lives. The one before is
// remembered even when nesting is warned about, so the inner object works and hands back the outer
// table. Such objects must end in the reverse order of their creation.
RemapperSetter::RemapperSetter(const Sketch* sketch) : m_table(sketch), m_outer(ElementIdToIndexHelper::getInstance()) {
  if (m_outer) warn("nested RemapperSetter called");
  ElementIdToIndexHelper::setInstance(&m_table);
}

// The current instance points into this object, so it has to be replaced before the table goes.
RemapperSetter::~RemapperSetter() { ElementIdToIndexHelper::setInstance(m_outer); }

// -- Creation and stairs

StairsSym_Legacy::StairsSym_Legacy() = default;
StairsSym_Legacy::~StairsSym_Legacy() = default;

// Without the base step, lookups of face and curve ids through it give noGeomId. The pattern
// helper is made in both cases. The stairs does not know of the symbol yet: that takes
// registerSymbolWithStairs.
StairsSym_Legacy::StairsSym_Legacy(const ControlledDocAccess& access, ElementId stairsId, bool withBaseStep)
    : ElementType(access), m_stairsId(stairsId) {
  if (withBaseStep) {
    auto baseStep = makeOwner<StairsSymBaseGStep>();
    getGeomStepsForWrite().addGStep(std::move(baseStep));
  }
  StairsSym_Legacy::getOrCreatePatternHelper();
}

// Registering writes the id of the symbol into the stairs, so it has to wait until the document
// has given one.
ElementId createStairsSymbol(ADocument* document, ElementId stairsId) {
  const ElementId id = document->addElement(makeOwner<StairsSym_Legacy>(document, stairsId, true));
  if (auto* symbol = document->get<StairsSym_Legacy>(id)) symbol->registerSymbolWithStairs();
  return id;
}

bool DLLAccess_AscendraDBImpl::isLegacyStairsSymbol(const Element* element) const {
  return as<StairsSym_Legacy>(element);
}

// m_warnings is made even when the stairs is not found, as it needs only the id.
void StairsSym_Legacy::registerSymbolWithStairs() {
  if (Stairs_Legacy* stairs = getStairs()) stairs->setStairsSymbolId(getId());
  m_warnings = makeOwner<StairsRailsWarningsTable>(getDocAccess(), m_stairsId);
}

Stairs_Legacy* StairsSym_Legacy::getStairs() const { return getOther<Stairs_Legacy>(m_stairsId); }

// Null for a ramp as well as for a missing stairs, so callers cannot tell the two apart by it.
const StairsAttributes* StairsSym_Legacy::getStairsAttributes() const {
  const Stairs_Legacy* stairs = getStairs();
  return stairs && !stairs->isARamp() ? stairs->getStairsAttributes() : nullptr;
}

int StairsSym_Legacy::getStairsVersion() const { return getStairs() ? getStairs()->getStairsVersion() : 0; }

// A ramp goes by its own version alone. A stairs counts as old only if its type is old too:
// versions 3 and 3 give true, 3 with a type of 4 gives false. Without a stairs or a type the
// answer is true.
bool StairsSym_Legacy::shouldUse51code() const {
  constexpr int firstCurrentVersion = 4;
  const Stairs_Legacy* stairs = getStairs();
  if (!stairs) return true;
  const bool isOld = stairs->getStairsVersion() < firstCurrentVersion;
  if (stairs->isARamp()) return isOld;
  const StairsAttributes* type = stairs->getStairsAttributes();
  return !type || (isOld && type->getAttrVersion() < firstCurrentVersion);
}

// -- Ids

const GeomStep* StairsSym_Legacy::getBaseGStep() const { return getGeomSteps().find<StairsSymBaseGStep>(); }

// Warns and returns null while there is no geometry, so the result has to be tested.
GeomGenerator* StairsSym_Legacy::getCurGeomGenerator() const {
  return getGeometry() ? getGeometry()->getGeomGenerator() : warnAnd("No StairsSym geometry!", nullptr);
}

const crs::Set<int>* StairsSym_Legacy::getFaceTagsOfInterestToRebar() const {
  const auto* baseStep = as<StairsSymBaseGStep>(getBaseGStep());
  return baseStep ? &baseStep->getTagsOfCoverFaces() : nullptr;
}

// There are two sources. With a position and the current code, the base step is asked by position;
// with -1 or the old code, the tag is read from the data on the riser line. A miss is noGeomId in
// the first case and 0 in the second.
int StairsSym_Legacy::getStairsFaceTag(const CurveElem& riserLine, int position) const {
  if (position != -1 && !shouldUse51code())
    return getBaseGStep() ? getBaseGStep()->getFaceId({SymbolKey::planFace, position}) : noGeomId;
  const auto* data = as<StairsCurveData>(riserLine.getUserData());
  return data ? data->getStairsFaceTag() : 0;
}

// A tread goes by the riser of the same index, so `tread` must be a valid index of
// m_orderedRisers.
int StairsSym_Legacy::getPlanFaceTag(int tread) const {
  const auto* line = getOther<CurveElem>(m_orderedRisers[tread].m_curveId);
  return line ? getStairsFaceTag(*line, tread) : noGeomId;
}

// The key holds the graphics tag of the line, not its element id. Type and index have to be the
// ones under which the curve was given its id, or the lookup finds another curve or none.
int StairsSym_Legacy::recallCurveTag(int type, ElementId line, int index) const {
  CurveHist key;
  StairsRailingGRepConstructionUtils::makeCurveTagKey(type, static_cast<unsigned>(GNode::uniqueTagFromElementId(line)),
                                                      static_cast<unsigned>(index), &key);
  return getBaseGStep() ? getBaseGStep()->getCurveId(key) : noGeomId;
}

StairsSym_Legacy::PlanSide StairsSym_Legacy::getPlanSide(bool left) const {
  return left ? PlanSide{m_leftBoundaryGRepCurves, m_leftBoundaryGRepHeights}
              : PlanSide{m_rightBoundaryGRepCurves, m_rightBoundaryGRepHeights};
}

// -- What the host asks

void StairsSym_Legacy::fieldsReplaced() {
  ElementType::fieldsReplaced();
  // What was kept from before the replacement must not be used with the new fields.
  m_keptSlabs.forget();
  m_keptRisers.forget();
}

AString StairsSym_Legacy::getName() const { return AString::formatRes({"IDS_STAIRS", 10235}); }

// Does one of two jobs. With an array it only collects dependencies and regenerates nothing;
// without one it regenerates, and an error returns before the base class is called.
Err StairsSym_Legacy::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    if (getBaseGStep()) parents->append(Atom(AtomKind::geomStep, getId(), getBaseGStep()->getNumber()));
    addFinshParents(*parents);
  } else if (const Err err = regenStairsSymGrep()) {
    return err;
  }
  return Element::finishOrGetParents(parents);
}

// Adds nothing for a ramp, for which getStairsAttributes gives null. Materials that are not set
// are passed over.
void StairsSym_Legacy::addFinshParents(Arr<Atom>& parents) const {
  if (const StairsAttributes* type = getStairsAttributes())
    for (ElementId material : {type->getRiserMaterialId(), type->getStringerMaterialId(), type->getTreadMaterialId(),
                               type->getBodyMaterialId()})
      if (material.isValid()) parents.append(Atom(AtomKind::element, material));
}

// The symbol cannot do without its stairs, which is therefore strong. Sketch lines are weak: their
// loss only costs the records that name them. An id added here as weak needs its counterpart in
// updateForDeletion, or the fields would go on naming a deleted element.
void StairsSym_Legacy::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                          ElementIdSet* weak) const {
  // Either set may be null, and ids that are not valid are dropped here, so the loops below need
  // no tests of their own.
  const auto add = [](ElementIdSet* ids, ElementId id) {
    if (ids && id.isValid()) ids->insert(id);
  };
  add(strong, m_stairsId);
  for (const bool top : {true, false})
    for (ElementId id : getTopBottomRiserSegIdArr(top)) {
      if (!id.isValid()) warn("Unexpected top riser segment missing");
      add(weak, id);
    }
  for (const auto* side : {&m_leftBdry, &m_rightBdry})
    for (const BdryCurveInfo& record : *side) add(weak, record.m_id);
  for (const Owner<StairsTreadInfo>& tread : m_stairsTreadInfoArr)
    for (ElementId id : {tread->m_startRiser.m_curveId, tread->m_endRiser.m_curveId}) add(weak, id);
  for (const IntStairInfo& riser : m_orderedRisers)
    for (ElementId id : getRiserLineIds(riser)) add(weak, id);
  // For a copy the materials of the stringer faces are strong; otherwise they are weak, and a face
  // can outlive its material.
  for (const Geometry* stringers : {m_closedStringerGeom.get(), m_openStringerGeom.get()})
    if (stringers)
      for (const Face* face : stringers->getFaces()) add(args.getForCopy() ? strong : weak, face->getMaterialId());
  ElementType::addDeletionParents(args, strong, sets, weak);
}

void StairsSym_Legacy::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                         ADocument* document) {
  // Comes before the first change to the fields.
  preTouchElement();
  for (auto* ids : {&m_topRiserSegIds, &m_botRiserSegIds}) std::erase_if(*ids, isDeleted);
  for (auto* side : {&m_leftBdry, &m_rightBdry})
    std::erase_if(*side, [&](const BdryCurveInfo& record) { return isDeleted(record.m_id); });
  // From the back, because a removal shifts those behind it: once 3 is removed, the old 4 takes
  // its place, and that one has been looked at already. One deleted segment is enough to drop a
  // whole riser.
  for (int i = m_orderedRisers.count() - 1; i >= 0; --i)
    if (std::ranges::any_of(getRiserLineIds(m_orderedRisers[i]), isDeleted)) m_orderedRisers.removeAt(i);
  // A tread needs both of its risers, so the loss of either one removes it.
  std::erase_if(m_stairsTreadInfoArr, [&](const Owner<StairsTreadInfo>& tread) {
    return isDeleted(tread->m_startRiser.m_curveId) || isDeleted(tread->m_endRiser.m_curveId);
  });
  // The face itself stays and only loses its material.
  for (Geometry* stringers : {m_closedStringerGeom.get(), m_openStringerGeom.get()})
    if (stringers)
      for (Face* face : stringers->getFaces())
        if (isDeleted(face->getMaterialId())) face->setMaterialId(invalidElementId);
  // Cleared materials change how the stringers look without changing their shape.
  markAtomTouched(AtomKind::appearance);
  ElementType::updateForDeletion(args, isDeleted, document);
}

PartitionHelper* StairsSym_Legacy::getPartitionHelper() { return keepHelper<StairsSym_LegacyPartitionHelper>(); }

// The constructor that takes a stairs calls this already. A symbol made by the default constructor
// gets its helper at the first request.
PatternHelper* StairsSym_Legacy::getOrCreatePatternHelper() {
  if (!getPatternHelper()) addCell(makeOwner<StairsSym_LegacyPatternHelper>());
  return getPatternHelperForWrite();
}

// A symbol is drawn by its stairs.
Owner<GRep> StairsSym_Legacy::generateGRep(const DBView&, bool* shown) const {
  // `shown` is optional, and the view makes no difference to the answer.
  if (shown) *shown = false;
  return nullptr;
}
