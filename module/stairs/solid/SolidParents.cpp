/*
 * Lists the atoms on which the solids of a run or landing depend, so that a change to one of them
 * can lead to a new build. What is read from where stands in constant tables; appendParentRows
 * turns their rows into atoms for one component, and findAtomSource picks the element a row speaks
 * of. Both public functions start with appendCommonSolidParents, which covers the component, its
 * stairs and its neighbours; the body then adds rows of its own and of the other components in the
 * stairs. A value that the solids use but no row names would leave an old solid standing after a
 * change.
 */
#include "stairs/solid/SolidParents.h"

#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/solid/Neighbours.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"

namespace {

// Whose atoms a row names, seen from one component.
enum class AtomSource {
  Component,
  Type,
  TreadType,  // a landing may have the tread of the stairs' runs
  Stairs,
  TypeOfStairs,
  RunTypeOfStairs,
  LandingTypeOfStairs,
  RiserRecognition,  // the steps of the component
  // The step that makes the body, named by its step number rather than by a parameter.
  Body,
};
// For which kind of component a row holds.
enum class RowFor { Both, Run, Landing };

// One row gives an atom for each entry of kinds and one for each entry of parameters, on the same
// element. With both lists empty a row still counts for RiserRecognition and Body, whose atom
// names a geometry step.
struct ParentRow {
  RowFor component;
  AtomSource source;
  std::vector<int> kinds;
  std::vector<std::int64_t> parameters = {};
};
using ParentTable = std::vector<ParentRow>;

// Members are initialised in the order of their declaration, so tread and layout must stay ahead
// of the tables that copy them.
struct ParentTables {
  using enum AtomSource;
  using enum RowFor;

  const std::vector<std::int64_t> tread = {TreadParameter::nosingProfile,   TreadParameter::nosingLength,
                                           TreadParameter::nosingPlacement, TreadParameter::hasTread,
                                           TreadParameter::treadProfile,    TreadParameter::treadThickness,
                                           TreadParameter::treadMaterial};
  const std::vector<int> layout = {StairsComponentAtom::layoutInfo, StairsComponentAtom::treadRunInfo};

  // Of the component whose solids are made.
  const ParentTable own = {
      {Both, Component, {StairsComponentAtom::joins, AtomKind::type}},
      {Both, Stairs, {AtomKind::type}, {StairsParameter::actualRiserHeight}},
      {Run,
       Component,
       {StairsComponentAtom::runLayout},
       {RunParameter::extendBelowRiserBase, RunParameter::extendBelowTreadBase, RunParameter::beginWithRiser,
        RunParameter::endWithRiser}},
      {Run, Type, {}, {RunTypeParameter::riserMaterial, RunTypeParameter::riserProfile}},
      {Both,
       RunTypeOfStairs,
       {},
       {RunTypeParameter::hasRiser, RunTypeParameter::riserToTreadConnection, RunTypeParameter::riserIsSlanted,
        RunTypeParameter::riserThickness}},
      {Landing, Type, {}, {LandingTypeParameter::sameTreadAsRun}},
      {Landing, TypeOfStairs, {}, {StairsTypeParameter::runType}},
      {Both, TreadType, {}, tread},
      {Both,
       TypeOfStairs,
       {},
       {StairsTypeParameter::constructionMethod, StairsTypeParameter::unjoinedEndCutStyle,
        StairsTypeParameter::notchExtension, StairsTypeParameter::notchHorizontalGap}},
  };
  // Used for the component itself and, under a monolithic body, for the other runs and landings of
  // the stairs. The heights differ by kind: a run has a bottom and a top, a landing has one base.
  const ParentTable place = {
      {Both, Component, layout},
      {Run, Component, {}, {RunParameter::bottomElevation, RunParameter::topElevation}},
      {Landing, Component, {}, {LandingParameter::baseElevation}},
      {Landing, RiserRecognition, {}},
  };
  // Shorter than the list for the component itself: the tread material of a neighbour, for one, is
  // not in it. The nosing profile is here as a parameter, which covers the choice of another
  // profile; appendCommonSolidParents adds the profile element too, which covers a change to the
  // profile itself.
  const ParentTable neighbour = {
      {Both, Component, layout},
      {Run, Component, {StairsComponentAtom::runLayout}, {RunParameter::beginWithRiser, RunParameter::endWithRiser}},
      {Run,
       Type,
       {},
       {RunTypeParameter::hasRiser, RunTypeParameter::riserIsSlanted, RunTypeParameter::riserToTreadConnection,
        RunTypeParameter::riserThickness}},
      {Landing, RiserRecognition, {}},
      {Landing, Type, {}, {LandingTypeParameter::sameTreadAsRun}},
      {Both,
       TreadType,
       {},
       {TreadParameter::hasTread, TreadParameter::nosingLength, TreadParameter::nosingProfile,
        TreadParameter::treadThickness}},
  };

