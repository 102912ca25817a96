// The solids of a run or landing for callers outside its steps, which build whole rows of treads at once.
#include "Lumora/GInstance.h"
#include "Tarvek/Checks.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/WinderUnderside.h"
#include "stairs/solid/ComponentTreads.h"
#include "stairs/solid/Neighbours.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"
#include "stairs/solid/StairsTriserSymbol.h"
#include "sweep/tread/TreadSolids.h"

namespace {

Err refuseSolid(const char* text) { return warnAnd(text); }

TreadProfile copyOfProfile(const CurveLoop* loop) { return loop ? shareProfile(loop->copy()) : nullptr; }

// Hands the record of the tread over that outline to a builder.
template <class Builder>
Err buildOnOutline(StairsRunAndLanding& component, GeomGenerator* generator, const CurveLoop& outline, int riser,
                   const ComponentTreads::Slants& slants, const Builder& builder) {
  if (!generator) return refuseSolid("No GeomGenerator.");
  const SolidBuild build{*generator, &component.getStairsWarnings()};
  TreadRecord tread;
  if (const Err err = ComponentTreads(component, build).describeTread(outline.copy(), riser, slants, tread)) return err;
  return builder(tread, build);
}

}  // namespace

// -- The symbol and the filler

const StairsTriserSymbol* StairsRunAndLanding::getTriserSym() const {
  const auto* symbol = getOther<StairsTriserSymbol>(m_triserSymId);
  if (!symbol) warn("No triser symbol?");
  return symbol;
}

Owner<Geometry> StairsRunAndLanding::getTriserGeom() const {
  const StairsTriserSymbol* symbol = getTriserSym();
  return symbol && symbol->getGeometry() ? symbol->getGeometry()->copy() : nullptr;
}

void StairsRunAndLanding::addTriserSymbolToGRep(GGroup* pGroup) const {
  checks(FUNCTION_ID).notNull(pGroup, "pGroup");
  if (!getOther<StairsTriserSymbol>(m_triserSymId)) return;
  auto instance = makeOwner<GInstance>(InstanceInfo{.document = getDocument(), .symbolId = m_triserSymId});
  instance->setTag(GNode::uniqueTagFromElementId(m_triserSymId));
  instance->setVisibleType(VisibleType::Shown);
  pGroup->attachSubNode(std::move(instance));
}

const StairsCompMonolithicSupportGStep* StairsRunAndLanding::getBaseGStep() const {
  return getGeomSteps().find<StairsCompMonolithicSupportGStep>();
}

bool StairsRunAndLandingUtils::tendToSeparateFirstAndLastStep(const Element* element) {
  const auto* component = as<StairsRunAndLanding>(element);
  return component && component->getBaseGStep();
}

const Geometry* StairsRunAndLanding::getFillerGeom() const {
  const StairsCompMonolithicSupportGStep* step = getBaseGStep();
  return step ? step->getFillerGeom() : nullptr;
}

Err StairsRunAndLanding::generateWinderUnderside(Owner<Geometry>& out, const double* below, const double* above,
                                                 ElementId material, bool risersOnly, const SharedSides& sides) const {
  return generateWinderUndersideGeom(this, as<StairsRun>(this), out, below, above, material, risersOnly, sides);
}

// -- One tread

// Where a run ends with a tread at a landing, or starts with one there, the two treads are one surface.
bool StairsRunAndLanding::createNosing(int riser, crs::Map<ElementId, bool>& atFront, bool* left, bool* right) const {
  bool front = false, onLeft = false, onRight = false;
  hasNosing(&front, &onLeft, &onRight, nullptr);
  assignOutput(left, onLeft);
  assignOutput(right, onRight);
  if (!front && !onLeft && !onRight) return false;
  const ComponentNeighbours neighbours(*this);
  if (const auto* run = as<StairsRun>(this)) {
    const bool goesOnFromLanding = riser == 0 && !run->getBeginWithRiser() && !neighbours.previous.empty() &&
                                   !neighbours.previous.front()->isRun();
    atFront[getId()] = front && !goesOnFromLanding;
  } else {
    for (const StairsRunAndLanding* below : neighbours.previous)
      atFront[below->getId()] = front && below->isRun() && as<StairsRun>(below)->getEndWithRiser();
  }
  return onLeft || onRight || std::ranges::any_of(atFront, [](const auto& entry) { return entry.second; });
}

Err StairsRunAndLanding::generateTreadGeom(GeomGenerator* pGG, const CurveLoop* treadProfile,
                                           const CurveLoop* pFaceLoop, int riser, Owner<Geometry>& out) {
  checks(FUNCTION_ID).notNull(pGG, "pGG").notNull(pFaceLoop, "pFaceLoop");
  if (treadProfile && !isRun()) return refuseSolid("Landing should not have a custermized tread profile");
  return buildOnOutline(*this, pGG, *pFaceLoop, riser, {}, [&](TreadRecord& tread, const SolidBuild& build) {
    tread.treadProfile = copyOfProfile(treadProfile);
    return ::generateTreadGeom(tread, build, out);
  });
}

