// How runs come into being.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DocumentValidation.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Transaction.h"
#include "curves/CurveArrays.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/StairsStraightRunCell.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/solid/StairsTriserSymbol.h"

using Justifications = StairsRunLocationPathJustification;

static const char* const notBound = "The input locationPath is not a bound line.";
static const char* const notStraight = "The input locationPath is not a valid location path line for straight run.";

static StairsRun* fail(const char* text) { return warnAnd<StairsRun*>(text, nullptr); }

// -- The element

StairsRun* StairsRun::create(ADocument* pADoc, ElementId stairsId, bool isDummy, bool isTransient) {
  // How far this goes depends on the flags. A dummy stops once its width is set, a transient run
  // also gets a triser symbol, and only a run that is neither joins the stairs' group and the
  // multistory members. Whatever is added for real runs belongs below both early returns.
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  auto* stairs = pADoc->get<StairsElement>(stairsId);
  if (!stairs) return fail("No stairs element.");
  const StairsType* type = stairs->getStairsType();
  if (!type) return nullptr;

  auto owned = makeOwner<StairsRun>(pADoc, stairsId);
  // The plain pointer is taken before the document takes ownership, because owned is empty after
  // the move. The flags are set in between, while the run is not yet in the document.
  StairsRun* run = owned.get();
  if (isDummy) run->setDummy(true);
  if (isTransient) run->setTransientBeforeAddingToDocument();
  if (!pADoc->addElement_impl(std::move(owned))) return nullptr;
  run->setActualRunWidth(type->getMinRunWidth());
  run->syncStringerWidth();
  if (isDummy) return run;
  StairsTriserSymbol::createFor(*run, isTransient);
  if (isTransient) return run;
  stairs->getOrCreateGroupHelper()->addMembers(pADoc, {run->getId()});
  run->addToMultistoryStairsMembersIfNeeded(stairs->getMultistoryStairsId());
  return run;
}

StairsRun* StairsRun::create(ADocument* pADoc, ElementId stairsId, bool isPreview) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const ElementId typeId = StairsUtils::getDefaultStairsRunTypeId(pADoc);
  if (!typeId.isValid()) return fail("Fail to get stairs run type");
  if (!pADoc->get<StairsRunType>(typeId)) return fail("Where is the default run type?");
  // A preview is both dummy and transient, so it leaves create before it gets a symbol. The
  // default run type was looked up only to refuse early; it is not passed on.
  return create(pADoc, stairsId, isPreview, isPreview);
}

void StairsRun::makeRunPermanent(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  makePermanent(pADoc);
  // The symbol was made transient along with the run, so it has to become permanent with it. A run
  // without one gets a warning and the rest is still done.
  if (auto* symbol = pADoc->get<StairsTriserSymbol>(getTriserSymId()))
    symbol->makePermanent(pADoc);
  else
    warn("no triser symbol");
  // For a transient run, create returned before this step, so it is made up for here.
  if (const auto* stairs = pADoc->get<StairsElement>(getStairsId()))
    addToMultistoryStairsMembersIfNeeded(stairs->getMultistoryStairsId());
  // The steps that make its solids and supports have passed it over.
  using namespace StairsComponentAtom;
  for (const int kind : {runLayout, automaticSupports, intermediateSupports, phases}) markAtomTouched(kind);
}

// -- What the kinds of runs share

void StairsRun::checkTakesNewRuns(const FunctionId& operation, ADocument* document, ElementId stairsId) {
  // The operation comes from the caller, so that a refusal is reported against the method that was
  // called and not against this helper.
  checks(operation)
      .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
      .ofKind(StairsValidation::isAStairs_(document, stairsId), "stairsId", "stairs element")
      .that<InvalidOperationException>(
          StairsEditScope::isInStairsEditMode(document, stairsId),
          "The stairs element represented by stairsId is not in an active StairsEditScope. "
          "New components cannot be added to it.");
}

static void checkRunIsOpen(const FunctionId& operation, const StairsRun* run) {
  checks(operation).that<InvalidOperationException>(
      StairsEditScope::isRunInStairsEditMode(run),
      "The stairs element represented by stairsRun is not in an active StairsEditScope. The run cannot be modified.");
}

