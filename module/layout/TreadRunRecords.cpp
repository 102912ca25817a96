#include "layout/TreadRunRecords.h"

#include "curves/DrawnCurves.h"

namespace {
constexpr double sameDirection = pi / 1800;  // radians

void makeTreads(const ControlledDocAccess& access, const TreadRunSource& source, OwnerArr<StairsTreadInfo>& treads) {
  const GLine* previousEndLine = nullptr;
  for (int i = 0; i + 1 < source.risers.count(); ++i) {
    treads.append(makeOwner<StairsTreadInfo>(access, source.risers[i], source.risers[i + 1], source.heightAtRiser(i),
                                             source.leftBdry, source.rightBdry, source.treadDepth, source.riserHeight,
                                             source.spiral, previousEndLine));
    previousEndLine = treads.back()->m_endLine.get();
  }
}

// How far one end of the tread's second line is ahead of the other one, seen from the first.
double measureTaper(const StairsTreadInfo& tread) {
  const XYZ start = tread.m_startLine->getDirVec(), end = tread.m_endLine->getDirVec();
  return vecDot(start, end) > 0 ? vecCross2d(start, end) * tread.m_endLine->approxLength() : HUGE_VAL;
}

bool hasStraightSides(const TreadRunSource& source, const IntStairInfo& riser) {
  const auto isLine = [](const Arr<BdryCurveInfo>& side, int i) {
    return side.isValidIndex(i) && as<GLine>(side[i].m_pCurve.get());
  };
  return isLine(source.leftBdry, riser.m_leftInt) && isLine(source.rightBdry, riser.m_rightInt);
}

// A flight lies between ends, landings and winders. When its treads taper now to one side and now to the other, or
// hardly, no winding was meant.
void straightenSurveyedFlights(const TreadRunSource& source, OwnerArr<StairsTreadInfo>& treads) {
  constexpr double surveyTolerance = 1.0 / 12;  // feet between both ends of a riser
  const auto belongsToFlight = [&](const StairsTreadInfo& tread) {
    return tread.m_startLine && tread.m_endLine && hasStraightSides(source, tread.m_startRiser) &&
           hasStraightSides(source, tread.m_endRiser) && std::abs(measureTaper(tread)) < surveyTolerance;
  };
  for (std::size_t first = 0, last = 0; first < treads.size(); first = last + 1) {
    Interval skews;
    double skew = 0;
    for (last = first; last < treads.size() && belongsToFlight(*treads[last]); ++last) {
      skew += measureTaper(*treads[last]);
      skews = {std::min(skews.start, skew), std::max(skews.end, skew)};
    }
    if (skews.length() < surveyTolerance)
      for (std::size_t i = first; i < last; ++i)
        if (treads[i]->m_runType != StairsRunInfoType::Straight)
          treads[i]->straighten(source.heightAtRiser(static_cast<int>(i)), source.treadDepth, source.riserHeight);
  }
}

void makeRuns(const TreadRunSource& source, OwnerArr<StairsTreadInfo>& treads, OwnerArr<StairsRunInfo>& runs) {
  for (int i = 0; i < treads.count(); ++i) {
    StairsTreadInfo& tread = *treads[static_cast<std::size_t>(i)];
    if (tread.m_treadType == StairsTreadType::None) continue;
    StairsRunInfo* run = runs.empty() ? nullptr : runs.back().get();
    const bool mustMatch = source.separateFirstAndLast && (i == 1 || i + 1 == treads.count());
    if (run && run->tryAddTreadInfo(&tread, i, source.treadDepth, source.riserHeight, source.stairsVersion,
                                    mustMatch ? std::max(std::tan(sameDirection) * source.riserHeight, drawingTolerance)
                                              : source.riserHeight / run->m_slope * 0.25))
      run->addTreadInfo(tread, i, source.riserHeight, source.stairsVersion);
    else
      runs.append(makeOwner<StairsRunInfo>(tread, i));
    tread.m_runNum = runs.count() - 1;
  }
}

// A step of its own with neither the depth nor the pitch of its neighbours carries no slope. The type of a tread tells
// whole depths to 1e-9, which no drawn one has.
void flattenOddSteps(const TreadRunSource& source, OwnerArr<StairsTreadInfo>& treads, OwnerArr<StairsRunInfo>& runs) {
  for (auto& run : runs) {
    if (run->m_runType == StairsRunInfoType::Flat || run->m_lastRiser - run->m_firstRiser >= 2) continue;
    if (source.stairsVersion >= 7 && run->m_runType == StairsRunInfoType::Spiral) {
      const UV &low = run->m_bndBox.getMin(), &high = run->m_bndBox.getMax();  // radius and angle
      if (source.treadDepth * 1.75 > (high.v - low.v) * (low.u + high.u) / 2) continue;
    }
    StairsTreadInfo& tread = *treads[static_cast<std::size_t>(run->m_firstRiser)];
    if (tread.m_treadType != StairsTreadType::Other ||
        std::abs(tread.m_actDepth - source.treadDepth) <= drawingTolerance)
      continue;
    setRunInfoElevationAndType(*run, source.heightAtRiser(run->m_firstRiser));
    tread.m_runType = StairsRunInfoType::Flat;
  }
}

// Treads without a depth belong to the run beside them.
void attachEmptyTreads(OwnerArr<StairsTreadInfo>& treads, OwnerArr<StairsRunInfo>& runs) {
  for (int i = 0; i < treads.count(); ++i) {
    StairsTreadInfo& tread = *treads[static_cast<std::size_t>(i)];
    if (tread.m_treadType != StairsTreadType::None) continue;
    if (i == 0) {
      tread.m_runNum = 0;
      runs.front()->m_firstRiser = 0;
    } else {
      tread.m_runNum = i + 1 == treads.count() ? runs.count() - 1 : treads[static_cast<std::size_t>(i - 1)]->m_runNum;
      int& lastRiser = runs[static_cast<std::size_t>(tread.m_runNum)]->m_lastRiser;
      lastRiser = std::max(lastRiser, i + 1);
    }
  }
}
}  // namespace

Err computeTreadRunInfo(const ControlledDocAccess& access, const TreadRunSource& source,
                        OwnerArr<StairsTreadInfo>& treads, OwnerArr<StairsRunInfo>& runs) {
  treads.clear();
  runs.clear();
  if (source.risers.count() < 2) return ErrCode::failed;
  makeTreads(access, source, treads);
  if (source.straightenSurveys) straightenSurveyedFlights(source, treads);
  makeRuns(source, treads, runs);
  if (runs.empty()) return ErrCode::failed;
  flattenOddSteps(source, treads, runs);
  attachEmptyTreads(treads, runs);
  return ErrCode::ok;
}
