#include "stairs/landing/RunEndInfo.h"

#include "frame/Warn.h"
#include "stairs/landing/LandingRunData.h"

namespace {
bool isUnit(const XYZ& v) { return std::abs(vecLengthSqr(v) - 1) < almostZero; }
}  // namespace

std::optional<RunEndRecord> RunEndRecord::create(const GCurve& left, const GCurve& right, int runIndex) {
  if (!left.isBound() || !right.isBound()) return warnAnd("invalid parameter.", std::nullopt);
  const int end = runIndex == LandingRunData::previousRun ? 1 : 0;
  RunEndRecord record;
  for (const int side : {0, 1}) {
    const GCurve& boundary = side ? right : left;
    const auto i = static_cast<std::size_t>(side);
    record.points[i] = atHeight(boundary.getEnd(end), 0);
    if (!vecUnit(atHeight(boundary.firstDerivative(end, true), 0), record.directions[i])) return {};
  }
  if (!record.isValid()) return {};
  return record;
}

std::optional<RunEndRecord> RunEndRecord::create(const LandingRunData& run) {
  const auto boundary = run.getOffsetBoundaryCurves();
  if (!boundary) return {};
  return create(*(*boundary)[0], *(*boundary)[1], run.runIndex);
}

bool RunEndRecord::isValid() const {
  return !vecAlmostEqual(points[0], points[1]) && isUnit(directions[0]) && isUnit(directions[1]);
}

std::optional<RunEndInfo> RunEndInfo::create(const RunEndRecord& previous, const RunEndRecord& current, double width) {
  if (!previous.isValid() || !current.isValid() || !(width > almostZero))
    return warnAnd("invalid parameters.", std::nullopt);
  if (previous.width() <= almostZero || current.width() <= almostZero) return warnAnd("zero run width.", std::nullopt);
  return RunEndInfo{previous, current, width};
}

std::optional<RunEndInfo> RunEndInfo::create(const GCurve* previousLeft, const GCurve* previousRight,
                                             const GCurve* currentLeft, const GCurve* currentRight, double width) {
  if (!previousLeft || !previousRight || !currentLeft || !currentRight)
    return warnAnd("invalid parameters.", std::nullopt);
  const auto previous = RunEndRecord::create(*previousLeft, *previousRight, LandingRunData::previousRun);
  const auto current = RunEndRecord::create(*currentLeft, *currentRight, LandingRunData::currentRun);
  if (!previous || !current) return warnAnd("error in RunEndInfo::creat", std::nullopt);
  return create(*previous, *current, width);
}
