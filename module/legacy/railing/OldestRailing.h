#pragma once
#include "Orbisk/CurveLoop.h"
#include "curves/HeightProfile.h"
#include "railing/element/BaseRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "sweep/ProfileLoops.h"

class FailureDefinitionId;
class GGroup;
class Stairs_Legacy;

// What the generators 3.x and 5.1 read of a railing that has a symbol and a type. Feet.
struct OldestRailing {
  explicit OldestRailing(const BaseRailingSym& symbol);

  const BaseRailingSym& symbol;
  const BaseRailing& railing;
  const BaseRailingAttr& type;
  const Stairs_Legacy* stairs;  // null for any other host
  CurveLoop path;               // the curves of the sketch from head to tail
  Arr<HeightProfile> heights;   // one for each of them
  double sideSign;              // that of the symbol, unless the path was turned

  int version() const { return railing.getBaseRailingVersion(); }
  bool hasCurves() const;
  bool isOnTreads() const;
  bool isDescending() const;
  // Posts what is wrong; `quietly` takes the curves that hang together instead.
  Err gatherPath(bool quietly = false);
  double getBaseHeight() const;  // of its host
  // For the 5.1 generator, which from version 3 on takes the sides of the path that runs upstairs.
  void takeSides51();
  void turn();  // all stays on its side
  void computeHeights(double baseHeight);
  // The same, but a path that descends is turned first, since stairs tell their heights well only on the way up.
  void computeHeightsUpstairs(double baseHeight);
  // Level, to the right of the direction unless the railing is flipped.
  XYZ getSideOf(const XYZ& direction) const;
  // To the other side; null when the curve vanishes.
  Owner<GCurve> offset(const GCurve& curve, double distance) const;
  const CurveLoop* findRailProfile(int rail) const;  // null without a family
  ProfileBounds getRailBounds(int rail) const;
  bool hasBalustersPerTread() const;
  double getBalusterSpacing() const;  // 0: no balusters
  void postFailure(const FailureDefinitionId& failure, bool offersDeletion = false) const;
};

// Empties what a generator fills.
GGroup& beginOldestGraphics(BaseRailingSym& symbol);
// Keeps the side, for the flip control, and posts the warnings.
void finishOldestRailing(BaseRailingSym& symbol, const OldestRailing& railing);

// Between two parameters of a curve, in that order.
Owner<GCurve> copyBetweenParams(const GCurve& curve, double from, double to);

// Where balusters of that width start along a length. The first two gaps share what is left over, and the last one ends
// flush. None when they are more than any railing can take.
std::optional<std::vector<double>> layOutOldestBalusters(double length, double width, double spacing);
