#include <cmath>

#include "Tarvek/Numbers.h"
#include "Tarvek/Outline.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/AUnits.h"
#include "designs/building/Design.h"

// The shapes that designs take, each drawn from ranges of ordinary building practice. To add one, write a function that
// appends its flights and give it a row in the table below.

namespace {

double anyGap(Dice& dice) { return dice.oneIn(2) ? 0 : dice.metres(0.05, 0.8); }
int anySide(Dice& dice) { return dice.oneIn(2) ? 1 : -1; }

// Goes up the stairs in plan and leaves flights behind.
class Walk {
 public:
  Walk(Design& design, Dice& dice) : m_design(design), m_dice(dice) {}

  // Straight ones end where the walk goes on.
  Flight& flight(int numRisers, Flight::Kind kind = Flight::Straight) {
    Flight& next = m_design.flights.emplace_back();
    next.kind = kind;
    next.start = m_place;
    next.heading = m_heading;
    next.numRisers = numRisers;
    next.width = m_width;
    next.turnsLeft = m_dice.oneIn(2);
    if (kind == Flight::Straight && m_design.element == Design::Stairs) {
      next.beginsWithRiser = !m_dice.oneIn(6);
      next.endsWithRiser = !m_dice.oneIn(6);
      if (m_design.construction.notch > 0)
        (m_design.flights.size() > 1 ? next.beginsWithRiser : next.endsWithRiser) = false;
    }
    next.length = (m_design.element == Design::Ramp ? numRisers : next.numTreads()) * m_design.treadDepth;
    if (kind == Flight::Straight) m_place += ahead() * next.length;
    return next;
  }
  void setWidth(double width) { m_width = width; }  // before the first flight
  // Over a landing, to the left for positive angles. Its inner edge leads so far ahead, then so far on in the new
  // direction; a stairs that turns back has a well.
  void turn(double angle, double before, double after, double well = 0, double nextWidth = 0) {
    const double side = angle < 0 ? -1 : 1;
    const XYZ innerCorner = m_place + left() * (side * (m_width / 2 + well)) + ahead() * before;
    m_heading += angle;
    if (nextWidth > 0) m_width = nextWidth;
    m_place = innerCorner + ahead() * after - left() * (side * m_width / 2);
  }
  void stepAside(double toLeft) { m_place += left() * toLeft; }
  // On from the end of a round flight, whose treads are as deep along their chords.
  void goRound(const Flight& flight) {
    const double side = flight.turnsLeft ? 1 : -1, tread = flight.length / flight.numTreads();
    m_place += left() * (side * flight.radius);
    m_heading += side * flight.numTreads() * 2 * std::asin(tread / 2 / flight.radius);
    m_place -= left() * (side * flight.radius);
  }
  XYZ at(double along, double across) const { return m_place + ahead() * along + left() * across; }
  double width() const { return m_width; }

 private:
  XYZ ahead() const { return {std::cos(m_heading), std::sin(m_heading), 0}; }
  XYZ left() const { return {-std::sin(m_heading), std::cos(m_heading), 0}; }

