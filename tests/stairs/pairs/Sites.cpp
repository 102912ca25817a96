/*
 * Builds a finished stairs of one of ten shapes in a document of its own and lists what a test may
 * do to it. The constructor sets up types and levels, has the runs and landings drawn inside an
 * edit mode, and makes the edits and detours last, since these take ids and heights from what was
 * built. They are closures over the site, so it must outlive them and stay in its place. They open
 * no transaction themselves: the caller does, and a thrown Refused tells it to give up the
 * changes.
 */
#include "stairs/pairs/Sites.h"

#include "Lumora/Pick.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamEditing.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/ShapedRuns.h"
#include "frame/BuiltInParameters.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/support/StairsSupportType.h"

namespace {

// Turns an error code into the exception that the test catches, which ends the open transaction
// without a commit. Otherwise an edit that failed would pass for one that changed nothing.
void refuseOn(Err err) {
  if (err != ErrCode::ok) throw Refused();
}

// Goes through editParameter, which answers with an error code, where other edits call a setter of
// the element. The number of the parameter has to be wrapped as an ElementId for that.
template <class Value>
void enter(Element& element, std::int64_t parameter, const Value& value) {
  refuseOn(editParameter(element, ElementId(parameter), value));
}

Trf shiftBy(const XYZ& way) {
  Trf trf;
  trf.setToTranslation(way);
  return trf;
}

}  // namespace

Site::Site(int shape) {
  // A commit that fails is reported without stopping the constructor. An exception out of the work
  // does leave it, with the transaction uncommitted.
  const auto edit = [&](const auto& work) {
    Transaction transaction(&document, "site");
    work();
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  };
  edit([&] {
    StairsUtils::ensureStairsRelatedTypesExist(&document);
    // Risers of 0.5 and treads of 1 make the storey of 10 between ground and upper 20 risers high,
    // and a run of 9 treads and 10 risers climbs 5. Coordinates in build and heights in makeEdits
    // count on that. All types get the same limits, including the one that an edit changes to.
    for (StairsType* type : document.all<StairsType>()) {
      type->setMaxRiserHeight(0.5);
      type->setMinTreadDepth(1);
      type->setMinRunWidth(3);
    }
    // Ground and upper carry the stairs. The others are there for later: with roof or cellar the
    // storey becomes 11 or 10.5 high instead of 10, and attic and sky are further storeys for a
    // multistory stairs to connect.
    ground = document.addElement(makeOwner<Level>(&document, 0.));
    upper = document.addElement(makeOwner<Level>(&document, 10.));
    roof = document.addElement(makeOwner<Level>(&document, 11.));
    cellar = document.addElement(makeOwner<Level>(&document, -0.5));
    attic = document.addElement(makeOwner<Level>(&document, 20.));
    sky = document.addElement(makeOwner<Level>(&document, 30.));
  });
  StairsEditScope scope(&document, "stairs");
  stairsId = scope.start(ground, upper);
  edit([&] { build(shape); });
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  // Made from the finished stairs, once its edit mode has been committed. The attic at 20 adds a
  // second storey of 10 to the first.
  if (std::string_view(name) == "multistory") {
    edit([&] { MultistoryStairs::create(&stairs())->connectLevels({attic}); });
  }
  // These come last because they read the heights of runs and landings, the second stairs type and
  // the path of the first railing, all of which must exist by now.
  edits = makeEdits();
  detours = makeDetours();
}

