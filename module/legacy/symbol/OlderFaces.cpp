// The faces of the oldest sketched stairs: sheets for risers, and a prism and a swept nosing for each tread.
#include "Lumora/GRep.h"
#include "Orbisk/Relations.h"
#include "Orbisk/SweptSolid.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CurvePlacement.h"
#include "curves/MovedOutline.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/stringer/StairsStringer.h"
#include "legacy/symbol/OlderRiserShape.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "sweep/NosingSweepInfo.h"
#include "sweep/ProfileLoops.h"

namespace {

// Left of a riser line is upstairs.
XYZ getUpstairsOf(const GCurve& riser) { return vecCross(zAxis, riser.unitTangent(0.5, true)); }

// Faces and curves are named by running numbers.
class OlderFaceBuilder {
 public:
  OlderFaceBuilder(const StairsSym_Legacy& symbol, Geometry& geometry)
      : m_symbol(symbol),
        m_stairs(*symbol.getStairs()),
        m_type(*symbol.getStairsAttributes()),
        m_geometry(geometry),
        m_shape(computeOlderRiserShape(m_stairs)),
        m_last(symbol.getOrderedStairs().count() - 1),
        m_nextCurveId(static_cast<CurveId>(2 * m_last)) {}

  int getLastFaceNumber() const { return m_lastFace; }

  Err addRiser(int index) {
    if (m_type.getRiserType() == StairsAttributes::NoRisers) return ErrCode::ok;
    const bool isTop = index == m_last, isChain = riserAt(index).m_pMultiSegRiser.get();
    const double rise = m_stairs.getRiserHeight();
    CurveLoop curves;
    if (StairsRailingGRepConstructionUtils::addRiserToLoop(m_symbol.getDocAccess(), curves, riserAt(index), false))
      return ErrCode::failed;
    double height = isTop ? rise : m_shape.faceHeight, setBack = m_shape.faceOffset;
    XYZ lean;
    if (isSlanted(index)) {
      height = isTop ? rise : m_shape.slantedHeight;
      lean = getUpstairsOf(*curves.first()) * (isTop ? m_shape.nosing : m_shape.slant * height);
      if (isTop) setBack = 0;
    }
    for (const Owner<GCurve>& curve : curves.getCurveArray())
      if (const Owner<GCurve> moved = curve->offset(isChain ? 0 : -setBack);
          !moved || addSheet(*moved, footOf(index) + height, lean - zAxis * height, m_lastFace))
        return ErrCode::failed;
    return ErrCode::ok;
  }

  Err addTread(int index, ElementIdSet* failing) {
    const double top = footOf(index + 1), thickness = m_stairs.getTreadThickness();
    const auto access = m_symbol.getDocAccess();
    CurveLoop front, back;
    if (StairsRailingGRepConstructionUtils::addRiserToLoop(access, front, riserAt(index), true) ||
        StairsRailingGRepConstructionUtils::addRiserToLoop(access, back, riserAt(index + 1), false) || back.isEmpty())
      return ErrCode::failed;
    XYZ down = zAxis * -thickness;
    if (isSlanted(index) && m_type.getRiserType() != StairsAttributes::NoRisers)
      down = down - getUpstairsOf(*front.first()) * (thickness * m_shape.slant);
    back.move(getUpstairsOf(*back.first()) * m_shape.nosing);
    if (m_type.getAttrVersion() == 0)
      for (const Owner<GCurve>& curve : front.getCurveArray())
        if (addSheet(*curve, top, down, m_lastFrontFace)) return ErrCode::failed;
    for (const Owner<GCurve>& curve : back.getCurveArray())
      if (addSheet(*curve, top, down, m_lastFace)) return ErrCode::failed;

    const CurveId firstFrontId = m_nextCurveId;
    Owner<CurveLoop> outline = makeOutline(index, back);
    if (!outline) {
      if (failing)
        for (const int riser : {index, index + 1}) failing->insert(riserAt(riser).m_curveId);
      return ErrCode::failed;
    }
    const int face = m_lastFace + 1;
    m_lastFace += 4;
    if (m_shape.nosingProfile && addNosing(index, *outline, firstFrontId, front.numCurves()) &&
        m_stairs.getStairsVersion() >= 1)
      return ErrCode::failed;
    return thickness > vertexTolerance ? addSlab(index, std::move(outline), down, face) : ErrCode::ok;
  }

 private:
  static constexpr int runningFace = 7;  // the type of their keys

  const IntStairInfo& riserAt(int index) const { return m_symbol.getOrderedStairs()[index]; }
  double footOf(int index) const { return m_stairs.getMinHeight() + index * m_stairs.getRiserHeight(); }
  bool isSlanted(int index) const {
    return m_shape.isSlanted && as<GLine>(riserAt(index).getSingleRiserCurve(m_symbol.getDocAccess()));
  }

  Err addSheet(const GCurve& curve, double elevation, const XYZ& vector, int& counter) {
    const FaceHist key{runningFace, ++counter};
    if (vecLength(vector) <= almostZero) return ErrCode::ok;
    Owner<GCurve> edge = curve.copy();
    moveCurveToElevation(*edge, elevation);
    Face* face = m_geometry.addExtrudedFace(*edge, vector, &key);
    if (!face) return ErrCode::failed;
    face->setFlag(ReferenceFlag::reference, true);
    face->setMaterialId(m_type.getRiserMaterialId());
    return ErrCode::ok;
  }

