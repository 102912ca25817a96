#pragma once
#include "Lumora/GCurve.h"
#include "Lumora/Pick.h"
#include "TolvaneDB/Element.h"

// What a witness line of a dimension, or a snap, stands on.
struct SegInPlaneRef {
  RUNTIME_RECORD(SegInPlaneRef, NoBase)
 public:
  GeomRef reference;
  bool flipped = false;

  SegInPlaneRef() = default;
  explicit SegInPlaneRef(GeomRef reference, bool flipped = false) : reference(std::move(reference)), flipped(flipped) {}
  bool operator==(const SegInPlaneRef&) const = default;
};
using GeomSegInPlaneRef = SegInPlaneRef;

// From where, and which way, a temporary dimension looks for a neighbour.
struct TempDimData {
  SegInPlaneRef from;
  XYZ direction;
  bool flag = false;
  double offset = 0;  // feet on the paper
};

// Through what the values of an element are read. Here a dimension keeps its value, so it holds nothing.
class ElementEvaluator {};

// Measures along a line or arc between witnesses. It dies with what it measures.
class Dimension : public Element {
  RUNTIME_CLASS(Dimension, Element)
 public:
  Dimension() = default;
  Dimension(const ControlledDocAccess& access, ElementId viewId, Owner<GCurve> curve, Arr<SegInPlaneRef> witnesses);

  const GCurve* getCurve() const { return m_curve.get(); }
  const Arr<SegInPlaneRef>& getWitnesses() const { return m_witnesses; }
  void switchCurveElemEndRefs(ElementId curveElemId);  // after that curve was flipped
  double getValue() const { return m_value; }          // feet along a line, radians along an arc
  // The element that it measures in itself; invalid for a dimension between elements.
  ElementId getSelfDimElementId() const { return m_selfDimElementId; }
  void setSelfDimElementId(ElementId id) { changeField(m_selfDimElementId, id); }
  // Such a text cannot be edited.
  bool isSegSizedLikeControl() const { return m_isSizedLikeControl; }
  void setSegSizedLikeControl(bool on) { changeField(m_isSizedLikeControl, on); }

  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;

 private:
  Owner<GCurve> m_curve;
  Arr<SegInPlaneRef> m_witnesses;
  double m_value = 0;
  ElementId m_selfDimElementId;
  bool m_isSizedLikeControl = false;
};

// These append a transient dimension that is in no document. They fail for a curve without length.
Err createLengthSelfDim(ADocument* document, ElementId viewId, OwnerArr<Dimension>& dimensions, const Element& element,
                        const GCurve& line, const SegInPlaneRef& start, const SegInPlaneRef& end);
// The angle of the arc, shown at the offset outside it. The tag is that of the element's face through the centre.
Err createArcSelfDim(ADocument* document, ElementId viewId, OwnerArr<Dimension>& dimensions, const Element& element,
                     const GArc& arc, double offset, int centreTag);

// How far from its element a temporary dimension of that kind lies, in feet on the paper.
double dimOffsetSetting(int setting, const AUnits& units);
