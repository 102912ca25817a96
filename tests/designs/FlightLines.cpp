#include "designs/FlightLines.h"

#include "Tarvek/Vectors.h"

namespace {

// The line that runs at that distance to the left of the path. Its corners lie on the same mitre.
CurveLoop drawBeside(const Flight& flight, const std::function<double(double along)>& distance) {
  const XYZ ahead(std::cos(flight.heading), std::sin(flight.heading), 0), left(-ahead.y, ahead.x, 0);
  const double side = flight.turnsLeft ? 1 : -1;
  CurveLoop line;
  if (flight.radius > 0) {
    const XYZ outwards = left * -side, centre = flight.start - outwards * flight.radius;
    line.append(
        makeOwner<GArc>(centre, flight.radius - side * distance(0), outwards, ahead, 0, flight.length / flight.radius));
    return line;
  }
  const double half = flight.length / 2;
  XYZ from = flight.start + left * distance(0), on = ahead;
  if (flight.bend > 0) {
    const XYZ corner = flight.start + ahead * half, mitre = rotatePtAboutAxis(left, {}, zAxis, side * flight.bend / 2);
    on = rotatePtAboutAxis(ahead, {}, zAxis, side * flight.bend);
    const XYZ turn = corner + mitre * (distance(0.5) / std::cos(flight.bend / 2));
    line.append(makeOwner<GLine>(from, turn));
    from = turn;
    const XYZ end = corner + on * half + vecCross(zAxis, on) * distance(1);
    line.append(makeOwner<GLine>(from, end));
    return line;
  }
  line.append(makeOwner<GLine>(from, flight.start + ahead * flight.length + left * distance(1)));
  return line;
}

XYZ pointAt(const CurveLoop& line, double share) {
  double rest = 0;
  for (const Owner<GCurve>& curve : line.getCurveArray()) rest += share * curve->approxLength();
  for (const Owner<GCurve>& curve : line.getCurveArray()) {
    const double length = curve->approxLength();
    if (rest <= length || &curve == &line.getCurveArray().back())
      return curve->evaluate(std::min(1., rest / length), true);
    rest -= length;
  }
  return {};
}

CurveLoop drawLoop(const CurveLoop& loop, const Place& place) {
  CurveLoop drawn;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) drawn.append(drawCurve(*curve, place));
  drawn.updateOpenStatus();
  return drawn;
}

}  // namespace

Owner<GCurve> drawCurve(const GCurve& curve, const Place& place) {
  if (place.roundedTo == 0) {
    Owner<GCurve> exact = curve.copy();
    exact->transform(place.trf());
    return exact;
  }
  const auto at = [&](double share) { return place.draw(curve.evaluate(share, true)); };
  if (curve.curveType() == CurveType::Line) return makeOwner<GLine>(at(0), at(1));
  return GArc::create3PntArc(at(0), at(0.5), at(1));
}

FlightLines drawFlight(const Flight& flight, const Place& place) {
  const auto halfWidth = [&](double along) { return (flight.width + flight.widening * along) / 2; };
  FlightLines lines{.path = drawBeside(flight, [](double) { return 0; }),
                    .left = drawBeside(flight, halfWidth),
                    .right = drawBeside(flight, [&](double along) { return -halfWidth(along); })};
  for (int i = 0; i < flight.numRisers; ++i) {
    const double share = i / (flight.numRisers - 1.) + (i == flight.movedRiser ? flight.movedBy / flight.length : 0);
    lines.risers.append(makeOwner<GLine>(pointAt(lines.left, share), pointAt(lines.right, share)));
  }
  for (CurveLoop* loop : {&lines.path, &lines.left, &lines.right}) *loop = drawLoop(*loop, place);
  for (Owner<GCurve>& riser : lines.risers) riser = drawCurve(*riser, place);
  return lines;
}

static CurveLoop drawStretches(XYZ from, std::span<const Stretch> stretches, const Place& place) {
  CurveLoop loop;
  for (const Stretch& stretch : stretches) {
    if (stretch.through)
      loop.append(drawCurve(*GArc::create3PntArc(from, *stretch.through, stretch.to), place));
    else
      loop.append(drawCurve(GLine(from, stretch.to), place));
    from = stretch.to;
  }
  loop.updateOpenStatus();
  return loop;
}

CurveLoop drawOutline(const std::vector<Stretch>& outline, const Place& place) {
  return drawStretches(outline.back().to, outline, place);
}

CurveLoop drawPath(const std::vector<Stretch>& path, const Place& place) {
  return drawStretches(path.front().to, std::span(path).subspan(1), place);
}
