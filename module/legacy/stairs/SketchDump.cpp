#include "legacy/stairs/SketchDump.h"

#include "Tarvek/ADumpContext.h"
#include "Velkin/CurveElem.h"
#include "layout/BdryCurveInfo.h"
#include "layout/IntStairInfo.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/StairsCurveData.h"

void dumpSketchCurveDXF(ADumpContext& context, const GCurve* curve, bool isRiser, int& counter) {
  if (!curve) return;
  const int colour = isRiser ? 255 : 3;
  const auto [start, end] = curve->getEnds();
  if (as<GLine>(curve)) {
    context.print("0\nLINE\n5\n%d\n8\n0\n62\n%d\n", counter++, colour);
    context.print("10\n%.12g\n20\n%.12g\n30\n%.12g\n11\n%.12g\n21\n%.12g\n31\n%.12g\n", start.x, start.y, start.z,
                  end.x, end.y, end.z);
  } else if (const auto* arc = as<GArc>(curve)) {
    // The format knows only arcs that turn counter-clockwise.
    const XYZ &centre = arc->getCenter(), x = arc->getXVec();
    const bool isClockwise = arc->getPlaneNormal().z < 0;
    const auto degrees = [&](int at) {
      return (std::atan2(x.y, x.x) + (isClockwise ? -arc->getEndParam(1 - at) : arc->getEndParam(at))) * 180 / pi;
    };
    context.print("0\nARC\n5\n%d\n8\n0\n62\n%d\n", counter++, colour);
    context.print("10\n%.12g\n20\n%.12g\n30\n%.12g\n40\n%.12g\n50\n%.12g\n51\n%.12g\n", centre.x, centre.y, centre.z,
                  arc->getRadius(), degrees(0), degrees(1));
  } else {
    context.print("999\nm_pRiserCurve = Error.\n");
  }
}

void dumpDXF(ADumpContext& context, const BdryCurveInfo& boundary, int& counter) {
  context.print("999\nm_bds[0] = %f, m_bds[1] = %f\n", boundary.m_bds[0], boundary.m_bds[1]);
  context.print("999\nm_period = %f, m_cyclic = %d\n", boundary.m_period, int(boundary.m_cyclic));
  context.print("999\nm_id     = %I64d\n", boundary.m_id.asInteger64());
  dumpSketchCurveDXF(context, boundary.m_pCurve.get(), false, counter);
}

void dumpDXF(ADumpContext& context, const ControlledDocAccess& access, const IntStairInfo& riser, int& counter) {
  context.print("999\nm_leftParam = %f, m_rightParam   = %f\n", riser.m_leftParam, riser.m_rightParam);
  context.print("999\nm_leftAngle = %f, m_rightAngle   = %f\n", riser.m_leftAngle, riser.m_rightAngle);
  context.print("999\nm_leftInt   = %d, m_rightInt     = %d\n", riser.m_leftInt, riser.m_rightInt);
  context.print("999\nm_curveId   = %I64d, m_specifiedIdx = %d\n", riser.m_curveId.asInteger64(), riser.m_specifiedIdx);
  if (riser.m_pRiserCurve) context.print("999\nm_pRiserCurve:\n");
  dumpSketchCurveDXF(context, riser.m_pRiserCurve.get(), true, counter);
  if (!riser.m_pMultiSegRiser) return;
  const int segments = riser.m_pMultiSegRiser->m_segmentCurve.count();
  context.print("999\nm_pMultiSegRiser: %d\n", segments);
  for (int i = 0; i < segments; ++i)
    dumpSketchCurveDXF(context, riser.getOneMultiSegmentCurve(access, i), true, counter);
}

namespace {

void dumpSymbolRecords(ADumpContext& context, const StairsSym_Legacy& symbol, int& counter) {
  const IntStairInfo::RiserSet& risers = symbol.getOrderedStairs();
  context.print("999\nBegin dump risers, size=%d:\n", risers.count());
  for (int i = 0; i < risers.count(); ++i) {
    context.print("999\n==Begin dump riser %d\n", i);
    dumpDXF(context, symbol.getDocAccess(), risers[i], counter);
  }
  context.print("999\nEnd dump risers\n");
  for (const int left : {1, 0}) {
    const auto& boundary = symbol.getBoundary(left);
    context.print("999\nBegin dump bdries, left? = %d, size=%d\n", left, boundary.count());
    for (int i = 0; i < boundary.count(); ++i) {
      context.print("999\n==Begin dump bdry %d\n", i);
      dumpDXF(context, boundary[i], counter);
    }
    context.print("999\nEnd dump bdries\n");
  }
}

void dumpLinesOfSketch(ADumpContext& context, const Stairs_Legacy& stairs, int& counter) {
  for (const bool isRiser : {true, false}) {
    const char* const name = isRiser ? "risers" : "bdries";
    const Arr<CurveElem*> lines = stairs.getSketchLines(isRiser ? StairsCurveData::Riser : StairsCurveData::Boundary);
    context.print("999\nBegin dump %s, size=%d:\n", name, lines.count());
    for (int i = 0; i < lines.count(); ++i) {
      context.print("999\n==Begin dump %s %d\n", name, i);
      dumpSketchCurveDXF(context, lines[i]->getGeomCurve(), isRiser, counter);
    }
    context.print("999\nEnd dump %s\n", name);
  }
}

}  // namespace

void dumpSketchedStairsDXF(ADumpContext& context, const Stairs_Legacy& stairs, const AString& message) {
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  if (!symbol) return;
  context.print("========================================\n");
  context.print("999\nDump sketched stairs : %s : ElementId = %I64d\n", message.c_str(), stairs.getId().asInteger64());
  context.print("0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n2\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n");
  int counter = 1;
  if (symbol->getOrderedStairs().count() >= 2 && !symbol->getLeftBdry().empty() && !symbol->getRightBdry().empty())
    dumpSymbolRecords(context, *symbol, counter);
  else
    dumpLinesOfSketch(context, stairs, counter);
  context.print("0\nENDSEC\n0\nEOF\n");
}