static const StairsElement& getStairsWithTreads(const FunctionId& operation, const ADocument& document,
                                                ElementId stairsId) {
  // A tread depth of zero would give a spiral an angle per tread of zero, by which its rise is
  // then divided. A null stairs is refused by the same check, so the reference returned always has
  // an element behind it.
  const auto* stairs = document.get<StairsElement>(stairsId);
  checks(operation).that<InternalException>(stairs && std::abs(stairs->getActualTreadDepth()) > almostZero,
                                            "The specified stairsId is not a stairs or stairs has invalid data.");
  return *stairs;
}

static bool setLocationCurve(StairsRun& run, const GCurve& curve) {
  // The cell wants an array of owned curves, so it gets a copy and the caller keeps its own. The
  // run must have its cell by now. The cell works out the base path from this curve, and the two
  // may differ.
  OwnerArr<GCurve> path;
  path.append(curve.copy());
  return run.getCommonRunCellFW()->setBasePathBySettingLocationPath(path) == ErrCode::ok;
}

static StairsRun* createRunAlong(ADocument* document, ElementId stairsId, Owner<StairsCommonRunCell> cell,
                                 const GCurve* locationPath, StairsRun::Justification justification, bool isDummy) {
  // The order matters: the run needs its cell before it can take a justification, and the
  // justification comes before the curve, because it decides on which side of the curve the centre
  // line lies. If the curve is refused, the run is already in the document; createStraightRun_ and
  // createSpiralRun_ count on their SubTransaction to take it back.
  if (!isDummy && !locationPath) return fail("base line must be specified for non-dummy run!");
  StairsRun* run = StairsRun::create(document, stairsId, isDummy);
  if (!run) return fail("Failed to create Run by default!");
  run->addCell(std::move(cell));
  run->getCommonRunCellFW()->setLocationPathJustification(justification);
  // Only a dummy gets this far without a location path, and for it that is a success.
  return !locationPath || setLocationCurve(*run, *locationPath) ? run : fail("The run got no base line.");
}

bool StairsRun::setElevationsAlongBasePath() {
  // Everything is derived from the first curve of the base path, so this has to follow whatever
  // sets or fits that path. The start of the curve gives the bottom, and the number of risers
  // along it gives the top.
  const GCurve* path = getCommonRunCell()->getBasePath()[0].get();
  const int numRisers =
      StairsRunAndLandingUtils::computeRiserNumber(path, getActualTreadDepth(), m_beginWithRiser, m_endWithRiser);
  // With no whole tread and neither a first nor a last riser, the count is 0 + 1 - 1 - 1 = -1, and
  // the path is too short. Zero is let through: one tread without a riser at either end has none.
  if (numRisers < 0) return false;
  const double bottom = path->getEnd(0).z;
  setBottomElevation(bottom);
  giveTopElevation(StairsRunAndLandingUtils::computeTopElevation(bottom, numRisers, getActualRiserHeight()));
  return true;
}

// -- Straight runs

StairsRun* StairsRun::createStraightRun(ADocument* pADoc, ElementId stairsId, const Owner<GLine>& locationLine,
                                        Justification justifyType, bool isDummy) {
  // Only the document and the justification are checked here. The edit scope and the shape of the
  // line are checked by the overload that takes a plain pointer, which comes back here through
  // createStraightRun_. A null line is accepted for a dummy.
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").inEnum<Justifications>(justifyType, "justifyType");
  return createRunAlong(pADoc, stairsId, makeOwner<StairsStraightRunCell>(), locationLine.get(), justifyType, isDummy);
}

StairsRun* StairsRun::createStraightRun(ADocument* document, ElementId stairsId, const GLine* locationPath,
                                        Justification justification) {
  catchUp(document);
  // The null checks stand first because the later ones use the same pointers.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .notNull(locationPath, "locationPath")
      .inEnum<Justifications>(justification, "justification")
      .by(checkTakesNewRuns, document, stairsId)
      .that(StairsValidation::isBoundLine(locationPath), "locationPath", notBound)
      .that(StairsValidation::isValidLocationPath(document, stairsId, locationPath), "locationPath", notStraight);
  return guarded(FUNCTION_ID, [&] { return createStraightRun_(document, stairsId, locationPath, justification); });
}

