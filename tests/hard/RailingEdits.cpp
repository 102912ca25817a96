/*
 * Random edits of railings, their types and their continuous rails. Edits of a railing pick one
 * and call it directly, edits of a type reach it through a railing that uses it, and edits of
 * rails and supports pick those elements themselves. Cases that can't apply end in NothingToEdit,
 * while failing results go through refuseOn or refuseUnless. The table at the end gives the
 * weights and the mode: redrawing a rail extension needs the rail path mode, the rest run outside.
 */
#include "Drumvel/HostObj.h"
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "Terbin/SiteSurface.h"
#include "Velkin/Path3d.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/Railings.h"
#include "hard/Edits.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/PostPattern.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

// Shared by the edits that add railings, by splitting, which makes another one, and by pasting.
constexpr int mostRailings = 5;

BaseRailing& someRailing(User& user) { return user.some<BaseRailing>(); }
ContinuousRail& someRail(User& user) { return user.some<ContinuousRail>(); }

// Draws the kind of host first and then an element of it, so a kind with few elements comes up as
// often as one with many.
ElementId someRailingHost(User& user) {
  switch (user.pick(5)) {
    case 0:
      return user.idOf<StairsElement>();
    case 1:
      return user.idOf<StairsRunAndLanding>();
    case 2:
      return user.idOf<Stairs_Legacy>();
    case 3:
      return user.idOf<SiteSurface>();
    default:
      return user.idOf<HostObj>();
  }
}

void addFreeRailing(User& user) {
  user.needsFewerThan<BaseRailing>(mostRailings);
  const CurveLoop path = user.path(0);
  // Drawn in a statement of its own, since C++ leaves the order of function arguments open. Two
  // draws within one call could make the same seed give different sessions with another compiler.
  const ElementId type = user.idOf<BaseRailingAttr>();
  BaseRailing::create(&user.document, &path, type, user.idOf<Level>());
}

void addRailingsOnStairs(User& user) {
  user.needsFewerThan<BaseRailing>(mostRailings);
  // A legacy stairs is the host about one time in three.
  const ElementId host = user.oneIn(3) ? user.idOf<Stairs_Legacy>() : user.idOf<StairsElement>();
  const ElementId type = user.idOf<BaseRailingAttr>();
  BaseRailing::create(&user.document, host, type, user.choice<RailingPlacementPosition>());
}

void addRailingsOnStorey(User& user) {
  user.needsFewerThan<BaseRailing>(mostRailings);
  // Declarators in one statement are evaluated from left to right, so the three draws keep their
  // order.
  const ElementId host = user.idOf<MultistoryStairs>(), level = user.idOf<Level>(), type = user.idOf<BaseRailingAttr>();
  BaseRailing::create(&user.document, host, level, type, user.choice<RailingPlacementPosition>());
}

// Replaces the whole path of a railing with a new one, without opening its sketch.
void changePath(User& user) {
  const CurveLoop path = user.path(0);
  someRailing(user).setPath(&path);
}

void splitRailing(User& user) {
  // Splitting adds a railing, so it obeys the same limit as creating one.
  user.needsFewerThan<BaseRailing>(mostRailings);
  BaseRailing& railing = someRailing(user);
  // Owns the loop that curve refers to below, so it has to live until the points are evaluated.
  const Owner<CurveLoop> path = railing.getPathLoop(false, true);
  if (!path) throw NothingToEdit();
  const GCurve& curve = *path->getCurve(user.pick(path->numCurves()));
  // The split point lies at a random fraction of one curve, and 0 or 1 would put it at an end of
  // that curve.
  SplitRequest request{curve.evaluate(user.noted(user.between(0, 1)), true)};
  // About one time in three a second point on the same curve is given as well.
  if (user.oneIn(3)) request.secondPoint = curve.evaluate(user.noted(user.between(0, 1)), true);
  refuseOn(splitElement(railing, request));
}

// In an edit of its sketch: one line is moved, or gets a height and slope of its own.
void editRailingSketch(User& user) {
  BaseRailing& railing = someRailing(user);
  Sketch& sketch = *railing.getSketch();
  // Picks from everything in the sketch, before it is opened.
  const ElementId line = user.oneOf(sketch.getAllElements());
  user.command([&] {
    sketch.startEditing();
    // Noted because it decides which of two quite different changes the history stands for.
    if (user.noted(user.oneIn(3))) {
      refuseOn(transformElements(user.document, {line}, user.shift()));
    } else {
      // Both options are drawn before the call, which leaves step as the one draw among its
      // arguments and so fixes the order.
      const auto correction = user.choice<RailingHeightCorrectionOption>();
      const auto slope = user.choice<RailingSlopeOption>();
      railing.setRailCurveOverride(line, correction, slope, user.step());
    }
    // Ends the edit of the sketch for both branches; its result decides whether the command
    // succeeds.
    return sketch.finishEditing();
  });
}

