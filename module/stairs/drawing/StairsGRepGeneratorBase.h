#pragma once
#include "Tarvek/DebugModes.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Owner.h"

class DBView;
class Element;
class GGroup;
class GRep;
class GenericCutterBase;
class Geometry;
class StairsCompGeomInfo;

namespace DebugModes {
extern DebugMode Stairs_SuppressDocumentation;  // on: stairs make no graphics for views
extern DebugMode Stairs_StairsUseModelIn3D;
}  // namespace DebugModes

// Makes what one view shows of a stairs or of one of its components. It serves one request and changes nothing.
//
// Outside the edit mode the stairs draws all; a component only supplies what shows while it is highlighted.
class StairsGRepGeneratorBase {
 public:
  // For a run, landing or support, whose view is borrowed.
  static Owner<StairsGRepGeneratorBase> create(const StairsCompGeomInfo& component, const DBView& view);
  StairsGRepGeneratorBase(const StairsGRepGeneratorBase&) = delete;
  virtual ~StairsGRepGeneratorBase() = default;

  const DBView& getView() const { return m_view; }
  bool isPlanView() const;  // of a floor
  bool isStairsBeingEdited() const;
  virtual bool isVisible() const { return true; }
  // None where the view shows the model as it is.
  Owner<GRep> generateGRep() const;
  ElementId getCategoryGraphicsStyle(ElementId category) const;

 protected:
  StairsGRepGeneratorBase(const DBView& view, ElementId stairsId) : m_view(view), m_stairsId(stairsId) {}

  virtual Owner<GRep> generatePlanGRep() const = 0;
  virtual Owner<GRep> generateViewKind2GRep() const;  // a plan of the ceiling
  virtual Owner<GRep> generateModelGRep(const GenericCutterBase& cutter) const = 0;

  // What the cutter leaves of a geometry, in a group that is tagged with the element, if one is given. `cut` gets the
  // geometry in that group. None without a geometry.
  Owner<GGroup> cutGeometryForView(ElementId tagFrom, const Geometry* geometry, const GenericCutterBase& cutter,
                                   ElementId category, Geometry** cut = nullptr) const;

 private:
  const DBView& m_view;
  ElementId m_stairsId;
};

// The graphics that a run, landing or support answers to a view, when it has none of its own for it.
Owner<GRep> generateComponentGRep(const StairsCompGeomInfo& component, const DBView& view, bool& isVisible);