StairsRun* StairsRun::createStraightRun_(ADocument* document, ElementId stairsId, const GLine* locationLine,
                                         Justification justification) {
  // The caller's line is const, and rounding moves the end of a line, so a copy is rounded. The
  // run is therefore built on a whole number of treads and may end short of, or beyond, the line
  // that was given.
  auto path = makeOwner<GLine>(*locationLine);
  StairsRunAndLandingUtils::roundRunLocationLine(
      path.get(), getStairsWithTreads(FUNCTION_ID, *document, stairsId).getActualTreadDepth());

  SubTransaction attempt(document);  // an exception rolls it back
  attempt.start();
  StairsRun* run = createStraightRun(document, stairsId, path, justification, false);
  if (!run) throw InternalException(FUNCTION_ID, "Failed to create stairs run due to internal error.");
  // The id is what is carried across the regeneration; the run is looked up by it again at the
  // end, and the earlier pointer is not returned.
  const ElementId id = run->getId();
  if (!run->setElevationsAlongBasePath())
    throw ArgumentException(FUNCTION_ID, "locationLine", "The location path is too short.");
  if (document->regenerate("StairsRun::createStraightRun_") != ErrCode::ok)
    throw RegenerationFailedException(FUNCTION_ID, "Failed to create straight run due to document regenerate error.");
  attempt.commit();
  return document->get<StairsRun>(id);
}

// A path that is refused half way changes nothing.
template <class Work>
static bool changesWhole(ADocument* document, const Work& work) {
  // When work returns false, attempt goes out of scope without a commit, and that undoes the steps
  // work had already taken. So work can be a chain of changes that stops at the first one to fail.
  SubTransaction attempt(document);
  attempt.start();
  if (work()) return attempt.commit(), true;
  reportRefusal(*document,
                "The run cannot follow the location path: it is too short, or the run has no room along it.");
  return false;
}

bool StairsRun::setLocationPathForStraightRun(StairsRun* stairsRun, const GLine* locationPath) {
  // The later links dereference stairsRun, so the null checks must stay in front of them.
  checks(FUNCTION_ID)
      .notNull(stairsRun, "stairsRun")
      .notNull(locationPath, "locationPath")
      .by(checkRunIsOpen, stairsRun)
      .that(StairsValidation::isBoundLine(locationPath), "locationPath", notBound)
      .that(StairsValidation::isValidLocationPath(stairsRun, locationPath), "locationPath", notStraight)
      .that(stairsRun->isStraightRun(), "stairsRun", "The specified element is not a straight run.");
  GLine path(*locationPath);
  return changesWhole(stairsRun->getDocument(), [&] {
    // The steps build on each other: the path is rounded to whole treads, the cell turns it into a
    // base path, and the elevations are read from that.
    return StairsRunAndLandingUtils::roundRunLocationLine(&path, stairsRun->getActualTreadDepth()) &&
           setLocationCurve(*stairsRun, path) && stairsRun->setElevationsAlongBasePath();
  });
}

// -- Spiral runs

static void checkSpiral(const FunctionId& operation, const ADocument* document, ElementId stairsId, const XYZ& center,
                        double radius, double startAngle, double includedAngle, bool clockwise,
                        StairsRun::Justification justification) {
  // The sense of turning is given by clockwise alone, so the included angle must be positive,
  // while the start angle may have either sign. The radius is judged together with the
  // justification, because a path on the outer side has its centre line half a width further in.
  checks(operation)
      .positiveLength(radius, "radius")
      .finite(startAngle, "startAngle")
      .positiveNumber(includedAngle, "includedAngle")
      .that(StairsValidation::isValidSpiralCenter(document, stairsId, center), "center",
            "The input center is not a valid center for spiral run (probably the Z coordinate doesn't meet the "
            "restrictions)")
      .that<ArgumentsInconsistentException>(
          StairsValidation::isValidSpiralRadius(document, stairsId, radius, clockwise, justification), "radius",
          "The radius is too small to generate a spiral run at the given justification.");
}

// A location path may lie to the side of the centre line, whose treads count: its start holds, and its end moves.
static bool fitSpiral(StairsRun& run, double includedAngle) {
  // Needs a base path, so it follows setLocationCurve or createRunAlong; it also moves the end of
  // that path, so it precedes setElevationsAlongBasePath, which counts risers up to that end.
  StairsSpiralRunCell& cell = *run.getSpiralRunCellFW();
  // An included angle of 1 with 0.3 per tread comes to 3 treads, and the run then turns through
  // 0.9.
  const int numTreads = RiserCount::nearest(includedAngle, cell.getAnglePerTread());
  return numTreads > 0 &&
         cell.fitBasePathToTreads(copyCurves(cell.getBasePath()), 1, numTreads, run.getActualTreadDepth());
}

