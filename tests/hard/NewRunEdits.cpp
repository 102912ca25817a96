/*
 * Random edits that add runs to a stairs while its edit mode is open. placeForRun chooses a start
 * and a direction, usually relative to the top of an existing run; addRun passes them to a
 * callback that creates one kind of run, then tries to join it to the earlier runs with landings.
 * Whole flights go their own way and need an empty stairs. Creation happens inside user.command,
 * where a null run is refused.
 */
#include "curves/CurveArrays.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "hard/Edits.h"

namespace {

using RunJustification = StairsRunLocationPathJustification;

// start carries the height at which the run begins, and ahead is the horizontal direction of
// climbing.
struct RunPlace {
  StairsElement& stairs;
  XYZ start, ahead;
};

// Mostly where a landing can lead from a run that is there.
RunPlace placeForRun(User& user) {
  StairsElement& stairs = user.some<StairsElement>();
  // Caps a stairs at four runs from these edits, which keeps the document small.
  if (stairs.getStairsRuns().size() >= 4) throw NothingToEdit();
  if (stairs.getStairsRuns().empty() || user.oneIn(5))
    return {stairs, user.somewhere(stairs.getStairsBottomElevation()), user.direction()};
  const StairsRun& below = user.some<StairsRun>();
  const auto risers = riserEndsOf(below);
  if (risers.empty()) throw NothingToEdit();
  // The last riser marks the top of the run, where a landing would begin.
  const auto [left, right] = risers.back();
  // The cross product turns left-to-right into the climbing direction: with left (0, 1.5) and
  // right (0, -1.5), across is (0, -3) and ahead is (1, 0).
  const XYZ across = right - left, ahead = asUnitOrZero(vecCross(zAxis, across));
  // side keeps the length of across, a full run width, while ahead is a unit vector. The offsets
  // below rely on that difference.
  const XYZ end = atHeight((left + right) / 2, below.getTopElevation()), side = across * (user.oneIn(2) ? 1 : -1);
  const double gap = user.between(0, 1), width = vecDist(left, right);
  // The cases continue straight on, turn a quarter, turn back beside the run, or veer off at an
  // odd angle.
  switch (user.noted(user.pick(4))) {
    case 0:
      return {stairs, end + ahead * (4 * gap), ahead};
    case 1:
      // For a width of 3 the start lies 1.5 ahead and 1.5 aside with no gap, and 2.25 each way
      // with a gap of 1.
      return {stairs, end + (ahead * width + side) * (0.5 + gap / 4), asUnitOrZero(side)};
    case 2:
      // The new run lies 1 to 1.25 widths aside, so the two don't overlap when equally wide.
      return {stairs, end + side * (1 + gap / 4), -ahead};
    default:
      return {stairs, end + ahead * 4 + side * gap, asUnitOrZero(ahead + side * gap)};
  }
}

// With the landings that lead to it, mostly.
void addRun(User& user, const std::function<StairsRun*(const RunPlace&)>& create) {
  const RunPlace place = placeForRun(user);
  // Copied before the new run exists, so that it isn't paired with itself below.
  const ElementIdSet others = place.stairs.getStairsRuns();
  user.command([&] {
    const StairsRun* run = create(place);
    refuseUnless(run);
    const ElementId id = run->getId();
    // About a quarter of the possible landings are left out, so that runs without a connection
    // occur too.
    for (ElementId other : others)
      if (!user.oneIn(4) && StairsLanding::canCreateAutomaticLanding(&user.document, other, id))
        StairsLanding::createAutomaticLanding(&user.document, other, id);
    return ErrCode::ok;
  });
}

void addFlights(User& user) {
  StairsElement& stairs = user.some<StairsElement>();
  // buildFlights gets a whole plan, so this edit applies just to a stairs without runs and
  // landings.
  if (!stairs.getStairsRunsAndLandings().empty()) throw NothingToEdit();
  FlightPlan plan{
      .ground = stairs.getStairsBottomElevation(), .start = user.somewhere(), .direction = user.between(0, 7)};
  // Adds up to two turns, as the loop stops before i = 0.
  for (int i = user.pick(3); i > 0; --i) plan.turns.push_back(static_cast<FlightPlan::Turn>(user.noted(user.pick(5))));
  user.command([&] {
    buildFlights(stairs, plan);
    return ErrCode::ok;
  });
}

void addStraightRun(User& user) {
  addRun(user, [&](const RunPlace& place) {
    // The path is horizontal; its length, from 0.5 to 6, decides how far the run goes.
    const GLine path(place.start, place.start + place.ahead * user.noted(user.between(0.5, 6)));
    return StairsRun::createStraightRun(&user.document, place.stairs.getId(), &path, user.choice<RunJustification>());
  });
}

void addSpiralRun(User& user) {
  if (!user.drawsCurves) throw NothingToEdit();
  addRun(user, [&](const RunPlace& place) {
    const bool clockwise = user.oneIn(2);
    const double radius = user.number(2, 7), angle = user.number(0.5, 2);
    // Points from the centre to the start. Going along +X, a clockwise run has its centre on the
    // right, so outwards is +Y and the start angle is 90 degrees; the other way round it is -Y.
    const XYZ outwards = vecCross(zAxis, place.ahead) * (clockwise ? 1 : -1);
    return StairsRun::createSpiralRun(&user.document, place.stairs.getId(), place.start - outwards * radius, radius,
                                      std::atan2(outwards.y, outwards.x), angle, clockwise,
                                      user.choice<RunJustification>());
  });
}

void addWinderRun(User& user) {
  if (!user.drawsCurves) throw NothingToEdit();
  addRun(user, [&](const RunPlace& place) {
    // Two legs get 10 to 13 risers and three legs 15 to 18, so the riser count grows with the
    // legs.
    const int numLegs = user.noted(2 + user.pick(2)), numRisers = user.noted(5 * numLegs + user.pick(4));
    const bool turnsLeft = user.oneIn(2);
    const auto style = user.oneIn(2) ? StairsWinderStyle::Balanced : user.choice<StairsWinderStyle>();
    StairsRun* run =
        createWinder(place.stairs, place.start, numRisers, numLegs, turnsLeft, style, user.choice<RunJustification>());
    // The winder is regenerated at once, and a nonzero result becomes null, so that addRun refuses
    // the run before it tries any landing.
    return run && !user.document.regenerate() ? run : nullptr;
  });
}

// Along +X, wider with each tread.
RunSketch tapered(int numTreads, double widening) {
  // With a widening of 0.2 and four treads, the left side goes from y = 1.5 to 2.3 while the right
  // stays at -1.5.
  const auto left = [&](int i) { return XYZ(i, 1.5 + widening * i, 0); };
  const auto right = [](int i) { return XYZ(i, -1.5, 0); };
  RunSketch sketch{.path = polyline({{}, XYZ(numTreads, 0, 0)})};
  sketch.boundaries.append(makeOwner<GLine>(left(0), left(numTreads)));
  sketch.boundaries.append(makeOwner<GLine>(right(0), right(numTreads)));
  // Counts to numTreads inclusive: four treads lie between five risers, the outer two closing the
  // ends of the boundaries.
  for (int i = 0; i <= numTreads; ++i) sketch.risers.append(makeOwner<GLine>(left(i), right(i)));
  return sketch;
}

void addSketchedRun(User& user) {
  addRun(user, [&](const RunPlace& place) {
    const int numTreads = user.noted(2 + user.pick(4));
    // Without curves the sketch falls back to straight lines, so this edit works for either kind
    // of user.
    RunSketch sketch = user.drawsCurves ? RunSketch::flared(numTreads) : tapered(numTreads, user.between(0, 0.2));
    // Turns the sketch's +X to the climbing direction and its +Y to the left of it. The origin is
    // at height zero because the height goes separately into the call below, relative to the
    // stairs: a start at 10 over a bottom at 4 gives 6.
    const Trf there{.x = place.ahead, .y = vecCross(zAxis, place.ahead), .origin = atHeight(place.start, 0)};
    // One transform for the three loops keeps the risers on the boundaries and the path between
    // them.
    for (CurveLoop* lines : {&sketch.boundaries, &sketch.risers, &sketch.path}) lines->transformLoop(there);
    return StairsRun::createSketchedRun(
        &user.document, place.stairs.getId(), place.start.z - place.stairs.getStairsBottomElevation(),
        pointersTo(sketch.boundaries.getCurveArray()), pointersTo(sketch.risers.getCurveArray()),
        pointersTo(sketch.path.getCurveArray()));
  });
}

}  // namespace

// Spiral and winder runs hold 75 of the 113 points of weight, but both end in NothingToEdit for a
// user who draws no curves.
Edits newRunEdits() {
  static const Edit edits[] = {{"flights", 20, Edit::InStairs, addFlights},
                               {"straight run", 10, Edit::InStairs, addStraightRun},
                               {"spiral run", 30, Edit::InStairs, addSpiralRun},
                               {"winder run", 45, Edit::InStairs, addWinderRun},
                               {"sketched run", 8, Edit::InStairs, addSketchedRun}};
  return edits;
}
