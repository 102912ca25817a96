// The curves that the symbol keeps for plans.
#include "Lumora/GRep.h"
#include "curves/GeneratedIds.h"
#include "frame/Warn.h"
#include "legacy/drawing/SymbolCurves.h"
#include "legacy/stairs/OldStairsElevationData.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/StringerPaths.h"
#include "legacy/symbol/SymbolKeys.h"
#include "stairs/drawing/StairsCategories.h"
#include "sweep/StringerSweepInfos.h"

namespace {

// A negative index wraps around: with 32 bits -1 becomes 4294967295 and -2 becomes 4294967294, far
// from the small indexes such as 0 and 1 that the caps use.
CurveId getPlanCurveId(GeomGenerator& generator, int type, CurveId source, int index) {
  return StairsRailingGRepConstructionUtils::getGeomGeneratorCurveId(&generator, type, source,
                                                                     static_cast<unsigned>(index));
}

// The far edge, of a closed stringer with both caps, and the edge towards the boundary. None when a curve vanishes.
void addStringerPlanLoops(const StairsSweepPath& path, const StairsAttributes& type, bool left,
                          GeomGenerator& generator, OwnerArr<CurveLoop>& loops) {
  const bool isClosed = getSideStringer(type, left) == SideStringer::Closed;
  // Offsets are positive on the left and negative on the right. With a thickness of 0.2 and a
  // stringer offset of 0.5, an open left stringer has its edges at 0.5 and 0.7, an open right one
  // at -0.5 and -0.7. A closed one starts on the boundary and goes the other way: 0 and -0.2 on
  // the left, 0 and 0.2 on the right.
  const double inwards = left ? 1 : -1, inset = isClosed ? 0 : type.getStringerOffset();
  const double across = isClosed ? -type.getStringerThickness() : type.getStringerThickness();
  auto outline = makeOwner<CurveLoop>(), innerEdge = makeOwner<CurveLoop>();
  for (const Owner<StairsSweepSegment>& segment : path.getSegments()) {
    const GCurve& boundary = *segment->getFlatCurve();
    Owner<GCurve> near = boundary.offset(inwards * inset), far = boundary.offset(inwards * (inset + across));
    if (!near || !far) return;
    near->setId(getPlanCurveId(generator, SymbolKey::boundaryInPlan, boundary.getId(), -2));
    far->setId(getPlanCurveId(generator, SymbolKey::stringerInPlan, boundary.getId(), -1));
    innerEdge->append(std::move(near));
    outline->append(std::move(far));
  }
  // Neighbours are trimmed to each other before the caps are made, because the caps run between
  // the final ends of the two edges.
  for (CurveLoop* edge : {outline.get(), innerEdge.get()}) edge->trimCurvesToNbrs({}, nullptr, false);
  if (outline->isEmpty() || innerEdge->isEmpty()) return;
  if (isClosed) {
    // The outline runs from the start of the inner edge across to the far edge, along it, and back
    // across at the end. The inner edge itself stays a loop of its own. Cap ids combine the end, 0
    // or 1, with the side, 0 for left and 1 for right.
    outline->prepend(makeOwner<GLine>(innerEdge->first()->getEnd(0), outline->first()->getEnd(0)));
    outline->append(makeOwner<GLine>(outline->last()->getEnd(1), innerEdge->last()->getEnd(1)));
    outline->first()->setId(getPlanCurveId(generator, SymbolKey::stringerCapInPlan, 0, !left));
    outline->last()->setId(getPlanCurveId(generator, SymbolKey::stringerCapInPlan, 1, !left));
  }
  loops.append(std::move(outline));
  loops.append(std::move(innerEdge));
}

}  // namespace

void StairsSym_Legacy::prepareGRepCurves() {
  const Stairs_Legacy& stairs = *getStairs();
  const std::optional<SweepInfoData> data = createSweepInfoData(stairs);
  // Leaving here, before the element is touched, keeps the curves of the previous run.
  if (!data || !getCurGeomGenerator()) return warn("No SweepInfoData.");
  GeomGenerator& generator = *getCurGeomGenerator();
  preTouchElement();
  // The middle stringer loops are emptied here but filled during generateFaces, so calling this
  // afterwards would lose them.
  for (auto* loops :
       {&m_riserGRepLoops, &m_closedStringerGRepLoops, &m_openStringerGRepLoops, &m_middleStringerGRepLoops})
    loops->clear();

  const StairsAttributes* type = getStairsAttributes();
  const OldStairsElevationData elevations(stairs);
  for (const bool left : {true, false}) {
    OwnerArr<GCurve>& curves = left ? m_leftBoundaryGRepCurves : m_rightBoundaryGRepCurves;
    Arr<double>& heights = left ? m_leftBoundaryGRepHeights : m_rightBoundaryGRepHeights;
    curves.clear();
    heights.clear();
    // The path is given no geometry to sweep into, as it serves for its flat curves and heights
    // alone.
    auto path =
        makeSweepPathFromBoundary(makeOwner<StairsBoundarySweepInfo>(nullptr, *data), left ? m_leftBdry : m_rightBdry);
    path->initSegmentHeights(&elevations);
    for (const Owner<StairsSweepSegment>& segment : path->getSegments()) {
      curves.append(segment->getFlatCurve()->copy());
      curves.back()->setId(getPlanCurveId(generator, SymbolKey::boundaryInPlan, curves.back()->getId(), -1));
      // Two heights go with one curve: curve i has its start height at 2i and its end height at 2i
      // + 1. Three segments give six heights, and curve 1 uses those at 2 and 3.
      heights.insert(heights.end(), {segment->getHeight(0), segment->getHeight(1)});
    }
    // Monolithic stairs and stairs without a type still keep their boundary curves and heights,
    // but get no stringer loops.
    const SideStringer kind = type && !type->isMonolithicStairs() ? getSideStringer(*type, left) : SideStringer::None;
    if (kind != SideStringer::None)
      addStringerPlanLoops(*path, *type, left, generator,
                           kind == SideStringer::Closed ? m_closedStringerGRepLoops : m_openStringerGRepLoops);
  }

  // Drawings recall these ids.
  for (ElementId line : getWalkingLineIds(stairs, true))
    getPlanCurveId(generator, SymbolKey::runLine, static_cast<CurveId>(GNode::uniqueTagFromElementId(line)), -1);

  for (const IntStairInfo& riser : m_orderedRisers) {
    auto loop = makeOwner<CurveLoop>();
    if (StairsRailingGRepConstructionUtils::addRiserToLoop(getDocAccess(), *loop, riser, false)) loop = nullptr;
    StairsRailingGRepConstructionUtils::assignGeomGeneratorCurveIds(&generator, loop.get(), SymbolKey::riserInPlan,
                                                                    ~0u);
    // A riser whose loop failed is appended as null, so the loops stay in step with
    // m_orderedRisers. Readers have to expect null entries.
    m_riserGRepLoops.append(std::move(loop));
  }
}

Err StairsSym_Legacy::regenStairsSymGrep() {
  // In this mode generateShapes has already drawn into the representation itself, so there are no
  // kept curves to add.
  if (shouldUse51code()) return ErrCode::ok;
  const RemapperSetter remapper(getStairs()->getSketch());
  GRep& rep = *getOrCreateAndAddBaseGRep();
  const ElementId style = getStyleOfCategory(*this, getStairs()->getCategoryId());
  rep.setObjectType(3);
  rep.setGStyleId(style);
  addCurvesToGRep(*this, rep, {.isInView = false, .lines = {style, style}, .stringers = {style, style}});
  return ErrCode::ok;
}