  // Clockwise at the top of the tread, from its front. Null when it bounds nothing.
  Owner<CurveLoop> makeOutline(int index, const CurveLoop& back) {
    using namespace StairsRailingGRepConstructionUtils;
    const IntStairInfo &from = riserAt(index), &to = riserAt(index + 1);
    auto outline = makeOwner<CurveLoop>();
    std::vector<bool> isRiser;
    const auto mark = [&](bool ofRiser) { isRiser.resize(static_cast<std::size_t>(outline->numCurves()), ofRiser); };
    if (addRiserToLoop(m_symbol.getDocAccess(), *outline, from, true, nullptr, m_shape.nosingWidth)) return nullptr;
    mark(true);
    if (addBndryToLoop(*outline, m_symbol.getLeftBdry(), from.m_leftInt, from.m_leftParam, to.m_leftInt, to.m_leftParam,
                       false))
      return nullptr;
    mark(false);
    StairsGRepUtils::appendCurveLoop(outline.get(), &back);
    mark(true);
    if (addBndryToLoop(*outline, m_symbol.getRightBdry(), to.m_rightInt, to.m_rightParam, from.m_rightInt,
                       from.m_rightParam, true))
      return nullptr;
    mark(false);
    m_nextCurveId = StairsGRepUtils::numberCurves(*outline, m_nextCurveId);
    StairsGRepUtils::moveCurveLoopToElevation(outline.get(), footOf(index + 1));
    outline->setIsOpen(false);
    if (closeMovedOutline(*outline, isRiser, nullptr) || !outline->isValid()) return nullptr;
    return outline;
  }

  Err addNosing(int index, const CurveLoop& outline, CurveId firstFrontId, int numFrontCurves) {
    CurveLoop path;
    for (const Owner<GCurve>& curve : outline.getCurveArray())
      if (curve->getId() - firstFrontId < static_cast<CurveId>(numFrontCurves)) path.appendCopy(*curve);
    if (path.isEmpty()) return ErrCode::ok;
    Owner<CurveLoop> profile =
        (isSlanted(index) && m_shape.slantedNosingProfile ? m_shape.slantedNosingProfile : m_shape.nosingProfile)
            ->copy();
    m_nextNosingId = StairsGRepUtils::numberCurves(*profile, StairsGRepUtils::numberCurves(path, m_nextNosingId));
    const auto sidePlane = [](const Arr<BdryCurveInfo>& side, int at, double param, const XYZ& point) {
      return Plane(point, vecCross(side[static_cast<std::size_t>(at)].m_pCurve->unitTangent(param), zAxis));
    };
    const IntStairInfo& riser = riserAt(index);
    const Plane start =
        sidePlane(m_symbol.getRightBdry(), riser.m_rightInt, riser.m_rightParam, path.first()->getEnd(0));
    const Plane end = sidePlane(m_symbol.getLeftBdry(), riser.m_leftInt, riser.m_leftParam, path.last()->getEnd(1));
    return sweepNosingProfile(path, {*profile, &start, &end, m_type.getTreadMaterialId()}, m_geometry);
  }

  // The line of the riser remembers the top face.
  Err addSlab(int index, Owner<CurveLoop> outline, const XYZ& down, int face) {
    const FaceHist topKey{runningFace, face}, bottomKey{runningFace, face + 2};
    GeomGenerator& generator = *m_geometry.getGeomGenerator();
    const auto makeCap = [&](const XYZ& point, const XYZ& normal, const FaceHist& key) {
      auto cap = makeOwner<Face>(makeOwner<Plane>(point, normal));
      cap->setTag(generator.updateForFace(cap.get(), key));
      cap->setMaterialId(m_type.getTreadMaterialId());
      return cap;
    };
    const XYZ corner = outline->first()->getEnd(0);
    const Owner<Face> top = makeCap(corner, zAxis, topKey), bottom = makeCap(corner + down, -zAxis, bottomKey);
    StairsGRepUtils::makeCounterClockwise(*outline);
    Geometry slab;
    slab.setGeomGenerator(&generator);
    if (slab.extrudeCurveLoopsBetweenFaces(*outline, asUnitOrZero(-down), *bottom, *top, face + 1, face + 3))
      return ErrCode::failed;
    m_geometry.transferContent(slab);
    for (const int riser : {index, index + 1})
      if (auto* data = getStairsCurveDataForWrite(m_symbol.getOther<CurveElem>(riserAt(riser).m_curveId)))
        data->setStairsFaceTag(riser == index ? top->getTag() : noGeomId);
    return ErrCode::ok;
  }

  const StairsSym_Legacy& m_symbol;
  const Stairs_Legacy& m_stairs;
  const StairsAttributes& m_type;
  Geometry& m_geometry;
  const OlderRiserShape m_shape;
  const int m_last;
  int m_lastFace = -1, m_lastFrontFace = 1073741822;
  CurveId m_nextCurveId, m_nextNosingId = 1789569709;
};

}  // namespace

Err StairsSym_Legacy::generateOlderFaces(ElementIdSet* failing, GRep* rep, FailureDefinitionId* failure) {
  const Stairs_Legacy& stairs = *getStairs();
  OlderFaceBuilder builder(*this, *getGeometryForWrite());
  for (int i = 0; i < m_orderedRisers.count(); ++i) {
    const bool isTop = i == m_orderedRisers.count() - 1;
    if (isTop && stairs.getCreateOldPlanGRep()) break;
    if (builder.addRiser(i) || (!isTop && builder.addTread(i, failing))) return ErrCode::failed;
  }
  return generateStringer(stairs, *getGeometryForWrite(), rep, builder.getLastFaceNumber(), getWarningsTable(),
                          failure);
}
