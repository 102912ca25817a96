// The one geometry step of the symbol, from the checks of the levels to its solids.
#include "Lumora/GRep.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/FailureResolution.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/PatternHelper.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/StairsRailsWarningsTable.h"
#include "legacy/drawing/SketchCurvePlan.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/StringerPaths.h"
#include "legacy/symbol/SymbolKeys.h"
#include "stairs/drawing/StairsCategories.h"
#include "sweep/tread/SolidBuild.h"

// -- The step

RUNTIME_CLASS_IMPL(StairsSymBaseGStep, 1, makeADDEntry("m_tagsOfCoverFaces", &Self::m_tagsOfCoverFaces))

// Of those that the type lists, and of those that it only keeps.
void appendTypeParameterAtoms(const StairsSym_Legacy& symbol, Arr<Atom>& parents) {
  const Element* type = symbol.getOtherElement(symbol.getStairs()->getTypeId());
  if (!type) return;
  Arr<Atom> listed;
  type->getAllAtoms(listed);
  // A parameter that the type both lists and stores is one atom in the set, so the parents receive
  // it once.
  crs::Set<Atom> atoms;
  for (const Atom& atom : listed)
    if (atom.kind == AtomKind::parameter) atoms.insert(atom);
  for (ElementId id : type->getParamStore().getIds()) atoms.insert(Atom(AtomKind::parameter, type->getId(), id));
  parents.insert(parents.end(), atoms.begin(), atoms.end());
}

void appendSketchAndLevelParents(const StairsSym_Legacy& symbol, Arr<Atom>& parents) {
  Stairs_Legacy& stairs = *symbol.getStairs();
  const ElementId id = stairs.getId();
  if (symbol.getPatternHelper()) symbol.getPatternHelper()->addGStyleParentAtoms(parents);
  parents.insert(parents.end(), {Atom(AtomKind::type, id), Stairs_Legacy::getRiserHeightAtom(id)});
  if (const Sketch* sketch = stairs.getSketch()) {
    parents.append(sketch->getAtom());
    // While the sketch is being edited the stringer overrides are no parent, so the step does not
    // depend on them until the edit ends.
    if (!sketch->isBeingEdited()) parents.append(Atom(LegacyStairsAtom::stringerOverrides, id));
  }
  for (ElementId level : {stairs.getBottomId(), stairs.getTopId(), stairs.getMultistoryTopId()})
    if (level.isValid()) parents.append(Atom(AtomKind::levelHeight, level));
  // The height helper names the parameters that hold the levels and offsets of this stairs. The
  // multistory level is not among them and is added by hand. Unlike the levels above, these ids
  // are appended without a validity check.
  const HeightParamInfo heights = HeightHelper::createHelper(&stairs)->getHeightParamInfo();
  for (ElementId parameter : {heights.baseLevel, heights.baseOffset, heights.topLevel, heights.topOffset,
                              ElementId(StairsParameter::multistoryUpToLevel)})
    parents.append(Atom(AtomKind::parameter, id, parameter));
  for (const Element* owner : std::initializer_list<const Element*>{&symbol, &stairs})
    for (const GeomStep* step : owner->getGeomSteps().getGList(GeomStepType::CurvesAndReferences))
      parents.append(Atom(AtomKind::geomStep, owner->getId(), step->getNumber()));
}

void StairsSymBaseGStep::getParents(Arr<Atom>& parents) const {
  const auto* symbol = as<StairsSym_Legacy>(getElement());
  const StairsAttributes* type = symbol ? symbol->getStairsAttributes() : nullptr;
  // Without a symbol or its type the step declares no parents at all, rather than a partial list.
  if (!type) return;
  appendTypeParameterAtoms(*symbol, parents);
  parents.insert(parents.end(), {type->getTreadThicknessAtom(), type->getTrimAtTopAtom()});
  appendSketchAndLevelParents(*symbol, parents);
  parents.append(symbol->getStairs()->getTreadDepthAtom());
  if (const ElementId profile = type->getTreadFrontProfileId(); profile.isValid())
    parents.append(Atom(AtomKind::element, profile));
}

// Turns the outcome of generateStairsSym into a step flag, a posted failure and a return code. For
// stairsCannotStand the message offers to delete the stairs and the step itself returns ok, as the
// message carries the problem. Other errors post a message without that offer and return failed.
Err regenerateSymbol(GeomStep& step, StairsSym_Legacy& symbol, crs::Set<int>* coverFaceTags) {
  FailureDefinitionId failure;
  ElementIdSet failing;
  const Err err = symbol.generateStairsSym(&failure, &failing, coverFaceTags);
  // Judged by the failure id and not by the error: in sketch editing a bad outline comes back as
  // ok with an id set, which marks the step as having done nothing but posts no message.
  step.setDidNothing(failure.isValid());
  if (!err) return ErrCode::ok;
  const bool cannotStand = err == ErrCode::stairsCannotStand;
  // The stairs are named in the message even when generation named no element. This has to precede
  // the move of the set into the message.
  failing.insert(symbol.getStairsId());
  auto message = makeOwner<FailureMessage>(failure, std::move(failing));
  if (cannotStand)
    message->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(symbol.getStairsId()));
  if (ADocument* document = symbol.getDocument()) document->postFailure(std::move(message));
  return cannotStand ? ErrCode::ok : ErrCode::failed;
}