Err StairsRunAndLanding::generateRiserGeom(GeomGenerator* pGG, const CurveLoop* riserProfile,
                                           const CurveLoop* pFaceLoop, int riser, bool objectsToNosing, bool& hasPosted,
                                           Owner<Geometry>& out) {
  checks(FUNCTION_ID).notNull(pGG, "pGG").notNull(pFaceLoop, "pFaceLoop");
  if (!isRun()) return refuseSolid("Should be a run");
  return buildOnOutline(*this, pGG, *pFaceLoop, riser, {}, [&](TreadRecord& tread, const SolidBuild& build) {
    if (objectsToNosing && tread.nosingProfile && getStairs() && !std::exchange(hasPosted, true))
      postFailure(*getStairs(), AscendraFailures::NoRisersInPureMonolithicStairs);
    tread.riserProfile = copyOfProfile(riserProfile);
    return ::generateRiserGeom(tread, build, out);
  });
}

Err StairsRunAndLanding::generateRearRiserGeom(GeomGenerator* pGG, const CurveLoop* pRiserProfile,
                                               const CurveLoop* pFaceLoop, int riser, double riserThickness,
                                               double nosingLength, double nosingDepth, double riserHeight,
                                               double height, Owner<Geometry>& out) {
  checks(FUNCTION_ID).notNull(pGG, "pGG").notNull(pRiserProfile, "pRiserProfile").notNull(pFaceLoop, "pFaceLoop");
  if (!isRun()) return refuseSolid("Can't create rear riser on a landing");
  return buildOnOutline(*this, pGG, *pFaceLoop, riser, {}, [&](TreadRecord& tread, const SolidBuild& build) {
    if (riserThickness <= almostZero) return build.warn(SolidWarning::thinRearRiser), ErrCode::ok;
    tread.height = height;
    const XYZ shift(nosingDepth - nosingLength, riserHeight, 0);
    const Err err =
        ComponentTreads(*this, build).makeRearRiserProfile(pRiserProfile, riser, shift, tread.rearRiserProfile);
    return err ? err : ::generateRearRiserGeom(tread, build, out);
  });
}

Err StairsRunAndLanding::addFrontAndRearSlantToTreadGeom(Geometry& slab, const CurveLoop* pFaceLoop,
                                                         const CurveLoop* nosingProfile, bool slantsFront,
                                                         bool slantsBack, int riser, double riserTan) {
  checks(FUNCTION_ID).notNull(pFaceLoop, "pFaceLoop");
  return buildOnOutline(*this, slab.getGeomGenerator(), *pFaceLoop, riser,
                        {slantsFront ? riserTan : 0, slantsBack ? riserTan : 0},
                        [&](TreadRecord& tread, const SolidBuild& build) {
                          tread.nosingProfile = copyOfProfile(nosingProfile);
                          return ::addFrontAndRearSlantToTreadGeom(tread, build, slab);
                        });
}

Err StairsRunAndLanding::addNosingGeom(const CurveLoop* pFaceLoop, int riser, Geometry* filler, Geometry* slab) {
  checks(FUNCTION_ID).notNull(pFaceLoop, "pFaceLoop");
  const bool onFiller = filler && hasMonolithicSupport() && getTreadOrLandingThickness(riser) < almostZero;
  Geometry* target = onFiller ? filler : slab;
  if (!target) return refuseSolid("No GeomGenerator.");
  return buildOnOutline(
      *this, target->getGeomGenerator(), *pFaceLoop, riser, {}, [&](const TreadRecord& tread, const SolidBuild& build) {
        return ::addNosingGeom(tread, build, onFiller ? getFillerMaterialId() : tread.treadMaterial, *target);
      });
}

Err StairsRunAndLanding::generateFillerGeom(GeomGenerator* pGG, int tread, double frontOffset, double rearOffset,
                                            double riserTan, Owner<Geometry>& out) {
  checks(FUNCTION_ID).notNull(pGG, "pGG");
  const SolidBuild build{*pGG, &getStairsWarnings()};
  FillerRecord filler;
  SharedSides beside;
  if (const Err err =
          ComponentTreads(*this, build).describeFiller(tread, {frontOffset, rearOffset}, riserTan, filler, beside))
    return err;
  return ::generateFillerGeom(filler, build,
                              hasMonolithicSupport() ? SolidWarning::monolithicFiller : SolidWarning::filler, out);
}
