#pragma once
#include <map>

#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/Atom.h"

class BaseRailing;

// What the balusters of a railing need to know of its top rail. The curves belong to the rail's path, so it serves one
// generation.
struct TopRailShape {
  static std::optional<TopRailShape> of(const BaseRailing& railing);  // none without a top rail
  // What it rests on: the rail and its profile, and the rail's path.
  static void appendParents(const BaseRailing& railing, Arr<Atom>& parents);
  static void appendPathParents(const BaseRailing& railing, Arr<Atom>& parents);

  Owner<CurveLoop> profile;
  double offset = 0;            // to the right of the railing's path
  OwnerArr<CurveLoop> topLine;  // from version 9; its curves have the ids of those of the path
  std::vector<const GCurve*> curvesInOrder;  // with transitions
  std::map<int, const GCurve*> curvesByTag;  // those that come from the railing's path
};
