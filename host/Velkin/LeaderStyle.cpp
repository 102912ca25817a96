/*
 * Draws the end marks of leaders from options that a style fills in. The style stores size and
 * angle as parameters and converts the size from paper to model for the scale of the view.
 * createTickMark first makes sure that there is a mark and a plane to draw it in, then builds the
 * outline, makes the face of a filled mark from it, and last moves the curves into the group.
 */
#include "Velkin/LeaderStyle.h"

#include "Lumora/GRep.h"
#include "Orbisk/Face.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"

RUNTIME_CLASS_IMPL(LeaderStyle, 1, makeADDEntry("m_tickType", &Self::m_tickType),
                   makeADDEntry("m_isFilled", &Self::m_isFilled), makeADDEntry("m_isClosed", &Self::m_isClosed))

LeaderStyle::LeaderStyle(const ControlledDocAccess& access) : ElementType(access) {
  const ADocument* document = access.getDocument();
  // A style made without a document falls back to 1/96.
  addParamDouble(tickSizeParameter, document ? document->getAUnits_().getUniversalUnits_(1. / 96, 0.003) : 1. / 96);
  addParamDouble(arrowWidthAngleParameter, pi / 6);
}

double LeaderStyle::getTickSize(double viewScale) const {
  // A size of 1/96 in a view of scale 1/48 gives 0.5 feet in the model.
  return getParamStore().getDouble(tickSizeParameter) / viewScale;
}

double LeaderStyle::getArrowWidthAngle() const { return getParamStore().getDouble(arrowWidthAngleParameter); }

TickMarkOptions LeaderStyle::getTickMarkOptions(double viewScale) const {
  return {m_tickType, invalidElementId, getTickSize(viewScale), invalidElementId, getArrowWidthAngle(),
          m_isFilled, m_isClosed};
}

namespace {
CurveLoop outlineOfTick(const XYZ& tip, const XYZ& along, const XYZ& across, const TickMarkOptions& options,
                        const std::optional<std::array<XYZ, 2>>& fullStepEnd) {
  const double size = options.tickSize;
  CurveLoop outline;
  if (options.tickType == TickType::dot) {
    // Two half circles close the loop; the tick size is the diameter of the dot.
    for (const double from : {0., pi}) outline.append(makeOwner<GArc>(tip, size / 2, along, across, from, from + pi));
  } else if (options.tickType == TickType::arrow) {
    // The angle is that between the wings, so each takes half. With pi / 6 and size 1 the wings
    // end 0.966 behind the tip and 0.259 to either side.
    const double half = options.arrowWidthAngle / 2;
    const XYZ back = tip - along * (size * std::cos(half)), side = across * (size * std::sin(half));
    // Given end points replace the computed wings, and size and angle then no longer shape the
    // arrow.
    const auto [left, right] = fullStepEnd.value_or(std::array{back + side, back - side});
    // The order right, tip, left joins the lines end to end. A filled arrow gets the third line
    // even when it is not marked closed, because its face needs a closed loop.
    outline.append(makeOwner<GLine>(right, tip));
    outline.append(makeOwner<GLine>(tip, left));
    if (options.isClosed || options.isFilled) outline.append(makeOwner<GLine>(left, right));
  } else {
    // The slash runs at 45 degrees between the two axes, centred on the point, with the tick size
    // as its full length.
    const XYZ reach = asUnitOrZero(along + across) * (size / 2);
    outline.append(makeOwner<GLine>(tip - reach, tip + reach));
  }
  outline.updateOpenStatus();
  return outline;
}
}  // namespace

void createTickMark(const XYZ& point, const XYZ& direction, const XYZ& viewDirection, const TickMarkOptions& options,
                    GGroup& group, const std::optional<std::array<XYZ, 2>>& fullStepEnd) {
  XYZ across;
  // Written as a negation so that a size that is not a number is refused too. A direction along
  // the view has no cross product to give an across axis, so no mark is drawn.
  if (options.tickType == TickType::none || !(options.tickSize > almostZero) ||
      !vecCrossUnit(viewDirection, direction, across))
    return;
  // The second cross product is the direction without its part along the view: for view (0, 0, 1)
  // and direction (1, 0, 1) it gives (1, 0, 0).
  CurveLoop outline = outlineOfTick(point, asUnitOrZero(vecCross(across, viewDirection)), across, options, fullStepEnd);
  const auto attach = [&](Owner<GNode> node) {
    if (node) node->setGStyleId(options.styleOverride.isValid() ? options.styleOverride : options.styleId);
    group.attachSubNode(std::move(node));
  };
  // The face must come first, since relinquishCurves takes the curves out of the outline.
  if (options.isFilled) attach(createFaceByCurveLoop(outline));
  for (Owner<GCurve>& curve : outline.relinquishCurves()) attach(std::move(curve));
}
