#pragma once
#include "Orbisk/ShapeOperations.h"
#include "Orbisk/UprightBody.h"

// Puts the solids of upright bodies together from pieces of their faces.
class UprightShell {
 public:
  // A stretch of the plan over which edges run.
  struct Track {
    PlanCurve curve;
    std::size_t from, to;  // nodes of the plan
  };
  struct Bound {
    std::size_t from, to;                  // corners
    std::size_t track = SIZE_MAX;          // none for an upright one
    const HeightField* heights = nullptr;  // over the track
    bool isReversed = false;               // runs against the track
  };
  // A piece of a face, with its bounds counter-clockwise about the outward normal.
  struct Sheet {
    int source;
    const UprightBody::Cover* cover = nullptr;  // null for a wall
    PlanCurve wall;                             // on which it stands, at least in part
    bool looksUp = false;                       // for a wall see `looksAhead`
    std::vector<Bound> bounds;
    double lift = 0;  // the volume below it, negative for one that looks down
  };

  // Which of its two sides a wall shows that looks to the right of the curve: the same for all curves of its carrier.
  static bool looksAhead(const PlanCurve& curve);

  UprightShell(const std::vector<XYZ>& nodes, const std::vector<Track>& tracks)
      : m_nodes(nodes), m_tracks(tracks), m_cornersAt(nodes.size()) {}

  std::size_t cornerAt(std::size_t node, double z);
  void addSheet(Sheet sheet) { m_sheets.push_back(std::move(sheet)); }

  // Faces name their sources. None unless each edge has just two faces and each shell is the outside of a solid.
  std::optional<DerivedShape> close();

 private:
  void divideUprightBounds();

  const std::vector<XYZ>& m_nodes;
  const std::vector<Track>& m_tracks;
  std::vector<std::vector<std::size_t>> m_cornersAt;  // the nodes
  std::vector<XYZ> m_corners;
  std::vector<Sheet> m_sheets;
};