void chooseStoreys(User& user) {
  // The member function serves as the filter, so railings on other hosts aren't picked.
  BaseRailing& railing = user.some<BaseRailing>(&BaseRailing::isHostedByStairsInMultistoryStairs);
  // The two levels are drawn independently and can be the same one, which then asks for a single
  // storey.
  railing.setMultistoryStairsPlacementLevels({user.idOf<Level>(), user.idOf<Level>()});
}

// -- Types

BaseRailingAttr& someRailingType(User& user) {
  // Goes through a railing, so the type that changes is one in use, and other railings of that
  // type are affected too.
  return *user.document.get<BaseRailingAttr>(someRailing(user).getTypeId());
}

// Changes one property of a baluster or post. Callers pass on what their lookup returned, so null
// is accepted and means there is nothing to edit.
void editBaluster(User& user, BalusterInfo* baluster) {
  if (!baluster) throw NothingToEdit();
  switch (user.noted(user.pick(5))) {
    case 0:
      return baluster->setBalusterFamilyId(user.idOf<FamilySymbol>());
    case 1:
      return baluster->setDistanceFromPreviousOrSpace(user.number(0.4, 2));
    case 2:
      return baluster->setBaseOffset(user.number(-1, 1));
    case 3:
      return baluster->setTopOffset(user.number(-1, 1));
    default:
      return baluster->setOffset(user.number(-0.3, 0.3));
  }
}

void editBalusterPattern(User& user) {
  BalusterPattern& pattern = *someRailingType(user).getBalusterPattern();
  // With three balusters last is 2. An empty pattern gives 0 rather than -1, so the ranges below
  // stay valid.
  const int last = std::max(0, pattern.getBalusterCount() - 1);
  switch (user.noted(user.pick(8))) {
    case 0:
      return pattern.setEndSpace(user.number(0, 1));
    case 1:
      return pattern.setDistributionJustification(user.choice<PatternJustification>());
    case 2:
      return pattern.setBreakPattern(user.choice<BreakPatternCondition>());
    case 3:
      return pattern.setExcessLengthFillBalusterId(user.idOf<FamilySymbol>());
    case 4:
      return pattern.setExcessLengthFillSpacing(user.number(0.3, 1));
    case 5:
      // Duplicating reports failure by its result, which has to be checked; the neighbouring
      // setters are called without one.
      return refuseUnless(pattern.duplicateBaluster(user.whole(0, last)));
    case 6:
      return pattern.removeBaluster(user.whole(0, last));
    default:
      // pick(last + 1) covers the indices 0 to last. The baluster is fetched for writing, and a
      // null one is handled by editBaluster.
      return editBaluster(user, pattern.getBalusterForWrite(user.pick(last + 1)));
  }
}

void editPosts(User& user) {
  PostPattern& posts = *someRailingType(user).getPostPattern();
  // About one time in three the rule for corners changes instead of a post.
  if (user.oneIn(3)) return posts.setCornerPostCondition(user.choice<BreakCornerCondition>());
  // Start, corner and end post are edited like the balusters of the pattern, by the same function.
  editBaluster(user, user.oneOf(std::array{posts.getStartPost(), posts.getCornerPost(), posts.getEndPost()}));
}

void editBalustersPerTread(User& user) {
  BalusterPlacement& placement = *someRailingType(user).getBalusterPlacement();
  switch (user.noted(user.pick(3))) {
    case 0:
      // Inverts the present setting, so this case makes a change whichever value it had.
      return placement.setUseBalusterPerTreadOnStairs(!placement.getUseBalusterPerTreadOnStairs());
    case 1:
      return placement.setBalusterPerTreadFamilyId(user.idOf<FamilySymbol>());
    default:
      return placement.setBalusterPerTreadNumber(user.whole(1, 3));
  }
}

void editRailStructure(User& user) {
  NonContinuousRailStructure& rails = *someRailingType(user).getRailStructure();
  const int count = rails.getNonContinuousRailCount();
  // Without rails the choice is fixed at 0, adding one, because the other cases need an index. It
  // also avoids pick(0).
  switch (user.noted(count ? user.pick(4) : 0)) {
    case 0:
      // Just three names are possible, rail 0 to rail 2, so repeated names come up often.
      return refuseUnless(rails.addNonContinuousRail(AString::format("rail %d", user.pick(3)), user.number(0.5, 3), 0));
    case 1:
      return rails.removeNonContinuousRail(user.whole(0, count - 1));
    case 2:
      // The returned rail is dereferenced at once, so the index has to lie within the count.
      return rails.getNonContinuousRail(user.pick(count))->setOffset(user.number(-0.3, 0.3));
    default:
      return rails.getNonContinuousRail(user.pick(count))->setProfileId(user.idOf<FamilySymbol>());
  }
}

// -- Continuous rails

