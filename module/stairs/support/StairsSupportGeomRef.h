#pragma once
#include "Lumora/Pick.h"

// The support path curve of a run or landing on which a support hangs. The four lengths, in feet, are only kept.
class StairsSupportGeomRef {
  RUNTIME_RECORD(StairsSupportGeomRef, NoBase)
 public:
  StairsSupportGeomRef() = default;
  explicit StairsSupportGeomRef(GeomRef curve) : m_geomRef(std::move(curve)) {}
  StairsSupportGeomRef(ElementId component, int tag) : m_geomRef(component, tag) {}
  bool operator==(const StairsSupportGeomRef& other) const;

  const GeomRef& getGeomRef() const { return m_geomRef; }
  int getTag() const { return m_geomRef.getReferenceId(); }  // negative: none

  double getLowerExtension() const { return m_lowerExtension; }
  double getUpperExtension() const { return m_upperExtension; }
  double getLowerVerticalOffset() const { return m_lowerVerticalOffset; }
  double getUpperVerticalOffset() const { return m_upperVerticalOffset; }

 private:
  double m_lowerExtension = 0, m_upperExtension = 0, m_lowerVerticalOffset = 0, m_upperVerticalOffset = 0;
  GeomRef m_geomRef;
};
