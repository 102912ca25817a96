/*
 * Works out how far treads, and the blocks under them, reach across the riser lines where runs and
 * landings meet. The central calculation takes one tread of a run, its place in the run and the
 * lean of the riser, and gives a front and a rear offset. The calculation for a whole component
 * calls it for the last tread of each run before and the first tread of each run after, and turns
 * the results into one signed offset per run. Neighbours are looked up anew on each call, so no
 * state is kept between calls.
 */
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"

#include "Tarvek/Checks.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"

namespace {

// Null stands for an id that leads to no run or landing, so callers test the result before they
// use it.
const StairsRunAndLanding* componentOf(const ControlledConstDocAccess& access, ElementId id) {
  return as<StairsRunAndLanding>(access.getElement(id));
}
// Only a run can begin with a riser, so a component that is not a run counts as beginning with a
// tread.
bool beginsWithTread(const StairsRunAndLanding& component) {
  const auto* run = as<StairsRun>(&component);
  return !run || !run->getBeginWithRiser();
}
bool endsWithTread(const StairsRunAndLanding& component) {
  const auto* run = as<StairsRun>(&component);
  return !run || !run->getEndWithRiser();
}

// Both lists are filled by one call on construction. Either may be empty, at the foot or the head
// of the stairs for example.
struct Neighbours {
  Arr<ElementId> previous, next;
  explicit Neighbours(const StairsRunAndLanding& component) { component.getPrevAndNextComponentIds(&previous, &next); }
};

// Without a stairs type both values stay 0, and the notch then adds nothing to an offset.
struct Notch {
  double extension = 0, gap = 0;
  explicit Notch(const StairsRunAndLanding& component) {
    const StairsType* type = component.getStairsType();
    if (!type) return;
    extension = type->getNotchExtension();
    gap = type->getNotchHorizontalGap();
  }
};

}  // namespace

// -- Neighbours

bool StairsRunAndLandingUtils::isCompRun(const ControlledConstDocAccess& access, ElementId id) {
  const StairsRunAndLanding* component = componentOf(access, id);
  return component && component->isRun();
}

// An id that leads to no component gives a warning and leaves both outputs untouched, so the
// caller should set them beforehand.
void StairsRunAndLandingUtils::isComponentStartOrEndWithTread(const ControlledConstDocAccess& access, ElementId id,
                                                              bool* begins, bool* ends) {
  const StairsRunAndLanding* component = componentOf(access, id);
  if (!component) return warn("No component provided.");
  assignOutput(begins, beginsWithTread(*component));
  assignOutput(ends, endsWithTread(*component));
}

void StairsRunAndLandingUtils::hasPrevAndNextComp(const ControlledConstDocAccess& access, ElementId id,
                                                  bool* hasPrevious, bool* hasNext) {
  const StairsRunAndLanding* component = componentOf(access, id);
  if (!component) return warn("pComp is gone.");
  const Neighbours neighbours(*component);
  assignOutput(hasPrevious, !neighbours.previous.empty());
  assignOutput(hasNext, !neighbours.next.empty());
}

// Exactly one of the two must be a run and the other a landing. Other pairs and missing types give
// a warning and false, while a plain mismatch gives false silently.
bool StairsRunAndLandingUtils::canJoinTriserBetweenElem(const StairsRunAndLanding* a, const StairsRunAndLanding* b) {
  const auto fail = [] { return warnAnd("bad arguments", false); };
  if (!a || !b || a->isRun() == b->isRun()) return fail();
  // From here on the order of the arguments no longer matters.
  const StairsRunAndLanding &run = a->isRun() ? *a : *b, &landing = a->isRun() ? *b : *a;
  const auto* runType = run.getOther<StairsRunType>(run.getTypeId());
  const auto* landingType = landing.getOther<StairsLandingType>(landing.getTypeId());
  if (!landing.isLanding() || !runType || !landingType) return fail();

  // A landing type may leave its tread to the run type.
  const bool likeRun = landingType->getUseSameTriserAsRun();
  // If the landing follows the run, this is the tread material of the run type, so the comparison
  // of tread materials below holds by itself and the thickness decides.
  const ElementId material = likeRun ? runType->getTreadMaterialId() : landingType->getTreadMaterialId();
  if (!(likeRun ? runType->getHasTread() : landingType->getHasTread())) return false;
  // The landing knows which end of the run it touches, and that end decides whether a tread or a
  // riser of the run meets it.
  const bool atStart =
      landing.getLogicJoinInfo().getPeerJoinEndType(run.getId()) == StairsComponentLogicJoinEndType::ET_RunStart;
  // Tread against tread needs equal material and thickness. A riser has no thickness to match, but
  // it needs the material of the landing's tread and the connection JoinAll.
  if (atStart ? beginsWithTread(run) : endsWithTread(run))
    return runType->getHasTread() && material == runType->getTreadMaterialId() &&
           doublesAlmostEqual(run.getTreadThickness(), landing.getTreadThickness());
  return runType->getHasRiser() && material == runType->getRiserMaterialId() &&
         runType->getRiserTreadConnection() == StairsRiserToTreadConnection::JoinAll;
}

