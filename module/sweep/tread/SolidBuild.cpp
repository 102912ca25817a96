/*
 * Sets up empty geometries with the generator that names their faces, makes placed copies of a
 * solid, and merges bodies into a target with a fallback when the union fails.
 */
#include "sweep/tread/SolidBuild.h"

#include "frame/StairsRailsWarningsTable.h"

Owner<Geometry> SolidBuild::newGeometry() const {
  auto geometry = makeOwner<Geometry>();
  geometry->setGeomGenerator(&generator);
  return geometry;
}

void SolidBuild::warn(int flag) const {
  if (warnings) warnings->setWarning(flag, true);
}

Owner<Geometry> SolidBuild::place(const Geometry& model, const Trf& placement, int index) const {
  Owner<Geometry> copy = model.copy(&generator, 0, index);
  // Without a move the transform is skipped, so the copy stays where the model is and cannot fail
  // here.
  if (placement != Trf() && copy->transform(placement) != ErrCode::ok) return nullptr;
  return copy;
}

bool uniteOrCollect(Geometry& target, OwnerArr<Geometry> bodies) {
  if (uniteSolids(target, bodies) == ErrCode::ok) return true;
  // One by one, so that a bad body costs only its own union.
  bool isUnited = true;
  for (Owner<Geometry>& body : bodies) {
    if (booleanSolidsCopySecondOperand(target, *body, BooleanKind::Union) == ErrCode::ok) continue;
    target.transferContent(*body);
    isUnited = false;
  }
  return isUnited;
}
