#include "curves/cut/CutLinePlacement.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopCutting.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CutLineCrossings.h"
#include "curves/cut/PlaceAtCutLine.h"
#include "frame/Warn.h"

using namespace StairsGRepUtils;

namespace {

CurveLoop loopOfLine(const GLine& line) {
  CurveLoop loop;
  loop.appendCopy(line);
  return loop;
}

GLine movedLine(GLine line, const XYZ& vector) {
  line.move(vector);
  return line;
}

Trf turnAbout(const XYZ& point, double angle) {
  Trf turn;
  turn.setToRotationAtPoint(point, zAxis, angle);
  return turn;
}

// Null when nothing of the boundary lies on that side of a cut.
const CurveLoop* loopOfPart(const Owner<CurveLoopPair>& part, Owner<CurveLoop> CurveLoopPair::*form) {
  const CurveLoop* loop = part ? ((*part).*form).get() : nullptr;
  return loop && !loop->isEmpty() && !loop->first()->isDegenerate() ? loop : nullptr;
}

class CutLinePlacer {
 public:
  CutLinePlacer(const GLine& nosing, const RunSides& sides, const CutLineLook& look)
      : m_sides(sides),
        m_look(look),
        m_height(nosing.getEnd(0).z),
        m_plain(isCutLineDirectionReversed(loopOfLine(nosing)) ? GLine(nosing.getEnd(1), nosing.getEnd(0)) : nosing) {}

  PlacedCutLines buildCutLines() {
    if (m_look.shape && findRoom()) {
      const Owner<GLine> primary = trimOrExtendCutLine(m_base);
      const Owner<GLine> secondary = m_look.gap ? trimOrExtendCutLine(secondaryLine()) : nullptr;
      if (primary && (secondary || !m_look.gap)) {
        const double room = std::min(primary->approxLength(), (secondary ? secondary : primary)->approxLength());
        const double scale = limitSymbol(std::min(m_look.symbolSize / 2, widestPart * room), *primary, secondary.get());
        return {buildCutLine(*primary, scale), secondary ? buildCutLine(*secondary, scale) : nullptr};
      }
    }
    return {buildPlainCutLine(), nullptr, true};
  }

 private:
  XYZ middle() const { return m_nosing.evaluate(0.5, true); }
  const CurveLoopPair& outer(int side) const { return side ? m_sides.rightOuter : m_sides.leftOuter; }
  GLine movedToGap(const GLine& line) const {
    return movedLine(line, vecCross(m_plain.getDirVec(), zAxis) * *m_look.gap);
  }
  GLine secondaryLine() const { return movedToGap(m_base); }

  // -- Making the lines cross both boundaries

  // Beside the thin post of a spiral two lines may only find room when they are turned less.
  bool findRoom() {
    const double rotation = limitRotation(m_look.rotation);
    if (!m_look.gap) return turnAndAdjust(rotation);
    for (int step = numRotationSteps; step >= (isSpiral() ? 0 : numRotationSteps); --step)
      if (turnAndAdjust(rotation * step / numRotationSteps)) return true;
    return warnAnd("Cut Mark cannot be successfully generated. (TODO: this warning should be a user visible one.)",
                   false, 5);
  }

  bool turnAndAdjust(double rotation) {
    m_nosing = m_base = m_plain;
    m_base.transform(turnAbout(middle(), rotation));
    return adjust(false) && (!m_look.gap || adjust(true));
  }

  bool isSpiral() const {
    return std::ranges::all_of(std::array{0, 1}, [&](int side) {
      return outer(side).first->numCurves() == 1 && !as<GLine>(outer(side).first->first());
    });
  }