// Shapes 0 to 4 are the rows of the table, 5 to 8 the cases after it, and 9 is what remains, which
// makes the ten of numSites. A row added to the table moves the later shapes up by one, so
// numSites has to grow with it or the last shape is no longer reached.
void Site::build(int shape) {
  using enum FlightPlan::Turn;
  const std::pair<const char*, std::vector<FlightPlan::Turn>> flights[] = {{"straight", {Straight}},
                                                                           {"L", {Left}},
                                                                           {"U", {BackOnTheLeft}},
                                                                           {"three flights", {Left, BackOnTheRight}},
                                                                           {"multistory", {Left}}};
  const int numFlightSites = std::size(flights);
  if (shape < numFlightSites) {
    name = flights[shape].first;
    std::tie(runs, landings) = buildFlights(stairs(), {.turns = flights[shape].second});
  } else if (shape == numFlightSites) {
    name = "spiral";
    const StairsRun* spiral = StairsRun::createSpiralRun(&document, stairsId, {}, 6, 0, 1.5, false,
                                                         StairsRunLocationPathJustification::Center);
    goOnAfter(*spiral, 7);
  } else if (shape == numFlightSites + 1) {
    name = "winder";
    const StairsRun* winder = createWinder(stairs(), {}, 12, 2, true, StairsWinderStyle::Balanced,
                                           StairsRunLocationPathJustification::Center);
    // Brought up to date first, because goOnAfter reads the last riser and the top elevation of
    // the winder.
    document.regenerate();
    goOnAfter(*winder, 7);
  } else if (shape == numFlightSites + 2) {
    name = "sketched middle run";
    std::tie(runs, landings) = buildFlights(stairs(), {.turns = {Left, Left}});
    refuseOn(run(1).convertToSketched(&document));
  } else if (shape == numFlightSites + 3) {
    name = "spiral after a flight";
    runs = {addRun({0, 0, 0}, {4, 0, 0})};
    // The flight has 4 treads and 5 risers, so it ends at x = 4 and a height of 2.5. The spiral
    // starts at -90 degrees on a circle of radius 6 round (8, 6), which is (8, 0): straight ahead,
    // with a gap of 4 for the landing. From 2.5 to 6 it climbs 7 risers of 0.5.
    StairsRun* spiral = StairsRun::createSpiralRun(&document, stairsId, {8, 6, 0}, 6, -twoPi / 4, 1.2, false,
                                                   StairsRunLocationPathJustification::Center);
    spiral->setRelativeTopElevationForAPI(6);
    spiral->setRelativeBottomElevationForAPI(2.5);
    landings = StairsLanding::createAutomaticLanding(&document, runs[0], spiral->getId());
    runs.append(spiral->getId());
  } else {
    name = "two runs apart";
    // With 9 treads and 10 risers the first run reaches 5, where the second begins and climbs on
    // to 10. No landing fills the gap between them, so landings stays empty and an edit that calls
    // landing() is refused.
    runs = {addRun({0, 0, 0}, {9, 0, 0}), addRun({13, 0, 5}, {22, 0, 5})};
  }
}

ElementId Site::addRun(const XYZ& from, const XYZ& to) {
  const GLine path(from, to);
  return StairsRun::createStraightRun(&document, stairsId, &path, StairsRunLocationPathJustification::Center)->getId();
}

// The up axis crossed with the way from left to right points in the walking direction: left (0, 1,
// 0) and right (0, -1, 0) give (1, 0, 0). The new run starts 4 ahead of the middle of the last
// riser, at the height where the given run ends. Its length equals its number of treads because
// these are 1 deep.
void Site::goOnAfter(const StairsRun& run, int numTreads) {
  const auto [left, right] = riserEndsOf(run).back();
  const XYZ ahead = asUnitOrZero(vecCross(zAxis, right - left));
  const XYZ start = atHeight((left + right) / 2, run.getTopElevation()) + ahead * 4;
  runs = {run.getId(), addRun(start, start + ahead * numTreads)};
  landings = StairsLanding::createAutomaticLanding(&document, runs[0], runs[1]);
}