  Design& m_design;
  Dice& m_dice;
  XYZ m_place;
  double m_heading = 0;
  double m_width = m_dice.metres(0.8, 2);
};

void drawStraight(Design& design, Dice& dice) { Walk(design, dice).flight(design.numRisers); }

void drawTwoInLine(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2 + dice.pick(5) - 2;
  walk.flight(first);
  walk.turn(0, dice.metres(0.8, 2), 0);
  walk.flight(design.numRisers - first);
}

// Two flights about a corner.
void drawAngled(Design& design, Dice& dice, double angle) {
  Walk walk(design, dice);
  const int first = 3 + dice.pick(design.numRisers - 6);
  walk.flight(first);
  walk.turn(anySide(dice) * angle, anyGap(dice), anyGap(dice));
  walk.flight(design.numRisers - first);
}
void drawL(Design& design, Dice& dice) { drawAngled(design, dice, pi / 2); }
void drawTurn(Design& design, Dice& dice) {
  const double degrees = dice.oneIn(2) ? dice.oneOf({15, 30, 45, 60, 120, 135, 150}) : dice.between(15, 150);
  drawAngled(design, dice, degrees * pi / 180);
}

void drawU(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2 + dice.pick(3) - 1;
  walk.flight(first);
  // Without a well, the boundaries of an older one would lie on each other. Two stringers with railings stand side by
  // side in it.
  const double well = design.railing.isOnStringers       ? dice.metres(0.05, 0.6) + 2 * design.construction.supportWidth
                      : design.element == Design::Stairs ? anyGap(dice)
                                                         : dice.metres(0.05, 0.8);
  walk.turn(anySide(dice) * pi, well > 0 ? anyGap(dice) : 0, 0, well);
  walk.flight(design.numRisers - first);
}

// Of concrete, whose notches or undersides reach farther into the landing than the flights are apart.
void drawNarrowWell(Design& design, Dice& dice) {
  Construction& with = design.construction;
  with.method = dice.oneOf({Construction::CastSmooth, Construction::CastStepped, Construction::Precast});
  with.left = with.right = Construction::None;
  with.numMiddleSupports = 0;
  if (design.element == Design::Stairs && with.method == Construction::Precast) with.notch = dice.metres(0.05, 0.2);
  drawU(design, dice);
  XYZ& foot = design.flights[1].start;  // the first flight leads up along the X axis
  foot.y = std::copysign(design.flights[1].width + dice.metres(0.005, 0.15), foot.y);
}

void drawThreeFlights(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int outer = design.numRisers / 3, side = anySide(dice);
  for (const int numRisers : {outer, design.numRisers - 2 * outer, outer}) {
    if (!design.flights.empty()) {
      const int turn = dice.oneIn(4) ? -side : side;
      walk.turn(turn * pi / 2, anyGap(dice), anyGap(dice));
    }
    walk.flight(numRisers);
  }
}

void drawThreeWidths(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int each = design.numRisers / 3, side = anySide(dice);
  for (const int numRisers : {each, each, design.numRisers - 2 * each}) {
    if (!design.flights.empty()) walk.turn(side * pi / 2, anyGap(dice), anyGap(dice), 0, dice.metres(0.8, 1.8));
    walk.flight(numRisers);
  }
}

// Any angle up to a square one at each corner, any width for each flight. Landings in sharper turns may be refused.
void drawFan(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int each = design.numRisers / 3;
  for (const int numRisers : {each, each, design.numRisers - 2 * each}) {
    const double degrees = dice.oneIn(2) ? dice.oneOf({30., 45., 60., 90.}) : dice.between(20, 90);
    if (!design.flights.empty())
      walk.turn(anySide(dice) * degrees * pi / 180, anyGap(dice), anyGap(dice), 0, dice.metres(0.8, 1.8));
    walk.flight(numRisers);
  }
}

// The upper flight begins further left or right.
void drawAside(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2;
  walk.flight(first);
  walk.turn(0, dice.metres(0.9, 2), 0, 0, dice.metres(0.8, 1.8));
  walk.stepAside(dice.metres(-1, 1));
  walk.flight(design.numRisers - first);
}

// The fifth flight lies above the first.
void drawRoundWell(Design& design, Dice& dice) {
  const int numFlights = 5 + dice.pick(2), each = 4 + dice.pick(4), side = anySide(dice);
  design.numRisers = numFlights * each;
  design.height = design.numRisers * dice.metres(0.16, 0.18);
  Walk walk(design, dice);
  const double gap = anyGap(dice);
  for (int i = 0; i < numFlights; ++i) {
    if (i > 0) walk.turn(side * pi / 2, gap, gap);
    walk.flight(each);
  }
}

// A corner or a turn back as hands and old walls have it.
void drawAskew(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2 + dice.pick(5) - 2;
  const double askew = dice.oneOf({0.005, 0.05, 0.2, 1.5}) * pi / 180;
  walk.flight(first);
  if (dice.oneIn(2))
    walk.turn(anySide(dice) * (pi / 2 - askew), anyGap(dice), anyGap(dice));
  else
    walk.turn(anySide(dice) * (pi - askew), 0, 0, dice.metres(0.05, 0.5));
  walk.flight(design.numRisers - first);
}

void drawClosedU(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2 + dice.pick(5) - 2;
  walk.flight(first);
  walk.turn(anySide(dice) * pi, 0, 0);
  walk.flight(design.numRisers - first);
}

// From the landing two equal arms lead on, to the sides or back on both sides of the first flight. What lies between
// them is a left side of one and a right side of the other.
void drawBranched(Design& design, Dice& dice) {
  design.construction.right = design.construction.left;
  Walk walk(design, dice);
  const int first = 3 + dice.pick(design.numRisers - 6);
  const double arm = dice.metres(0.8, 1.5), gap = anyGap(dice), well = dice.metres(0.05, 0.5);
  const bool turnsBack = dice.oneIn(2);
  walk.flight(first);
  std::vector<OutlinePiece> outline;
  if (turnsBack) {
    const double side = walk.width() / 2 + well + arm, depth = std::max(arm, walk.width());
    outline = {{walk.at(0, -side)}, {walk.at(depth, -side)}, {walk.at(depth, side)}, {walk.at(0, side)}};
  }
  for (const int side : {1, -1}) {
    Walk branch = walk;
    branch.turn(side * (turnsBack ? pi : pi / 2), turnsBack ? 0 : gap, 0, turnsBack ? well : 0, arm);
    Flight& flight = branch.flight(design.numRisers - first);
    flight.landing = outline;
    flight.isOtherArm = side < 0;
  }
}

// Each flight turns back on the same side, so every second one lies above another.
void drawStacked(Design& design, Dice& dice) {
  const int numFlights = 3 + dice.pick(3), each = 7 + dice.pick(3), side = anySide(dice);
  design.numRisers = numFlights * each + dice.pick(3);
  design.height = design.numRisers * dice.metres(0.16, 0.19);
  Walk walk(design, dice);
  const double well = anyGap(dice);
  for (int i = 1; i < numFlights; ++i) {
    walk.flight(each);
    walk.turn(side * pi, 0, 0, well);
  }
  walk.flight(design.numRisers - each * (numFlights - 1));
}

// -- Flights of different kinds and widths

double roundRadius(const Flight& flight, const Construction& with, Dice& dice) {
  // From a thin post to a wide well, and not so far round that heads meet the treads above.
  double well = dice.metres(0.05, dice.oneIn(2) ? 0.3 : 2);
  // A stringer on the inner side has its width before the axis.
  if (with.left == Construction::Stringer || with.right == Construction::Stringer)
    well = std::max(well, with.supportWidth * 1.02);
  return std::max(well + flight.width / 2, flight.length / (3 * pi) * 1.01);
}

void drawMixed(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const auto widthOf = [&](Flight::Kind kind) { return dice.metres(0.8, kind == Flight::LWinder ? 1.2 : 1.6); };
  const auto lower = dice.oneOf({Flight::Straight, Flight::Straight, Flight::LWinder});
  const bool hasRoomForWinder = lower != Flight::LWinder || design.numRisers >= 16;
  const auto upper =
      dice.oneOf({Flight::Straight, Flight::Round, hasRoomForWinder ? Flight::LWinder : Flight::Straight});
  const int most = lower == upper ? design.numRisers / 2 : design.numRisers / 3,
            first = lower == Flight::LWinder ? design.numRisers - most : most;
  walk.setWidth(widthOf(lower));
  walk.flight(first, lower).isPlacedByTop = lower == Flight::LWinder;
  const double width = widthOf(upper);
  if (dice.oneIn(2))
    walk.turn(0, dice.metres(0.8, 2), 0, 0, width);
  else
    walk.turn(anySide(dice) * pi / 2, anyGap(dice), anyGap(dice), 0, width);
  Flight& last = walk.flight(design.numRisers - first, upper);
  if (upper == Flight::Round) last.radius = roundRadius(last, design.construction, dice);
}

// -- Drawn landings

void drawFlaringLanding(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2;
  walk.flight(first);
  const double depth = dice.metres(0.9, 2), side = walk.width() / 2, flare = dice.metres(0.1, 0.8);
  const std::vector<OutlinePiece> outline{
      {walk.at(0, -side)},    {walk.at(depth / 2, -side - flare)}, {walk.at(depth, -side)},
      {walk.at(depth, side)}, {walk.at(depth / 2, side + flare)},  {walk.at(0, side)}};
  walk.turn(0, depth, 0);
  walk.flight(design.numRisers - first).landing = outline;
}

// It reaches beyond the flights, which may differ in width.
void drawWideLanding(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2, side = anySide(dice);
  const bool turnsBack = dice.oneIn(2);
  const double margin = dice.oneIn(2) ? 0 : dice.metres(0.05, 0.3), next = dice.metres(0.8, 1.8);
  const double well = turnsBack ? anyGap(dice) : 0;
  walk.flight(first);
  const double near = -side * (walk.width() / 2 + margin),
               far = side * (walk.width() / 2 + (turnsBack ? well + next + margin : 0)),
               depth = margin + (turnsBack ? std::max(walk.width(), next) : next);
  const std::vector<OutlinePiece> outline{
      {walk.at(0, near)}, {walk.at(depth, near)}, {walk.at(depth, far)}, {walk.at(0, far)}};
  walk.turn(side * (turnsBack ? pi : pi / 2), 0, 0, well, next);
  walk.flight(design.numRisers - first).landing = outline;
}

void drawHalfRoundLanding(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2, side = anySide(dice);
  const double well = dice.metres(0.05, 0.6), width = walk.width(), radius = width + well / 2;
  walk.flight(first);
  const XYZ from = walk.at(0, -side * width / 2), to = walk.at(0, side * (width * 1.5 + well));
  const XYZ through = walk.at(radius, side * (width + well) / 2);
  walk.turn(side * pi, 0, 0, well);
  walk.flight(design.numRisers - first).landing = {{from}, {to, through}};
}

// -- Single flights that turn or widen

void drawSpiral(Design& design, Dice& dice) {
  Flight& flight = Walk(design, dice).flight(design.numRisers, Flight::Round);
  flight.radius = roundRadius(flight, design.construction, dice);
}

// It ends on a landing, from which a straight flight goes on.
void drawSpiralToLanding(Design& design, Dice& dice) {
  Walk walk(design, dice);
  walk.setWidth(dice.metres(0.8, 1.3));
  const int first = design.numRisers * 2 / 3;
  Flight& round = walk.flight(first, Flight::Round);
  round.radius = std::max(round.width / 2 + dice.metres(0.2, 1.5), round.length / (1.6 * pi));
  walk.goRound(round);
  walk.turn(0, dice.metres(0.8, 1.5), 0);
  walk.flight(design.numRisers - first);
}

void drawWinder(Design& design, Dice& dice, Flight::Kind kind) {
  Flight& flight = Walk(design, dice).flight(design.numRisers, kind);
  flight.width = dice.metres(0.8, 1.2);
  flight.isSinglePoint = dice.oneIn(3);
  // A U of evenly narrowing treads finds no room on shorter legs. One of few treads to one point has only one parallel
  // tread before a wide turn, in place of the two that the tool wants.
  if (kind == Flight::UWinder && !flight.isSinglePoint)
    flight.width = std::min(flight.width, flight.length / 3.8);
  else if (kind == Flight::UWinder && flight.numTreads() < 15)
    flight.width = std::min(flight.width, design.treadDepth * 3.86);
  if (!flight.isSinglePoint && dice.oneIn(2)) flight.innerFillet = dice.metres(0.1, 0.2);
}
void drawLWinder(Design& design, Dice& dice) { drawWinder(design, dice, Flight::LWinder); }
void drawUWinder(Design& design, Dice& dice) { drawWinder(design, dice, Flight::UWinder); }

// It turns by other angles than a right one. Evenly narrowing treads lean the wrong way in a gentle corner, which the
// system refuses, and find no room in a sharp one.
void drawAngledWinder(Design& design, Dice& dice) {
  const auto kind = dice.oneIn(2) ? Flight::LWinder : Flight::UWinder;
  drawWinder(design, dice, kind);
  Flight& flight = design.flights[0];
  const double least = flight.isSinglePoint ? 45 : 65, most = kind == Flight::UWinder ? 90
                                                              : flight.isSinglePoint  ? 135
                                                                                      : 120;
  flight.bend = (dice.oneIn(2) ? std::max(dice.oneOf({45., 60., 75.}), least) : dice.between(least, most)) * pi / 180;
  flight.innerFillet = 0;
}

// Its legs were laid out for balanced treads. Those for one point may be too short for these.
void drawRestyledWinder(Design& design, Dice& dice) {
  dice.oneOf({drawLWinder, drawUWinder, drawUWinder, drawAngledWinder})(design, dice);
  Flight& flight = design.flights[0];
  flight.isRestyled = !flight.isSinglePoint;
  flight.isSinglePoint = true;
}

// A straight flight leads to a winder, or from it.
void drawWinderByNosings(Design& design, Dice& dice) {
  design.construction.measuresWindersByNosings = true;
  design.construction.nosing = std::max(design.construction.nosing, dice.metres(0.01, 0.04));
  Walk walk(design, dice);
  walk.setWidth(dice.metres(0.8, 1.2));
  const int straight = 3 + dice.pick(design.numRisers / 3 - 2);
  const bool isFirst = dice.oneIn(2);
  if (isFirst)
    walk.flight(straight);
  else
    walk.flight(design.numRisers - straight, Flight::LWinder).isPlacedByTop = true;
  walk.turn(0, dice.metres(0.8, 1.5), 0);
  isFirst ? walk.flight(design.numRisers - straight, Flight::LWinder) : walk.flight(straight);
}

void drawFlaring(Design& design, Dice& dice) {
  Walk(design, dice).flight(design.numRisers, Flight::Flaring).widening = dice.metres(-0.5, 0.5);
}

void drawBent(Design& design, Dice& dice) {
  Walk(design, dice).flight(design.numRisers, Flight::Bent).bend = dice.between(10, 45) * pi / 180;
}
void drawCorner(Design& design, Dice& dice) { Walk(design, dice).flight(design.numRisers, Flight::Bent).bend = pi / 2; }

void drawAtPost(Design& design, Dice& dice) {
  Flight& flight = Walk(design, dice).flight(design.numRisers, Flight::AtPost);
  flight.width = dice.metres(0.8, 1.2);
  flight.numWinders = 2 + dice.pick(4);
}

// Risers that run aslant over the flight, or bend up the stairs.
void drawOddRisers(Design& design, Dice& dice) {
  Flight& flight = Walk(design, dice).flight(design.numRisers, Flight::Flaring);
  if (dice.oneIn(2))
    flight.skew = anySide(dice) * dice.between(0.05, 0.4);
  else
    flight.hollow = flight.width * dice.between(0.05, 0.25);
}

void drawConverted(Design& design, Dice& dice) {
  dice.oneOf({drawSpiral, drawLWinder, drawUWinder})(design, dice);
  Flight& flight = design.flights[0];
  flight.isConverted = true;
  // The turns of a longer spiral would lie on each other. Its treads are as deep along their chords.
  if (flight.kind == Flight::Round) flight.radius = std::max(flight.radius, flight.length / twoPi * 1.03);
}

void drawCurved(Design& design, Dice& dice) {
  Flight& flight = Walk(design, dice).flight(design.numRisers, Flight::DrawnRound);
  flight.radius = std::max(flight.width / 2 + dice.metres(0.5, 4), flight.length / 5);  // lines do not cross
}

// Its walls are straight before the arc, behind it or on both sides.
void drawStraightAndRound(Design& design, Dice& dice) {
  drawCurved(design, dice);
  Flight& flight = design.flights[0];
  const int parts = 1 + dice.pick(3);
  if (parts & 1) flight.leadIn = flight.length * dice.between(0.2, 0.4);
  if (parts & 2) flight.leadOut = flight.length * dice.between(0.2, 0.4);
}

// -- Railings

void drawTwoBalusters(Design& design, Dice& dice) {
  dice.oneIn(2) ? drawL(design, dice) : drawU(design, dice);
  design.railing.exists = true;
  design.railing.balustersPerTread = 0;
  design.railing.secondSpacing = dice.metres(0.05, 0.3);
}

void drawPlainRails(Design& design, Dice& dice) {
  dice.oneOf({drawStraight, drawL, drawU, drawSpiral})(design, dice);
  design.railing.exists = true;
  design.railing.numPlainRails = 1 + dice.pick(3);
}

// Beside the treads, on stringers that are slim or as wide as walls.
void drawOnStringers(Design& design, Dice& dice) {
  Construction& with = design.construction;
  with.method = Construction::Assembled;
  with.left = with.right = Construction::Stringer;
  if (with.treadThickness == 0) with.treadThickness = dice.metres(0.02, 0.06);
  if (dice.oneIn(3)) with.supportWidth = dice.metres(0.08, 0.2);
  design.railing.exists = design.railing.isOnStringers = true;
  dice.oneOf({drawStraight, drawTwoInLine, drawL, drawU, drawThreeFlights, drawSpiral, drawLWinder})(design, dice);
  // About a thinner post the inner stringer is so steep that it hides the rail.
  const double narrowestWell = with.supportWidth + dice.metres(0.2, 0.4);
  for (Flight& flight : design.flights)
    if (flight.kind == Flight::Round) flight.radius = std::max(flight.radius, flight.width / 2 + narrowestWell);
}

// Somebody draws a railing by hand along a flight, or along the outer edges of a landing where the stairs turns back.
void drawDrawnRailing(Design& design, Dice& dice) {
  constexpr double byHand = 0.002;  // feet, which nobody sees
  dice.oneOf({drawStraight, drawL, drawU, drawStacked, drawStacked})(design, dice);
  design.railing.exists = true;
  DrawnRailing railing;
  railing.flight = dice.pick(std::ssize(design.flights));
  const Flight& flight = design.flights[static_cast<std::size_t>(railing.flight)];
  const XYZ ahead(std::cos(flight.heading), std::sin(flight.heading), 0), left(-ahead.y, ahead.x, 0);
  const auto at = [&](double along, double across) {
    return OutlinePiece{flight.start + ahead * along + left * across};
  };
  const double inset = dice.oneIn(2) ? 0 : dice.metres(0, 0.1), edge = flight.width / 2;
  const Flight* before = railing.flight > 0 ? &flight - 1 : nullptr;
  const bool turnsBack = before && vecDot(ahead, XYZ(std::cos(before->heading), std::sin(before->heading), 0)) < -0.9;
  if (turnsBack && dice.oneIn(2)) {
    railing.isOnLanding = true;
    const XYZ over = before->start - flight.start;
    const double other = vecDot(over, left), side = other > 0 ? 1 : -1, depth = flight.width - inset;
    railing.path = {at(0, -side * (edge - inset)), at(-depth, -side * (edge - inset)),
                    at(-depth, other + side * (edge - inset)), at(0, other + side * (edge - inset))};
  } else {
    const double side = anySide(dice);
    const auto aside = [&] { return inset + (dice.oneIn(2) ? 0 : dice.between(-byHand, byHand)); };
    railing.path = {at(0, side * (edge - aside())), at(flight.length, side * (edge - aside()))};
  }
  railing.host = dice.oneIn(3) ? DrawnRailing::WholeStairs : DrawnRailing::FlightOrLanding;
  design.drawnRailings = {railing};
}

// On the ground, without a stairs: it turns, goes straight on and follows an arc.
void drawFreeRailing(Design& design, Dice& dice) {
  design.element = Design::RailingsOnly;
  design.railing.exists = true;
  XYZ place;
  double heading = 0;
  DrawnRailing railing{.path = {{place}}};
  for (int rest = 2 + dice.pick(4); rest > 0; --rest) {
    const double length = dice.metres(0.5, 4);
    const XYZ ahead(std::cos(heading), std::sin(heading), 0), left(-ahead.y, ahead.x, 0);
    if (dice.oneIn(4)) {
      const double side = anySide(dice);  // a quarter of a circle
      const XYZ centre = place + left * (side * length);
      railing.path.push_back({centre + ahead * length, centre + (ahead - left * side) * (length / std::sqrt(2))});
      heading += side * pi / 2;
    } else {
      railing.path.push_back({place + ahead * length});
    }
    place = railing.path.back().to;
    heading += dice.oneOf({0., 0., pi / 6, -pi / 4, pi / 2, -pi / 2});
  }
  design.drawnRailings = {railing};
}

// -- Older stairs and ramps, in the shapes of the others. A sketch has no room for a second turn.

void drawArc(Design& design, Dice& dice) {
  Flight& flight = Walk(design, dice).flight(design.numRisers, Flight::Round);
  flight.radius = std::max(flight.width / 2 + dice.metres(0.1, 4), flight.length / 5);
}

// Two to four flights, straight on, round a corner or back, each touching the one before or apart. Where they come back
// to earlier ones it begins anew.
void drawWalk(Design& design, Dice& dice) {
  constexpr double touching = 0.01, aside = 0.3;
  const int numFlights = 2 + dice.pick(3);
  const auto gap = [&] { return dice.oneIn(2) ? 0 : dice.metres(0.05, 1); };
  for (bool isClear = false; !isClear;) {
    isClear = true;
    design.flights.clear();
    Walk walk(design, dice);
    std::vector<Outline> taken;
    Outline space;
    const auto cover = [&](double ahead) {
      for (const double side : {-0.5, 0.5}) space.grow(atHeight(walk.at(ahead, side * walk.width()), side));
    };
    const auto take = [&] {
      for (std::size_t i = 0; i < taken.size(); ++i)
        isClear = isClear && !taken[i].intersects(space, i + 2 < taken.size() ? aside : -touching);
      taken.push_back(std::exchange(space, {}));
    };
    for (int i = 0; i < numFlights; ++i) {
      if (i > 0) {
        const int corners = dice.pick(5) - 2;
        cover(0);
        if (std::abs(corners) == 2) cover(walk.width());
        if (corners == 0)
          walk.turn(0, dice.metres(0.8, 2), 0);
        else if (std::abs(corners) == 1)
          walk.turn(corners * pi / 2, gap(), gap());
        else
          walk.turn(corners * pi / 2, 0, 0, gap());
        cover(0);
        take();
      }
      cover(0);
      walk.flight(design.numRisers * (i + 1) / numFlights - design.numRisers * i / numFlights);
      cover(0);
      take();
    }
  }
}

template <void (*drawShape)(Design&, Dice&)>
void drawOlder(Design& design, Dice& dice) {
  design.element = Design::OlderStairs;
  drawShape(design, dice);
}

// Its flights are long enough for the slope.
template <void (*drawShape)(Design&, Dice&)>
void drawRamp(Design& design, Dice& dice) {
  design.element = Design::Ramp;
  design.height = dice.metres(0.3, 1.2);
  design.numRisers = 12;  // equal parts, which its flights share
  design.treadDepth = design.height * dice.oneOf({10., 12., 15.}) / design.numRisers;
  drawShape(design, dice);
}
}  // namespace