// The member set travels down to generateSolids, which clears and refills it. A regeneration
// refused before that point leaves the set as it was.
Err StairsSymBaseGStep::regen(Element* element) {
  auto* symbol = as<StairsSym_Legacy>(element);
  return symbol ? regenerateSymbol(*this, *symbol, &m_tagsOfCoverFaces) : ErrCode::failed;
}

bool SketchedSymbolGStep::isAboutToDoNothing() const {
  const auto* symbol = as<StairsSym_Legacy>(getElement());
  return symbol && symbol->getStairs() && symbol->getStairs()->hasLandingsToLayOut();
}

bool SketchedSymbolGStep::isNecessaryParentOfFinish(const Element* element) const {
  const auto* symbol = as<StairsSym_Legacy>(element);
  return symbol && symbol->shouldUse51code();
}

// -- Generation

Err StairsSym_Legacy::generateStairsSym(FailureDefinitionId* failure, ElementIdSet* failing,
                                        crs::Set<int>* coverFaceTags) {
  using namespace AscendraFailures;
  // Sets the id and returns the code in one go. The last line of the function uses it for success
  // too, with an empty id.
  const auto refuse = [&](const FailureDefinitionId& id, Err err) {
    *failure = id;
    return err;
  };
  const Stairs_Legacy* stairs = getStairs();
  const Sketch* sketch = stairs ? stairs->getSketch() : nullptr;
  if (!sketch || !stairs->getStairsSym_Legacy()) return refuse(CannotDrawStairsError, ErrCode::stairsCannotStand);
  const RemapperSetter remapper(sketch);
  // A fresh table for every run that gets this far. It must exist before generateShapes, because
  // generateSolids hands it to the builders that record warnings.
  m_warnings = makeOwner<StairsRailsWarningsTable>(getDocAccess(), m_stairsId);

  const bool isRamp = stairs->isARamp(), isEdited = sketch->isBeingEdited();
  const double bottom = stairs->getMinHeight(), top = stairs->getMaxHeight();
  // Equality within the tolerance is tested before the order, so a bottom that lies above the top
  // by a rounding gets the message about equal levels. A bottom of 3 under a top of 2 falls
  // through to the next check.
  if (doublesAlmostEqual(bottom, top))
    return refuse(isRamp ? InvalidStartLevelRamp : InvalidStartLevel, ErrCode::stairsCannotStand);
  if (bottom > top)
    return refuse(isRamp ? RampStartHigherThanEnd : StairsStartHigherThanEnd, ErrCode::stairsCannotStand);

  // A half-drawn outline is normal during editing, so it ends generation with ok there, and the
  // failure id alone tells the caller that nothing was made.
  const Err badSketch = isEdited ? ErrCode::ok : ErrCode::stairsCannotStand;
  // One desired riser is refused and two pass. Ramps have no risers to count and skip the check.
  if (!isRamp && stairs->getNumDesiredRisers(-1) <= 1) return refuse(StairsZeroDesiredRisers, badSketch);
  *failure = CannotDrawStairsError;
  // The general id is set beforehand, so it stands if this call fails without giving a more
  // precise one.
  if (createStairsIntAndBdryInfo(failure, failing)) return badSketch;
  if (!isEdited) noteWhetherIncomplete(*failing);

  *failure = {};
  // The id is emptied first, so that a valid id after an error can only come from generateShapes
  // and takes precedence over the general ones chosen below.
  if (const Err err = generateShapes(*failing, *failure, coverFaceTags)) {
    const Err result = isEdited ? ErrCode::ok : err;
    if (failure->isValid()) return result;
    if (result == ErrCode::stairsCannotStand)
      return refuse(isRamp ? CannotGenerateRampError : CannotGenerateFacesError, result);
    return refuse(isRamp ? CannotGenerateRamp : CannotGenerateFaces, result);
  }
  setSavedHeight(top - bottom);
  if (!isEdited) processWarnings();
  // The empty id also wipes one that a successful generateShapes may have left, which would
  // otherwise flag the step as having done nothing.
  return refuse({}, ErrCode::ok);
}

Err StairsSym_Legacy::generateShapes(ElementIdSet& failing, FailureDefinitionId& detail, crs::Set<int>* coverFaceTags) {
  if (const Err err = prepareRunInfo(&failing, &detail, nullptr)) return err;
  getGeometryForWrite();  // from here on its generator is the running step
  GRep* rep = shouldUse51code() ? getGRepForWrite() : nullptr;
  // Needs the generator obtained by the write access above, and must run before generateFaces: it
  // clears the middle stringer loops that the sweeps append to later. On the other path the curves
  // go straight into the representation.
  if (!shouldUse51code()) prepareGRepCurves();
  if (rep) {
    int tagCounter = INT_MAX - 1;
    rep->setObjectType(3);
    createHilitedAndInvisibleCurves(*getStairs(), *rep, &tagCounter);
    rep->setGStyleId(getStyleOfCategory(*this, getStairs()->getCategoryId()));
  }
  return generateFaces(&failing, rep, &detail, coverFaceTags);
}