Owner<GCylindricalHelix> StairsRun::createLocationPathForSpiralRun(const StairsElement* pStairs,
                                                                   const StairsType* pStairsType, const XYZ& center,
                                                                   double radius, double startAngle,
                                                                   double includedAngle, bool clockwise,
                                                                   Justification justification) {
  checks(FUNCTION_ID)
      .notNull(pStairs, "pStairs")
      .notNull(pStairsType, "pStairsType")
      .inEnum<Justifications>(justification, "justification");
  // Treads are measured on the centre line, while the helix that is returned keeps the given
  // radius. Both turn through the same angle, so a count made on one holds for the other.
  const double centreRadius =
      StairsRunAndLandingUtils::getSpiralRunBaselineRadius(pStairsType, radius, justification, clockwise);
  // An outer path with a radius of half the run's width or less leaves no centre line. Null is the
  // answer here and for an angle without a tread; the callers turn it into their own refusal.
  if (centreRadius <= almostZero) return nullptr;
  const double anglePerTread = StairsRunAndLandingUtils::getAnglePerTread(centreRadius, pStairs->getActualTreadDepth());
  const int numTreads = RiserCount::nearest(includedAngle, anglePerTread);
  if (numTreads < 1) return nullptr;
  // The helix climbs one riser for each tread, so its rise is per radian: a riser of 0.5 and 0.25
  // radians per tread give 2. For a clockwise run the axis points down and the start angle changes
  // sign, so the parameters still grow from start to end.
  const double rise = pStairs->getActualRiserHeight() / anglePerTread, start = clockwise ? -startAngle : startAngle;
  // The origin is lowered by what the helix climbs between parameter 0 and start, so that the
  // curve begins at the height of center. With a start of 0.5 and a rise of 2, the origin lies 1
  // below it.
  return GCylindricalHelix::createForAPI(center - zAxis * (start * rise), {1, 0, 0}, clockwise ? -zAxis : zAxis, radius,
                                         rise, start, start + numTreads * anglePerTread);
}

StairsRun* StairsRun::createSpiralRun(ADocument* pADoc, ElementId stairsId,
                                      const Owner<GCylindricalHelix>& locationPath, Justification justifyType,
                                      bool isDummy) {
  // As for straight runs, the edit scope and the spiral's measures are not checked here, and a
  // dummy may come without a path.
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").inEnum<Justifications>(justifyType, "justifyType");
  return createRunAlong(pADoc, stairsId, makeOwner<StairsSpiralRunCell>(), locationPath.get(), justifyType, isDummy);
}

StairsRun* StairsRun::createSpiralRun(ADocument* document, ElementId stairsId, const XYZ& center, double radius,
                                      double startAngle, double includedAngle, bool clockwise,
                                      Justification justification) {
  catchUp(document);
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .inEnum<Justifications>(justification, "justification")
      .by(checkTakesNewRuns, document, stairsId)
      .by(checkSpiral, document, stairsId, center, radius, startAngle, includedAngle, clockwise, justification);
  return guarded(FUNCTION_ID, [&] {
    return createSpiralRun_(document, stairsId, center, radius, startAngle, includedAngle, clockwise, justification);
  });
}

StairsRun* StairsRun::createSpiralRun_(ADocument* document, ElementId stairsId, const XYZ& center, double radius,
                                       double startAngle, double includedAngle, bool clockwise,
                                       Justification justification) {
  constexpr const char* noSpiral = "The location arc doesn't meet restrictions to generate spiral run.";
  // The tread depth is checked before the path is made, since the path divides by the angle that
  // comes from it.
  const StairsElement& stairs = getStairsWithTreads(FUNCTION_ID, *document, stairsId);
  const Owner<GCylindricalHelix> path = createLocationPathForSpiralRun(
      &stairs, stairs.getStairsType(), center, radius, startAngle, includedAngle, clockwise, justification);
  if (!path) throw ArgumentException(FUNCTION_ID, "includedAngle", noSpiral);

  SubTransaction attempt(document);
  attempt.start();
  StairsRun* run = createSpiralRun(document, stairsId, path, justification, false);
  if (!run) throw InternalException(FUNCTION_ID, "Failed to create stairs run due to internal error.");
  const ElementId id = run->getId();
  // The run is fitted before its elevations are set, because the fit may move the end from which
  // the risers are counted.
  if (!fitSpiral(*run, includedAngle) || !run->setElevationsAlongBasePath())
    throw ArgumentException(FUNCTION_ID, "includedAngle", noSpiral);
  if (document->regenerate("StairsRun::createSpiralRun_") != ErrCode::ok)
    throw RegenerationFailedException(FUNCTION_ID, "Failed to create spiral run due to document regenerate error.");
  attempt.commit();
  return document->get<StairsRun>(id);
}

