#pragma once
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "Tarvek/Trf.h"

// A stairs as an architect describes it, in plain values, so that it can be printed, changed and built elsewhere.
// Lengths are in feet, angles in radians. Left and right are those of somebody who walks up.

// Where a design lies: first mirrored at its X axis if it is, then turned, then moved.
struct Place {
  XYZ origin;  // its height is that of the lower level
  double turn = 0;
  bool isMirrored = false;
  double roundedTo = 0;  // in plan, drawn points have whole multiples of it as coordinates; 0: exact ones

  // How far rounded points may move what is built on them: the end of a wide riser lies several times farther from its
  // path than a short flight is long.
  static constexpr double reachOfRisers = 5;
  double findReachOfRounding() const { return 2 * reachOfRisers * roundedTo; }

  Trf trf() const;
  XYZ draw(const XYZ& pointOfDesign) const { return round(trf().transformPoint(pointOfDesign)); }
  XYZ round(const XYZ& point) const;
};

// A piece of an outline, which goes on to the point, on a line or on an arc through another one.
struct OutlinePiece {
  XYZ to;
  std::optional<XYZ> through = {};
};

struct Flight {
  // From the fifth on they are drawn: boundaries, risers and path. Winders at a post turn by a right angle.
  enum Kind { Straight, Round, LWinder, UWinder, Flaring, Bent, DrawnRound, AtPost };

  Kind kind = Straight;
  XYZ start;           // in plan, the middle of its first riser line
  double heading = 0;  // there; 0 is along +X
  int numRisers = 0;
  bool beginsWithRiser = true, endsWithRiser = true;
  double length = 0, width = 0;  // the length along the centre line
  bool turnsLeft = true;         // the kinds that turn
  double radius = 0;             // of the centre line of a round one
  double widening = 0;           // of a flaring one, from its foot to its top
  double bend = 0;               // the angle in the middle of a bent one, and at each corner of a winder
  double skew = 0, hollow = 0;   // of the risers of a flaring one: its left end lies farther up by this share of the
                                 // width, its middle by so much
  int numWinders = 0;            // about the post, in the middle of the flight
  double innerFillet = 0;        // of a winder; 0 for a sharp corner
  bool isSinglePoint = false;    // all treads at a winder's corner taper to one point
  bool isRestyled = false;       // the user chose that after its legs were laid out for balanced treads
  bool isConverted = false;      // to a drawn one
  bool isPlacedByTop = false;    // a winder, whose start and heading are those of its last riser line
  int movedRiser = -1;           // of an older one: the user moved this riser line up the flight, by hand
  double movedBy = 0;
  double leadIn = 0, leadOut = 0;     // the straight parts of a drawn round one, before its arc and behind it
  std::vector<OutlinePiece> landing;  // the drawn landing that leads to it; none: the system lays one out
  bool isOtherArm = false;            // it leads on from the same landing as the flight before it

  int numTreads() const { return numRisers + 1 - beginsWithRiser - endsWithRiser; }
};

struct Construction {
  enum Method { Assembled, CastSmooth, CastStepped, Precast };
  enum Support { None, Stringer, Carriage };

  Method method = Assembled;
  double treadThickness = 0, riserThickness = 0;  // 0: there are none
  double nosing = 0;
  bool hasSideNosings = false, risersSlant = false;
  double depth = 0;  // of cast flights and landings
  double notch = 0;  // by which precast flights reach into their landings; 0: they end at the edge
  Support left = None, right = None;
  int numMiddleSupports = 0;
  double supportWidth = 0, supportDepth = 0;  // of the section
  double carriageInset = 0;                   // from the edge of the flight
  bool measuresWindersByNosings = false;
};

struct Railing {
  bool exists = false;
  double height = 0, balusterSpacing = 0;
  int balustersPerTread = 0;  // 0: the spacing counts
  bool hasPosts = false, hasHandRail = false;
  double cornerRadius = 0;     // of the top rail; 0 for a mitre
  bool isSingle = false;       // the one on the right was deleted
  int numPlainRails = 0;       // under the top rail, which break at posts and corners
  bool isOnStringers = false;  // beside the treads
  double secondSpacing = 0;    // of the balusters of another kind that alternate with the others; 0: there are none
};

// One that somebody draws, in place of those that a stairs gets by itself.
struct DrawnRailing {
  enum Host { Storey, WholeStairs, FlightOrLanding };
  Host host = Storey;
  int flight = 0;            // on which it is drawn
  bool isOnLanding = false;  // that which leads to the flight
  std::vector<OutlinePiece> path;
};

struct Design {
  enum Element { Stairs, OlderStairs, Ramp, RailingsOnly };

  std::string shape;
  Element element = Stairs;
  bool isMetric = false;
  Place place;
  double height = 0;
  int numRisers = 0;
  double treadDepth = 0;
  Construction construction;
  Railing railing;
  std::vector<Flight> flights;  // with a landing between each two, but for the other arm of a branch
  std::vector<DrawnRailing> drawnRailings;

  std::string inWords() const;
};

// Reproducible random choices. Half of the lengths are round ones, so that edges fall together.
class Dice {
 public:
  explicit Dice(unsigned seed) : m_random(seed) {}
  int pick(int count) { return static_cast<int>(m_random() % static_cast<unsigned>(count)); }
  bool oneIn(int count) { return pick(count) == 0; }
  double between(double low, double high);
  // A length given in metres, answered in feet.
  double metres(double low, double high);
  template <class T>
  T oneOf(std::initializer_list<T> choices) {
    return *(choices.begin() + pick(static_cast<int>(choices.size())));
  }

 private:
  std::mt19937 m_random;
};

// The kinds of designs, by name; a seed gives one of them.
struct Shape {
  const char* name;
  void (*draw)(Design& design, Dice& dice);
};
const std::vector<Shape>& allShapes();
Design designOf(unsigned seed, const Shape& shape);