const std::vector<Shape>& allShapes() {
  static const std::vector<Shape> shapes{
      {"straight", drawStraight},
      {"two in line", drawTwoInLine},
      {"L", drawL},
      {"turn", drawTurn},
      {"U", drawU},
      {"three flights", drawThreeFlights},
      {"closed U", drawClosedU},
      {"stacked flights", drawStacked},
      {"mixed flights", drawMixed},
      {"flaring landing", drawFlaringLanding},
      {"half-round landing", drawHalfRoundLanding},
      {"spiral", drawSpiral},
      {"L winder", drawLWinder},
      {"U winder", drawUWinder},
      {"angled winder", drawAngledWinder},
      {"winder by nosings", drawWinderByNosings},
      {"flaring run", drawFlaring},
      {"bent run", drawBent},
      {"curved run", drawCurved},
      {"winders at post", drawAtPost},
      {"odd risers", drawOddRisers},
      {"converted run", drawConverted},
      {"two balusters", drawTwoBalusters},
      {"plain rails", drawPlainRails},
      {"drawn railing", drawDrawnRailing},
      {"free railing", drawFreeRailing},
      {"older straight", drawOlder<drawStraight>},
      {"older L", drawOlder<drawL>},
      {"older U", drawOlder<drawU>},
      {"older winder", drawOlder<drawCorner>},
      {"older post", drawOlder<drawAtPost>},
      {"older arc", drawOlder<drawArc>},
      {"older walk", drawOlder<drawWalk>},
      {"straight ramp", drawRamp<drawStraight>},
      {"L ramp", drawRamp<drawL>},
      {"U ramp", drawRamp<drawU>},
      {"round ramp", drawRamp<drawArc>},
      {"ramp walk", drawRamp<drawWalk>},
      {"three widths", drawThreeWidths},
      {"askew", drawAskew},
      {"wide landing", drawWideLanding},
      {"spiral to landing", drawSpiralToLanding},
      {"fan", drawFan},
      {"aside", drawAside},
      {"round well", drawRoundWell},
      {"branched", drawBranched},
      {"straight and round", drawStraightAndRound},
      {"on stringers", drawOnStringers},
      {"older narrow well", drawOlder<drawNarrowWell>},
      {"narrow well", drawNarrowWell},
      {"restyled winder", drawRestyledWinder},
  };
  return shapes;
}

