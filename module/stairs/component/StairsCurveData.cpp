/*
 * Holds the role of a sketch line, its runs and its numbering, and offers them as parameters of
 * the line. Reads and writes by parameter id end in the same fields as the typed accessors, and
 * ids that are not handled here go on to the base class. The role also decides the category, which
 * overlaps are tolerated and how the line reacts when a run is deleted. The curve from before a
 * move is kept beside these fields but is not among the stored ones.
 */
#include "stairs/component/StairsCurveData.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/ParamTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/Categories.h"

RUNTIME_CLASS_IMPL(StairsCurveData, 5, makeADDEntry("m_curveType", &Self::m_curveType),
                   makeADDEntry("m_runId", &Self::m_runId), makeADDEntry("m_riserNum", &Self::m_riserNum),
                   makeADDEntry("m_boundarySide", &Self::m_boundarySide),
                   makeADDEntry("m_segmentNum", &Self::m_segmentNum), makeADDEntry("m_faceTag", &Self::m_faceTag),
                   makeADDEntry("m_curveTag", &Self::m_curveTag), makeADDEntry("m_orientation", &Self::m_orientation))

namespace {
constexpr ElementId curveTypeParameter{SketchLineParameter::curveType};
}

// The pre-move curve is left behind too; takeNotes is what carries that over.
Owner<UserElemCurveData> StairsCurveData::copy() const {
  auto data = makeOwner<StairsCurveData>(m_curveType, m_runId[0], m_runId[1]);
  data->m_riserNum = m_riserNum;
  data->m_boundarySide = m_boundarySide != 0;
  data->m_segmentNum = m_segmentNum;
  data->m_orientation = m_orientation;
  return data;
}

int StairsCurveData::getStairsCurveType(const Element& curveElement) {
  const auto value = curveElement.getParameterValue(curveTypeParameter);
  // A missing or non-integer value reads as Run, so a caller cannot tell a plain line from a run
  // line by this result.
  return value && value->isInteger() ? value->asInteger() : Run;
}
void StairsCurveData::setStairsCurveType(Element& curveElement, int curveType) {
  curveElement.setParameterValue(curveTypeParameter, IntegerParameterValue(curveType));
}

void StairsCurveData::setPreMoveCurve(const GCurve* curve) {
  // Clearing what is already clear returns early, so the element is not touched for nothing.
  if (!curve && !m_preMoveCurve) return;
  // Has to come before the assignment, while the old state is still in place.
  preTouchElement();
  m_preMoveCurve = curve ? curve->copy() : nullptr;
}

void StairsCurveData::takeNotes(const RegenNotes& from) {
  // The cast is unchecked: the notes must come from another StairsCurveData. The curve is copied,
  // so the two objects never share one.
  const GCurve* curve = static_cast<const StairsCurveData&>(from).getPreMoveCurve();
  m_preMoveCurve = curve ? curve->copy() : nullptr;
}

ResourceId StairsCurveData::getErrorMessageName() const { return {"String_Ascendra_StairsSketchLine", 6007}; }

ElementId StairsCurveData::getDefaultCategoryId(const CurveElem&) const {
  using namespace SketchCategory;
  // The order is that of Type, from Run at 0 to StairsPath at 4. A new type needs an entry here
  // and a higher bound below; None, being -1, gets the invalid id.
  constexpr ElementId categories[] = {runLines, boundaries, risers, others,
                                      StairsCategory::modelPaths};  // by curve type
  return m_curveType >= 0 && m_curveType < 5 ? categories[m_curveType] : invalidElementId;
}

bool StairsCurveData::skipOverlapCheck(const UserElemCurveData* other) const {
  const auto* data = as<StairsCurveData>(other);
  // Lines of the same type, and lines with another kind of data, are still checked.
  return data && data->m_curveType != m_curveType;
}

// -- Deletion

void StairsCurveData::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                         ElementIdSet* weak) const {
  // A strong parent takes the line with it, a weak one only has its id cleared in
  // updateForDeletion. Either set may be null and is then skipped.
  if (ElementIdSet* parents = isBetweenRuns() ? weak : strong)
    for (ElementId id : m_runId)
      if (id.isValid()) parents->insert(id);
  UserElemCurveData::addDeletionParents(args, strong, sets, weak);
}