  // In the corner of a winder a turned line slips past the well, and would run down a whole flight; so may the second.
  // Between sides that the risers cross aslant it nearly runs along them. The nosing itself may slip past a stringer
  // about the post: then the line is turned back to it.
  double limitRotation(double rotation) const {
    constexpr double longestRatio = 1.25;  // to its length across a straight run
    if (isSpiral()) return rotation;
    const std::optional<double> across = findLengthBetweenSides(m_plain);
    const auto staysInFlight = [&](double angle) {
      GLine turned = m_plain;
      turned.transform(turnAbout(middle(), angle));
      const auto isShort = [&](const GLine& line) {
        const std::optional<double> length = findLengthBetweenSides(line);
        return length && *length * std::abs(std::cos(angle)) <= across.value_or(m_plain.approxLength()) * longestRatio;
      };
      return isShort(turned) && (!m_look.gap || isShort(movedToGap(turned)));
    };
    for (int step = numRotationSteps; step > 0; --step)
      if (const double angle = rotation * step / numRotationSteps; staysInFlight(angle)) return angle;
    if (across) return 0;
    for (int degrees = 1; degrees < 45; ++degrees)
      for (const int sense : {1, -1})
        if (const double angle = sense * degrees * pi / 180; staysInFlight(angle)) return angle;
    return rotation;
  }

  std::optional<double> findLengthBetweenSides(const GLine& line) const {
    const auto left = cross(line, 0), right = cross(line, 1);
    return left && right ? std::optional(vecLength2d(left->on3DLoop.getPoint() - right->on3DLoop.getPoint()))
                         : std::nullopt;
  }

  bool adjust(bool secondary) {
    const std::optional<Trf> adjustment = computeCutLineAdjustment(secondary);
    if (!adjustment) return false;
    m_base.transform(*adjustment);
    if (adjustment->isTranslation()) m_nosing.transform(*adjustment);
    return true;
  }

  // Line and boundary reach beyond their ends. Only the positions on the boundary outlive the call.
  std::optional<LoopPairCrossing> cross(const GLine& line, int side) const {
    return intersectLoopWithLoopPair(loopOfLine(line), outer(side), false, !outer(side).first->isOpen());
  }

  // Unless it meets both boundaries at all, a flag only tells that it meets that one.
  std::array<bool, 2> findCrossedSides(const GLine& line) const {
    const std::array crossings{cross(line, 0), cross(line, 1)};
    if (!crossings[0] || !crossings[1]) return {crossings[0].has_value(), crossings[1].has_value()};
    const auto isBetweenEnds = [](const CurveLoopPosition& at) {
      return at.isAtOrAfter({*at.loop, 0}) && at.isAtOrBefore({*at.loop, 1});
    };
    return {isBetweenEnds(crossings[0]->on3DLoop), isBetweenEnds(crossings[1]->on3DLoop)};
  }

  bool crossesBothBoundaries(const GLine& line) const { return findCrossedSides(line) == std::array{true, true}; }

  struct Reach {
    CurveLoopPosition onBoundary;  // in plan, possibly beyond an end
    bool isTurned;
  };

  // Turns the line degree by degree until it meets the boundary.
  std::optional<Reach> turnUntilMet(const GLine& line, int side) const {
    for (int degrees = 0; degrees < 180; ++degrees) {
      GLine turned = line;
      turned.transform(turnAbout(middle(), degrees * pi / 180));
      if (const auto crossing = cross(turned, side)) return Reach{crossing->onPlanLoop, degrees > 0};
    }
    return {};
  }

  // Round an arc two ways lead to a place beyond its ends: the shorter one from the nosing.
  double findParamNearNosing(const CurveLoopPosition& onBoundary, int side) const {
    const auto nosing = as<GArc>(onBoundary.getCurve()) ? cross(m_plain, side) : std::nullopt;
    if (!nosing || nosing->onPlanLoop.getCurve() != onBoundary.getCurve()) return onBoundary.param;
    const double start = nosing->onPlanLoop.param;
    return start + std::remainder(onBoundary.param - start, twoPi);
  }