// -- What is common to all shapes

namespace {

Construction anyConstruction(Dice& dice) {
  using enum Construction::Method;
  Construction with;
  with.method = dice.oneOf({Assembled, Assembled, Assembled, CastSmooth, CastStepped, Precast});
  const bool isAssembled = with.method == Assembled;
  with.depth = dice.metres(0.12, 0.25);
  if (isAssembled || dice.oneIn(2)) with.treadThickness = dice.metres(0.02, 0.06);
  if (with.treadThickness > 0 && !dice.oneIn(3)) with.riserThickness = dice.metres(0.01, 0.03);
  if (with.treadThickness > 0 && dice.oneIn(2)) with.nosing = dice.metres(0.01, 0.04);
  with.hasSideNosings = isAssembled && dice.oneIn(5);
  with.risersSlant = with.riserThickness > 0 && dice.oneIn(5);
  if (isAssembled) {
    with.left = static_cast<Construction::Support>(dice.oneIn(6) ? 0 : 1 + dice.pick(2));
    with.right = dice.oneIn(4) ? static_cast<Construction::Support>(dice.pick(3)) : with.left;
    with.numMiddleSupports = dice.oneIn(3) ? 1 + dice.pick(2) : 0;
  }
  with.supportWidth = dice.metres(0.04, 0.08);
  with.supportDepth = dice.metres(0.25, 0.35);
  with.carriageInset = dice.oneIn(2) ? 0 : dice.metres(0.05, 0.15);
  return with;
}

// Those between the sides divide the width evenly, wherever the others lie.
void dropCarriagesWithoutRoom(Construction& with, const std::vector<Flight>& flights) {
  double width = 1e9;
  for (const Flight& flight : flights) width = std::min(width, flight.width + std::min(flight.widening, 0.));
  const auto isTight = [&] {
    return width / (with.numMiddleSupports + 1) < with.carriageInset + with.supportWidth * 1.5;
  };
  while (with.numMiddleSupports > 0 && isTight()) --with.numMiddleSupports;
  if (width < 2 * (with.carriageInset + with.supportWidth * 1.5)) with.carriageInset = 0;
}

Railing anyRailing(Dice& dice) {
  Railing railing;
  railing.exists = !dice.oneIn(3);
  railing.height = dice.metres(0.9, 1.1);
  railing.balusterSpacing = dice.metres(0.1, 0.3);
  railing.balustersPerTread = dice.oneIn(4) ? 1 + dice.pick(2) : 0;
  railing.hasPosts = dice.oneIn(2);
  railing.hasHandRail = dice.oneIn(4);
  if (dice.oneIn(5)) railing.cornerRadius = dice.metres(0.05, 0.1);
  return railing;
}

// What users do to finished older stairs and ramps, which have their riser lines in a sketch.
void changeByHand(Design& design, Dice& dice) {
  design.railing.isSingle = design.railing.exists && dice.oneIn(4);
  if (design.flights[0].kind == Flight::AtPost || !dice.oneIn(3)) return;
  const bool isRamp = design.element == Design::Ramp;  // which has one line at each end of a flight
  Flight& flight = design.flights[isRamp ? 0 : static_cast<std::size_t>(dice.pick(std::ssize(design.flights)))];
  flight.movedRiser = isRamp ? 0 : 1 + dice.pick(flight.numRisers - 2);
  constexpr double least = 0.01;  // a line that near to a corner is joined to it, and drags it along
  const double moved = dice.between(isRamp ? 0.1 : -0.3, 0.3) * design.treadDepth;
  flight.movedBy = std::copysign(std::max(std::abs(moved), least), moved);
}

}  // namespace

Design designOf(unsigned seed, const Shape& shape) {
  unsigned mixed = seed;
  for (const char* letter = shape.name; *letter; ++letter) mixed = mixed * 31 + static_cast<unsigned>(*letter);
  Dice dice(mixed);
  Design design{.shape = shape.name};
  design.isMetric = dice.oneIn(2);
  design.place.origin = {dice.metres(-30, 30), dice.metres(-30, 30), dice.metres(-6, 20)};
  design.place.turn = dice.oneIn(2) ? dice.pick(4) * pi / 2 : dice.between(0, twoPi);
  design.height = dice.metres(2.4, 4.5);
  design.numRisers = static_cast<int>(std::ceil(design.height * metresPerFoot / dice.between(0.16, 0.19)));
  design.treadDepth = dice.metres(0.25, 0.32);
  design.construction = anyConstruction(dice);
  design.railing = anyRailing(dice);
  shape.draw(design, dice);
  dropCarriagesWithoutRoom(design.construction, design.flights);
  if (design.element == Design::OlderStairs || design.element == Design::Ramp) changeByHand(design, dice);
  return design;
}
