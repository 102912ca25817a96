/*
 * Defines the defaults by which a sketch's user answers for its sketch. The sketch is looked up
 * through the virtual getSketchId, and the end of an edit is judged by the virtual validateSketch,
 * so a derived class changes the outcome by overriding those.
 */
#include "TolvaneDB/SketchHelper.h"

#include "Lumora/GRep.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "Velkin/UserElemCurveData.h"

RUNTIME_CLASS_TEST_ONLY(SketchHelper)

const UserElemCurveData* UserElemCurveDataAccess::getUserData() const { return m_curve.getUserData(); }
void UserElemCurveDataAccess::setUserData(Owner<UserElemCurveData> data) const { m_curve.setUserData(std::move(data)); }

Sketch* SketchHelper::getSketch(int index) const { return getElement()->getOther<Sketch>(getSketchId(index)); }

Err SketchHelper::updateForChangedSketch(ADocument*, Sketch* sketch, Arr<GeomRef>* references,
                                         FailureDefinitionId* failure) {
  return validateSketch(*sketch, references, failure);
}

ResourceId SketchHelper::getSketchBasedElementNameIDS() const { return {}; }
Owner<GRep> SketchHelper::getEditingSketchGraphics(const DBView&) const { return {}; }

// Only the normal's direction is compared with zAxis; the plane's height plays no part.
PlaneValidator newAnyLevelPlaneValidator() {
  return [](const Plane& plane) { return vecsAreParallel(plane.getNorm(), zAxis); };
}
