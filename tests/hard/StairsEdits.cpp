/*
 * Makes random changes to stairs and to their runs, landings, supports and sketch lines.
 * stairsEdits lists them with a name, a weight and the place where they may be drawn; the session
 * picks one by lot and applies it to a User, whose dice choose the element and the values. An edit
 * returns nothing: it ends normally, throws NothingToEdit so that another is tried, or throws a
 * refusal, after which the session rolls its part back. What it notes in the User ends up in the
 * history.
 */
#include "Lumora/Pick.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "hard/Edits.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

namespace {

StairsElement& someStairs(User& user) { return user.some<StairsElement>(); }
StairsRun& someRun(User& user) { return user.some<StairsRun>(); }
StairsLanding& someLanding(User& user) { return user.some<StairsLanding>(); }

// Stays within three of the present count: 18 risers lead to something from 15 to 21, which may be
// 18 again.
void changeRiserCount(User& user) {
  StairsElement& stairs = someStairs(user);
  stairs.setDesiredNumberOfRisers(
      user.whole(stairs.getDesiredNumberOfRisers() - 3, stairs.getDesiredNumberOfRisers() + 3));
}

// Changes one limit of a type and no stairs directly, so several stairs of that type can be
// affected at once.
void changeTypeLimits(User& user) {
  StairsType& type = user.some<StairsType>();
  user.oneIn(2) ? type.setMaxRiserHeight(user.number(0.4, 0.7)) : type.setMinTreadDepth(user.number(0.8, 1));
}

// noted passes the toss through and keeps it for the history, which would otherwise not tell the
// two ends apart. The flag is inverted, so the setter is asked for a real change at either end.
void toggleEndRiser(User& user) {
  StairsRun& run = someRun(user);
  user.noted(user.oneIn(2)) ? run.setBeginWithRiser(!run.getBeginWithRiser())
                            : run.setEndWithRiser(!run.getEndWithRiser());
}

// Shifts one end from where it is by at most 1. Whether that still makes a possible run is left to
// the setter, whose exception the session takes as a refusal.
void moveRunEnd(User& user) {
  StairsRun& run = someRun(user);
  if (user.noted(user.oneIn(2)))
    run.setRelativeBottomElevationForAPI(run.getRelativeBottomElevation() + user.number(-1, 1));
  else
    run.setRelativeTopElevationForAPI(run.getRelativeTopElevation() + user.number(-1, 1));
}

void changeLocationPath(User& user) {
  StairsRun& run = someRun(user);
  // The path begins at the run's own bottom elevation, so the edit asks for a new place in plan
  // and not for another height.
  const XYZ start = user.somewhere(run.getBottomElevation());
  // For straight runs; a spiral run has a setter of its own, which takes the start without the
  // line.
  const GLine line(start, start + user.direction() * 4);
  if (run.isSpiralRun())
    refuseUnless(StairsRun::setLocationPathForSpiralRun(&run, start, user.number(2, 7), 0, 1, user.oneIn(2),
                                                        run.getLocationLineJustification()));
  else
    refuseUnless(StairsRun::setLocationPathForStraightRun(&run, &line));
}

void dragHandle(User& user) {
  const auto& component = user.some<StairsRunAndLanding>();
  crs::Set<Pick> handles;
  if (const auto* run = as<StairsRun>(&component); run && run->isCommonRun())
    run->getCommonRunCell()->getPicks4KnownShapeHandleCtrls(handles);
  if (const auto* landing = as<StairsLanding>(&component))
    landing->getLandingCell()->getPicks4KnownShapeHandleCtrls(handles);
  // A run that is not common adds no handles, so there may be nothing to choose from here.
  const Pick handle = user.oneOf(handles);
  // Noted before the drag, so that the history names the handle of a refused drag too.
  user.note(handle.last()->getTag());
  // The handle is shifted in plan, and one time in three in height as well.
  refuseOn(
      transformPick(user.document, handle, {.origin = {user.step(), user.step(), user.oneIn(3) ? user.step() : 0}}));
}

// The two runs are drawn independently and may be the same one. A pair that cannot be joined is
// usually given up for another edit, but one time in ten the call is made all the same, to see
// that its refusal leaves the document alone.
void addAutomaticLanding(User& user) {
  const ElementId lower = user.idOf<StairsRun>(), upper = user.idOf<StairsRun>();
  if (!StairsLanding::canCreateAutomaticLanding(&user.document, lower, upper) && !user.oneIn(10)) throw NothingToEdit();
  StairsLanding::createAutomaticLanding(&user.document, lower, upper);
}

// Mostly at the top of a run.
void addSketchedLanding(User& user) {
  // Keeps the number of landings from growing over a long session.
  user.needsFewerThan<StairsLanding>(5);
  const StairsRun& run = someRun(user);
  Owner<CurveLoop> first, last;
  run.getFirstAndLastRiserCuves(&first, &last);
  // Outline and height at random, which stand if the run has no last riser curve or the dice
  // decide against it.
  CurveLoop outline = user.outline(user.somewhere());
  double height = user.number(1, 5);
  if (last && !user.oneIn(3)) {
    // The ends of the last riser are brought down to height 0, as the height of the landing is
    // passed separately.
    const XYZ left = atHeight(last->first()->getEnd(0), 0), right = atHeight(last->last()->getEnd(1), 0);
    // The cross product turns the riser by a quarter to the left and keeps its length, so the
    // depth is 0.5 to 1.5 times the width. With left (0, 0), right (3, 0) and a factor of 0.5,
    // ahead is (0, 1.5) and the corners are (0, 0), (3, 0), (3, 1.5), (0, 1.5).
    const XYZ ahead = vecCross(zAxis, right - left) * user.between(0.5, 1.5);
    outline = closedPolyline({left, right, right + ahead, left + ahead});
    height = run.getRelativeTopElevation();
  }
  StairsLanding::createSketchedLanding(&user.document, run.getStairsId(), &outline, height);
}

void moveLanding(User& user) {
  StairsLanding& landing = someLanding(user);
  landing.setRelativeBaseElevation(landing.getRelativeBaseElevation() + user.number(-1, 1));
}

// The choice is narrowed to U-shaped landings, as it is their middle lines that are shifted.
void deepenLanding(User& user) {
  user.some<StairsLanding>(&StairsLanding::isUShape)
      .getAutomaticLandingCellForWrite()
      ->transformUShapeMiddleLines(user.shift());
}

// Goes by way of the component: first one that has a sketch, then a line of that very sketch. A
// choice among all curves could hit a line without a sketch, or one from the sketch of something
// else.
CurveElem& someComponentLine(User& user) {
  const auto hasSketch = [](const StairsRunAndLanding& each) { return each.getSketchId().isValid(); };
  const ElementId sketch = user.some<StairsRunAndLanding>(hasSketch).getSketchId();
  return user.some<CurveElem>(
      [&](const CurveElem& line) { return line.getSketch() && line.getSketch()->getId() == sketch; });
}

void overrideSupportType(User& user) {
  StairsSupport& support = user.some<StairsSupport>();
  support.setTypeId(user.some<StairsSupportType>().getId());
  // One time in four the flag is cleared although a type has just been set, so both combinations
  // occur.
  support.setIsTypeOverridden(!user.oneIn(4));
}

void restoreSupports(User& user) {
  const ElementId component = user.some<StairsRunAndLanding>().getId();
  ElementIdSet created;
  refuseOn(StairsRunAndLanding::createAutoSupports(&user.document, component, &created));
}

}  // namespace