// -- Outlines

namespace {

// Both values count in the direction of the run. A front of -0.1 with a rear of 0.1 therefore
// lengthens the outline by 0.2, and equal values only shift it.
struct Offsets {
  double front = 0, rear = 0;
};

// The place of a tread in its run.
struct TreadPlace {
  bool isFirst = false, isLast = false;
  bool startsRunWithTread = false, endsRunWithTread = false;  // there is no riser before, or behind it
};

// The ordinary offsets come first and are then replaced at an end of the run that has no riser.
// There the offset is 0, or follows the notch if notches are wanted.
Offsets offsetsOfTread(const StairsRunAndLanding& run, const TreadPlace& place, double nosing, double slantedRiser,
                       bool notchAtEnds) {
  const Notch notch(run);
  // With an extension of 0.1 the front is -0.1 and the rear 0.1, and the gap plays no part. With
  // an extension of -0.1 and a gap of 0.02 the tread draws back by 0.12 at either end. The
  // tolerance lets an extension of nearly zero count as reaching out.
  const bool reachesOut = notch.extension >= -almostZero;
  Offsets offsets{run.getNosingProfileWidth(), nosing + (run.shouldExtendTreadUnderRiser() ? slantedRiser : 0)};
  if (place.startsRunWithTread)
    offsets.front = !notchAtEnds ? 0 : reachesOut ? -notch.extension : notch.gap - notch.extension;
  if (place.endsRunWithTread)
    offsets.rear = !notchAtEnds ? 0 : reachesOut ? notch.extension : notch.extension - notch.gap;
  return offsets;
}

}  // namespace

Err StairsRunAndLandingUtils::computeFrontAndRearOffset(const StairsRunAndLanding* run, double riserTan, int tread,
                                                        bool treadOutline, double* front, double* rear, bool* isSlanted,
                                                        bool notchAtEnds) {
  if (!run || !run->isRun()) return warnAnd("No component provided.", ErrCode::badArgument);
  // The zeros are written before the neighbours are looked up, so a neighbour that is gone leaves
  // 0 in both outputs. An argument that is no run leaves them as they were.
  assignOutput(front, 0.);
  assignOutput(rear, 0.);
  const Neighbours ids(*run);
  const auto* previous = ids.previous.empty() ? nullptr : run->getOther<StairsRunAndLanding>(ids.previous.front());
  const auto* next = ids.next.empty() ? nullptr : run->getOther<StairsRunAndLanding>(ids.next.front());
  if (!previous && !ids.previous.empty()) return warnAnd("previous component is gone");
  if (!next && !ids.next.empty()) return warnAnd("next component is gone");

  TreadPlace place{.isFirst = tread == 0, .isLast = tread == run->getNumberOfTreads() - 1};
  // A run that is joined directly brings the riser.
  place.startsRunWithTread = place.isFirst && beginsWithTread(*run) && !(previous && previous->isRun());
  // The same holds at the end: a following run takes away the special case of a bare last tread, a
  // following landing does not.
  place.endsRunWithTread = place.isLast && endsWithTread(*run) && !(next && next->isRun());
  // Behind the last tread the nosing of the next component hangs over.
  const double nosing = place.isLast && next ? next->getNosingLength() : run->getNosingLength();
  // Horizontal width of a leaning riser. With a tangent of 0.75 the root is 1.25, so a thickness
  // of 0.08 takes up 0.1.
  const double slantedRiser = std::sqrt(1 + riserTan * riserTan) * run->getRiserThickness();

  Offsets offsets;
  if (treadOutline) {
    offsets = offsetsOfTread(*run, place, nosing, slantedRiser, notchAtEnds);
  } else {
    const double upright = nosing + (run->hasRiser() ? slantedRiser : 0);
    // The lean also shifts the riser over the thickness of the tread. With a tangent of 0.75, a
    // thickness of 0.2 and an upright part of 0.2 this gives 0.35.
    const double behindRiser = riserTan * run->getTreadThickness() + upright;
    offsets = {behindRiser, behindRiser};
    if (place.startsRunWithTread) {
      // Behind a landing the block starts right at the line. With nothing before it, it keeps
      // clear of the nosing profile.
      offsets.front = previous ? 0 : run->getNosingProfileWidth();
      if (previous) assignOutput(isSlanted, false);
    } else if (place.isFirst) {
      // The riser in front of the first tread passes the tread of the previous component, so that
      // thickness counts here and not the run's own.
      offsets.front = (previous ? previous->getTreadThickness() * riserTan : 0) + upright;
    } else if (place.isLast) {
      const bool isBare = !run->hasTread() && !run->hasRiser();
      if (place.endsRunWithTread || (isBare && !next)) offsets.rear = 0;
      // The nosing above may be that of the next component, which matters only at the rear. This
      // puts the run's own nosing back at the front.
      offsets.front += run->getNosingLength() - nosing;
    }
  }
  assignOutput(front, offsets.front);
  assignOutput(rear, offsets.rear);
  return ErrCode::ok;
}

