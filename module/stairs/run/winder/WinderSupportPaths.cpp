// The paths along which the supports of a winder run are swept.
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "curves/HelixFromArc.h"
#include "frame/Warn.h"
#include "stairs/run/BoundaryRisers.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {
using Record = BoundaryCurveRiserInfo;
using Neighbours = std::array<const Record*, 2>;  // before and after; null at the ends of the run

double outwards(int end) { return end == 0 ? -1 : 1; }

// The outermost riser of the run, and one that shares its place with the next, say nothing of the slope.
bool isRedundant(const Record& record, int end) {
  const Arr<BoundaryRiserPoint>& risers = record.risers;
  if (risers.count() <= (end == 0 ? 3 : 2)) return false;
  const int first = end == 0 ? 0 : risers.count() - 2;
  return !(end == 0 ? record.previousCurve : record.nextCurve) ||
         std::abs(risers[first].param - risers[first + 1].param) < almostZero;
}

const BoundaryRiserPoint& riserAtEnd(const Record& record, int end) {
  const int skipped = isRedundant(record, end);
  return record.risers[end == 0 ? skipped : record.risers.count() - 1 - skipped];
}

std::optional<PitchLine> pitchOf(const Record& record) {
  return record.risers.empty() ? std::nullopt : PitchLine::through(riserAtEnd(record, 0), riserAtEnd(record, 1));
}

double lengthBeyond(const Record& record, const BoundaryRiserPoint& riser, int end) {
  const GCurve& curve = *record.boundaryCurve;
  return end == 0 ? curve.exactLengthSlowlyComputed(curve.getEndParam(0), riser.param)
                  : curve.exactLengthSlowlyComputed(riser.param, curve.getEndParam(1));
}

// One line along the boundary, at the slope of its risers. A lone riser shares a rise with each neighbour.
bool generateInnerSideSupportLine(const Record& record, const Neighbours& neighbours, OwnerArr<GCurve>& path) {
  if (record.risers.empty()) return false;
  const GCurve& boundary = *record.boundaryCurve;
  XYZ ends[2];
  for (int end : {0, 1}) {
    double height = 0;
    if (const auto pitch = pitchOf(record)) {
      height = pitch->heightAt(boundary.getEndParam(end));
    } else {
      const Record* other = neighbours[end];
      if (!other) return warnAnd("No adjacent boundary curve/riser.", false);
      if (other->risers.empty())
        return warnAnd(end == 0 ? "Previous boundary has no riser." : "Next boundary has no riser."), false;
      const BoundaryRiserPoint& riser = riserAtEnd(record, end);
      const double own = lengthBeyond(record, riser, end);
      const double tread = own + lengthBeyond(*other, end == 0 ? other->risers.back() : other->risers.front(), 1 - end);
      height = riser.height + outwards(end) * record.riserHeight * (tread > almostZero ? own / tread : 0.5);
    }
    ends[end] = atHeight(boundary.getEnd(end), height);
  }
  path.append(makeOwner<GLine>(ends[0], ends[1]));
  return true;
}

// How much of the corner tread's rise the path of the neighbour takes at that end of its own: half of it, or what its
// slope makes on the way there.
double riseTakenBy(const Record* neighbour, int end) {
  const auto pitch = neighbour ? pitchOf(*neighbour) : std::nullopt;
  if (!pitch) return 0;
  const double rise = pitch->slope * lengthBeyond(*neighbour, riserAtEnd(*neighbour, end), end);
  return std::min(rise - isRedundant(*neighbour, end) * neighbour->riserHeight, neighbour->riserHeight / 2);
}

// The line through the nosings, which goes on level where it reaches the height of a corner early.
bool generateOuterSideSupportCurves(const Record& record, const Neighbours& neighbours, OwnerArr<GCurve>& path) {
  const auto pitch = pitchOf(record);
  if (!pitch) return generateInnerSideSupportLine(record, neighbours, path);
  const GCurve& boundary = *record.boundaryCurve;
  const auto pointAt = [&](double param) { return atHeight(boundary.evaluate(param), pitch->heightAt(param)); };
  XYZ kinks[2];
  bool goesLevel[2];
  for (int end : {0, 1}) {
    const double param = boundary.getEndParam(end);
    const double corner =
        riserAtEnd(record, end).height + outwards(end) * (record.riserHeight - riseTakenBy(neighbours[end], 1 - end));
    const double levelLength = outwards(end) * (pitch->heightAt(param) - corner) / pitch->slope;
    goesLevel[end] = levelLength > shortCurveTolerance;
    kinks[end] = pointAt(goesLevel[end] ? param - outwards(end) * levelLength : param);
  }
  if (goesLevel[0]) path.append(makeOwner<GLine>(atHeight(boundary.getEnd(0), kinks[0].z), kinks[0]));
  path.append(makeOwner<GLine>(kinks[0], kinks[1]));
  if (goesLevel[1]) path.append(makeOwner<GLine>(kinks[1], atHeight(boundary.getEnd(1), kinks[1].z)));
  return true;
}

