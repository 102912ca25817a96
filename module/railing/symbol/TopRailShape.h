#pragma once
#include "Tarvek/Set.h"

#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/Atom.h"

class BaseRailing;

// What the balusters of a railing need to know of its top rail.
struct TopRailShape {
  static std::optional<TopRailShape> of(const BaseRailing& railing);  // none without a top rail
  // What it rests on: the rail and its profile, and the rail's path.
  static void appendParents(const BaseRailing& railing, Arr<Atom>& parents);
  static void appendPathParents(const BaseRailing& railing, Arr<Atom>& parents);

  Owner<CurveLoop> profile;
  double offset = 0;                         // to the right of the balusters' path
  OwnerArr<CurveLoop> topLine;               // from version 9; its curves have the ids of those of the path
  OwnerArr<GCurve> curvesInOrder;            // with transitions
  crs::Map<int, Owner<GCurve>> curvesByTag;  // those that come from the railing's path
};