bool StairsRun::setLocationPathForSpiralRun(StairsRun* stairsRun, const XYZ& center, double radius, double startAngle,
                                            double includedAngle, bool clockwise, Justification justification) {
  // The arguments of checkSpiral and isSpiralRun dereference stairsRun, so notNull has to stay
  // first in the chain.
  checks(FUNCTION_ID)
      .notNull(stairsRun, "stairsRun")
      .inEnum<Justifications>(justification, "justification")
      .by(checkRunIsOpen, stairsRun)
      .by(checkSpiral, stairsRun->getDocument(), stairsRun->getStairsId(), center, radius, startAngle, includedAngle,
          clockwise, justification)
      .that(stairsRun->isSpiralRun(), "stairsRun", "The specified element is not a spiral run.");
  const Owner<GCylindricalHelix> path =
      createLocationPathForSpiralRun(stairsRun->getStairs(), stairsRun->getStairsType(), center, radius, startAngle,
                                     includedAngle, clockwise, justification);
  return changesWhole(stairsRun->getDocument(), [&] {
    // A null path is not refused where it is made but here, inside changesWhole, so that it is
    // reported in the same way as a path the run cannot follow.
    return path && setLocationCurve(*stairsRun, *path) && fitSpiral(*stairsRun, includedAngle) &&
           stairsRun->setElevationsAlongBasePath();
  });
}

// -- Winder runs

StairsRun* StairsRun::CreateWinderRun(ADocument* ADoc, ElementId stairsId, const OwnerArr<GCurve>& basePath,
                                      Justification justifyType, StairsWinderStyle::Enum winderStyle, bool isDummy,
                                      bool isTransient) {
  checks(FUNCTION_ID)
      .notNull(ADoc, "ADoc")
      .inEnum<Justifications>(justifyType, "justifyType")
      .inEnum<StairsWinderStyle>(winderStyle, "winderStyle");
  // A refusal is both posted with the document and written as a warning, unlike in the other
  // creators, which leave reporting to fail or throw.
  const auto refuse = [&](const char* text) {
    reportRefusal(*ADoc, text);
    return fail(text);
  };
  if (!StairsUtils::getDefaultStairsRunTypeId(ADoc).isValid()) return refuse("Fail to get stairs run type");
  StairsRun* run = create(ADoc, stairsId, isDummy, isTransient);
  if (!run) return refuse("Failed to create Run by default!");
  // Where its stairs begins, until it is told otherwise. The legs are those that were given, and do not follow.
  run->setBaseRiserIndex(0);
  run->changeField(run->m_bottomElevation, run->getElevationOfRiserLine(0));
  // No SubTransaction is opened here, so after a refusal at this point it is up to the caller to
  // take back the run that was added.
  return addWinderRunCell(run, basePath, justifyType, winderStyle, isDummy) == ErrCode::ok
             ? run
             : refuse("Failed to create winder run cell!");
}

Err StairsRun::addWinderRunCell(StairsRun* run, const OwnerArr<GCurve>& basePath, Justification justifyType,
                                StairsWinderStyle::Enum winderStyle, bool) {
  checks(FUNCTION_ID)
      .notNull(run, "run")
      .inEnum<Justifications>(justifyType, "justifyType")
      .inEnum<StairsWinderStyle>(winderStyle, "winderStyle");
  // A run keeps the cell it has, so a second call is refused. The pattern is made before the cell
  // is added; if it fails, the run is still without a cell and can be given one later.
  if (run->getStairsRunCell()) return warnAnd("The run already has cell, it cannot be changed to winder run!");
  Owner<StairsWinderPattern> pattern = StairsWinderPattern::create(winderStyle);
  if (!pattern) return warnAnd("Failed to create winder pattern!");
  run->addCell(makeOwner<StairsWinderRunCell>());
  // The cell now belongs to the run and is reached through it. Pattern and justification are set
  // before the legs, which are laid out by them; relinquish hands the pattern over to the cell.
  StairsWinderRunCell& cell = *run->getWinderRunCellFW();
  cell.acquireWinderPattern(pattern.relinquish());
  cell.setLocationPathJustification(justifyType);
  // A preview gets its legs once it knows its height.
  return basePath.empty() ? ErrCode::ok : cell.setBasePathBySettingLocationPath(basePath);
}