void StairsCurveData::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                        ADocument* document) {
  // Asked once before the loop, so both ids are cleared when both runs go together. If only the
  // first goes, the riser keeps the second id, no longer counts as between runs, and from then on
  // names that run as a strong parent.
  if (isBetweenRuns())
    for (ElementId& id : m_runId)
      if (isDeleted(id)) changeField(id, invalidElementId);
  UserElemCurveData::updateForDeletion(args, isDeleted, document);
}

// -- Parameters

Owner<ParameterValue> StairsCurveData::getParameterValue_(ElementId id) const {
  const auto whole = [](int value) -> Owner<ParameterValue> { return makeOwner<IntegerParameterValue>(value); };
  const auto element = [](ElementId value) -> Owner<ParameterValue> {
    return makeOwner<ElementIdParameterValue>(value);
  };
  switch (id.asInteger64()) {
    case SketchLineParameter::curveType:
      return whole(m_curveType);
    case SketchLineParameter::firstRun:
      return element(m_runId[0]);
    case SketchLineParameter::secondRun:
      return element(m_runId[1]);
    case SketchLineParameter::riserNumber:
      return whole(m_riserNum);
    case SketchLineParameter::boundarySide:
      return whole(m_boundarySide);
    case SketchLineParameter::orientation:
      return whole(m_orientation);
    case SketchLineParameter::segmentNumber:
      return whole(m_segmentNum);
    case SketchLineParameter::faceTag:
      return whole(m_faceTag);
    case SketchLineParameter::curveTag:
      return whole(m_curveTag);
  }
  return UserElemCurveData::getParameterValue_(id);
}

Err StairsCurveData::setParameterValue_(ElementId id, const ParameterValue& value) {
  switch (id.asInteger64()) {
    case SketchLineParameter::curveType:
      // Of the fields set here only the type marks its parameter atom, and only when the value
      // really differs. Setting the same type again therefore reports no change.
      if (changeField(m_curveType, value.asInteger())) markAtomTouched(AtomKind::parameter, id.asInteger64());
      return ErrCode::ok;
    case SketchLineParameter::firstRun:
      // The setters return nothing, so the comma supplies the result; these cases cannot fail.
      return setRunId(0, value.asElementId()), ErrCode::ok;
    case SketchLineParameter::secondRun:
      return setRunId(1, value.asElementId()), ErrCode::ok;
    case SketchLineParameter::riserNumber:
      return setRiserNum(value.asInteger()), ErrCode::ok;
    case SketchLineParameter::boundarySide:
      // Sides are stored as 0 or 1, so any other integer, such as 2, becomes 1.
      return setBoundarySide(value.asInteger() != 0), ErrCode::ok;
    case SketchLineParameter::orientation:
      return setCurveOrientation(value.asInteger() != 0), ErrCode::ok;
    case SketchLineParameter::segmentNumber:
      return setRiserSegmentNum(value.asInteger()), ErrCode::ok;
    case SketchLineParameter::faceTag:
      return setStairsFaceTag(value.asInteger()), ErrCode::ok;
    case SketchLineParameter::curveTag:
      return setStairsCurveTag(value.asInteger()), ErrCode::ok;
  }
  return UserElemCurveData::setParameterValue_(id, value);
}

// The list offers three types. Unseen and StairsPath are valid values of the field but have no
// entry to choose.
static const ParamTableInit parameters([](ParamTable& table) {
  auto curveType = makeOwner<ParamDefComboStatic>(curveTypeParameter);
  curveType->addImpl(StairsCurveData::Run, {"String_Ascendra_Run", 6010});
  curveType->addImpl(StairsCurveData::Boundary, {"String_Ascendra_BoundaryCurve", 6008});
  curveType->addImpl(StairsCurveData::Riser, {"String_Ascendra_RiserCurve", 6009});
  table.addParam(std::move(curveType));
});
