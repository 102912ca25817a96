#include <cmath>

#include "Tarvek/Numbers.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/AUnits.h"
#include "designs/Design.h"

// The shapes that designs take, each drawn from ranges of ordinary building practice. To add one, write a function that
// appends its flights and give it a row in the table below.

namespace {

// Goes up the stairs in plan and leaves flights behind.
class Walk {
 public:
  Walk(Design& design, Dice& dice) : m_design(design), m_dice(dice) {}

  Flight& flight(Flight::Kind kind, int numRisers) {
    Flight& next = m_design.flights.emplace_back();
    next.kind = kind;
    next.start = m_place;
    next.heading = m_heading;
    next.numRisers = numRisers;
    next.width = m_width;
    return next;
  }
  void straight(int numRisers) {
    Flight& next = flight(Flight::Straight, numRisers);
    next.beginsWithRiser = !m_dice.oneIn(6);
    next.endsWithRiser = !m_dice.oneIn(6);
    m_place += ahead() * (next.numTreads() * m_design.treadDepth);
  }
  // Over a landing, to the left for positive angles. Its inner edge leads so far ahead, then so far on in the new
  // direction; a stairs that turns back has a well.
  void turn(double angle, double before, double after, double well = 0) {
    const double side = angle < 0 ? -1 : 1;
    const XYZ innerCorner = m_place + left() * (side * (m_width / 2 + well)) + ahead() * before;
    m_heading += angle;
    m_place = innerCorner + ahead() * after - left() * (side * m_width / 2);
  }
  XYZ ahead() const { return {std::cos(m_heading), std::sin(m_heading), 0}; }
  XYZ left() const { return {-std::sin(m_heading), std::cos(m_heading), 0}; }

 private:
  Design& m_design;
  Dice& m_dice;
  XYZ m_place;
  double m_heading = 0;
  double m_width = m_dice.metres(0.8, 2);
};

double anyGap(Dice& dice) { return dice.oneIn(2) ? 0 : dice.metres(0.05, 0.8); }
int anySide(Dice& dice) { return dice.oneIn(2) ? 1 : -1; }

void drawStraight(Design& design, Dice& dice) { Walk(design, dice).straight(design.numRisers); }

void drawTwoInLine(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2 + dice.pick(5) - 2;
  walk.straight(first);
  walk.turn(0, dice.metres(0.8, 2), 0);
  walk.straight(design.numRisers - first);
}

// Two flights about a corner.
void drawAngled(Design& design, Dice& dice, double angle) {
  Walk walk(design, dice);
  const int first = 3 + dice.pick(design.numRisers - 6);
  walk.straight(first);
  walk.turn(anySide(dice) * angle, anyGap(dice), anyGap(dice));
  walk.straight(design.numRisers - first);
}
void drawL(Design& design, Dice& dice) { drawAngled(design, dice, pi / 2); }
void drawTurn(Design& design, Dice& dice) {
  const double degrees = dice.oneIn(2) ? dice.oneOf({15, 30, 45, 60, 120, 135, 150}) : dice.between(15, 150);
  drawAngled(design, dice, degrees * pi / 180);
}

void drawU(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int first = design.numRisers / 2 + dice.pick(3) - 1;
  walk.straight(first);
  const double well = anyGap(dice);
  walk.turn(anySide(dice) * pi, well > 0 ? anyGap(dice) : 0, 0, well);
  walk.straight(design.numRisers - first);
}

void drawThreeFlights(Design& design, Dice& dice) {
  Walk walk(design, dice);
  const int outer = design.numRisers / 3, side = anySide(dice);
  for (const int numRisers : {outer, design.numRisers - 2 * outer, outer}) {
    if (!design.flights.empty()) {
      const int turn = dice.oneIn(4) ? -side : side;
      walk.turn(turn * pi / 2, anyGap(dice), anyGap(dice));
    }
    walk.straight(numRisers);
  }
}

void drawSpiral(Design& design, Dice& dice) {
  Flight& flight = Walk(design, dice).flight(Flight::Spiral, design.numRisers);
  flight.turnsLeft = dice.oneIn(2);
  // From a thin post to a wide well, and not round so far that the heads meet the treads above.
  const double well = dice.metres(0.05, dice.oneIn(2) ? 0.3 : 2), length = flight.numTreads() * design.treadDepth;
  flight.radius = std::max(well + flight.width / 2, length / (3 * pi) * 1.01);
}

void drawWinder(Design& design, Dice& dice, Flight::Kind kind) {
  Flight& flight = Walk(design, dice).flight(kind, design.numRisers);
  flight.width = dice.metres(0.8, 1.2);
  flight.turnsLeft = dice.oneIn(2);
  flight.isSinglePoint = dice.oneIn(3);
  if (!flight.isSinglePoint && dice.oneIn(2)) flight.innerFillet = dice.metres(0.1, 0.2);
}
void drawLWinder(Design& design, Dice& dice) { drawWinder(design, dice, Flight::LWinder); }
void drawUWinder(Design& design, Dice& dice) { drawWinder(design, dice, Flight::UWinder); }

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

}  // namespace

const std::vector<Shape>& allShapes() {
  static const std::vector<Shape> shapes{
      {"straight", drawStraight},
      {"two in line", drawTwoInLine},
      {"L", drawL},
      {"turn", drawTurn},
      {"U", drawU},
      {"three flights", drawThreeFlights},
      {"spiral", drawSpiral},
      {"L winder", drawLWinder},
      {"U winder", drawUWinder},
  };
  return shapes;
}

Design designOf(unsigned seed, const Shape& shape) {
  std::string name = shape.name;
  unsigned mixed = seed;
  for (const char letter : name) mixed = mixed * 31 + static_cast<unsigned>(letter);
  Dice dice(mixed);
  Design design{.shape = shape.name};
  design.isMetric = dice.oneIn(2);
  design.place.origin = {dice.metres(-30, 30), dice.metres(-30, 30), dice.metres(-6, 20)};
  design.place.turn = dice.oneIn(2) ? dice.pick(4) * pi / 2 : dice.between(0, twoPi);
  design.height = dice.metres(2.4, 4.5);
  design.numRisers = static_cast<int>(std::ceil(design.height * metresPerFoot / dice.between(0.16, 0.19)));
  design.treadDepth = dice.metres(0.25, 0.32);
  design.construction = anyConstruction(dice);
  shape.draw(design, dice);
  return design;
}
