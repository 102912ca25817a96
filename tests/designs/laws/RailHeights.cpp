#include "designs/laws/RailHeights.h"

#include <algorithm>
#include <cmath>

#include "Tarvek/Vectors.h"

namespace {

constexpr double exact = 1e-3;
constexpr double lowestRiser = 0.1;
constexpr double widestTread = 1.8;  // times the others of its flight; a landing is wider

}  // namespace

// Rails may run beside the treads, over a stringer. One of one slope rises evenly over a wide winder too.
std::optional<double> RailHeights::findTread(const XYZ& base) const {
  constexpr double sideways = 0.6;
  const double upwards = m_manner.hasOneSlope ? 3 : 1.2;
  const auto tread = m_treads.findNearest(base, sideways, base.z - upwards, base.z + upwards);
  return tread ? std::optional(tread->z) : std::nullopt;
}

RailHeights::RailHeights(const Treads& treads, double length, int numSamples, Bases bases, const Manner& manner)
    : m_treads(treads), m_bases(std::move(bases)), m_length(length), m_manner(manner) {
  const auto look = [&](double position) {
    const XYZ base = m_bases(position);
    m_footings.push_back({position, base, findTread(base)});
  };
  look(0);
  for (int i = 0; i < numSamples; ++i) look(length * (i + 0.5) / numSamples);
  look(length);
}

// Where a flight begins or ends the rail bends, perhaps in a curve. So its height is that of the line that it follows
// beyond the middle of the next tread.
XYZ RailHeights::findBaseOver(const Nosing& nosing, const Nosing& next) const {
  const auto baseAt = [&](double share) { return m_bases(std::lerp(nosing.position, next.position, share)); };
  const XYZ middle = baseAt(0.5);
  return middle + (middle - baseAt(0.75)) * 2;
}

// Treads that run to one point have their nosings in one place, where a rail climbs upright past all of them. Of its
// heights there this is the one next to the nosing; none where that lies alone.
std::optional<double> RailHeights::findClimbOver(std::span<const Nosing> flight, std::size_t nosing) const {
  constexpr double onePlace = 0.03;
  const auto areTogether = [&](std::size_t i) { return flight[i].position - flight[i - 1].position < onePlace; };
  std::size_t first = nosing, last = nosing;
  while (first > 0 && areTogether(first)) --first;
  while (last + 1 < flight.size() && areTogether(last + 1)) ++last;
  if (first == last) return {};
  const auto [low, high] =
      std::minmax({m_bases(flight[first].position - onePlace).z, m_bases(flight[last].position + onePlace).z});
  return std::clamp(flight[nosing].height, low, high);
}

RailHeights::Nosings RailHeights::findNosings() const {
  Nosings nosings;
  const auto isRiser = [](double from, double to) { return std::abs(from - to) >= lowestRiser; };
  for (std::size_t i = 1; i < m_footings.size(); ++i) {
    const Footing &a = m_footings[i - 1], &b = m_footings[i];
    if (!a.tread || !b.tread) continue;
    const bool isAtEnd =
        i == 1 || i + 1 == m_footings.size() || a.position < m_manner.bend || b.position > m_length - m_manner.bend;
    // Narrow winders may lie between the two.
    double position = a.position, tread = *a.tread;
    while (isRiser(tread, *b.tread)) {
      double low = position, high = b.position, behind = *b.tread;
      while (high - low > 1e-5) {
        const double middle = (low + high) / 2;
        const auto there = findTread(m_bases(middle));
        if (there && !isRiser(tread, *there)) {
          low = middle;
        } else {
          high = middle;
          behind = there.value_or(behind);
        }
      }
      nosings.push_back({low, std::max(tread, behind), m_bases(low), isAtEnd});
      position = high;
      tread = behind;
    }
  }
  return nosings;
}

// Next to a corner the treads of the next side may count as steps of their own.
double RailHeights::findRiserHeight(const Nosings& nosings) {
  std::vector<double> steps;
  for (std::size_t i = 1; i < nosings.size(); ++i) steps.push_back(std::abs(nosings[i].height - nosings[i - 1].height));
  const auto middle = steps.begin() + std::ssize(steps) / 2;
  std::ranges::nth_element(steps, middle);
  return *middle;
}

// Above the nosing, of the line from the first one to the last.
double RailHeights::findRiseOfOneSlope(const Nosings& nosings, const Nosing& nosing) {
  const Nosing &first = nosings.front(), &last = nosings.back();
  const double share = (nosing.position - first.position) / (last.position - first.position);
  return std::lerp(first.height, last.height, share) - nosing.height;
}

