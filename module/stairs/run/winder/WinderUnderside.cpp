#include "stairs/run/winder/WinderUnderside.h"

#include "Orbisk/FacetedColumn.h"
#include "Orbisk/Geometry.h"
#include "curves/SharedSides.h"
#include "frame/Warn.h"
#include "layout/winder/WinderLineGroups.h"
#include "layout/winder/WinderUndersideMesh.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/SolidDiagnosis.h"

namespace {

constexpr int winderUndersideFace = 112;

// Between two points of one row.
double findDeepestFall(const Arr<UndersideRow>& rows) {
  double fall = 0;
  for (const UndersideRow& row : rows) {
    const auto [lowest, highest] = std::ranges::minmax(row.points, {}, &XYZ::z);
    fall = std::max(fall, highest.z - lowest.z);
  }
  return fall;
}

// The corners go to the sides next to them, but none as far as the next row: the facets between would turn over.
void joinSides(Arr<UndersideRow>& rows, const SharedSides& sides) {
  const auto isClearOf = [&](int other, const XYZ& point, std::size_t i, int way) {
    if (!rows.isValidIndex(other)) return true;
    const std::vector<XYZ>& row = rows[other].points;
    const auto isClear = [&](std::size_t from) {
      return way * vecCross2d(row[from + 1] - row[from], point - row[from]) > almostZero;
    };
    return (i == 0 || isClear(i - 1)) && (i + 1 == row.size() || isClear(i));
  };
  for (int r = 0; r < rows.count(); ++r) {
    std::vector<XYZ> joined = rows[r].points;
    sides.giveTo(joined);
    for (std::size_t i = 0; i < joined.size(); ++i)
      if (isClearOf(r - 1, joined[i], i, 1) && isClearOf(r + 1, joined[i], i, -1)) rows[r].points[i] = joined[i];
  }
}

// The slab is plane-faced: uniting and cutting twisted faces costs the kernel seconds a corner, where it ends at all.
std::vector<FloorFacet> makeUndersideFacets(const Arr<UndersideRow>& rows, int firstIndex) {
  std::vector<FloorFacet> facets;
  for (int row = 1; row < rows.count(); ++row) {
    const FaceHist key{winderUndersideFace, firstIndex + rows[row].piece};
    const auto &from = rows[row - 1].points, &to = rows[row].points;
    for (std::size_t i = 1; i < from.size(); ++i) {
      // Split along the shorter diagonal, of equal ones along the lower, else along the one that leads outwards on the
      // way up: so a mirrored run has the mirrored underside.
      std::array quad{from[i - 1], from[i], to[i], to[i - 1]};
      const double excess = vecDist(quad[0], quad[2]) - vecDist(quad[1], quad[3]);
      const double rise = quad[0].z + quad[2].z - quad[1].z - quad[3].z;
      const double narrowing = vecDist(quad[0], quad[3]) - vecDist(quad[1], quad[2]);
      if (std::abs(excess) > vertexTolerance ? excess > 0
          : std::abs(rise) > almostZero      ? rise > 0
                                             : narrowing > almostZero)
        std::ranges::rotate(quad, quad.begin() + 1);
      facets.push_back({{quad[0], quad[1], quad[2]}, key});
      facets.push_back({{quad[0], quad[2], quad[3]}, key});
    }
  }
  return facets;
}

// The facets stand for a smooth surface.
void hideEdgesOfUnderside(Geometry& slab) {
  std::vector<const Face*> underside;
  for (const Face* face : slab.getFaces())
    if (FaceHist key;
        slab.getGeomGenerator()->getFaceHistForIdAndType(face->getTag(), winderUndersideFace, key) == ErrCode::ok)
      underside.push_back(face);
  hideEdgesBetweenTangentFaces(slab, &underside, pi / 2);
}

}  // namespace

Err generateWinderUndersideGeom(const StairsRunAndLanding* host, const StairsRun* run, Owner<Geometry>& geometry,
                                const double* belowElevation, const double* aboveElevation, ElementId material,
                                bool risersOnly, const SharedSides& sides) {
  if (!host || !run || !geometry || !geometry->getGeomGenerator()) return ErrCode::badArgument;
  if (!host->getStairs()) return warnAnd("cannot get stairs from host run.", ErrCode::badArgument);

  const double riserHeight = run->getActualRiserHeight();
  const double slope = computeMeanSlope(run->getCompatibleCrvInfo(), riserHeight), upright = std::hypot(1, slope);
  const StairsRunType* type = run->getStairsRunType();
  const double waist = type ? type->getStructuralDepth() : 0;
  // Along the slope; upright, no place is less deep than the waist.
  const auto ifGiven = [](const double* elevation) { return elevation ? std::optional(*elevation) : std::nullopt; };
  WinderUndersideShape shape{.riserHeight = riserHeight,
                             .slope = slope,
                             .waist = waist,
                             .stepOffset = run->computeTreadRearOffset(),
                             .risersOnly = risersOnly,
                             .below = ifGiven(belowElevation),
                             .above = ifGiven(aboveElevation)};
  const double drop = run->getTreadThickness() + riserHeight + waist + shape.leeway();
  shape.firstHeight = run->getHeightAtRiserNew(0) - drop;
  Arr<UndersideRow> rows;
  if (const Err err = sampleWinderUnderside(run->getCompatibleCrvInfo(), shape, rows)) return err;
  joinSides(rows, sides);

  constexpr double leastHeight = 2;
  constexpr int indexesPerComponent = 1024;
  const double height =
      findDeepestFall(rows) +
      std::max({leastHeight, drop + riserHeight,
                run->getActualTreadDepth() + riserHeight + upright * run->getRunCarriageHeightAdjusted(slope)});
  const int component = run->getCompIdxInStairs();
  Geometry slab;
  slab.setGeomGenerator(geometry->getGeomGenerator());
  if (const Err err = slab.takeSolid(
          buildFacetedColumn(makeUndersideFacets(rows, component == 0 ? -1 : component * indexesPerComponent), height),
          invalidElementId, material))
    return err;
  hideEdgesOfUnderside(slab);
  showIntermediateSolid(slab, "CutterGeom", "WinderCutterGeom_%I64d", run->getId());
  return booleanSolidsAbsorbSecondOperand(*geometry, slab, BooleanKind::Union);
}
