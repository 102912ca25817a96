#include "railing/railpath/RailExtensions.h"

#include "Tarvek/Set.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

namespace {

// By their numbers, each leading away from the path.
using ExtensionPieces = crs::Map<int, GLine>;
enum ExtensionPiece { slopePiece, levelPiece, stylePiece, postReturnPiece };

double findFloorElevation(const XYZ& point, const RailExtensionSettings& settings) {
  const std::optional<XYZ> hit = settings.hitHostBelow ? settings.hitHostBelow(point) : std::nullopt;
  if (hit && std::abs(hit->z - point.z) < 2 * settings.railingHeight) return hit->z;
  const double expected = point.z - settings.railingHeight;
  std::optional<double> best;
  for (double elevation : settings.runElevations)
    if (elevation < point.z - almostZero && (!best || std::abs(elevation - expected) < std::abs(*best - expected)))
      best = elevation;
  return best.value_or(expected);
}

ExtensionPieces makeExtensionPieces(const GCurve& outermost, int end, const RailExtensionSettings& settings) {
  const RailExtensionSettings::End& own = settings.ends[static_cast<std::size_t>(end)];
  const double drop = end == 0 ? std::abs(settings.riserHeight) : 0;
  if (own.length < -almostZero) return warnAnd("invalid extension value", ExtensionPieces());
  if (own.length <= almostZero && drop <= almostZero) return {};

  ExtensionPieces pieces;
  XYZ tip = outermost.getEnd(end);
  const auto leadTo = [&](int number, const XYZ& point) {
    if (vecDist(tip, point) > almostZero) pieces.emplace(number, GLine(std::exchange(tip, point), point));
  };
  const XYZ outwards = outermost.unitTangent(end, true) * (end ? 1 : -1), level = asUnitOrZero(atHeight(outwards, 0));
  if (!findDrawnSense(outwards, level, outermost.approxLength()))
    leadTo(slopePiece, tip + outwards * (drop / std::abs(outwards.z)));
  leadTo(levelPiece, tip + level * own.length);
  switch (own.style) {
    case RailExtensionStyle::None:
      break;
    case RailExtensionStyle::Wall:
      leadTo(stylePiece,
             tip + vecCross(level, zAxis) * (settings.sideOffset * ((end == 0) == settings.flipSide ? 1 : -1)));
      break;
    case RailExtensionStyle::Floor:
      leadTo(stylePiece, atHeight(tip, findFloorElevation(tip, settings)));
      break;
    case RailExtensionStyle::Post:
      leadTo(stylePiece, tip - zAxis * (settings.railingHeight / 2));
      leadTo(postReturnPiece, atHeight(outermost.getEnd(end), tip.z));
      break;
  }
  if (!pieces.empty())
    if (GLine& last = pieces.rbegin()->second; last.approxLength() - own.trim > almostZero)
      last.extendEnd(1, -own.trim);
  return pieces;
}

}  // namespace

Err StairsRailingGeometryUtils::addExtensionsToRailPath(OwnerArr<CurveLoop>& loops,
                                                        const RailExtensionSettings& settings,
                                                        const ExtensionIdGiver& idOf) {
  if (loops.empty()) return warnAnd("empty rail path curves");
  const GCurve *first = loops.front()->first(), *last = loops.back()->last();
  if (!first || !last) return warnAnd("no first curve and last curve in rail path curves");
  for (int end : {0, 1})
    for (const auto& [number, line] : makeExtensionPieces(end ? *last : *first, end, settings)) {
      Owner<GCurve> piece = line.copy();
      piece->setId(idOf ? idOf(end, first->getId(), number) : noCurveId);
      if (end == 0) piece->flip();
      end ? loops.back()->append(std::move(piece)) : loops.front()->prepend(std::move(piece));
    }
  return ErrCode::ok;
}