  // Of the component behind a single tread beside a landing: its nosing hangs over that tread.
  const ParentTable behindTread = {{Both, Component, {AtomKind::type}},
                                   {Both, TreadType, {}, {TreadParameter::nosingLength}}};

  // Of the body alone.
  const ParentTable ownBody = {
      {Both, Stairs, {}, {StairsParameter::baseLevelOffset}},  // it ends at the bottom of the stairs
      {Run, Type, {}, {RunTypeParameter::runMaterial}},
      {Both,
       TypeOfStairs,
       {},
       {StairsTypeParameter::notchWidthStyle, StairsTypeParameter::notchThickness,
        StairsTypeParameter::notchCustomWidth, StairsTypeParameter::notchVerticalGap}},
      {Both, RunTypeOfStairs, {}, {RunTypeParameter::structuralDepth}},
      {Both, LandingTypeOfStairs, {}, {LandingTypeParameter::thickness, LandingTypeParameter::landingMaterial}},
  };
  // Holds hasMonolithicSupport beside the depths, so it has to be appended for a component without
  // a body as well: switching the support on must lead to a new build.
  const ParentTable underside = {
      {Run,
       Type,
       {},
       {RunTypeParameter::hasMonolithicSupport, RunTypeParameter::undersideSurfaceType,
        RunTypeParameter::structuralDepth}},
      {Landing, Type, {}, {LandingTypeParameter::hasMonolithicSupport, LandingTypeParameter::thickness}},
  };
  // A landing reads the edges at which its runs have notches.
  const ParentTable runOfLanding = {{Run, Body, {}}};
};

// The tables are built on the first call and shared from then on. They are constant, so callers
// may hold on to the reference.
const ParentTables& parentTables() {
  static const ParentTables tables;
  return tables;
}

// Component, RiserRecognition and Body fall to the default and yield the id of the component,
// since a step is named by its element and its number. Without a stairs type, the two sources that
// read their id from it yield the invalid id, which appendParentRows skips.
ElementId findAtomSource(const StairsRunAndLanding& component, AtomSource source) {
  const StairsType* type = nullptr;
  switch (source) {
    case AtomSource::Type:
      return component.getTypeId();
    case AtomSource::TreadType: {
      // For a run the lookup as a landing type gives null, so a run keeps its own type. A landing
      // goes to the run type when its type asks for the same tread and the stairs type has a run
      // type; otherwise its own type stands.
      const auto* landingType = component.getOther<StairsLandingType>(component.getTypeId());
      const bool isLikeRun =
          landingType && landingType->getUseSameTriserAsRun() && component.getRunTypeFromStairsType();
      return isLikeRun ? component.getRunTypeIdFromStairsType() : component.getTypeId();
    }
    case AtomSource::Stairs:
      return component.getStairsId();
    case AtomSource::TypeOfStairs:
      return (type = component.getStairsType()) ? type->getId() : invalidElementId;
    case AtomSource::RunTypeOfStairs:
      return component.getRunTypeIdFromStairsType();
    case AtomSource::LandingTypeOfStairs:
      return (type = component.getStairsType()) ? type->getLandingTypeId() : invalidElementId;
    default:
      return component.getId();
  }
}

void appendParentRows(const StairsRunAndLanding& component, const ParentTable& table, Arr<Atom>& parents) {
  // The kind whose rows are skipped. For a run this is Landing, so rows marked Run or Both pass.
  const RowFor other = component.isRun() ? RowFor::Landing : RowFor::Run;
  for (const ParentRow& row : table) {
    const ElementId id = row.component == other ? invalidElementId : findAtomSource(component, row.source);
    if (!id.isValid()) continue;
    for (int kind : row.kinds) parents.append(Atom(kind, id));
    for (std::int64_t parameter : row.parameters) parents.append(Atom(AtomKind::parameter, id, parameter));
    // A step that the component lacks adds no atom; the kinds and parameters of the row still
    // count.
    const GeomStep* step = nullptr;
    if (row.source == AtomSource::Body) step = component.getBaseGStep();
    if (row.source == AtomSource::RiserRecognition)
      step = component.getGeomSteps().find<StairsLandingRiserRecognitionGStep>();
    if (step) parents.append(Atom(AtomKind::geomStep, id, step->getNumber()));
  }
}

// False without a stairs.
bool appendCommonSolidParents(const StairsRunAndLanding& component, Arr<Atom>& parents) {
  // Without a stairs the joins of the component are its one parent, and both callers warn instead
  // of going on.
  if (!component.getOther<StairsElement>(component.getStairsId())) {
    parents.append(Atom(StairsComponentAtom::joins, component.getId()));
    return false;
  }
  const ParentTables& tables = parentTables();
  appendParentRows(component, tables.own, parents);
  appendParentRows(component, tables.place, parents);
  component.getParentAtom(&parents);
  for (const StairsRunAndLanding* neighbour : ComponentNeighbours(component).all()) {
    appendParentRows(*neighbour, tables.neighbour, parents);
    if (const ElementId profile = neighbour->getNosingProfileId(); profile.isValid())
      parents.append(Atom(AtomKind::element, profile));
    // Goes on only for a landing beside a run of a single tread. If that run also touches a second
    // landing, the first one comes to depend on the joins of the run, which decide what lies
    // behind it, and on the type and nosing length of the second landing. With two or more treads
    // in the run nothing more is added.
    if (component.isRun() || !neighbour->isRun() || neighbour->getNumberOfTreads() != 1) continue;
    parents.append(Atom(StairsComponentAtom::joins, neighbour->getId()));
    for (const StairsRunAndLanding* behind : ComponentNeighbours(*neighbour).all())
      if (behind != &component) appendParentRows(*behind, tables.behindTread, parents);
  }
  return true;
}

}  // namespace