// An id that leads to no component leaves the map as it was. Otherwise the map is emptied and gets
// an entry for each neighbour that is a run; landings get none.
void StairsRunAndLandingUtils::computeTreadOrFillerOffset(const ControlledConstDocAccess& access, ElementId id,
                                                          crs::Map<ElementId, double>& offsets, bool treadOutline,
                                                          bool notchAtEnds) {
  const StairsRunAndLanding* component = componentOf(access, id);
  if (!component) return warn("pComp is gone.");
  offsets.clear();
  const double gap = notchAtEnds ? Notch(*component).gap : 0;

  // Keeps a failed angle apart from a true tangent of 0, so that callers can try another source
  // first.
  const auto tanOf = [](const StairsRunAndLanding& of, int tread) {
    double tan = 0;
    const bool found =
        of.computeRiserTanAngle(of.getNosingProfileLoop().get(), tread, &tan, nullptr, nullptr, nullptr) == ErrCode::ok;
    return found ? std::optional(tan) : std::nullopt;
  };
  // The error code is not needed here, because the offsets start at 0 and a failure leaves them
  // there.
  const auto offsetsOf = [&](const StairsRunAndLanding& run, int tread, double tan) {
    Offsets result;
    computeFrontAndRearOffset(&run, tan, tread, treadOutline, &result.front, &result.rear, nullptr, notchAtEnds);
    return result;
  };
  const auto forEachRun = [&](const Arr<ElementId>& ids, const auto& offsetOf) {
    for (ElementId neighbour : ids) {
      const StairsRunAndLanding* run = componentOf(access, neighbour);
      if (!run)
        warn("Component is gone.");
      else if (run->isRun())
        offsets[neighbour] = offsetOf(*run);
    }
  };

  const Neighbours neighbours(*component);
  // Before the component the signs turn round, since its outline reaches back against the
  // direction of the run. With a rear of 0.1 and a gap of 0.02, a run that ends with a tread gets
  // -0.12.
  forEachRun(neighbours.previous, [&](const StairsRunAndLanding& run) {
    const int last = run.getNumberOfTreads() - 1;
    if (endsWithTread(run))
      return treadOutline && notchAtEnds ? -offsetsOf(run, last, tanOf(run, last).value_or(0)).rear - gap : 0;
    if (treadOutline) return -component->getNosingProfileWidth();
    // The last riser leans as the nosing above it says.
    return -offsetsOf(run, last, tanOf(*component, 0).value_or(tanOf(run, last).value_or(0))).rear;
  });
  // Behind the component the values keep their sign. A front of -0.1 with a gap of 0.02 gives
  // -0.12. If the run begins with a riser, the tread outline takes the rear offset and the block
  // the front one.
  forEachRun(neighbours.next, [&](const StairsRunAndLanding& run) {
    const auto own = [&] { return offsetsOf(run, 0, tanOf(run, 0).value_or(0)); };
    if (beginsWithTread(run)) return treadOutline && notchAtEnds ? own().front - gap : 0;
    return treadOutline ? own().rear : own().front;
  });
}

// -- What components ask

double StairsRunAndLanding::computeTreadRearOffset() const {
  // The first tread stands for the whole run, and the value is that of the block under it, without
  // notches. A landing gives 0.
  double tan = 0, rear = 0;
  if (!isRun()) return 0;
  computeRiserTanAngle(getNosingProfileLoop().get(), 0, &tan, nullptr, nullptr, nullptr);
  StairsRunAndLandingUtils::computeFrontAndRearOffset(this, tan, 0, false, nullptr, &rear, nullptr, false);
  return rear;
}