// Lets the arcs that lie between two lines rise from the one to the other.
bool generateArcSupportCurves(OwnerArr<GCurve>& path) {
  for (int i = 1; i + 1 < path.count(); ++i) {
    const auto* arc = as<GArc>(path[i].get());
    if (!arc) continue;
    if (!as<GLine>(path[i - 1].get()) || !as<GLine>(path[i + 1].get())) {
      warnAnd("Prev and next segment should all be linear.");
      continue;
    }
    Owner<GCurve> helix = generateHelixFromArc(*arc, path[i - 1]->getEnd(1).z, path[i + 1]->getEnd(0).z);
    if (!helix) return false;
    path[i] = std::move(helix);
  }
  return true;
}

// One line a leg from corner to corner, at the slope of all its risers; fillets do not count.
std::optional<Arr<GLine>> getRisingLegs(const StairsRun& run, int side) {
  Arr<Record> records;
  if (generateBoundaryCurveRiserInfos(run, side, records) != ErrCode::ok) return std::nullopt;
  std::erase_if(records, [](const Record& record) { return !as<GLine>(record.boundaryCurve); });
  const auto lineOf = [&](int i) -> const GLine& { return static_cast<const GLine&>(*records[i].boundaryCurve); };
  Arr<GLine> legs;
  for (int i = 0; i < records.count(); ++i) {
    if (records[i].risers.count() < 2) return std::nullopt;
    const auto pitch = PitchLine::through(records[i].risers.front(), records[i].risers.back());
    if (!pitch) return warnAnd("Denominator nears zero.", std::nullopt);
    const auto endPoint = [&](int end) {
      const int other = end == 0 ? i - 1 : i + 1;
      const auto corner = records.isValidIndex(other) ? lineXline(lineOf(i), lineOf(other)) : std::nullopt;
      const double param = corner ? corner->paramA : lineOf(i).getEndParam(end);
      return atHeight(lineOf(i).evaluate(param), pitch->heightAt(param));
    };
    legs.append(GLine(endPoint(0), endPoint(1)));
  }
  return legs;
}
}  // namespace

Err StairsWinderRunCell::generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const {
  if (side != 0 && side != 1) return warnAnd("Invalid input.", ErrCode::badArgument);
  const int outerSide = whichSideIsWinderRunOuterSide();
  if (outerSide < 0 || !getStairsRun()) return warnAnd("Invalid outer side.");
  Arr<Record> records;
  if (generateBoundaryCurveRiserInfos(*getStairsRun(), side, records) != ErrCode::ok) return warnAnd("No boundary.");
  loop = makeOwner<CurveLoop>();

  OwnerArr<GCurve> path;
  const auto generate = side == outerSide ? generateOuterSideSupportCurves : generateInnerSideSupportLine;
  const auto recordAt = [&](int i) { return records.isValidIndex(i) ? &records[i] : nullptr; };
  for (int i = 0; i < records.count(); ++i)
    if (as<GArc>(records[i].boundaryCurve))
      path.append(records[i].boundaryCurve->copy());
    else if (!generate(records[i], {recordAt(i - 1), recordAt(i + 1)}, path))
      return ErrCode::failed;
  if (!generateArcSupportCurves(path)) return ErrCode::failed;
  loop->getCurveArray() = std::move(path);
  return ErrCode::ok;
}

// The first one lies next to the inner side.
Err StairsWinderRunCell::generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                                       Owner<CurveLoop>& loop) const {
  loop = nullptr;
  if (index < 0 || index >= count) return warnAnd("Invalid input.", ErrCode::badArgument);
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("No run element.");
  const int outerSide = whichSideIsWinderRunOuterSide();
  const auto outer = getRisingLegs(*run, outerSide), inner = getRisingLegs(*run, 1 - outerSide);
  if (!outer || !inner) return ErrCode::failed;
  if (outer->count() != inner->count()) return warnAnd("Outer boundary count should equal to inner boundary count.");

  loop = makeOwner<CurveLoop>();
  const double share = (index + 1.) / (count + 1.);
  for (int leg = 0; leg < outer->count(); ++leg) {
    const auto pointAt = [&](int end) {
      return vecLinCom(share, (*outer)[leg].getEnd(end), 1 - share, (*inner)[leg].getEnd(end));
    };
    if (const Err err = appendMiddleSupportCurve(generator, index, makeOwner<GLine>(pointAt(0), pointAt(1)), *loop))
      return err;
  }
  return ErrCode::ok;
}