// The arguments are ignored. An error from here therefore carries no id, and generateStairsSym
// picks a general one.
Err StairsSym_Legacy::prepareRunInfo(ElementIdSet*, FailureDefinitionId*, bool*) {
  return shouldUse51code() ? ErrCode::ok : createStairsTreadRunInfo();
}

Err StairsSym_Legacy::generateFaces(ElementIdSet* failing, GRep* rep, FailureDefinitionId* failure,
                                    crs::Set<int>* coverFaceTags) {
  if (!getStairsAttributes() || !getCurGeomGenerator()) return ErrCode::failed;
  preTouchElement();
  // What is stored of the solids is made anew with them, or nothing, by the oldest generator. But a look at a loaded
  // document changes nothing, and neither does a rounding.
  const std::array solids{&m_closedStringerGeom, &m_openStringerGeom};
  const std::array volumes{&m_treadVolume, &m_riserVolume, &m_monolithicVolume, &m_stringerVolume};
  std::array<Owner<Geometry>, 2> solidsBefore;
  std::array<double, 4> volumesBefore{};
  for (std::size_t i = 0; i < solids.size(); ++i) solidsBefore[i] = std::move(*solids[i]);
  // The volumes start at 0, so a part that is not built or fails reports none instead of its
  // former value.
  for (std::size_t i = 0; i < volumes.size(); ++i) volumesBefore[i] = std::exchange(*volumes[i], 0);
  // The error is held back until the end, since the stored solids and volumes have to be settled
  // after a failure as well.
  const Err err = generateSolids(failing, rep, failure, coverFaceTags);
  for (std::size_t i = 0; i < solids.size(); ++i)
    if (getDocument()->regeneration().isQuietPassRunning() && solidsBefore[i]) *solids[i] = std::move(solidsBefore[i]);
  // A new volume within the tolerance of the old one is replaced by the old number, so the stored
  // value keeps its exact bits. If 12.5 has become 0 because the part is gone, the 0 stays.
  for (std::size_t i = 0; i < volumes.size(); ++i)
    if (doublesAlmostEqual(volumesBefore[i], *volumes[i])) *volumes[i] = volumesBefore[i];
  return err;
}

Err StairsSym_Legacy::generateSolids(ElementIdSet* failing, GRep* rep, FailureDefinitionId* failure,
                                     crs::Set<int>* coverFaceTags) {
  const StairsAttributes* type = getStairsAttributes();
  if (coverFaceTags) coverFaceTags->clear();
  if (shouldUse51code()) return generateOlderFaces(failing, rep, failure);

  m_treadRearOffset = computeTreadRearOffset();
  const SolidBuild build{*getCurGeomGenerator(), m_warnings.get()};
  const bool isMonolithic = type->isMonolithicStairs(), hasStringers = !isMonolithic && getStairs()->hasAnyStringers();
  Owner<Geometry> treads = build.newGeometry(), stringers = build.newGeometry();
  Arr<FillerRecord> blocks;
  // Failing treads end the generation, whereas failing stringers or a failing monolithic body
  // below merely give a warning and leave the treads standing.
  if (generateTreadsGeometry(build, *treads, blocks)) {
    *failure = AscendraFailures::CannotGenerateFacesError;
    return ErrCode::stairsCannotStand;
  }
  // The blocks under the treads are united for a monolithic body or for carriages. Otherwise an
  // empty list goes through the same call, because its result is dereferenced below.
  const bool needsFillers = isMonolithic || (hasStringers && hasCarriages(*type));
  Owner<Geometry> fillers = uniteFillers(build, needsFillers ? blocks : Arr<FillerRecord>());
  Geometry& geometry = *getGeometryForWrite();
  geometry.transferContent(*treads);

  // The conditions do the building themselves, so their order matters: the second branch is
  // reached with stringers only after they were generated without error.
  if (hasStringers && generateStringersGeometry(build, *stringers, *fillers)) {
    build.warn(SymbolWarning::stringers);
  } else if (hasStringers) {
    stringers->computeVolume(m_stringerVolume);
    geometry.transferContent(*stringers);
  } else if (isMonolithic && trimMonolithicBody(build, blocks, *fillers)) {
    build.warn(SolidWarning::monolithicFiller);
  } else if (isMonolithic) {
    fillers->computeVolume(m_monolithicVolume);
    // The tags are collected before the transfer, while these solids are still apart from the
    // treads; afterwards the tread faces would be mixed in.
    if (coverFaceTags)
      for (const Face* face : fillers->getFaces()) coverFaceTags->insert(face->getTag());
    geometry.transferContent(*fillers);
  }
  return ErrCode::ok;
}
