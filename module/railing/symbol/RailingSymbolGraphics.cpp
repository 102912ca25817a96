/*
 * Stores the loops built for a railing's graphics and finishes the symbol's graphics node. The two
 * sketched-loop methods build an inner and an outer loop against the symbol's geometry step and
 * pass both on to be stored as a pair. Regeneration copies the baluster instances into the node
 * and sets its style, then computes the bounding box over what has been attached.
 */
#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/StyleSettings.h"
#include "railing/drawing/RailingSymbolPlan.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/railpath/RailOutlines.h"
#include "railing/symbol/BaseRailingSym.h"

void BaseRailingSym::addGRepLoops(Owner<RailingCurveLoopData> inner, Owner<RailingCurveLoopData> outer) {
  // The symbol is touched before it changes. The inner loop goes in first: with n loops stored, it
  // lands at index n and the outer one at n + 1.
  preTouchElement();
  m_GRepLoops.append(std::move(inner));
  m_GRepLoops.append(std::move(outer));
}

void BaseRailingSym::addGrepLoopsForSketchedLoop(const RailingSweepPath& railPath, double minX, double maxX) {
  Owner<RailingCurveLoopData> outer, inner;
  // A zero result means success. On failure neither loop is stored, so the list keeps whole pairs.
  if (!StairsRailingGRepConstructionUtils::makeInnerAndOuterLoops(getBaseGStep(), railPath, minX, maxX, outer, inner,
                                                                  true))
    addGRepLoops(std::move(inner), std::move(outer));
}

void BaseRailingSym::addGrepLoopsForSketchedLoopV8X(const StairsSweepPath& railPath, double minX, double maxX) {
  Owner<RailingCurveLoopData> outer, inner;
  if (!StairsRailingGRepConstructionUtils::makeInnerAndOuterLoopsV8X(getBaseGStep(), railPath, minX, maxX, outer, inner,
                                                                     true))
    addGRepLoops(std::move(inner), std::move(outer));
}

Err BaseRailingSym::regenBaseRailingSymGrep() {
  const BaseRailing* railing = getBaseRailing();
  // Missing graphics or a missing railing is no error here; the node is left as it is.
  if (!getGRep() || !railing) return ErrCode::ok;
  GRep& graphics = *getGRepForWrite();
  if (!shouldUse51code()) {
    constexpr int elementObjectType = 3;
    graphics.setObjectType(elementObjectType);
    graphics.makeItGSymbol();
    for (const Owner<GInstance>& instance : m_balusterInstances) graphics.attachSubNode(instance->copy());
    graphics.setGStyleId(getDocument()->getStyleSettings().getCategoryTable().getGStyleId(railing->getCategoryId(),
                                                                                          GStyleKind::Projection));
    if (isStairsOrRampHost(*RailingHostHelper::create(railing)))
      addCurvesToGRep(*this, graphics, std::nullopt, {}, graphics.getGStyleId());
  }
  // Not before all balusters have their shapes, which a load makes anew.
  GOutliner::computeAndSetBBox(graphics);
  // Added after the box is computed, so that computation does not take the control in.
  railing->addFlipControl(graphics, nullptr, !hasNonEmptyGeometry());
  return ErrCode::ok;
}
