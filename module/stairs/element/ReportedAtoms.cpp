// What a stairs and its components tell the application of their atoms, and of who follows them. Regeneration itself
// goes by the parents that steps name.
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsSketchedLandingCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"

static void reportParameters(const Element& element, std::initializer_list<std::int64_t> ids, Arr<Atom>& atoms) {
  for (std::int64_t id : ids) atoms.append(Atom(AtomKind::parameter, element.getId(), id));
}
static void reportKinds(const Element& element, std::initializer_list<int> kinds, Arr<Atom>& atoms) {
  for (int kind : kinds) atoms.append(Atom(kind, element.getId()));
}

// -- The stairs

void StairsElement::getAllAtoms(Arr<Atom>& atoms) const {
  constexpr int onlyReported = 1011;
  using namespace StairsParameter;
  using namespace StairsAtom;
  reportParameters(*this,
                   {actualRiserHeight, actualNumberOfRisers, totalNumberOfRisers, totalNumberOfTreads,
                    triserNumberBaseIndex, yesOrNo, multistoryUpToLevel},
                   atoms);
  reportKinds(*this, {sharedFaces, elevationSpan}, atoms);
  if (m_topLevelId.isValid()) reportParameters(*this, {height}, atoms);
  reportKinds(*this,
              {typeLimits, fittedToTreadDepth, editingFinished, AtomKind::groupMembers, riserElevations, onlyReported,
               integrity, memberElevations, alignedWithFirstRiser, pinned},
              atoms);
  Element::getAllAtoms(atoms);
}

void StairsElement::getNonDetermPropChildren(ElementIdSet& children) const {
  for (ElementId id : getStairsRunsAndLandings()) children.insert(id);
  Element::getNonDetermPropChildren(children);
}

bool StairsElement::paramNeedsRegenToUpdateOtherParams(ElementId id) const {
  using namespace StairsParameter;
  const std::int64_t ofSpan[] = {baseLevel, baseLevelOffset, topLevel, topLevelOffset};
  return std::ranges::count(ofSpan, id.asInteger64()) == 0 && Element::paramNeedsRegenToUpdateOtherParams(id);
}

// -- Its components

void StairsRun::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace RunParameter;
  using namespace StairsComponentAtom;
  reportParameters(*this,
                   {actualNumberOfRisers, actualNumberOfTreads, locationPathJustification, bottomElevation,
                    extendBelowRiserBase, extendBelowTreadBase},
                   atoms);
  reportKinds(*this,
              {AtomKind::type, runLayout, layoutInfo, treadRunInfo, intermediateSupports, minWidthOnWalkLine, baseLine},
              atoms);
  StairsRunAndLanding::getAllAtoms(atoms);
}

void StairsSketchedRunCell::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace StairsComponentAtom;
  reportKinds(*getElement(), {stringerOverrides, sketch, flipped}, atoms);
}

void StairsRun::getNonDetermPropChildren(ElementIdSet& children) const {
  if (const auto* stairs = getOther<StairsElement>(getStairsId()))
    stairs->getNonDetermPropChildren(children);
  else if (!isTransient())
    warn("failed to get stairs");
}

void StairsLanding::getAllAtoms(Arr<Atom>& atoms) const {
  reportKinds(*this,
              {AtomKind::type, StairsComponentAtom::layoutInfo, LandingAtom::sketchJoining, LandingAtom::converted},
              atoms);
  StairsRunAndLanding::getAllAtoms(atoms);
}

void StairsAutomaticLandingCell::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace StairsComponentAtom;
  reportKinds(*getElement(), {automaticLanding, landingShape, LandingAtom::conversion, LandingAtom::beingConverted},
              atoms);
}

void StairsSketchedLandingCell::getAllAtoms(Arr<Atom>& atoms) const {
  reportKinds(*getElement(), {StairsComponentAtom::stringerOverrides, StairsComponentAtom::sketch}, atoms);
}

void StairsLanding::getNonDetermPropChildren(ElementIdSet& children) const {
  using End = StairsComponentLogicJoinEndType;
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins())
    if (join.getPeerJoinEndType() == End::ET_RunStart || join.getPeerJoinEndType() == End::ET_RunEnd)
      children.insert(join.getPeerElementId());
}
