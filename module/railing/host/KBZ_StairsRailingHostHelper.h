#pragma once
#include "railing/host/StairsRailingHostHelper.h"

// The helper of a component stairs as a whole.
class KBZ_StairsRailingHostHelper : public StairsRailingHostHelper {
 public:
  explicit KBZ_StairsRailingHostHelper(const Element& host) : StairsRailingHostHelper(&host) {}

  HostType getHostType() const override { return {HostKind::Stairs}; }
  StairsElement* getStairsElement() const override;  // null after a debug warning
  bool isHostInEditMode() const override;
  void addHostParents(Arr<Atom>& parents, const BaseRailing& railing) const override;
  void registerRailing(const BaseRailing& railing) override;
  void unregisterRailing(const BaseRailing& railing) override;
  double getHostHeight() const override;

  int getRailingPaths(Arr<bool>* flags, bool version8) const override;
  OwnerArr<GCurve> getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos, bool version8) const override;
  // The railing path that the flat curves follow, or -1. Its curves come as getBoundaryCurveInfos gives them.
  int findRailingPathIndex(const Arr<const GCurve*>& curves, OwnerArr<GCurve>* pathCurves, bool eitherDirection) const;

  Err getNumFlights(int& count) const override;
  Err getNumInstances(int& count) const override;
  Trf getFlightTransform(int flightIndex) const override;
};
