/*
 * Builds dimensions from a curve and the references they measure, and prepares the temporary ones
 * that measure an element in itself. The value is read from the curve once, at construction, and
 * stored. Both makers of self dimensions end in one shared step, which refuses a degenerate curve
 * before the caller's list is changed.
 */
#include "Velkin/Dimension.h"

#include "Lumora/GRep.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/AUnits.h"

RUNTIME_CLASS_IMPL(SegInPlaneRef, 1, makeADDEntry("reference", &Self::reference),
                   makeADDEntry("flipped", &Self::flipped))
RUNTIME_CLASS_IMPL(Dimension, 1, makeADDEntry("m_curve", &Self::m_curve),
                   makeADDEntry("m_witnesses", &Self::m_witnesses),
                   makeADDEntry("m_value", &Self::m_value, Measure::Place),
                   makeADDEntry("m_selfDimElementId", &Self::m_selfDimElementId),
                   makeADDEntry("m_isSizedLikeControl", &Self::m_isSizedLikeControl))

Dimension::Dimension(const ControlledDocAccess& access, ElementId viewId, Owner<GCurve> curve,
                     Arr<SegInPlaneRef> witnesses)
    : Element(access), m_curve(std::move(curve)), m_witnesses(std::move(witnesses)) {
  setOwnerDBView(viewId);
  // The parameter range of an arc is its angle, so a quarter arc gives pi / 2 whatever its radius.
  // That lets createArcSelfDim enlarge the arc without changing the value.
  if (m_curve) m_value = m_curve->getEndParams().length();
}

Owner<GRep> Dimension::generateGRep(const DBView&, bool*) const {
  auto graphics = makeOwner<GRep>();
  // The graphics take ownership of their nodes, so they get a copy and the dimension keeps its
  // curve.
  if (m_curve) graphics->attachSubNode(m_curve->copy());
  return graphics;
}

void Dimension::switchCurveElemEndRefs(ElementId curveElemId) {
  for (SegInPlaneRef& witness : m_witnesses) {
    const GeomRef& old = witness.reference;
    // Indices 0 and 1 stand for the two ends and change places through 1 - index; other indices on
    // the same curve stay. The new reference is built in full before the field that old refers to
    // is replaced.
    if (old.getElementId() == curveElemId && (old.getIndex() == 0 || old.getIndex() == 1))
      changeField(witness.reference, GeomRef(curveElemId, old.getReferenceId(), 1 - old.getIndex()));
  }
}

void Dimension::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                   ElementIdSet* weak) const {
  // Each witness is a strong parent, so losing one of two is enough to remove the dimension.
  if (strong)
    for (const SegInPlaneRef& witness : m_witnesses) strong->insert(witness.reference.getElementId());
  Element::addDeletionParents(args, strong, sets, weak);
}

namespace {
// Takes the dimension over: on failure it is destroyed and the list stays as it was. The dimension
// must have a curve, which both callers provide.
Err appendSelfDim(OwnerArr<Dimension>& dimensions, const Element& element, Owner<Dimension> dimension) {
  if (dimension->getCurve()->isDegenerate()) return ErrCode::failed;
  dimension->setTransientBeforeAddingToDocument();
  dimension->setSelfDimElementId(element.getId());
  dimensions.append(std::move(dimension));
  return ErrCode::ok;
}
}  // namespace

Err createLengthSelfDim(ADocument* document, ElementId viewId, OwnerArr<Dimension>& dimensions, const Element& element,
                        const GCurve& line, const SegInPlaneRef& start, const SegInPlaneRef& end) {
  // Only the end points of the given curve count; the dimension gets a straight line of its own
  // between them.
  return appendSelfDim(dimensions, element,
                       makeOwner<Dimension>(document, viewId, makeOwner<GLine>(line.getEnd(0), line.getEnd(1)),
                                            Arr<SegInPlaneRef>{start, end}));
}

Err createArcSelfDim(ADocument* document, ElementId viewId, OwnerArr<Dimension>& dimensions, const Element& element,
                     const GArc& arc, double offset, int centreTag) {
  // A negative offset may shrink the arc but not use it up: radius 2 with offset -2 fails, with
  // offset 0.5 the arc is drawn at 2.5.
  if (arc.getRadius() + offset <= almostZero) return ErrCode::failed;
  auto outside = makeOwner<GArc>(arc);
  outside->setRadius(arc.getRadius() + offset);
  return appendSelfDim(dimensions, element,
                       makeOwner<Dimension>(document, viewId, std::move(outside),
                                            Arr<SegInPlaneRef>{SegInPlaneRef(GeomRef(element.getId(), centreTag))}));
}

double dimOffsetSetting(int, const AUnits& units) { return units.getUniversalUnits_(1. / 32, 0.01); }
