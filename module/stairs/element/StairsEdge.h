#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/RuntimeClass.h"

class StairsElement;
struct Trf;

// An edge along which railings run, by its id and its place. One that is lost with its flight or landing stays known,
// so that the edge that is drawn there again can have its id.
struct StairsEdge {
  RUNTIME_RECORD(StairsEdge, NoBase)
 public:
  StairsEdge() = default;
  StairsEdge(const StairsElement& stairs, const GCurve& curve);

  StairsEdge copy() const;
  // How much of the longer one both have in common, from 0 to 1.
  double findShare(const StairsEdge& other) const;
  void move(const Trf& trf);  // in plan

  int m_id = -1;
  Owner<GCurve> m_flat;      // at height 0
  double m_risersBelow = 0;  // its middle height, from the bottom of the stairs
};