// Both place and name of an edit are used by the test: it numbers edits by place, and its
// exceptions compare names as text, so a renamed edit silently loses its exception. numEdits has
// to match the number of entries, as a missing one would leave a null name and an empty function.
std::array<Edit, numEdits> Site::makeEdits() {
  // Fixed for good, like the ids in runs. After "delete the last run" the lookup by id finds
  // nothing and throws Refused, instead of turning to the run before it.
  const int last = runs.count() - 1;
  const double landingHeight = landings.empty() ? 0 : landing().getRelativeBaseElevation();
  const double topOfLast = run(last).getRelativeTopElevation(), topOfFirst = run(0).getRelativeTopElevation();
  const auto move = [this](ElementId id, const Trf& trf) { refuseOn(transformElements(document, {id}, trf)); };
  const ElementId otherType = document.all<StairsType>()[1]->getId();
  const BaseRailing& railing = *document.all<BaseRailing>()[0];
  // Edits take the railing by its id, since an earlier edit may have deleted it. Its type and the
  // middle of its path are copied for the same reason.
  const ElementId railingId = railing.getId(), railingType = railing.getTypeId();
  const XYZ middleOfRailing = railing.getPath().front()->evaluate(0.5, true);
  Trf turn;
  turn.setToRotationAtPoint({3, 4, 0}, zAxis, 0.7);
  // Looked up when an edit runs, so it also finds one that "multistory stairs" has made just
  // before. On a stairs without one, find throws Refused.
  const auto multistory = [this]() -> MultistoryStairs& {
    return find<MultistoryStairs>(stairs().getMultistoryStairsId());
  };
  Trf mirror;
  mirror.setToMirror({2, 0, 0}, {0, 1, 0});
  // The user sees the handles of what is up to date.
  const auto drag = [this](ElementId id, int which, const XYZ& way) {
    catchUp(&document);
    crs::Set<Pick> handles;
    const auto& component = find<StairsRunAndLanding>(id);
    if (const auto* run = as<StairsRun>(&component); run && run->isCommonRun())
      run->getCommonRunCell()->getPicks4KnownShapeHandleCtrls(handles);
    if (const auto* landing = as<StairsLanding>(&component))
      landing->getLandingCell()->getPicks4KnownShapeHandleCtrls(handles);
    // Handles are told apart by their place in the set alone. A run that has been sketched is no
    // common run and adds none, so dragging it ends here.
    if (which >= handles.count()) throw Refused();
    refuseOn(transformPick(document, handles[which], shiftBy(way)));
  };
  // Over the storey of 10, 25 risers are 0.4 high, but 18 are about 0.56: above the limit of 0.5,
  // below the 0.6 of "higher risers allowed". A largest riser of 0.45 needs 23, as 22 would be
  // about 0.455 high.
  return {{
      {"25 risers", [=, this] { stairs().setDesiredNumberOfRisers(25); }},
      {"18 risers", [=, this] { stairs().setDesiredNumberOfRisers(18); }},
      {"tread depth 1.2", [=, this] { stairs().setActualTreadDepth(1.2); }},
      {"entered tread depth",
       [=, this] { enter(stairs(), StairsParameter::actualTreadDepth, DoubleParameterValue(0.9)); }},
      {"base offset", [=, this] { stairs().setBaseLevelOffset(1); }},
      {"top offset", [=, this] { stairs().setTopLevelOffset(-0.7); }},
      {"top level", [=, this] { enter(stairs(), StairsParameter::topLevel, ElementIdParameterValue(roof)); }},
      {"largest riser", [=, this] { document.get<StairsType>(stairs().getTypeId())->setMaxRiserHeight(0.45); }},
      {"stairs type", [=, this] { refuseOn(stairs().changeTypeId(otherType)); }},
      {"first run ends with a tread", [=, this] { run(0).setEndWithRiser(false); }},
      {"first run begins with a tread", [=, this] { run(0).setBeginWithRiser(false); }},
      {"last run ends with a tread", [=, this] { run(last).setEndWithRiser(false); }},
      {"last run begins with a tread", [=, this] { run(last).setBeginWithRiser(false); }},
      {"top of the last run", [=, this] { run(last).setRelativeTopElevationForAPI(topOfLast - 1); }},
      {"top of the first run", [=, this] { run(0).setRelativeTopElevationForAPI(topOfFirst - 0.5); }},
      {"bottom of the first run", [=, this] { run(0).setRelativeBottomElevationForAPI(0.5); }},
      {"landing height", [=, this] { landing().setRelativeBaseElevation(landingHeight + 0.5); }},
      {"width of the first run", [=, this] { run(0).setActualRunWidthForAPI(3.4); }},
      {"entered widths",
       [=, this] {
         // A run between the first and the last keeps its width.
         for (int i : {0, last}) enter(run(i), RunParameter::actualRunWidth, DoubleParameterValue(3.3));
       }},
      {"justification", [=, this] { run(0).setLocationLineJustification(StairsRunLocationPathJustification::Left); }},
      {"flip", [=, this] { stairs().flip(&document); }},
      {"flip the first run", [=, this] { run(0).flip(); }},
      {"sketched landing", [=, this] { refuseOn(landing().convertToSketched(&document)); }},
      {"sketched run", [=, this] { refuseOn(run(0).convertToSketched(&document)); }},
      {"move the last run",
       [=, this] {
         move(runs[last], shiftBy({0.4, 0, 0}));
       }},
      {"lift the landing",
       [=, this] {
         move(landings.empty() ? invalidElementId : landings[0], shiftBy({0, 0, 0.5}));
       }},
      {"move the stairs",
       [=, this] {
         move(stairsId, shiftBy({2, -1, 0}));
       }},
      {"turn the stairs", [=, this] { move(stairsId, turn); }},
      {"delete the last run", [=, this] { document.deleteElementAndChildren(runs[last]); }},
      {"landing depth",
       [=, this] {
         // There is a depth to change only on an automatic landing of U shape. A null cell and any
         // other shape both become notApplicable, and so Refused.
         StairsAutomaticLandingCell* cell = landing().getAutomaticLandingCellForWrite();
         refuseOn(cell && cell->isUShape() ? cell->changeLandingDepth(4) : ErrCode::notApplicable);
       }},
      {"location path",
       [=, this] {
         // A run has two risers for each unit of height and one tread fewer than risers. A first
         // run that ends at 5 gets 5 * 2 - 1 = 9 treads, so the path goes from x = -1 to 8.
         const GLine path({-1, 0.5, 0}, {-1 + topOfFirst * 2 - 1, 0.5, 0});
         if (!StairsRun::setLocationPathForStraightRun(&run(0), &path)) throw Refused();
       }},
      {"automatic landing", [=, this] { StairsLanding::createAutomaticLanding(&document, runs[0], runs[1]); }},
      {"new run",
       [=, this] {
         addRun({-20, 0, 0}, {-15, 0, 0});
       }},
      {"extension below the base", [=, this] { run(0).setExtendBelowRiserBaseForAPI(-0.3); }},
      {"drag the end of the last run",
       [=, this] {
         drag(runs[last], 0, {1, 0, 0});
       }},
      {"drag the start of the first run",
       [=, this] {
         drag(runs[0], 1, {-1, 0, 0});
       }},
      {"drag the side of the first run",
       [=, this] {
         drag(runs[0], 2, {0, 0.3, 0});
       }},
      {"drag an edge of the landing",
       [=, this] {
         drag(landing().getId(), 0, {0.5, 0.5, 0});
       }},
      {"drag the next edge of the landing",
       [=, this] {
         drag(landing().getId(), 1, {0.5, 0.5, 0});
       }},
      {"ground moves", [=, this] { document.get<Level>(ground)->setElevation(-0.6); }},
      {"upper level moves", [=, this] { document.get<Level>(upper)->setElevation(9.3); }},
      {"base level", [=, this] { stairs().setBaseLevelId(cellar); }},
      {"turn the last run", [=, this] { move(runs[last], turn); }},
      {"turn the first run", [=, this] { move(runs[0], turn); }},
      {"mirror the first run", [=, this] { move(runs[0], mirror); }},
      {"mirror the stairs", [=, this] { move(stairsId, mirror); }},
      {"paste the last run",
       [=, this] {
         crs::Map<ElementId, ElementId> copies;
         refuseOn(pasteElements(&document, {runs[last]}, shiftBy({0, 30, 0}), copies));
       }},
      {"paste the stairs",
       [=, this] {
         crs::Map<ElementId, ElementId> copies;
         refuseOn(pasteElements(&document, {stairsId}, shiftBy({0, 60, 0}), copies));
       }},
      {"exterior justification",
       [=, this] { run(0).setLocationLineJustification(StairsRunLocationPathJustification::LeftExterior); }},
      {"width of the supports",
       [=, this] {
         for (StairsSupportType* type : document.all<StairsSupportType>()) type->setWidth(0.4);
       }},
      {"railings anew",
       [=, this] {
         // The ids are gathered before anything is deleted, and the new railings are made
         // afterwards, so that they are not among those deleted.
         ElementIdSet old;
         for (const BaseRailing* railing : document.all<BaseRailing>()) old.insert(railing->getId());
         document.deleteElementsAndChildren(old);
         BaseRailing::create(&document, stairsId, railingType, RailingPlacementPosition::Treads);
       }},
      {"multistory stairs", [=, this] { MultistoryStairs::create(&stairs()); }},
      {"another storey", [=, this] { multistory().connectLevels({sky}); }},
      {"a storey less", [=, this] { multistory().disconnectLevels({attic}); }},
      {"unpin", [=, this] { multistory().unpin(upper); }},
      {"higher risers allowed", [=, this] { document.get<StairsType>(stairs().getTypeId())->setMaxRiserHeight(0.6); }},
      {"landing between storeys", [=, this] { multistory().addLevelLanding(stairsId); }},
      {"no supports on the left",
       [=, this] { document.get<StairsType>(stairs().getTypeId())->setLeftSupportStyle(StairsSupportStyle::None); }},
      {"railing off the stairs", [=, this] { find<BaseRailing>(railingId).removeHost(); }},
      {"railing on the first run", [=, this] { find<BaseRailing>(railingId).setHostId(runs[0]); }},
      {"railing cut", [=, this] { refuseOn(splitElement(find<BaseRailing>(railingId), {middleOfRailing})); }},
  }};
}

