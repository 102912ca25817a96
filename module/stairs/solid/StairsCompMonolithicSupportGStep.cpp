/*
 * Regenerates the filler of a run or landing and, where the component has a monolithic support,
 * its finished body. regen checks the component and turns errors into posted failures;
 * regenMonolithicGeometry has createFillerGeom make the filler, stores a copy for getFillerGeom,
 * and then works on the same solid with the cutter and the notches. The filler must come first,
 * since the cutter and the notches read its records from m_kept. m_kept and m_keptBody carry
 * results from one regeneration to the next, so a change that makes them stale has to call forget.
 */
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "curves/CurveHistTypes.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/ComponentTreads.h"
#include "stairs/solid/Cutter.h"
#include "stairs/solid/Neighbours.h"
#include "stairs/solid/Notches.h"
#include "stairs/solid/SolidDiagnosis.h"
#include "stairs/solid/SolidParents.h"
#include "sweep/ProfileSweep.h"
#include "sweep/tread/CutterPieces.h"
#include "sweep/tread/TreadSolids.h"

// The one field entered in the table. The united filler and the kept solids are derived, and
// fieldsReplaced drops them.
RUNTIME_CLASS_IMPL(StairsCompMonolithicSupportGStep, 1, makeADDEntry("m_oFillerGeom", &Self::m_oFillerGeom))

namespace {

void setMaterialOfAllFaces(Geometry& geometry, ElementId material) {
  for (Face* face : geometry.getFaces()) face->setRenderStyleId(material);
}

// A document that is being opened must not be lost for one component.
void postBodyFailure(const Element& component, const FailureDefinitionId& id) {
  constexpr int deleteResolution = 3;
  ADocument& document = *component.getDocument();
  auto message = makeOwner<FailureMessage>(id, component.getId());
  if (document.isLoading()) message->addResolution(deleteResolution, makeOwner<DeleteElements>(component.getId()));
  document.postFailure(std::move(message));
}

}  // namespace

void StairsCompMonolithicSupportGStep::getParents(Arr<Atom>& parents) const {
  if (const auto* component = as<StairsRunAndLanding>(getElement()))
    appendMonolithicBodyParents(*component, parents);
  else
    warn("Null StairsComponent.");
}

Err StairsCompMonolithicSupportGStep::regen(Element* element) {
  auto* component = as<StairsRunAndLanding>(element);
  if (!component) return warnAnd("No stairs component.", ErrCode::ok);
  // Leaves before the floor cuts are cleared, so a component that is transient or not ready stays
  // as it was.
  if (!component->dataAreReady() || component->isTransient()) return ErrCode::ok;
  if (auto* run = as<StairsRun>(component)) run->clearGeoms2CutFloor();
  if (!component->isParametersValid()) {
    postFailure(*component, AscendraFailures::InvalidParameters);
    return ErrCode::ok;
  }
  FailureDefinitionId failure = AscendraFailures::CannotDrawStairsError;
  // The order counts: if checkAdjacentRunTreadEnds fails, no geometry is built and the general
  // failure is posted. Otherwise the posted failure may be the more precise one set by
  // createFillerGeom.
  if (!checkAdjacentRunTreadEnds(component->getDocument(), component->getId()) ||
      regenMonolithicGeometry(*component, failure))
    postBodyFailure(*component, failure);
  return ErrCode::ok;
}

Err StairsCompMonolithicSupportGStep::regenMonolithicGeometry(StairsRunAndLanding& component,
                                                              FailureDefinitionId& failure) {
  const SolidTimer timer("KBZ_StairsCompMonolithicSupportGStepRegenTimer::regen");
  const auto fail = [](const char* text) { return warnAnd(text); };
  if (!component.getStairs()) return fail("No stairs.");
  if (!component.getStairsType()) return fail("No stairs type.");
  if (!component.getGeometryForWrite()) return fail("No Geometry");

  const SolidBuild build{*this, &component.getStairsWarnings()};
  Owner<Geometry> body = build.newGeometry();
  if (const Err err = createFillerGeom(component, *body, failure)) return err;
  // Stored before the cutter and the notches change the body, so that supports get the filler
  // without them.
  storeFiller(*body);
  // Without a monolithic support the filler is the whole result, and the geometry of the component
  // is not written here.
  if (!component.hasMonolithicSupport()) return m_lost.post(component), ErrCode::ok;

  Cutter cutter;
  if (const Err err = createCutterGeometry(component, m_kept.records(), build, cutter)) return err;
  if (const Err err = m_keptBody.intersect(*body, std::move(cutter), component)) return err;
  bool isWhole = m_keptBody.bearsAllTreads();
  const Err ofNotches = createNotchGeom(component, m_kept.records(), build, *body, isWhole);
  // The solids are counted before transferContent hands the content over. More than one means that
  // the body fell apart, so it does not pass as whole even if it bears its treads.
  m_lost.post(component, isWhole && body->numSolids() <= 1);
  setMaterialOfAllFaces(*body, component.getFillerMaterialId());
  hideTangentEdges(*body);

  Geometry& geometry = *component.getGeometryForWrite();
  geometry.transferContent(*body);
  if (component.isRun()) setMonolithicGeometryTag(&component);
  // An error from the notches counts only when the geometry ends up empty. Otherwise the body
  // stands without complaint from here.
  return ofNotches && geometry.geomIsEmpty() ? ErrCode::failed : ErrCode::ok;
}

