/*
 * Holds what a railing keeps on the curves of its sketch: one type ties a curve to a parent
 * element and a tag, the other stores a choice about the beginning of the sketch. Both are valid
 * for a user that is a BaseRailing.
 */
#include "railing/sketch/RailingCurveData.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "frame/AtomKinds.h"
#include "railing/element/BaseRailing.h"

RUNTIME_CLASS_IMPL(StairsRailingCurveData, 2, makeADDEntry("m_parent", &Self::m_parent),
                   makeADDEntry("m_parentTag", &Self::m_parentTag))
RUNTIME_CLASS_IMPL(RailingSketchCurveData, 1, makeADDEntry("m_sketchBegining", &Self::m_sketchBegining))

Owner<UserElemCurveData> StairsRailingCurveData::copy() const {
  auto data = makeOwner<StairsRailingCurveData>(m_parent);
  data->m_parentTag = m_parentTag;
  return data;
}

void StairsRailingCurveData::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong,
                                                DependencySets* sets, ElementIdSet* weak) const {
  // The parent is only a weak one. When it is deleted, updateForDeletion clears the reference,
  // while the tag is reset only by untie.
  if (weak && m_parent.isValid()) weak->insert(m_parent);
  UserElemCurveData::addDeletionParents(args, strong, sets, weak);
}

void StairsRailingCurveData::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                               ADocument* document) {
  if (m_parent.isValid() && isDeleted(m_parent)) changeField(m_parent, invalidElementId);
  UserElemCurveData::updateForDeletion(args, isDeleted, document);
}

void StairsRailingCurveData::untie() {
  changeField(m_parent, invalidElementId);
  changeField(m_parentTag, -1);
}

bool StairsRailingCurveData::isAuxDataValidForUser(const Element* user, const Sketch*) const {
  return as<BaseRailing>(user);
}

void RailingSketchCurveData::setSketchBegining(SketchBegining sketchBegining) {
  // The value is checked before the field changes, so one outside the enumeration leaves the data
  // as it was.
  checks(FUNCTION_ID)
      .that<ArgumentOutOfRangeException>(Enum::findMember<::SketchBegining>(sketchBegining), "sketchBegining",
                                         "Please refer to RailingSketchCurveData::SketchBegining.");
  // Setting the same value again touches nothing. Data not yet attached to an element still takes
  // the new value, but has no atom to touch.
  if (changeField(m_sketchBegining, sketchBegining) && getElement())
    getElement()->markAtomTouched(RailingAtom::sketchCurveData);
}

bool RailingSketchCurveData::isAuxDataValidForUser(const Element* user, const Sketch*) const {
  return as<BaseRailing>(user);
}
