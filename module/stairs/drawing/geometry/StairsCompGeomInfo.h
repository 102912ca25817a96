#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "TolvaneDB/DocAccess.h"

class CurveLoop;
class GRep;
class Geometry;
class StairsRunAndLanding;
class SupportGeomInfo;

// A read-only view of what was computed for a run, landing or support. It is made for one task, points to its element
// and must not outlive the call that made it.
class StairsCompGeomInfo {
 public:
  explicit StairsCompGeomInfo(const Element& element) : m_element(element) {}
  StairsCompGeomInfo(const StairsCompGeomInfo&) = delete;
  virtual ~StairsCompGeomInfo() = default;

  const Element& getElement() const { return m_element; }
  ElementId getElementId() const;
  ControlledDocAccess getDocAccess() const;
  const GRep* getGRep() const;
  virtual ElementId getStairsId() const = 0;
  virtual ElementId getTriserSymbolId() const { return invalidElementId; }

  // Copies of the treads and risers, of the element's own solid, and of both; the first two may be missing.
  virtual Owner<Geometry> getTriserGeometry() const;
  Owner<Geometry> getSupportGeometry() const;
  virtual Owner<Geometry> copyGeometry() const;
  // Closed and counter-clockwise in plan, with the closed supports at the sides.
  virtual Owner<CurveLoop> getOutlineLoops() const = 0;

 private:
  const Element& m_element;
};
using IStairsCompGeomInfo = StairsCompGeomInfo;

// What the views of runs and landings share.
class RunAndLandingGeomInfo : public StairsCompGeomInfo {
 public:
  explicit RunAndLandingGeomInfo(const StairsRunAndLanding& component);

  ElementId getStairsId() const override;
  ElementId getTriserSymbolId() const override;
  Owner<Geometry> getTriserGeometry() const override;
  Owner<Geometry> copyGeometry() const override;

  bool hasTread() const;
  bool hasMonolithicSupport() const;
  ElementId getTreadMaterialId() const;
  ElementId getFillerMaterialId() const;
  Arr<ElementId> getLogicJoinedElemIds() const;

 protected:
  // Of the supports along a support path that are closed on top.
  OwnerArr<SupportGeomInfo> viewClosedSupports(const CurveLoop* path) const;

 private:
  const StairsRunAndLanding& m_component;
};

template <class View>
Arr<const View*> borrowViews(const OwnerArr<View>& views) {
  Arr<const View*> borrowed;
  for (const Owner<View>& view : views) borrowed.append(view.get());
  return borrowed;
}

template <class View>
const View* findViewOf(const OwnerArr<View>& views, ElementId id) {
  for (const Owner<View>& view : views)
    if (view->getElementId() == id) return view.get();
  return nullptr;
}