  std::optional<Trf> computeCutLineAdjustment(bool secondary) const {
    const GLine line = secondary ? secondaryLine() : m_base;
    const std::array<bool, 2> crossed = findCrossedSides(line);
    if (crossed[0] && crossed[1]) return Trf();

    std::optional<XYZ> target;  // the nearer of the places on the missed boundaries
    for (const int side : {0, 1}) {
      if (crossed[side]) continue;
      const std::optional<Reach> reach = turnUntilMet(line, side);
      if (!reach) return {};
      const GCurve& curve = *reach->onBoundary.getCurve();
      const double param = findParamNearNosing(reach->onBoundary, side),
                   clamped = std::clamp(param, curve.getEndParam(0), curve.getEndParam(1));
      const XYZ point = atHeight(curve.evaluate(clamped), m_height);
      if (!target || vecDist(point, middle()) + almostZero < vecDist(*target, middle())) target = point;
      if (std::abs(param - clamped) <= almostZero) break;

      const XYZ shift = point - atHeight(curve.evaluate(param), m_height);
      if (!reach->isTurned && crossesBothBoundaries(movedLine(line, shift)) &&
          (!secondary || crossesBothBoundaries(movedLine(m_base, shift))))
        return Trf{.origin = shift};
    }
    if (secondary) return {};
    const XYZ direction = crossesBothBoundaries(GLine(middle(), *target)) ? middle() - *target : m_nosing.getDirVec();
    return turnAbout(middle(), vecAngle(m_base.getDirVec(), direction, zAxis));
  }

  // -- Drawing them

  Owner<GLine> trimOrExtendCutLine(const GLine& line) const {
    Owner<GLine> trimmed = trimCutLineToRunBoundaries(line, m_sides.leftOuter, m_sides.rightOuter);
    if (!trimmed) warn("cannot trim or extend cut line by boundaries.");
    return trimmed;
  }

  // A line that is turned far is much longer than the run is wide. The jags of a symbol that only fits along it would
  // cross the sides, and the rails over them, several times.
  double limitSymbol(double scale, const GLine& primary, const GLine* secondary) const {
    const auto fits = [&](double size) {
      return staysBetweenSides(primary, size) && (!secondary || staysBetweenSides(*secondary, size));
    };
    if (fits(scale)) return scale;
    double fitting = 0;
    for (const double accuracy = scale * almostZero; scale - fitting > accuracy;) {
      const double middle = (fitting + scale) / 2;
      (fits(middle) ? fitting : scale) = middle;
    }
    return fitting;
  }

  // With room for the rails beside its jags. Its first and last curve lead to the sides.
  bool staysBetweenSides(const GLine& trimmed, double scale) const {
    constexpr double besideJags = 1.2;
    const Trf frame = getSymbolFrame(trimmed, scale / (2 * widestPart), besideJags);
    CurveLoop jags;
    for (int i = 1; i < m_look.shape->numCurves() - 1; ++i) {
      const GCurve& curve = *m_look.shape->getCurve(i);
      const std::vector<double> params = curve.tessellate(shortCurveTolerance);
      for (std::size_t j = 1; j < params.size(); ++j)
        jags.append(makeOwner<GLine>(frame.transformPoint(curve.evaluate(params[j - 1])),
                                     frame.transformPoint(curve.evaluate(params[j]))));
    }
    return jags.isEmpty() || std::ranges::all_of(std::array{0, 1}, [&](int side) {
             return intersectCurveLoopsInPlan(jags, *outer(side).first, true, true, false).empty();
           });
  }

  static Trf getSymbolFrame(const GLine& trimmed, double scale, double widening = 1) {
    const XYZ along = trimmed.getDirVec() * scale;
    return {vecCross(along, zAxis) * widening, along, zAxis * scale, trimmed.evaluate(0.5, true)};
  }

  Owner<CurveLoop> buildCutLine(const GLine& trimmed, double scale) const {
    Owner<CurveLoop> symbol = m_look.shape->copy();
    symbol->transformLoop(getSymbolFrame(trimmed, scale));
    Owner<CurveLoop> fitted = fitShapeToBoundaries(*symbol, m_height, m_sides.leftOuter, m_sides.rightOuter);
    return oriented(fitted ? std::move(fitted) : std::move(symbol));
  }

