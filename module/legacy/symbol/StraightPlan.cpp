#include "legacy/symbol/StraightPlan.h"

#include "Tarvek/Vectors.h"
#include "Velkin/CurveElem.h"
#include "curves/DrawnCurves.h"

namespace {

XYZ footOn(const GLine& carrier, const XYZ& point) { return carrier.closestPoint(point, true).point; }

bool touch(const GLine& a, const GLine& b) {
  const auto hasEndOn = [](const GLine& line, const GLine& other) {
    return std::ranges::any_of(
        line.getEnds(), [&](const XYZ& end) { return other.closestPoint(end, false).distance <= drawingTolerance; });
  };
  return hasEndOn(a, b) || hasEndOn(b, a);
}

// Lines that go on from each other, and the line from the one end of the row to the other.
struct Row {
  std::vector<GLine*> lines;
  GLine whole;

  // The first line and those that go on from it leave the list.
  explicit Row(std::vector<GLine*>& rest) : lines{rest.front()}, whole(*rest.front()) {
    rest.erase(rest.begin());
    for (std::size_t i = 0; i < lines.size(); ++i)
      std::erase_if(rest, [&](GLine* line) {
        if (!touch(*line, *lines[i]) || !lieOnOneDrawnCarrier(*line, *lines.front())) return false;
        lines.push_back(line);
        return true;
      });
    for (const GLine* a : lines)
      for (const GLine* b : lines)
        for (const XYZ& from : a->getEnds())
          for (const XYZ& to : b->getEnds())
            if (vecDist(from, to) > whole.approxLength()) whole = GLine(from, to);
  }

  // Turns it about its middle into the direction of the longer one, or across it, if it is drawn so.
  bool follow(const Row& longer) {
    const XYZ along = longer.whole.getDirVec(), middle = whole.evaluate(0.5, true);
    for (const XYZ& meant : {along, vecCross(zAxis, along)})
      if (const int sense = findDrawnSense(whole.getDirVec(), meant, whole.approxLength())) {
        const XYZ half = meant * (sense * whole.approxLength() / 2);
        whole = GLine(middle - half, middle + half);
        return true;
      }
    return false;
  }
};

}  // namespace

std::optional<XYZ> findCrossing(const GLine& a, const GLine& b) {
  const XYZ across = vecCross(zAxis, b.getDirVec());
  const double sine = vecDot(a.getDirVec(), across);
  if (std::abs(sine) <= almostZero) return {};
  return a.getEnd(0) + a.getDirVec() * (vecDot(b.getEnd(0) - a.getEnd(0), across) / sine);
}

void StraightPlan::lay(Arr<BdryCurveInfo>& left, Arr<BdryCurveInfo>& right) {
  std::vector<GLine*> lines;
  const auto add = [&](ElementId id, const GCurve* curve) {
    if (const auto* line = as<GLine>(curve)) lines.push_back(&m_carriers.emplace(id, *line).first->second);
  };
  for (const auto* chain : {&left, &right})
    for (const BdryCurveInfo& piece : *chain) add(piece.m_id, piece.m_pCurve.get());
  for (const CurveElem* riser : m_risers) add(riser->getId(), riser->getGeomCurve());

  std::ranges::stable_sort(lines, std::greater(), [](const GLine* line) { return line->approxLength(); });
  std::vector<Row> rows;
  while (!lines.empty()) rows.emplace_back(lines);
  std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.whole.approxLength(); });
  for (auto row = rows.begin(); row != rows.end(); ++row) {
    std::find_if(rows.begin(), row, [&](const Row& longer) { return row->follow(longer); });
    for (GLine* line : row->lines)
      line->setEnds(footOn(row->whole, line->getEnd(0)), footOn(row->whole, line->getEnd(1)));
  }
  joinOnCarriers(left);
  joinOnCarriers(right);
}

Owner<GCurve> StraightPlan::straighten(const CurveElem& riser) const {
  Owner<GCurve> curve = riser.getGeomCurve()->copy();
  const auto* line = as<GLine>(curve.get());
  const auto carrier = m_carriers.find(riser.getId());
  if (!line || carrier == m_carriers.end()) return curve;
  std::array ends{footOn(carrier->second, line->getEnd(0)), footOn(carrier->second, line->getEnd(1))};
  for (const std::size_t end : {0u, 1u})
    for (const Corner& corner : m_corners)
      if (coincideInPlan(corner.drawn, line->getEnd(static_cast<int>(end)))) ends[end] = corner.now;
  const XYZ middle = line->evaluate(0.5, true), drawn = line->getDirVec(), meant = asUnitOrZero(ends[1] - ends[0]);
  const XYZ shift = (ends[0] + ends[1]) / 2 - middle;
  if (vecLength(shift) <= almostZero && vecDist(drawn, meant) <= almostZero) return curve;
  Trf turn;  // which keeps the parameters
  turn.setToRotationAtPoint(middle, zAxis, std::atan2(vecCross2d(drawn, meant), vecDot(drawn, meant)));
  curve->transform(turn);
  curve->move(shift);
  return curve;
}

// The pieces stand from the far end back to the start. An arc keeps its ends.
void StraightPlan::joinOnCarriers(Arr<BdryCurveInfo>& chain) {
  const auto carrierOf = [&](int i) -> const GLine* {
    const auto found = chain.isValidIndex(i) ? m_carriers.find(chain[i].m_id) : m_carriers.end();
    return found == m_carriers.end() ? nullptr : &found->second;
  };
  std::vector<XYZ> corners;
  for (int i = 0; i <= chain.count(); ++i) {
    const XYZ drawn = i < chain.count() ? chain[i].m_pCurve->getEnd(1) : chain[i - 1].m_pCurve->getEnd(0);
    const bool isAtArc = i > 0 && i < chain.count() && !(carrierOf(i) && carrierOf(i - 1));
    corners.push_back(isAtArc ? drawn : findCorner(drawn, carrierOf(i), carrierOf(i - 1)));
    m_corners.push_back({drawn, corners.back()});
  }
  for (int i = 0; i < chain.count(); ++i) {
    const std::size_t top = static_cast<std::size_t>(i), foot = top + 1;
    const auto [start, end] = chain[i].m_pCurve->getEnds();
    if (carrierOf(i) && std::max(vecDist(start, corners[foot]), vecDist(end, corners[top])) > almostZero)
      chain[i].setCurve(GLine(corners[foot], corners[top]));
  }
}

// Between lines on one carrier, and at the end of a chain, a riser may mark the place.
XYZ StraightPlan::findCorner(const XYZ& drawn, const GLine* before, const GLine* after) const {
  const auto isNear = [&](const std::optional<XYZ>& point) {
    return point && vecDist(*point, drawn) <= 2 * drawingTolerance;
  };
  if (before && after)
    if (const auto corner = findCrossing(*before, *after); isNear(corner)) return *corner;
  const GLine* line = before ? before : after;
  if (!line) return drawn;
  for (const CurveElem* riser : m_risers) {
    const auto carrier = m_carriers.find(riser->getId());
    if (carrier == m_carriers.end() || carrier->second.closestPoint(drawn, false).distance > drawingTolerance) continue;
    if (const auto corner = findCrossing(*line, carrier->second); isNear(corner)) return *corner;
  }
  return footOn(*line, drawn);
}
