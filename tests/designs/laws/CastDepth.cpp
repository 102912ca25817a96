#include "designs/laws/CastDepth.h"

#include <sstream>

#include "TolvaneDB/ADocument.h"
#include "fixtures/Loops.h"
#include "fixtures/Solids.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"

namespace {

// A tread along its middle. Its risers may slant or bend, so the way up the slope is not the way along the flight.
struct MiddleOfTread {
  explicit MiddleOfTread(const TreadContour& tread) {
    constexpr double across = 0.46;  // beside the very middle, where faces may meet
    const GCurve &lower = *tread.lower->getCurve(0), &upper = *tread.upper->getCurve(0);
    const auto directionOf = [&](const GCurve& riser) {
      return asUnitOrZero(atHeight(riser.unitTangent(across, true), 0));
    };
    front = lower.evaluate(across, true);
    way = atHeight(upper.evaluate(across, true) - front, 0);
    square = vecCross(directionOf(lower), zAxis);
    if (vecDot(square, way) < 0) square = -square;
    going = vecDot(square, way);
    reachAside = across * lower.approxLength();
    tapers = std::abs(vecCross2d(directionOf(lower), directionOf(upper))) > 0.01;
  }
  XYZ front, way;  // to its back
  XYZ square;      // to its front, up the flight
  double going;    // at right angles to its front
  double reachAside;
  bool tapers;
};

struct Depths {
  double least, most;
};

class DepthOfFlight {
 public:
  DepthOfFlight(const StairsRun& run, double overhang)
      : m_run(run), m_type(*run.getStairsRunType()), m_riser(run.getActualRiserHeight()), m_overhang(overhang) {
    double length = 0;  // of both sides
    for (const TreadContour& tread : run.getTreadContours()) {
      treads.emplace_back(tread);
      m_isWound |= treads.back().tapers;
      for (const CurveLoop* side : {tread.left.get(), tread.right.get()})
        for (const Owner<GCurve>& curve : side->getCurveArray()) length += curve->approxLength();
    }
    m_slope = 2 * m_riser * static_cast<double>(treads.size()) / length;
    // The bottom of a landing goes on under a flight until it meets that of the flight. A floor cuts it off.
    Arr<ElementId> below, above;
    run.getPrevAndNextComponentIds(&below, &above);
    m_followsOther = !below.empty();
    const auto takeBottom = [&](const Arr<ElementId>& neighbours, double& bottom) {
      for (const ElementId id : neighbours)
        if (const auto* landing = run.getDocument()->get<StairsLanding>(id))
          bottom = landing->getBaseElevation() - landing->getThickness();
    };
    takeBottom(below, m_bottomBefore);
    takeBottom(above, m_bottomBehind);
  }

  // Under a point of the tread whose top is so high; 1 is its back.
  Depths find(const MiddleOfTread& tread, double along, double height) const {
    const bool isStepped = m_type.getUndersideSurfaceType() == StairsUndersideSurfaceType::Stepped;
    Depths depths = isStepped ? findStepped(tread, along, height) : findSmooth(tread, along);
    // Under steps, only what is lower than them goes on: a deeper landing behind them ends at its edge.
    const double behind = isStepped ? HUGE_VAL : m_bottomBehind;
    for (double* depth : {&depths.least, &depths.most})
      *depth = height - std::max(std::min(height - *depth, behind), m_bottomBefore);
    return depths;
  }

  std::vector<MiddleOfTread> treads;

 private:
  // What lies under the treads before it reaches back under this one, as far as it is deep. Where the stairs turns,
  // that may end beside the point.
  Depths findStepped(const MiddleOfTread& tread, double along, double height) const {
    const double own = m_run.getTreadThickness() + m_type.getStructuralDepth();
    constexpr double slack = 0.02;
    const XYZ point = tread.front + tread.way * along;
    // Under the first tread reaches what the flight or landing before it has.
    const std::ptrdiff_t lowest = m_followsOther ? 0 : 1;
    const auto depthWithin = [&](double reach, bool isAhead) {
      double depth = own;
      for (auto i = &tread - treads.data(); i >= lowest; --i) {
        const MiddleOfTread& at = treads[static_cast<std::size_t>(i)];
        const XYZ on = point - at.front;
        if (vecDot(on, at.square) >= reach || (isAhead && std::abs(vecCross2d(on, at.square)) > at.reachAside)) break;
        depth += m_riser;
        if (i == 0 && m_bottomBefore > m_run.getCutPlaneElev()) depth = std::max(depth, height - m_bottomBefore);
      }
      return std::min(depth, height - m_run.getStairs()->getStairsBottomElevation());
    };
    return {depthWithin(m_type.getStructuralDepth() - slack, true),
            depthWithin(m_type.getStructuralDepth() + m_overhang + slack, false)};
  }

  // At right angles to the slope, which is that of the whole flight where treads taper: there each riser has the same
  // depth below it. The bottom of a winder is smoother than its treads: it lies as deep as somewhere under a tread.
  Depths findSmooth(const MiddleOfTread& tread, double along) const {
    const double slope = m_isWound ? m_slope : m_riser / tread.going;
    const double atBack = m_run.getTreadThickness() + m_run.computeTreadRearOffset() * slope +
                          m_type.getStructuralDepth() * std::hypot(1, slope);
    if (m_run.isWinderRun()) return {atBack, atBack + m_riser};
    return {atBack + (1 - along) * m_riser, atBack + (1 - along) * m_riser};
  }

  const StairsRun& m_run;
  const StairsRunType& m_type;
  double m_riser, m_overhang, m_slope = 0;
  bool m_isWound = false, m_followsOther = false;
  double m_bottomBefore = m_run.getCutPlaneElev();
  double m_bottomBehind = 1e9;
};

}  // namespace

std::string findFaultInDepth(const StairsRun& run, const std::vector<SolidShapePtr>& bodies, double overhang) {
  constexpr double tolerance = 0.1;
  const DepthOfFlight flight(run, overhang);
  const double riser = run.getActualRiserHeight(), top = run.getTreadThickness(), above = riser * 0.4;
  double height = run.getBottomElevation() - (run.getBeginWithRiser() ? 0 : riser);
  for (const MiddleOfTread& tread : flight.treads) {
    height += riser;
    if (height < run.getStairs()->getStairsBottomElevation() + riser / 2) continue;  // it lies in the floor
    for (const double share : {0.05, 0.5, 0.95}) {
      const double along = std::lerp(std::min(overhang / tread.going, 1.), 1., share);
      const XYZ point = atHeight(tread.front + tread.way * along, height);
      const double depth = thicknessBelow(bodies, point + zAxis * above, above + top) - above;
      const auto [least, most] = flight.find(tread, along, height);
      if (depth > least * (1 - tolerance) && depth < most * (1 + tolerance)) continue;
      std::ostringstream fault;
      fault << "StairsRun " << run.getId().asInteger64() << " is " << depth << " in place of " << least;
      if (most > least) fault << " to " << most;
      fault << " thick in the middle of the tread at " << show(point) << "\n";
      return fault.str();
    }
  }
  return {};
}