  Owner<CurveLoop> buildPlainCutLine() {
    m_nosing = m_base = m_plain;
    Owner<GLine> trimmed = adjust(false) ? trimOrExtendCutLine(m_base) : nullptr;
    if (!trimmed) trimmed = trimOrExtendCutLine(moveBetweenEndsOfSides(m_plain));
    return trimmed ? oriented(makeOwner<CurveLoop>(loopOfLine(*trimmed))) : nullptr;
  }

  // Round sides that flare end at right angles to themselves. Those of wide supports do so behind the outermost nosing,
  // where a line along that, however it is turned, misses one of them.
  GLine moveBetweenEndsOfSides(const GLine& line) const {
    const XYZ across = vecCross(zAxis, line.getDirVec());
    double first = -HUGE_VAL, last = HUGE_VAL;
    for (const int side : {0, 1}) {
      const auto [start, end] = getCurveLoopEndXYZs(*outer(side).first);
      const double toStart = vecDot(start - line.getEnd(0), across), toEnd = vecDot(end - line.getEnd(0), across);
      first = std::max(first, std::min(toStart, toEnd));
      last = std::min(last, std::max(toStart, toEnd));
    }
    return movedLine(line, across * std::max(first, std::min(last, 0.)));
  }

  Owner<CurveLoop> oriented(Owner<CurveLoop> line) const {
    if (isCutLineDirectionReversed(*line)) line->flip();
    return line;
  }

  bool isCutLineDirectionReversed(const CurveLoop& line) const {
    const auto [start, end] = getCurveLoopEndXYZs(line);
    const auto measure = [&](int sideOfStart) {
      return measureToCutLine(start, *outer(sideOfStart).first) + measureToCutLine(end, *outer(1 - sideOfStart).first);
    };
    return measure(0) < measure(1);
  }

  static constexpr int numRotationSteps = 5;
  static constexpr double widestPart = 0.4;  // of the way between the sides, on either side of the symbol's middle

  const RunSides& m_sides;
  const CutLineLook& m_look;
  double m_height;
  GLine m_plain;                               // along the nosing
  GLine m_nosing = m_plain, m_base = m_plain;  // the same, and turned by the look; both as adjusted
};

// Whether a straight line between the ends of the nosing leads past the first or the last one, beside the steps.
bool leavesSteps(const CurveLoop& nosing, const RunSides& sides) {
  const auto [start, end] = getCurveLoopEndXYZs(nosing);
  const XYZ across = vecCross(zAxis, end - start);
  const auto reach = [&, start = start](const CurveLoop& loop, const XYZ& way) {
    double farthest = -1e30;
    for (const auto& curve : loop.getCurveArray())
      for (const double at : {0., 0.25, 0.5, 0.75, 1.})
        farthest = std::max(farthest, vecDot(curve->evaluate(at, true) - start, way));
    return farthest;
  };
  const XYZ way = reach(nosing, across) > reach(nosing, -across) ? across : -across;
  const auto isPassed = [&](const CurveLoop* other) { return other && reach(*other, way) > 0; };
  return isPassed(sides.firstNosing) && isPassed(sides.lastNosing);
}

// Along the nosing, on its tread, where the steps lead so far about a platform that a straight line between its ends
// would cross that. None elsewhere.
Owner<CurveLoop> followNosingAboutPlatform(const CurveLoop& nosing, double cutHeight, const RunSides& sides) {
  constexpr double leastTurn = pi / 3;   // between the ways up at its two ends
  constexpr double behindNosing = 0.25;  // feet
  if ((nosing.numCurves() == 1 && as<GLine>(nosing.first())) || !leavesSteps(nosing, sides)) return nullptr;
  const XYZ start = getCurveLoopEndXYZ(nosing, 0);
  const bool startsLeft =
      measureToCutLine(start, *sides.leftOuter.first) < measureToCutLine(start, *sides.rightOuter.first);
  Owner<CurveLoop> line = offsetCurveLoop(nosing, startsLeft ? -behindNosing : behindNosing, zAxis);
  if (!line) return nullptr;
  moveCurveLoopToElevation(line.get(), cutHeight);
  std::array<XYZ, 2> upwards;
  for (const int end : {0, 1}) {
    GCurve& curve = end ? *line->last() : *line->first();
    const XYZ point = curve.getEnd(end), outwards = curve.unitTangent(end, true) * (end ? 1 : -1);
    const CurveLoopPair& side = startsLeft == (end == 0) ? sides.leftOuter : sides.rightOuter;
    const CurveLoop beyond = loopOfLine({point, point + outwards});
    const auto crossing = intersectLoopWithLoopPair(beyond, side, false, !side.first->isOpen());
    if (!crossing) return nullptr;
    upwards[end] = crossing->onPlanLoop.getCurve()->unitTangent(crossing->onPlanLoop.param);
    const XYZ onSide = crossing->onLoop.getPoint();
    if (auto* straight = as<GLine>(&curve))
      straight->setEnd(end, onSide);
    else if (vecDot(onSide - point, outwards) > vertexTolerance)
      end ? line->append(makeOwner<GLine>(point, onSide)) : line->prepend(makeOwner<GLine>(onSide, point));
  }
  if (startsLeft) line->flip();
  return vecDot(upwards[0], upwards[1]) < std::cos(leastTurn) ? std::move(line) : nullptr;
}

}  // namespace