Err StairsCompMonolithicSupportGStep::createFillerGeom(StairsRunAndLanding& component, Geometry& filler,
                                                       FailureDefinitionId& failure) {
  const SolidTimer timer("StairsCompMonolithicSupportGStep::createFillerGeom");
  if (component.getNumberOfTreads() < 1) return ErrCode::failed;
  if (!component.validateCutPlanePos()) {
    failure = component.isRun() ? AscendraFailures::ExtendBelowBaseGreaterThanRunTopElevation
                                : AscendraFailures::ExtendBelowBaseGreaterThanLandingBaseElevation;
    return ErrCode::failed;
  }
  const SolidBuild build{*this, &component.getStairsWarnings()};
  Arr<FillerRecord> fillers;
  if (const Err err = ComponentTreads(component, build).describeFillers(fillers)) return err;
  if (auto* run = as<StairsRun>(&component)) updateNotchDrivenCurves(*run, *this);

  const bool isMonolithic = component.hasMonolithicSupport();
  const auto buildFiller = [&](const Arr<FillerRecord>& records, Geometry& target) {
    // Runs when placeOrBuild calls for new blocks; a body cut from the earlier ones must not be
    // used again.
    m_keptBody.forget();
    OwnerArr<Geometry> blocks;
    LostParts::beginBuild(*build.warnings);
    if (buildFillerBlocks(records, build, isMonolithic ? SolidWarning::monolithicFiller : SolidWarning::filler, blocks))
      return ErrCode::failed;
    m_lost.endBuild(*build.warnings);
    // Block and record share their index, so the number shown is that of the record from which the
    // block was made.
    for (std::size_t i = 0; i < blocks.size(); ++i)
      showIntermediateSolid(*blocks[i], "FillerGeom", "oneFillerGeom_%I64d_%d", component.getId(), records[i].index);
    if (isMonolithic)
      uniteOrCollect(target, std::move(blocks));
    else
      for (Owner<Geometry>& block : blocks) target.transferContent(*block);
    return ErrCode::ok;
  };
  // The same records give one united solid or separate blocks, depending on the support. When the
  // support is switched, a kept filler of the other sort must go even if no record has changed.
  if (std::exchange(m_keptIsUnited, isMonolithic) != isMonolithic) m_kept.forget();
  // Takes over the records; from here on they are read through m_kept.
  if (const Err err = m_kept.placeOrBuild(std::move(fillers), filler, buildFiller)) return err;
  if (!isMonolithic) return ErrCode::ok;
  return cutGeometryByHorizontalPlane(filler, component.getCutPlaneElev(), component.getFillerMaterialId(),
                                      {StairsFaceKind::fillerBottom, -1, 0});
}

void StairsCompMonolithicSupportGStep::storeFiller(const Geometry& filler) {
  // The same but for rounding, and a look at a loaded document changes no data.
  if (m_oFillerGeom && getElement()->getDocument()->regeneration().isQuietPassRunning()) return;
  // A copy, since the caller goes on cutting its own solid. Dropping the united filler makes
  // getFillerGeom unite the new blocks when next asked.
  m_oFillerGeom = filler.copy();
  setMaterialOfAllFaces(*m_oFillerGeom, invalidElementId);
  m_unitedFiller = nullptr;
}

// Unites on first demand and keeps the result. The step owns it, and the pointer lasts until
// storeFiller replaces the filler or fieldsReplaced is called.
const Geometry* StairsCompMonolithicSupportGStep::getFillerGeom() const {
  if (m_oFillerGeom && !m_unitedFiller) {
    m_unitedFiller = makeOwner<Geometry>();
    uniteOrCollect(*m_unitedFiller, splitGeometryComponents(*m_oFillerGeom));
    hideTangentEdges(*m_unitedFiller);
  }
  return m_unitedFiller.get();
}

// m_keptIsUnited may stay as it is: once m_kept has forgotten its filler, there is none to mistake
// for the other sort.
void StairsCompMonolithicSupportGStep::fieldsReplaced() {
  m_unitedFiller = nullptr;
  m_kept.forget();
  m_keptBody.forget();
}

void StairsCompMonolithicSupportGStep::setMonolithicGeometryTag(Element* element) {
  auto* run = as<StairsRun>(element);
  if (!run || !run->hasMonolithicSupport()) return warn("invalid parameter");
  Geometry* geometry = run->getGeometryForWrite();
  if (!geometry) return warn("no geometry");
  if (!run->getStairs()) return warn("No stairs.");
  // An index of -1 leaves the geometry without a tag, and without a warning.
  if (const int index = run->getCompIdxInStairs(); index != -1)
    geometry->setGeometryTag(*this, {CurveHistType::componentSolid, index});
}
