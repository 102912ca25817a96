/*
 * Edits parameters of a stairs, its runs, its landing and a support, and checks the values read
 * back, the error codes and the failure messages. The first test walks a table whose rows run in
 * transactions left uncommitted, so that a row finds the model as the house built it. The later
 * tests cover a run of two risers, parameters that hold elements or very large lengths, a stairs
 * freed from its top level, and sketched and winder runs. Values are written through editParameter
 * or straight through the element's setParameterValue.
 */
#include "Editing.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDBCore/HostFailures.h"
#include "fixtures/RailingFamilies.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupport.h"

namespace {

// The enumerators serve as indexes into the array of ids in the first test, so both must keep the
// same order: SecondRun is 2 and picks house.runs[1] there.
enum class Of { Stairs, FirstRun, SecondRun, Landing, Support };

// One row of the table. A parameter may fill several rows, as bottomElevation does to try two
// refusals with different failures.
struct ParameterCase {
  Of of;
  std::int64_t id;
  ParameterValue before;
  std::optional<ParameterValue> entered = {};  // none: read-only
  // Tried before the entered value in the same transaction, so a refusal must not hinder the edit
  // that follows.
  std::optional<ParameterValue> refused = {};
  // Compared where a refused value is given; rows that name no failure of their own expect this
  // general one.
  FailureDefinitionId why = ParameterFailures::ValueNotAllowed;
};

ParameterValue feet(double value) { return DoubleParameterValue(value); }
ParameterValue whole(int value) { return IntegerParameterValue(value); }

TEST(Parameters, AreListedReadWrittenAndRefused) {
  House house({.turns = {FlightPlan::Left}});
  const double riser = house.stairs().getActualRiserHeight(), tread = house.stairs().getActualTreadDepth();
  // The first run begins and ends with a riser, so it has lower - 1 treads, and lower * riser is
  // both its top and the base of the landing.
  const int risers = house.stairs().getDesiredNumberOfRisers(), lower = house.run(0).getActualNumberOfRisers();
  const StairsSupport& support = *house.document.get<StairsSupport>(house.run(0).getAllSupports().front());
  const auto level = [](ElementId id) -> ParameterValue { return ElementIdParameterValue(id); };
  using namespace AscendraFailures;
  namespace S = StairsParameter;
  namespace R = RunParameter;
  // Many values depend on each other. A first run with its bottom at 9 is refused because that
  // lies above its top at lower * riser, and the second run may end one riser short of 10 feet but
  // not at 1, below its own bottom.
  const ParameterCase cases[] = {
      {Of::Stairs, S::baseLevel, level(house.ground), level(house.ground), level(house.runs[0])},
      {Of::Stairs, S::baseLevelOffset, feet(0), feet(0.5)},
      {Of::Stairs, S::topLevel, level(house.upper), level(invalidElementId), level(house.runs[0])},
      {Of::Stairs, S::topLevelOffset, feet(0), feet(-0.5)},
      {Of::Stairs, S::height, feet(10)},
      {Of::Stairs, S::desiredNumberOfRisers, whole(risers), whole(20), whole(0), StairsIllegalDesiredNumRisers},
      {Of::Stairs, S::actualNumberOfRisers, whole(risers)},
      {Of::Stairs, S::actualRiserHeight, feet(riser)},
      {Of::Stairs, S::actualTreadDepth, feet(tread), feet(1), feet(0), StairsActualTreadDepthLessThanMinimumFailure},
      {Of::Stairs, S::triserNumberBaseIndex, whole(1), whole(7)},

      {Of::FirstRun, R::locationPathJustification, whole(1), whole(3), whole(5)},
      {Of::FirstRun, R::bottomElevation, feet(0), feet(riser), feet(-0.5), RunBottomUnderStairsBottomFailure},
      {Of::FirstRun, R::bottomElevation, feet(0), feet(0), feet(9), RunTopLowerThanBottomFailure},
      {Of::FirstRun, R::topElevation, feet(lower * riser), feet(lower * riser), feet(riser), HeightOfRunIsTooSmall},
      {Of::FirstRun, R::runHeight, feet(lower * riser)},
      {Of::FirstRun, R::actualRunWidth, feet(house.run(0).getActualRunWidth()), feet(3.5), feet(0)},
      {Of::FirstRun, R::extendBelowRiserBase, feet(0), feet(-0.5), feet(9), ExtendBelowBaseGreaterThanRunTopElevation},
      {Of::FirstRun, R::actualRiserHeight, feet(riser)},
      {Of::FirstRun, R::actualTreadDepth, feet(tread)},
      {Of::FirstRun, R::actualNumberOfRisers, whole(lower)},
      {Of::FirstRun, R::actualNumberOfTreads, whole(lower - 1)},
      {Of::FirstRun, R::beginWithRiser, whole(1), whole(0)},
      {Of::FirstRun, R::endWithRiser, whole(1), whole(1)},
      {Of::SecondRun, R::topElevation, feet(10), feet(10 - riser), feet(1), RunBottomHigherThanTopFailure},
      {Of::SecondRun, R::endWithRiser, whole(1), whole(0)},

      {Of::Landing, LandingParameter::baseElevation, feet(lower * riser), feet((lower + 1) * riser), feet(0),
       LandingHeightUnderStairsBottom},
      {Of::Landing, LandingParameter::thickness, feet(house.landing(0).getThickness())},

      {Of::Support, SupportParameter::lowerEndCut, whole(support.getLowerEndCut()), whole(2), whole(9)},
      {Of::Support, SupportParameter::upperEndCut, whole(support.getUpperEndCut())},  // it is joined
      {Of::Support, SupportParameter::trimAtUpper, whole(support.getTrimSupportAtUpper())},
  };

  const ElementId ids[] = {house.stairsId, house.runs[0], house.runs[1], house.landings[0], support.getId()};
  // Filled in the order in which the table first names the parameters.
  std::map<Of, Arr<ElementId>> covered;
  for (const ParameterCase& c : cases) {
    SCOPED_TRACE(c.id);
    const ElementId id(c.id);
    Element& element = *house.document.getElement(ids[static_cast<int>(c.of)]);
    // A parameter with two rows, such as bottomElevation, counts once in the comparison at the
    // end.
    if (!std::ranges::count(covered[c.of], id)) covered[c.of].append(id);
    EXPECT_EQ(std::ranges::count(element.listAllParams(), id), 1);
    EXPECT_TRUE(isParameterValueEqual(element.getParameterValue(id).get(), &c.before));

    // Never committed, it ends with the loop's body and takes the edits back. Without that the
    // second bottomElevation row would find one riser instead of its expected 0.
    Transaction undone(&house.document, "try");
    if (Owner<FailureMessage> failure; c.refused) {
      EXPECT_EQ(editParameter(element, id, *c.refused, &failure), ErrCode::badArgument);
      // Without a message the default id is compared, so a missing failure shows as a mismatch and
      // not as a null access.
      EXPECT_EQ(failure ? failure->getFailureDefinitionId() : FailureDefinitionId(), c.why);
    }
    // A read-only parameter is offered the value it already has and must still answer
    // notApplicable.
    EXPECT_EQ(editParameter(element, id, c.entered.value_or(c.before)), c.entered ? 0 : ErrCode::notApplicable);
    // The entered value has to outlast a regeneration, so it is read back only afterwards.
    EXPECT_EQ(house.document.regenerate(), 0);
    EXPECT_TRUE(element.getParameterValue(id)->isEqual(c.entered.value_or(c.before)));
  }
  // SecondRun is left out because its two rows cover just a part of a run's parameters; FirstRun
  // has the full set.
  for (Of of : {Of::Stairs, Of::FirstRun, Of::Landing, Of::Support}) {
    Arr<ElementId> listed = house.document.getElement(ids[static_cast<int>(of)])->listAllParams();
    // The phase parameters are listed too but have no rows, so they are dropped before the
    // comparison.
    std::erase_if(listed, [](ElementId id) {
      return id == ElementId(ElementParameter::phaseCreated) || id == ElementId(ElementParameter::phaseDemolished);
    });
    // Fails when an element lists a parameter that has no row. Neither side is sorted, so the rows
    // of an element have to follow the order of its listing as well.
    EXPECT_EQ(listed, covered[of]);
  }
}

// Nobody may lower a flight to two risers by its top, but by its handle.
TEST(Parameters, TakeThePresentValueAgain) {
  // This height gives the run just two risers. The assertion below stops the test otherwise, since
  // the edits would then prove nothing about that limit.
  House house({.turns = {FlightPlan::Left}, .height = 2.2});
  ASSERT_EQ(house.run(0).getActualNumberOfRisers(), 2);
  const ElementId top(RunParameter::topElevation);
  house.edit([&] {
    // Read before the edits: giving the same top back is accepted, while one 0.1 lower is refused.
    const ParameterValue present = *house.run(0).getParameterValue(top);
    EXPECT_EQ(editParameter(house.run(0), top, present), ErrCode::ok);
    EXPECT_EQ(editParameter(house.run(0), top, feet(present.asDouble() - 0.1)), ErrCode::badArgument);
  });
}

TEST(Parameters, TakeOnlyElementsOfTheirKindAndLengthsThatTheModelHolds) {
  House house({});
  ADocument& document = house.document;
  house.edit([&] {
    Element &stairsType = *document.getElement(house.stairs().getTypeId()),
            &runType = *document.getElement(house.run(0).getTypeId());
    const ElementId cutMark = StairsUtils::getDefaultStairsCutMarkTypeId(&document),
                    oak = addMaterialNamed(document, "Oak");
    // Both profiles have the same size, so size cannot be the reason why the rail is refused as a
    // nosing.
    const ElementId nosing = addRailProfile(document, "Nosing", 0.05, ParamDefProfileFamily::Nosing);
    const ElementId rail = addRailProfile(document, "Rail", 0.05);
    const auto id = [](ElementId named) -> ParameterValue { return ElementIdParameterValue(named); };
    // A row holds the element, the parameter, a value it takes and one it refuses, which is an
    // element of the wrong kind or a length of 1e9.
    const std::tuple<Element*, std::int64_t, ParameterValue, ParameterValue> cases[] = {
        {&runType, -1152162, id(oak), id(house.stairsId)},
        {&runType, -1152153, id(nosing), id(rail)},
        {&stairsType, -1151234, id(cutMark), id(runType.getId())},
        {&stairsType, -1007203, feet(0.5), feet(1e9)},
        {&house.run(0), RunParameter::actualRunWidth, feet(4), feet(1e9)}};
    for (const auto& [element, parameter, taken, refused] : cases) {
      SCOPED_TRACE(parameter);
      EXPECT_EQ(editParameter(*element, ElementId(parameter), taken), ErrCode::ok);
      EXPECT_EQ(editParameter(*element, ElementId(parameter), refused), ErrCode::badArgument);
      // The refusal must leave the value just taken: a width set to 4 is still 4 after 1e9 was
      // tried.
      EXPECT_TRUE(element->getParameterValue(ElementId(parameter))->isEqual(taken));
    }
  });
}

TEST(Parameters, OfAStairsWithoutTopLevelAndAboveTheGround) {
  House house({.ground = 10});
  StairsElement& stairs = house.stairs();
  const ElementId height(StairsParameter::height), upTo(StairsParameter::multistoryUpToLevel);
  house.edit([&] {
    // Run elevations count from the base of the stairs. Measured from zero, 5 would lie below a
    // ground at 10.
    EXPECT_TRUE(house.run(0).isValidParameterValue(ElementId(RunParameter::topElevation), feet(5)));
    // The call reports success although the height stays at 10, so the return code alone does not
    // tell that the value took effect.
    EXPECT_EQ(stairs.setParameterValue(height, feet(12)), 0);
    EXPECT_EQ(stairs.getStairsHeight(), 10) << "the top level holds";
    // A length is no value for a parameter that holds a level.
    EXPECT_NE(stairs.setParameterValue(ElementId(StairsParameter::baseLevel), feet(1)), 0);
    stairs.setTopLevelId(invalidElementId);
    EXPECT_EQ(editParameter(stairs, height, feet(12)), 0);
  });
  EXPECT_EQ(stairs.getStairsHeight(), 12);
  EXPECT_EQ(show(stairs.getOriginTrf().origin) + show(stairs.getOriginTrf().x), "(0,0,10)(1,0,0)");
  const GLine line({}, {1, 0, 0});
  // One tread fewer than risers: with a riser of 0.5 feet, say, 12 feet make 24 risers and 23
  // treads. Rounding absorbs the floating-point error of the quotient, which the cast alone would
  // cut down to 23 risers at times.
  const int numTreads = static_cast<int>(std::round(12 / stairs.getActualRiserHeight())) - 1;
  EXPECT_NEAR(StairsRunAndLandingUtils::getRunTotalLength(&house.run(0), &line),
              numTreads * stairs.getActualTreadDepth(), 1e-9)
      << "for the whole stairs in one run";

  house.edit([&] {
    // From a base at 10 with storeys of 12 feet, a level at 46 is reached after (46 - 10) / 12 = 3
    // storeys.
    const ElementId roof = house.document.addElement(makeOwner<Level>(&house.document, 46.));
    EXPECT_EQ(stairs.setParameterValue(upTo, ElementIdParameterValue(roof)), 0);
  });
  EXPECT_EQ(stairs.getNumberOfStories(), 3);
  house.edit([&] { EXPECT_EQ(stairs.setParameterValue(upTo, ElementIdParameterValue(invalidElementId)), 0); });
  EXPECT_EQ(stairs.getNumberOfStories(), 1);
  // An offset needs a top level to count from, and this stairs has lost its own.
  EXPECT_FALSE(stairs.isParameterModifiable(ElementId(StairsParameter::topLevelOffset)));
  // Missing from the list, although setParameterValue has just accepted it twice.
  EXPECT_EQ(std::ranges::count(stairs.listAllParams(), upTo), 0);
  EXPECT_EQ(stairs.getParameterValue(ElementId(StairsParameter::totalNumberOfTreads))->asInteger(),
            house.run(0).getActualNumberOfTreads());
}

using ShapedParameters = ShapedRunsTest;

TEST_F(ShapedParameters, ASketchedRunHasNoWidthAndAWinderChecksItsOwn) {
  const ElementId width(RunParameter::actualRunWidth);
  StairsRun& sketched = addSketched(RunSketch::flared(4));
  // A null result, not a width of zero, tells that the run has no such parameter.
  EXPECT_FALSE(sketched.getParameterValue(width));
  EXPECT_FALSE(sketched.isParameterModifiable(ElementId(RunParameter::topElevation)));
  // The sketch itself is valid, so the missing width and the fixed top do not come from a faulty
  // sketch.
  EXPECT_EQ(sketched.getSketchHelper()->validateSketch(*sketched.getSketchHelper()->getSketch(), nullptr, nullptr), 0);

  StairsRun& winder = addWinder(12, 2, true, StairsWinderStyle::Balanced, Justification::Center, 4);
  Owner<FailureMessage> failure;
  // This checks the value without setting it, and must still hand over a message for the refusal.
  EXPECT_FALSE(winder.isValidParameterValue(width, feet(30), &failure));
  EXPECT_TRUE(failure);
}

}  // namespace