void appendTreadAndRiserParents(const StairsRunAndLanding& component, Arr<Atom>& parents) {
  if (!appendCommonSolidParents(component, parents)) warn("Null pStairs.");
}

void appendMonolithicBodyParents(const StairsRunAndLanding& component, Arr<Atom>& parents) {
  if (!appendCommonSolidParents(component, parents)) return warn("Null Stairs.");
  const ParentTables& tables = parentTables();
  appendParentRows(component, tables.ownBody, parents);
  appendParentRows(component, tables.underside, parents);
  // A component without a body still gets a filler, for which the rows up to here are enough.
  if (!component.hasMonolithicSupport()) return;

  // The cutter reaches into the neighbours, whose pieces rest on theirs, and is numbered through the whole stairs.
  parents.append(Atom(AtomKind::groupMembers, component.getStairsId()));  // one may have been deleted
  // Walks the whole stairs, not just the neighbours. An id whose element is gone gives a warning
  // and is passed over, and so is the component itself.
  for (ElementId id : component.getStairs()->getStairsRunsAndLandings()) {
    const auto* other = component.getOther<StairsRunAndLanding>(id);
    if (!other) warn("Component is gone");
    if (!other || other == &component) continue;
    appendParentRows(*other, tables.place, parents);
    appendParentRows(*other, tables.underside, parents);
    // Bodies depend on each other in one direction, the landing on the run. The row holds for
    // runs, so other landings add nothing here; if a run named the body of a landing in turn, the
    // parents would form a circle.
    if (component.isLanding()) appendParentRows(*other, tables.runOfLanding, parents);
  }
}