std::optional<RailHeights::Fault> RailHeights::findFaultInFlight(const Nosings& nosings, std::size_t first,
                                                                 std::size_t end) const {
  const std::span flight = std::span(nosings).subspan(first, end - first);
  if (flight.size() < 2) return {};
  const double riser = findRiserHeight(nosings);
  double narrowest = 1e9, widest = 0;
  const auto note = [&](std::size_t i) {
    const double tread = nosings[i].position - nosings[i - 1].position;
    narrowest = std::min(narrowest, tread);
    widest = std::max(widest, tread);
  };
  for (std::size_t i = first + 1; i < end; ++i) note(i);
  const auto goesOn = [&](std::size_t i) {
    return std::abs(std::abs(nosings[i].height - nosings[i - 1].height) - riser) < lowestRiser / 2 &&
           (!mayPause() || nosings[i].position - nosings[i - 1].position < widestTread * widest);
  };
  for (std::size_t i = first; i > 0 && nosings[i - 1].isAtEnd && goesOn(i); --i) note(i);
  for (std::size_t i = end; i < nosings.size() && nosings[i].isAtEnd && goesOn(i); ++i) note(i);

  const auto reach = [&](std::size_t i) { return atHeight(flight[i].base - flight[0].base, 0); };
  const bool isStraight = std::abs(vecCross2d(reach(1), reach(flight.size() - 1))) < exact;
  constexpr double narrowTread = 0.6;  // on a straight side only a winder has such
  // On the middle side of a winder the only two treads are alike, however uneven those before and after them are.
  const std::size_t fewest = m_manner.mayRest ? 3 : 4;
  const bool isEven = !m_manner.isWound && flight.size() >= fewest && widest - narrowest < exact &&
                      (narrowest > narrowTread || !isStraight);
  const double riseBeforeFace = isEven ? m_manner.depthOfFaces * riser / narrowest : 0;
  for (std::size_t i = 0; i < flight.size(); ++i) {
    const Nosing& nosing = flight[i];
    // Over uneven treads a rail goes as straight as it can, and at a corner it has to find its way to the next side.
    const double toCorner = std::min(nosing.position, m_footings.back().position - nosing.position);
    const double slack = isEven ? exact : toCorner < 1 ? 1.5 * riser : riser / 2;
    const bool looksAhead = i == 0 || (i + 1 < flight.size() && nosing.position < m_length / 2);
    const double base = findClimbOver(flight, i).value_or(findBaseOver(nosing, flight[looksAhead ? i + 1 : i - 1]).z);
    const double error = base - nosing.height - riseBeforeFace;
    const auto [least, most] = std::minmax({0., m_manner.hasOneSlope ? findRiseOfOneSlope(nosings, nosing) : 0.});
    if (error < least - slack || error > most + slack)
      return Fault{"a rail is " + std::to_string(error) + " too high over a nosing", nosing.base};
  }
  return {};
}

// On landings, ramps and slabs, away from all steps.
std::optional<RailHeights::Fault> RailHeights::findFaultBetween(const Nosings& nosings) const {
  const double stretch = 1.25 + m_manner.bend;  // to either side, more than half of a tread
  for (const Footing& here : m_footings) {
    const auto isNear = [&](double position) { return std::abs(position - here.position) < stretch; };
    const auto isOff = [&](const Footing& one) { return isNear(one.position) && !one.tread; };
    if (here.position < stretch || here.position > m_footings.back().position - stretch ||
        std::ranges::any_of(nosings, isNear, &Nosing::position) || std::ranges::any_of(m_footings, isOff))
      continue;
    if (const double error = here.base.z - *here.tread; std::abs(error) > exact + m_manner.leeway)
      return Fault{"a rail is " + std::to_string(error) + " too high", here.base};
  }
  return {};
}

std::optional<RailHeights::Fault> RailHeights::findFault(const std::function<bool(double z)>& isOnLevel,
                                                         double headroom,
                                                         const std::function<bool(double alongCurve)>& isAway) const {
  const Nosings nosings = findNosings();
  const auto begin = static_cast<std::size_t>(std::ranges::find(nosings, false, &Nosing::isAtEnd) - nosings.begin());
  const std::size_t behind = begin + std::ranges::count(nosings, false, &Nosing::isAtEnd);
  for (std::size_t first = begin, end = begin; first < behind; first = end) {
    const auto treadBefore = [&](std::size_t i) { return nosings[i].position - nosings[i - 1].position; };
    for (end = first + 1; end < behind && (!mayPause() || treadBefore(end) < widestTread * treadBefore(first + 1));)
      ++end;
    if (auto fault = findFaultInFlight(nosings, first, end)) return fault;
  }
  if (auto fault = m_manner.mayRest ? findFaultBetween(nosings) : std::nullopt) return fault;
  for (const Footing& here : std::span(m_footings).subspan(1, m_footings.size() - 2)) {
    if (here.tread || isAway(here.position)) continue;
    // A flight that begins with a tread begins on the floor, beside which the rail already climbs. There the steps of
    // another flight may rise next to it.
    const bool isBesideSteps = m_treads.findNearest(here.base, 1.5, here.base.z - 1, here.base.z + 1).has_value();
    if (m_treads.findNearest(here.base, isBesideSteps ? 0 : 0.1, here.base.z, here.base.z + headroom))
      return Fault{"a rail lies under the steps", here.base};
    if (!isBesideSteps && !isOnLevel(here.base.z)) return Fault{"a rail leads through the air", here.base};
  }
  return {};
}