PlacedCutLines placeCutLines(const CurveLoop& nosing, double cutHeight, const RunSides& sides,
                             const CutLineLook& look) {
  const auto [start, end] = getCurveLoopEndXYZs(nosing);
  if (Owner<CurveLoop> bent = followNosingAboutPlatform(nosing, cutHeight, sides))
    return {std::move(bent), nullptr, true};
  return CutLinePlacer(GLine(atHeight(start, cutHeight), atHeight(end, cutHeight)), sides, look).buildCutLines();
}

const CurveLoop* findCutNosing(const Arr<const CurveLoop*>& nosings, double cutHeight, bool beginsWithRiser) {
  if (nosings.size() == 1) return nosings[0];
  if (nosings.empty() || !nosings[0] || !nosings[1] || !nosings.back())
    return warnAnd("Bad nosing in this run!", nullptr);
  const double first = getCurveLoopHeight(*nosings[0]), rise = getCurveLoopHeight(*nosings[1]) - first;
  if (cutHeight < first - almostZero) return nosings[0];
  if (cutHeight > getCurveLoopHeight(*nosings.back()) + almostZero) return nosings.back();
  if (std::abs(rise) < almostZero) return nosings[0];
  const double steps = std::trunc((cutHeight - first) / rise - almostZero);
  if (!(steps >= 0 && steps < nosings.count())) return warnAnd("No cut nosing found in this run!", nullptr);
  return nosings[std::min(static_cast<std::size_t>(steps) + !beginsWithRiser, nosings.size() - 1)];
}

std::optional<double> findNosingElevationAtCut(const CurveLoop& cutLine, const Arr<const CurveLoop*>& nosings,
                                               const CurveLoopPair& boundary, bool fromAbove) {
  // Heights count in the direction of the search, so that one comparison serves both.
  const double sense = fromAbove ? -1 : 1;
  const auto heightOfCut = [&](const CurveLoop& line) -> std::optional<double> {
    const std::optional<CutLinePair> parts = cutCurveLoopByCutLine(line, boundary);
    if (!parts) return {};
    const CurveLoop* kept = loopOfPart(fromAbove ? parts->after : parts->before, &CurveLoopPair::second);
    return sense * (kept ? getCurveLoopEndXYZ(*kept, !fromAbove) : getCurveLoopEndXYZ(*boundary.second, fromAbove)).z;
  };
  const double limit = heightOfCut(cutLine).value_or(-1e30);

  std::optional<double> found;
  for (std::size_t i = 0; i < nosings.size(); ++i) {
    const CurveLoop* nosing = nosings[fromAbove ? nosings.size() - 1 - i : i];
    if (!nosing) continue;
    if (!intersectCurveLoopsInPlan(*nosing, cutLine, true, true, true).empty()) return getCurveLoopHeight(*nosing);
    if (const std::optional<double> height = heightOfCut(*nosing); height && *height < limit + almostZero)
      found = getCurveLoopHeight(*nosing);
  }
  return found;
}
