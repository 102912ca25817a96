#pragma once
#include "frame/Keepsakes.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/RailKeepsakes.h"
#include "stairs/element/StairsEdge.h"

// What the user gave to a railing that went with its side of the stairs.
struct RailingKeepsake {
  RUNTIME_RECORD(RailingKeepsake, NoBase)
 public:
  RailingKeepsake() = default;
  RailingKeepsake(RailingKeepsake&&) = default;
  RailingKeepsake& operator=(RailingKeepsake&&) = default;
  // Tags wait at the stairs.
  RailingKeepsake(BaseRailing& lost, StairsElement& stairs);
  // To the one that was made on the same side.
  void giveTo(BaseRailing& railing, StairsElement& stairs);
  void deleteTags(const StairsElement& stairs) const;

  ElementId m_typeId;
  double m_placementOffset = 0;
  bool m_isFlipped = false;             // against the way in which a new one stands
  Arr<int> m_storeys;                   // by their keys
  Arr<RailingCurveOverrides> m_curves;  // both by the tags of the edges
  Arr<RailingCurveConnectionOverrides> m_joints;
  crs::Map<RailIndex::Enum, ContinuousRailOverride> m_railOverrides;
  crs::Map<RailIndex::Enum, RailKeepsake> m_rails;
  ParamSet m_values;  // that he entered
  RailTagsKeepsake m_tags;
  crs::Map<RailIndex::Enum, RailTagsKeepsake> m_railTags;
};

// A side of a stairs as it was before flights or landings were deleted. Until it is whole again its path may be a part
// of another one, or several. Its railings may be there, or lost with their path; a side without any gets none.
struct RailingSide {
  RUNTIME_RECORD(RailingSide, NoBase)
 public:
  RailingSide() = default;
  RailingSide(RailingSide&&) = default;
  RailingSide& operator=(RailingSide&&) = default;
  bool isEmpty() const { return m_edges.empty(); }
  bool has(const GCurve& edge) const {
    return std::ranges::count(m_edges, static_cast<int>(edge.getId()), &StairsEdge::m_id);
  }
  bool hasRailings() const { return !m_railings.empty() || !m_lost.empty(); }

  Arr<StairsEdge> m_edges;
  Arr<ElementId> m_railings;
  Arr<RailingKeepsake> m_lost;
  bool m_hasPieces = false;  // of a railing that was split; the one along a common path leaves this side out
};

// In a stairs, in the order of their edges.
class RailingSidesCell : public KeepsakesCell<RailingSidesCell, int, RailingSide> {
  RUNTIME_CLASS(RailingSidesCell, Cell)
 public:
  crs::Map<int, RailingSide>& getSidesFW() { return m_keepsakes; }
  const crs::Map<int, RailingSide>& getSides() const { return m_keepsakes; }
};
