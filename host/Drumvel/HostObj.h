#pragma once
#include "Tarvek/Trf.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/PickPredicate.h"

class Level;

// The layers of a floor, wall or roof, from the outside inwards.
struct CompoundStructureLayer {
  RUNTIME_RECORD(CompoundStructureLayer, NoBase)
 public:
  double width = 0;  // feet
  int function = 1;  // 1 bears the load
  ElementId materialId;
};

class CompoundStructure {
  RUNTIME_RECORD(CompoundStructure, NoBase)
 public:
  CompoundStructure() = default;
  CompoundStructure(double width, ElementId materialId) : m_layers{CompoundStructureLayer{width, 1, materialId}} {}
  const Arr<CompoundStructureLayer>& getLayers() const { return m_layers; }
  void setLayers(Arr<CompoundStructureLayer> layers) { m_layers = std::move(layers); }
  double getWidth() const;
  ElementId getStructuralMaterialId() const;  // of the first layer that bears the load

 private:
  Arr<CompoundStructureLayer> m_layers;
};

// A part of the building on which a railing can stand. It has one body, whose faces keep their ids through all edits,
// and stands at an offset from its level, with which it dies.
class HostObj : public Element {
  RUNTIME_CLASS(HostObj, Element)
 public:
  HostObj() = default;
  HostObj(const ControlledDocAccess& access, ElementId levelId);

  double getOffset() const { return m_offset; }
  void setOffset(double offset) { setField(m_offset, offset, AtomKind::redoGeometry); }
  double getReferenceElevation() const;       // level + offset
  virtual void setLevel(const Level& level);  // at the same height
  // Null without layers.
  const CompoundStructure* getCompoundStructure_() const {
    return m_structure.getLayers().empty() ? nullptr : &m_structure;
  }
  void setCompoundStructure(const CompoundStructure& structure);
  bool has3DLayers() const { return false; }

  // The frame that has gone through all its moves, at the reference elevation.
  Trf getPlacement() const;
  // Fails for what would tilt it.
  Err transform(const Trf& trf, const MovePickPredicate& moved);

  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;

 protected:
  const CompoundStructure& getStructure() const { return m_structure; }
  virtual Err buildBody(Geometry& body) const = 0;
  virtual void addBodyParents(Arr<Atom>&) const {}
  // Atoms that fire when the body is new, beside the element as a whole.
  virtual Arr<Atom> getShapeAtoms() const { return {}; }
  // For an edit of the shape that moves the host in the plan. The change is announced already.
  void movePlacement(const Trf& inPlan) { m_placement = Trf::concatTrf(inPlan, m_placement); }
  // The part of a move that lies in the plan. The change is announced already.
  virtual Err transformInPlan(const Trf& trf, const MovePickPredicate& moved) = 0;

 private:
  friend class HostObjGStep;
  double m_offset = 0;
  CompoundStructure m_structure;
  Trf m_placement;  // at height 0
};