// Weights count as lots: "automatic landing" with 12 is drawn twelve times as often as "location
// path" with 1, wherever both are allowed. Outside keeps an edit out of the stairs edit mode, and
// InStairs confines it to that mode.
Edits stairsEdits() {
  using enum Edit::Place;
  using Component = StairsRunAndLanding;
  // The lots are laid out in this order, so a new row, a moved one or another weight changes what
  // a known seed does. The names are what the history shows.
  static const Edit edits[] = {
      {"tread depth", 3, Anywhere, [](User& user) { someStairs(user).setActualTreadDepth(user.number(0.8, 1.3)); }},
      {"riser count", 3, Anywhere, changeRiserCount},
      {"base offset", 1, Anywhere, [](User& user) { someStairs(user).setBaseLevelOffset(user.noted(user.step())); }},
      {"top offset", 1, Anywhere, [](User& user) { someStairs(user).setTopLevelOffset(user.noted(user.step())); }},
      {"flip stairs", 2, Anywhere, [](User& user) { someStairs(user).flip(&user.document); }},
      {"stairs parameter", 4, Anywhere, toSome<StairsElement, enterParameter>},
      {"stairs type", 3, Anywhere, toSome<StairsElement, changeType>},
      {"move stairs", 3, Anywhere, toSome<StairsElement, moveElement>},
      {"paste stairs", 2, Outside, pasteSome<StairsElement, 3>},
      {"delete stairs", 1, Outside, toSome<StairsElement, deleteElement>},
      {"storey of stairs", 2, Outside, toSome<StairsElement, editSubelement>},

      {"type limits", 1, Anywhere, changeTypeLimits},
      {"stairs type parameter", 6, Anywhere, toSome<StairsElement, enterTypeParameter>},
      {"run type parameter", 6, Anywhere, toSome<StairsRun, enterTypeParameter>},
      {"landing type parameter", 3, Anywhere, toSome<StairsLanding, enterTypeParameter>},
      {"support type parameter", 3, Anywhere, toSome<StairsSupport, enterTypeParameter>},

      {"run width", 3, Anywhere, [](User& user) { someRun(user).setActualRunWidthForAPI(user.number(2.5, 4)); }},
      {"end riser", 4, Anywhere, toggleEndRiser},
      {"run end", 4, Anywhere, moveRunEnd},
      {"run side", 2, Anywhere,
       [](User& user) {
         someRun(user).setLocationLineJustification(user.choice<StairsRunLocationPathJustification>());
       }},
      {"location path", 1, InStairs, changeLocationPath},

      {"automatic landing", 12, InStairs, addAutomaticLanding},
      {"sketched landing", 3, InStairs, addSketchedLanding},
      {"landing height", 3, Anywhere, moveLanding},
      {"landing depth", 1, Anywhere, deepenLanding},

      {"component parameter", 8, InStairs, toSome<Component, enterParameter>},
      {"move component", 5, Anywhere, toSome<Component, moveElement>},
      {"drag handle", 8, InStairs, dragHandle},
      {"paste component", 2, InStairs, pasteSome<Component, 7>},
      {"pick and delete component", 2, Anywhere, toSome<Component, deleteElement>},
      {"delete component", 1, Anywhere,
       [](User& user) { user.document.deleteElementAndChildren(user.some<Component>().getId()); }},
      {"convert to sketch", 3, InStairs,
       [](User& user) { refuseOn(user.some<Component>().convertToSketched(&user.document)); }},
      {"move sketch line", 2, Anywhere,
       [](User& user) { refuseOn(CDUtil::transformCurve(someComponentLine(user), user.shift())); }},
      {"delete sketch line", 1, Anywhere,
       [](User& user) { user.document.deleteElementAndChildren(someComponentLine(user).getId()); }},

      {"support parameter", 4, InStairs, toSome<StairsSupport, enterParameter>},
      {"support type", 2, InStairs, overrideSupportType},
      {"move support", 1, InStairs, toSome<StairsSupport, moveElement>},
      {"delete support", 2, InStairs, toSome<StairsSupport, deleteElement>},
      {"restore supports", 1, InStairs, restoreSupports},
  };
  // Static storage lets the session keep pointers to the edits after this call.
  return edits;
}
