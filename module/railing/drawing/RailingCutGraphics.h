#pragma once
#include <functional>

#include "Tarvek/Arr.h"
#include "Tarvek/Trf.h"

class BaseRailing;
class BaseRailingSym;
class DBView;
class DBViewPlan;
class Element;
class GGroup;
class GNode;
class GRep;
class GenericCutterBase;
class Geometry;

// What one view shows of a railing that it cuts: rails are cut, and balusters kept, dropped or cut one by one. Made for
// one drawing.
class RailingCutGraphics {
 public:
  RailingCutGraphics(const BaseRailing& railing, const BaseRailingSym& symbol, const DBView& view)
      : m_railing(railing), m_symbol(symbol), m_view(view) {}

  Owner<GRep> makeRoot() const;  // empty, in the style of the railing
  // In a section or 3D view. None while it is shown: the base representation serves.
  Owner<GRep> generateCutGrep(const GenericCutterBase& cutter, bool& shown) const;
  // In a plan, at its cut plane; a baluster that is crossed stays whole. False when nothing is left.
  bool cutAtPlanPlane(GGroup& target) const;
  // The graphics of the symbol with the balusters that are wanted, by their feet.
  Owner<GRep> makeCutRailingsGRep(const std::function<bool(const XYZ& foot)>& isWanted) const;

 private:
  OwnerArr<GNode> cutGRep(const GenericCutterBase& cutter, bool isPlan) const;
  OwnerArr<GNode> cutSymbolGInstances(const GenericCutterBase& cutter, bool keepCrossingWhole) const;
  Owner<Geometry> cutSymbolGeom(const Geometry* geometry, const GenericCutterBase& cutter, bool ofBaluster) const;
  Owner<GRep> makeSymbolGraphics(const OwnerArr<GNode>& nodes) const;
  void createViewSpecificGRep(GGroup& target, Owner<GRep> graphics, int tag, const Trf& placement) const;

  const BaseRailing& m_railing;
  const BaseRailingSym& m_symbol;
  const DBView& m_view;
};

// That of the plan region into which the railing or rail reaches, if there is exactly one; else that of the plan.
double findRailingCutElevation(const DBViewPlan& plan, const Element& element);
