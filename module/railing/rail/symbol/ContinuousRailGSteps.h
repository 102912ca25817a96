#pragma once
#include "Orbisk/Face.h"
#include "TolvaneDB/GeomStep.h"

// The two geometry steps of a rail's symbol.

// Sweeps the solid, and has the symbol make its outlines for plans. A sweep that fails is posted, not answered.
class ContinuousRailGStep : public GeomStep {
  RUNTIME_CLASS(ContinuousRailGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override;
  void getOrderOnlyParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
};

// Plane faces to dimension and align to, on those sides of the profile's box on which it has no straight edge.
class ContinuousRailRefsGStep : public GeomStep {
  RUNTIME_CLASS(ContinuousRailRefsGStep, GeomStep)
 public:
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;
  const OwnerArr<Face>& getRefFaces() const { return m_refFaces; }

 private:
  OwnerArr<Face> m_refFaces;
};