void overrideRailJoin(User& user) {
  // Locked rails are filtered out, so the edit is spent on one that is free to have its own joins.
  ContinuousRail& rail = user.some<ContinuousRail>([](const ContinuousRail& each) { return !each.isLocked(); });
  const OwnerArr<GCurve> path = rail.getPath();
  // A join needs two neighbouring curves.
  if (path.count() < 2) throw NothingToEdit();
  // A path of four curves has three joins, so i goes from 0 to 2 and i + 1 stays within the path.
  const int i = user.noted(user.pick(path.count() - 1));
  const auto option = user.choice<RailJoinOption>();
  // The join is identified by the ids of the curves on both sides, not by their positions. The
  // cell that stores it is created on first use.
  ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->updateJoinInfo(
      static_cast<int>(path[i]->getId()), static_cast<int>(path[i + 1]->getId()), option, user.between(0.1, 1));
}

// The other instances only drive the shapes of balusters, and nobody can pick them.
template <void (*command)(User&, Element&)>
void toSomeRailSupport(User& user) {
  // Passes the chosen support to one of the general commands, much as toSome does but with a
  // filter.
  command(user,
          user.some<FamilyInstance>([](const FamilyInstance& each) { return FamilyUtil::isRailingSupport(&each); }));
}

void redrawExtension(User& user) {
  // Takes straight lines of a 3D path that can be modified now, which is why the table offers this
  // edit in the rail path mode.
  CurveElem& line = user.some<CurveElem>([&](const CurveElem& each) {
    return each.hasPath3d() && as<GLine>(each.getGeomCurve()) && user.document.isElementModifiable(each.getId());
  });
  const auto [start, end] = line.getGeomCurve()->getEnds();
  // Changes the length by up to half and adds a vertical part, so even a factor of 0 alters the
  // line. From (0, 0, 0) to (4, 0, 0), a factor of 0.25 and a rise of 0.5 give (1, 0, 0.5).
  const XYZ change = (end - start) * user.between(-0.5, 0.5) + zAxis * user.between(0.1, 1);
  // Moves one end and keeps the other. In that example the start goes to (-1, 0, -0.5) or the end
  // to (3, 0, -0.5): subtracting lengthens the line at its start but shortens it at its end.
  user.oneIn(2) ? CDUtil::setLineEnds(line, start - change, end) : CDUtil::setLineEnds(line, start, end - change);
}

}  // namespace

Edits railingEdits() {
  using enum Edit::Place;
  // Grouped by target: railings, their types, continuous rails, then supports. The largest weight
  // goes to the type parameters of rails.
  static const Edit edits[] = {
      {"free railing", 4, Outside, addFreeRailing},
      {"railings on stairs", 4, Outside, addRailingsOnStairs},
      {"railings on a storey", 2, Outside, addRailingsOnStorey},
      {"railing host", 5, Outside, [](User& user) { someRailing(user).setHostId(someRailingHost(user)); }},
      {"no railing host", 1, Outside, [](User& user) { someRailing(user).removeHost(); }},
      {"railing path", 2, Outside, changePath},
      {"railing sketch", 3, Outside, editRailingSketch},
      {"flip railing", 2, Outside, [](User& user) { someRailing(user).flip(); }},
      {"reset railing", 1, Outside, [](User& user) { someRailing(user).reset(); }},
      {"split railing", 3, Outside, splitRailing},
      {"storeys of railing", 3, Outside, chooseStoreys},
      {"storey of railing", 3, Outside, toSome<BaseRailing, editSubelement>},
      {"railing parameter", 3, Outside, toSome<BaseRailing, enterParameter>},
      {"railing type", 3, Outside, toSome<BaseRailing, changeType>},
      {"move railing", 2, Outside, toSome<BaseRailing, moveElement>},
      {"paste railing", 2, Outside, pasteSome<BaseRailing, mostRailings>},
      {"delete railing", 2, Outside, toSome<BaseRailing, deleteElement>},

      {"railing type parameter", 5, Outside, toSome<BaseRailing, enterTypeParameter>},
      {"baluster pattern", 3, Outside, editBalusterPattern},
      {"posts", 1, Outside, editPosts},
      {"balusters per tread", 2, Outside, editBalustersPerTread},
      {"rail structure", 2, Outside, editRailStructure},

      {"rail type parameter", 8, Outside, toSome<ContinuousRail, enterTypeParameter>},
      {"pin rail", 4, Outside, toSome<ContinuousRail, togglePin>},
      {"rail type", 2, Outside, toSome<ContinuousRail, changeType>},
      {"rail join", 3, Outside, overrideRailJoin},
      {"reset rail", 1, Outside, [](User& user) { someRail(user).reset(); }},
      {"delete rail", 1, Outside, toSome<ContinuousRail, deleteElement>},
      {"rail extension", 1, InRailPath, redrawExtension},

      {"support of rail", 2, Outside, toSome<ContinuousRail, editSubelement>},
      {"pin rail support", 2, Outside, toSomeRailSupport<togglePin>},
      {"move rail support", 2, Outside, toSomeRailSupport<moveElement>},
      {"paste rail support", 1, Outside, toSomeRailSupport<pasteElement>},
      {"delete rail support", 1, Outside, toSomeRailSupport<deleteElement>},
      {"reset rail supports", 1, Outside, [](User& user) { someRailing(user).resetSupportPosition(); }},
  };
  return edits;
}