// Each finds the stairs as the edits before it have left it, and gives back the value that it finds.
std::array<Detour, numDetours> Site::makeDetours() {
  // Shared by all detours and by the copies that std::function makes of them, so what one closure
  // keeps is there for the other to give back. It holds one value: back has to follow its own
  // there before another detour starts.
  const auto found = std::make_shared<double>();
  const auto keep = [found](double value) { return *found = value; };
  // The top level that the stairs has at that moment, which may be the roof after an earlier edit.
  // Upper goes from 10 to -40, below the ground at 0.
  const auto level = [this]() -> Level& { return *document.get<Level>(stairs().getTopLevelId()); };
  // Both orders end with the same storey, 20 higher. With the base first it stands at 20 while the
  // top is still at 10; with the top first that is 30 over 0, then 30 over 20, and nothing is
  // upside down in between.
  const auto lift = [this](bool baseFirst) {
    const double base = stairs().getBaseLevelOffset() + 20, top = stairs().getTopLevelOffset() + 20;
    if (baseFirst) stairs().setBaseLevelOffset(base);
    stairs().setTopLevelOffset(top);
    if (!baseFirst) stairs().setBaseLevelOffset(base);
  };
  // When a part is missing, there has to throw before it sets anything, because the test then
  // leaves out back.
  return {{
      {"tread depth",
       [=, this] {
         keep(stairs().getActualTreadDepth());
         stairs().setActualTreadDepth(20000);
       },
       [=, this] { stairs().setActualTreadDepth(*found); }},
      {"number of risers",
       [=, this] {
         // A double holds any int exactly, so the cast in back returns the same number.
         keep(stairs().getDesiredNumberOfRisers());
         stairs().setDesiredNumberOfRisers(1000000);
       },
       [=, this] { stairs().setDesiredNumberOfRisers(static_cast<int>(*found)); }},
      {"base above the top", [=, this] { stairs().setBaseLevelOffset(keep(stairs().getBaseLevelOffset()) + 50); },
       [=, this] { stairs().setBaseLevelOffset(*found); }, [] {}, true},
      {"top level below the base", [=] { level().setElevation(keep(level().getElevation()) - 50); },
       [=] { level().setElevation(*found); }, [] {}, true},
      {"width",
       [=, this] {
         keep(run(0).getActualRunWidth());
         run(0).setActualRunWidthForAPI(20000);
       },
       [=, this] { run(0).setActualRunWidthForAPI(*found); }},
      {"landing above the last run",
       [=, this] { landing().setRelativeBaseElevation(keep(landing().getRelativeBaseElevation()) + 40); },
       [=, this] { landing().setRelativeBaseElevation(*found); }},
      {"two storeys up, the base first", [=] { lift(true); }, [] {}, [=] { lift(false); }, true},
  }};
}
