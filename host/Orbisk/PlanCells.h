#pragma once
#include <cstdint>

#include "Orbisk/PlanCurve.h"

// Curves in plan, divided where they meet, and the cells between them.
class PlanCells {
 public:
  static constexpr std::size_t outside = SIZE_MAX;

  struct Edge {
    PlanCurve curve;
    std::size_t from, to;                         // nodes
    std::size_t left = outside, right = outside;  // cells
  };
  // An edge as a cell has it on its left.
  struct Side {
    std::size_t edge;
    bool isReversed;
  };
  struct Cell {
    std::vector<std::vector<Side>> loops;  // the outer one first
    XYZ middle;                            // clear of its edges
  };

  // None when curves run closer together than their tolerance allows to tell.
  static std::optional<PlanCells> divide(const std::vector<PlanCurve>& curves);

  const std::vector<XYZ>& nodes() const { return m_nodes; }
  const std::vector<Edge>& edges() const { return m_edges; }
  const std::vector<Cell>& cells() const { return m_cells; }
  std::size_t nodeAt(const XYZ& point);  // made when there is none

 private:
  void addPieces(const PlanCurve& curve, std::vector<double> parts);
  std::vector<std::vector<Side>> findLoops() const;
  bool addCells();
  bool findMiddle(Cell& cell) const;
  PlanCurve curveOf(const Side& side) const;
  std::vector<PlanCurve> curvesOf(const std::vector<Side>& loop) const;

  std::vector<XYZ> m_nodes;
  std::vector<Edge> m_edges;
  std::vector<Cell> m_cells;
};
