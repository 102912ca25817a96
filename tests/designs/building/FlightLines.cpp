#include "designs/building/FlightLines.h"

#include "Tarvek/Vectors.h"

namespace {

// The line that runs at that distance to the left of the path. Its corners lie on the same mitre.
CurveLoop drawBeside(const Flight& flight, const std::function<double(double along)>& distance) {
  const XYZ ahead(std::cos(flight.heading), std::sin(flight.heading), 0), left(-ahead.y, ahead.x, 0);
  const double side = flight.turnsLeft ? 1 : -1;
  CurveLoop line;
  if (flight.radius > 0) {
    const XYZ from = flight.start + left * distance(0), outwards = left * -side,
              centre = flight.start + ahead * flight.leadIn - outwards * flight.radius;
    if (flight.leadIn > 0) line.append(makeOwner<GLine>(from, from + ahead * flight.leadIn));
    line.append(makeOwner<GArc>(centre, flight.radius - side * distance(0), outwards, ahead, 0,
                                (flight.length - flight.leadIn - flight.leadOut) / flight.radius));
    if (flight.leadOut > 0) {
      const XYZ top = line.last()->getEnd(1);
      line.append(makeOwner<GLine>(top, top + line.last()->unitTangent(1, true) * flight.leadOut));
    }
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

// On a line beside the path, next to the place that is such a share of the way along this.
XYZ pointBeside(const CurveLoop& path, double share, const CurveLoop& line) {
  double rest = 0;
  for (const Owner<GCurve>& curve : path.getCurveArray()) rest += share * curve->approxLength();
  int i = 0;
  while (i + 1 < path.numCurves() && rest > path.getCurveArray()[i]->approxLength())
    rest -= path.getCurveArray()[i++]->approxLength();
  return line.getCurveArray()[i]->evaluate(std::min(1., rest / path.getCurveArray()[i]->approxLength()), true);
}

CurveLoop drawLoop(const CurveLoop& loop, const Place& place) {
  CurveLoop drawn;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) drawn.append(drawCurve(*curve, place));
  drawn.updateOpenStatus();
  return drawn;
}

CurveLoop drawChain(std::initializer_list<XYZ> points) {
  CurveLoop chain;
  for (const XYZ* point = points.begin(); point + 1 != points.end(); ++point)
    chain.append(makeOwner<GLine>(point[0], point[1]));
  return chain;
}

// The inner boundary has its corner at the post, from which the risers of the winders spread.
FlightLines drawAtPost(const Flight& flight) {
  const XYZ ahead(std::cos(flight.heading), std::sin(flight.heading), 0);
  const XYZ inwards = XYZ(-ahead.y, ahead.x, 0) * (flight.turnsLeft ? 1 : -1);
  const int numStraight = flight.numTreads() - flight.numWinders, before = numStraight / 2;
  const double depth = flight.length / flight.numTreads(), width = flight.width, up = before * depth,
               on = (numStraight - before) * depth;
  const auto at = [&](double along, double across) { return flight.start + ahead * along + inwards * across; };
  const XYZ post = at(up, width / 2);
  CurveLoop inner = drawChain({at(0, width / 2), post, at(up, width / 2 + on)}),
            outer = drawChain({at(0, -width / 2), at(up + width, -width / 2), at(up + width, width / 2 + on)});
  FlightLines lines{.path = drawChain({at(0, 0), at(up + width / 2, 0), at(up + width / 2, width / 2 + on)})};
  const auto addRiser = [&](const XYZ& from, const XYZ& to) {
    lines.risers.append(flight.turnsLeft ? makeOwner<GLine>(from, to) : makeOwner<GLine>(to, from));
  };
  for (int i = 0; i < before; ++i) addRiser(at(i * depth, width / 2), at(i * depth, -width / 2));
  for (int i = 0; i <= flight.numWinders; ++i) {
    const double angle = i * pi / 2 / flight.numWinders, side = std::cos(angle), front = std::sin(angle);
    const double reach = width / std::max(side, front);
    addRiser(post, post + ahead * (front * reach) - inwards * (side * reach));
  }
  for (int i = 1; i <= numStraight - before; ++i)
    addRiser(at(up, width / 2 + i * depth), at(up + width, width / 2 + i * depth));
  lines.left = std::move(flight.turnsLeft ? inner : outer);
  lines.right = std::move(flight.turnsLeft ? outer : inner);
  return lines;
}

FlightLines drawAlongPath(const Flight& flight) {
  const auto halfWidth = [&](double along) { return (flight.width + flight.widening * along) / 2; };
  FlightLines lines{.path = drawBeside(flight, [](double) { return 0; }),
                    .left = drawBeside(flight, halfWidth),
                    .right = drawBeside(flight, [&](double along) { return -halfWidth(along); })};
  const XYZ ahead(std::cos(flight.heading), std::sin(flight.heading), 0);
  lines.left.move(ahead * (flight.skew * flight.width / 2));
  lines.right.move(ahead * (-flight.skew * flight.width / 2));
  lines.path.move(ahead * flight.hollow);  // from riser to riser
  for (int i = 0; i < flight.numRisers; ++i) {
    const double share = i / (flight.numRisers - 1.) + (i == flight.movedRiser ? flight.movedBy / flight.length : 0);
    const XYZ left = pointBeside(lines.path, share, lines.left), right = pointBeside(lines.path, share, lines.right);
    if (flight.hollow > 0)
      lines.risers.append(GArc::create3PntArc(left, (left + right) / 2 + ahead * flight.hollow, right));
    else
      lines.risers.append(makeOwner<GLine>(left, right));
  }
  return lines;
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
  FlightLines lines = flight.kind == Flight::AtPost ? drawAtPost(flight) : drawAlongPath(flight);
  for (CurveLoop* loop : {&lines.path, &lines.left, &lines.right}) *loop = drawLoop(*loop, place);
  for (Owner<GCurve>& riser : lines.risers) riser = drawCurve(*riser, place);
  return lines;
}

static CurveLoop drawStretches(XYZ from, std::span<const OutlinePiece> stretches, const Place& place) {
  CurveLoop loop;
  for (const OutlinePiece& stretch : stretches) {
    if (stretch.through)
      loop.append(drawCurve(*GArc::create3PntArc(from, *stretch.through, stretch.to), place));
    else
      loop.append(drawCurve(GLine(from, stretch.to), place));
    from = stretch.to;
  }
  loop.updateOpenStatus();
  return loop;
}

CurveLoop drawOutline(const std::vector<OutlinePiece>& outline, const Place& place) {
  return drawStretches(outline.back().to, outline, place);
}

CurveLoop drawPath(const std::vector<OutlinePiece>& path, const Place& place) {
  return drawStretches(path.front().to, std::span(path).subspan(1), place);
}
