#pragma once
#include "Velkin/MultiPlaneJoinData.h"

// Keeps the joined curves of a rail's path together while the user edits one. An extension or transition is cut or
// lengthened to its neighbour, or deleted when nothing is left of it; what gap remains gets a straight connector.
class Path3dRailPathMultiPlaneJoinData : public MultiPlaneJoinData {
  RUNTIME_CLASS(Path3dRailPathMultiPlaneJoinData, MultiPlaneJoinData)
 public:
  Owner<AfterExecutionCallback> makeJoinsCallback(const Arr<CDJoin>& joins) const override;
  ElementId getJoinsPath3dId() const override;
};
