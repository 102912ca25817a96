/*
 * Rebuilds rails and balusters from the sketch loop on each run and keeps no path in the symbol.
 * generateRailingAndBalustersSymV8X passes railings that need the 5.1 code on, and otherwise gives
 * the single loop to a RailingLoopGenerator. That makes each rail on a clone of m_path and
 * afterwards moves m_path and m_baseline themselves to the baluster line, so the rails have to
 * come first. Heights are set once before the rails or, with m_liftsEachOffset, again after each
 * offset.
 */
#include "frame/Warn.h"
#include "railing/baluster/BalustersOnStairsSweepPath.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepInfo.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/symbol/OlderRailingGenerators.h"
#include "railing/type/BaseRailingAttr.h"

// The generator of railings without a host, on ramps and on older stairs: flat curves with a height at each end.

namespace {

class RailingLoopGenerator {
 public:
  RailingLoopGenerator(BaseRailingSym& symbol, const CurveLoop& loop)
      : m_symbol(symbol),
        m_railing(*symbol.getBaseRailing()),
        m_type(*symbol.getBaseRailingAttr()),
        m_path(makeOwner<RailingSweepInfo>(symbol, m_railing.isPathCurveLoopClosed(&loop))),
        m_isRing(!loop.isOpen()),
        m_liftsEachOffset(RailingSweepInfo::of(m_path).hostHasHeightHelper() &&
                          !isStairsOrRampHost(*RailingHostHelper::create(&m_railing))) {
    m_path.appendCurveLoop(loop);
    // Cloned after the loop is appended, so that both paths start with the same segments.
    m_baseline = m_path.clone();
    RailingSweepInfo::of(*m_baseline).keepToHost();
  }

  // 1 when nothing is to be seen.
  Err generate() {
    if (!m_liftsEachOffset) liftPathAndBaseline();
    bool railMade = false;
    // The |= calls generateRail for each index even after a success; a short-circuiting || would
    // skip the remaining rails.
    for (int i = 0; i < m_type.getNumRails(); ++i) railMade |= generateRail(i);
    // Rails that are already made survive a failed baluster path: the warning is marked and the
    // answer is still ok.
    if (shapeBalusterPath()) {
      m_symbol.setWarning(RailingWarning::balusterOffset, true);
      return railMade ? ErrCode::ok : ErrCode::failed;
    }
    if (m_path.getHeightFlag()) m_symbol.setWarning(RailingSweepInfo::of(m_path).getRailCurveTypeForHost(), true);
    m_symbol.setApproxLength(getLength());
    BalustersOnStairsSweepPath maker(m_symbol, m_path, *m_baseline, m_railBounds);
    maker.layOut(m_path.getSegments(), m_isRing);
    return railMade || m_symbol.showsMoreThanRails() ? ErrCode::ok : ErrCode::failed;
  }

 private:
  static void lift(StairsSweepPath& path) {
    path.initSegmentHeights(nullptr);
    path.applyFlatSlopeOption();
    path.applyHeightShifts();
    path.applySlopedSlopeOption();
  }

  void liftPathAndBaseline() {
    // The baseline gets the initial heights alone, without the slope options and shifts that lift
    // adds to m_path.
    m_baseline->initSegmentHeights(nullptr);
    lift(m_path);
  }

  void closeJumps(StairsSweepPath& path) const {
    insertSmoothingSegmentsForRailing(path, m_railing);
    path.insertConnectionSegments();
  }

  bool generateRail(int index) {
    const auto failWith = [&](int warning) {
      m_symbol.setWarning(warning, true);
      return false;
    };
    Owner<StairsSweepPath> path = m_path.clone();
    RailingSweepInfo& info = RailingSweepInfo::of(*path);
    info.setRailIndex(index);
    // Stored before the first possible failure, so the place in m_railBounds stays the rail index.
    // The local is a copy and stays valid when the vector grows.
    const ProfileBounds bounds = m_railBounds.emplace_back(info.getProfileBnds());
    const double offset = m_symbol.getRailOffset(index);
    if (path->offsetSegments(offset) || path->trimSegments(false)) return failWith(RailingWarning::railOffset);
    if (m_liftsEachOffset) lift(*path);
    closeJumps(*path);
    m_symbol.growMaxOffset(std::abs(offset) + std::max(std::abs(bounds.minX), std::abs(bounds.maxX)));
    m_symbol.addGrepLoopsForSketchedLoopV8X(*path, bounds.minX, bounds.maxX);
    // Comes after closeJumps, so that the inserted segments are raised along with the others.
    path->offsetHeights(m_type.getRailHeight(index));
    return path->makeSweepGeometry(true) ? failWith(RailingWarning::railSweep) : !info.hasSweepFailed();
  }

  Err shapeBalusterPath() {
    for (StairsSweepPath* path : {&m_path, m_baseline.get()})
      if (const Err err = path->offsetSegments(m_symbol.getBalusterOffset())) return err;
    if (const Err err = m_path.trimSegments(false)) return err;
    // The offset has moved both paths, so their heights are taken anew at the baluster line.
    // Otherwise the ones set in generate() remain.
    if (m_liftsEachOffset) liftPathAndBaseline();
    closeJumps(m_path);
    return m_baseline->trimSegments(false);
  }

  double getLength() const {
    double length = 0;
    for (const Owner<StairsSweepSegment>& segment : m_path.getSegments())
      length += std::hypot(segment->getHeight(1) - segment->getHeight(0), segment->getFlatCurve()->approxLength());
    return length;
  }

  BaseRailingSym& m_symbol;
  const BaseRailing& m_railing;
  const BaseRailingAttr& m_type;
  // Has to stay declared above m_liftsEachOffset, whose initializer reads the info of this path.
  StairsSweepPath m_path;
  Owner<StairsSweepPath> m_baseline;
  bool m_isRing;
  bool m_liftsEachOffset;  // the host knows its heights everywhere, not only under the sketch
  std::vector<ProfileBounds> m_railBounds;
};

}  // namespace

Err BaseRailingSym::generateRailingAndBalustersSymV8X() {
  if (shouldUse51code()) return generateRailingAndBalustersSym51(*this);
  beginGeneration();
  setApproxLength(0);
  if (!getBaseRailing()->getSketch()) return warnAnd("BaseRailingSym has no sketch!");
  OwnerArr<CurveLoop> loops;
  Err err = getRailingPathAndReservePathTags(&loops);
  // No loop at all is accepted: nothing is built, the length stays 0 and no error is reported.
  if (!err && loops.count() > 1) err = ErrCode::notOneLoop;
  if (!err && !loops.empty()) {
    setRailYDir(*loops.front(), -getSideSign());
    err = RailingLoopGenerator(*this, *loops.front()).generate();
  }
  if (!err) {
    deleteUnusedBalusters();
    changeField(m_displayBalustersInGRep, true);
  }
  reportGeneration(err);
  return ErrCode::ok;
}
