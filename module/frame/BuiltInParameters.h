/*
 * Gives names to the numbers by which built-in parameters are known, so that code can compare and
 * pass ids without literals. There is no function and no state here: each constant is fixed at
 * compile time, and inline lets many sources include it and share one object. The namespaces sort
 * the ids by the kind of element or type that bears them, and since names such as height, length
 * and thickness recur with other numbers, the qualifier decides which parameter is meant. Two
 * entries are arrays, for loops or membership tests. The numbers have to agree with the table that
 * defines the parameters, and nothing in this header checks that.
 */
#pragma once
#include <cstdint>

// The ids of the built-in parameters that code names outside the table which defines them. They are the third number of
// the atoms of AtomKind::parameter.

namespace ElementParameter {
// Ids are negative 64-bit numbers, while the atom kinds of StairsAtom and its neighbours are
// positive ints. An int widens to this type silently, so a kind passed where an id is wanted still
// compiles and merely matches no constant here.
inline constexpr std::int64_t typeFunction = -1001006;
inline constexpr std::int64_t typeNote = -1001405;
inline constexpr std::int64_t mark = -1001203;
inline constexpr std::int64_t phaseCreated = -1012100;
inline constexpr std::int64_t phaseDemolished = -1012101;
}  // namespace ElementParameter

namespace StairsParameter {
// The foot and the top are each named by two ids, a level and an offset, so code that cares about
// one end has to look at both: -1007200 with -1007218 for the foot, -1007201 with -1007219 for the
// top.
inline constexpr std::int64_t baseLevel = -1007200;
inline constexpr std::int64_t topLevel = -1007201;
inline constexpr std::int64_t baseLevelOffset = -1007218;
inline constexpr std::int64_t topLevelOffset = -1007219;
inline constexpr std::int64_t multistoryUpToLevel = -1007235;
inline constexpr std::int64_t height = -1151105;
// The desired and the actual number of risers are separate parameters with unrelated ids, -1151110
// and -1007246; an atom for one does not match a test for the other.
inline constexpr std::int64_t desiredNumberOfRisers = -1151110;
inline constexpr std::int64_t actualNumberOfRisers = -1007246;
inline constexpr std::int64_t actualRiserHeight = -1007206;
inline constexpr std::int64_t actualTreadDepth = -1007250;
inline constexpr std::int64_t triserNumberBaseIndex = -1151154;
inline constexpr std::int64_t totalNumberOfRisers = -1151112;
inline constexpr std::int64_t totalNumberOfTreads = -1151113;
inline constexpr std::int64_t yesOrNo = -1151118;  // shown by nothing
// Of the type.
inline constexpr std::int64_t maxRiserHeight = -1007202;
// This id and its neighbours down to useCalculator belong to the stairs type although they stand
// in StairsParameter. Searching StairsTypeParameter alone for what a type carries misses them.
inline constexpr std::int64_t minTreadDepth = -1007203;
inline constexpr std::int64_t minRunWidth = -1151216;
inline constexpr std::int64_t useCalculator = -1007254;
}  // namespace StairsParameter

namespace StairsTypeParameter {
inline constexpr std::int64_t runType = -1151207;
inline constexpr std::int64_t landingType = -1151208;
// Left and right don't follow one numeric order. For the support types the left id is one below
// the right (-1151210 and -1151209), for the styles the right is one below the left (-1151232 and
// -1151231), and for the lateral offsets it is the left again (-1151236 and -1151235). Name both
// sides rather than computing one from the other.
inline constexpr std::int64_t rightSupportType = -1151209;
inline constexpr std::int64_t leftSupportType = -1151210;
inline constexpr std::int64_t numberOfIntermediateSupports = -1151217;
inline constexpr std::int64_t leftSupportStyle = -1151231;
inline constexpr std::int64_t rightSupportStyle = -1151232;
inline constexpr std::int64_t hasIntermediateSupport = -1151237;
inline constexpr std::int64_t constructionMethod = -1151233;
inline constexpr std::int64_t unjoinedEndCutStyle = -1151224;
inline constexpr std::int64_t notchExtension = -1151225;
inline constexpr std::int64_t notchThickness = -1151226;
inline constexpr std::int64_t notchCustomWidth = -1151227;
inline constexpr std::int64_t notchHorizontalGap = -1151228;
inline constexpr std::int64_t notchVerticalGap = -1151229;
inline constexpr std::int64_t notchWidthStyle = -1151230;
inline constexpr std::int64_t winderStepFrontMeasurement = -1151215;
inline constexpr std::int64_t intermediateSupportType = -1151211;
inline constexpr std::int64_t rightLateralOffset = -1151235;
inline constexpr std::int64_t leftLateralOffset = -1151236;
// The settings of the calculator are here, but the switch useCalculator is in StairsParameter with
// an id from another range, so the group can't be recognised by a span of numbers.
inline constexpr std::int64_t calculatorRiserMultiplier = -1151219;
inline constexpr std::int64_t calculatorTreadMultiplier = -1151220;
inline constexpr std::int64_t calculatorMaxResult = -1151221;
inline constexpr std::int64_t calculatorMinResult = -1151222;
inline constexpr std::int64_t calculatorTargetResult = -1151223;
}  // namespace StairsTypeParameter

namespace RunParameter {
inline constexpr std::int64_t bottomElevation = -1151301;  // relative, as the top elevation
inline constexpr std::int64_t topElevation = -1151302;
inline constexpr std::int64_t extendBelowRiserBase = -1151304;
inline constexpr std::int64_t extendBelowTreadBase = -1151323;
// Shares its name with an id of the stairs: here -1151305, for one run, there -1007246. The riser
// height and tread depth are doubled in the same way, so an unqualified name brought in by a using
// directive may pick the wrong one or be ambiguous.
inline constexpr std::int64_t actualNumberOfRisers = -1151305;
inline constexpr std::int64_t actualNumberOfTreads = -1151306;
inline constexpr std::int64_t actualRiserHeight = -1151307;  // shown from the stairs, as the tread depth
inline constexpr std::int64_t actualTreadDepth = -1151308;
inline constexpr std::int64_t centerMarkVisible = -1151313;
inline constexpr std::int64_t actualRunWidth = -1151309;
inline constexpr std::int64_t beginWithRiser = -1151316;
inline constexpr std::int64_t endWithRiser = -1151317;
inline constexpr std::int64_t runHeight = -1151303;
inline constexpr std::int64_t locationPathJustification = -1151318;
}  // namespace RunParameter

namespace RunTypeParameter {
// Types of runs and types of landings each have their own id for this, -1151401 and -1151601. Code
// that handles both kinds of type must choose by the kind, unlike for the ids of TreadParameter,
// which they share.
inline constexpr std::int64_t hasMonolithicSupport = -1151401;
inline constexpr std::int64_t structuralDepth = -1151404;
inline constexpr std::int64_t runMaterial = -1151406;
// The riser ids lie among those of the treads: -1152163 falls between treadMaterial (-1152162) and
// treadProfile (-1152164). A range test therefore can't separate risers from treads; compare with
// the named constants.
inline constexpr std::int64_t riserMaterial = -1152163;
inline constexpr std::int64_t hasRiser = -1152176;
inline constexpr std::int64_t riserProfile = -1152174;
inline constexpr std::int64_t undersideSurfaceType = -1151402;
inline constexpr std::int64_t riserThickness = -1152160;
inline constexpr std::int64_t riserToTreadConnection = -1152161;
inline constexpr std::int64_t riserIsSlanted = -1152177;
}  // namespace RunTypeParameter

namespace WinderParameter {
inline constexpr std::int64_t style = -1151901;
inline constexpr std::int64_t minTreadWidthAtCorner = -1151902;
// The atom kind of the same name in StairsComponentAtom is 1054 and stands for a step of the
// module, whereas this is the id of a parameter.
inline constexpr std::int64_t minWidthOnWalkLine = -1151903;
inline constexpr std::int64_t stairsPathOffset = -1151904;
inline constexpr std::int64_t hasFillet = -1151905;
inline constexpr std::int64_t filletRadius = -1151906;
inline constexpr std::int64_t straightStepsAtBegin = -1151907;
inline constexpr std::int64_t straightStepsAtEnd = -1151908;
}  // namespace WinderParameter

// Of the older stairs; the rest stands in their table, which alone uses it.
namespace LegacyTypeParameter {
// Not interchangeable with TreadParameter::treadThickness, which is -1152152 and belongs to the
// newer types of runs and landings.
inline constexpr std::int64_t treadThickness = -1007211;
}

namespace LandingParameter {
inline constexpr std::int64_t baseElevation = -1151501;  // above the bottom of the stairs
// The thickness of one landing; the one of its type is LandingTypeParameter::thickness, -1151603.
// A change of either is told apart by the id alone.
inline constexpr std::int64_t thickness = -1151507;      // with the tread
}  // namespace LandingParameter

namespace LandingTypeParameter {
inline constexpr std::int64_t hasMonolithicSupport = -1151601;
inline constexpr std::int64_t thickness = -1151603;
inline constexpr std::int64_t sameTreadAsRun = -1151604;
inline constexpr std::int64_t landingMaterial = -1151606;
}  // namespace LandingTypeParameter

// Of the types of runs and of landings.
namespace TreadParameter {
// One set of ids serves two kinds of type, so an id from here doesn't say whether a run type or a
// landing type is meant; that has to come from the element.
inline constexpr std::int64_t hasTread = -1152151;
inline constexpr std::int64_t treadThickness = -1152152;
inline constexpr std::int64_t nosingLength = -1152154;
inline constexpr std::int64_t treadMaterial = -1152162;
inline constexpr std::int64_t nosingProfile = -1152153;
inline constexpr std::int64_t treadProfile = -1152164;
inline constexpr std::int64_t nosingPlacement = -1152175;
}  // namespace TreadParameter

namespace SupportTypeParameter {
inline constexpr std::int64_t sectionProfile = -1151801;
inline constexpr std::int64_t width = -1151807;
inline constexpr std::int64_t topsideSurface = -1151803;
inline constexpr std::int64_t totalDepth = -1151806;
inline constexpr std::int64_t material = -1151808;
// Depth on a run and depth on a landing are separate ids, and both differ from
// RunTypeParameter::structuralDepth (-1151404), which is a property of the run type itself.
inline constexpr std::int64_t structuralDepthOnRun = -1151809;
inline constexpr std::int64_t structuralDepthOnLanding = -1151810;
inline constexpr std::int64_t flipProfile = -1151811;
}  // namespace SupportTypeParameter

namespace SupportParameter {
inline constexpr std::int64_t horizontalOffset = -1151701;
inline constexpr std::int64_t verticalOffset = -1151702;
inline constexpr std::int64_t lowerEndCut = -1151705;
inline constexpr std::int64_t upperEndCut = -1151706;
inline constexpr std::int64_t trimAtUpper = -1151708;
inline constexpr std::int64_t typeOverridden = -1151709;
inline constexpr std::int64_t landingSupportType = -1151710;
}  // namespace SupportParameter

namespace RailingParameter {
// The length of a whole railing; a single top rail or hand rail has its own id in RailParameter,
// -1150360.
inline constexpr std::int64_t length = -1004005;
inline constexpr std::int64_t baseLevel = -1008620;
inline constexpr std::int64_t baseOffset = -1008621;
inline constexpr std::int64_t placementOffset = -1152300;
}  // namespace RailingParameter

namespace RailingTypeParameter {
inline constexpr std::int64_t railingHeight = -1008602;
inline constexpr std::int64_t railingWidth = -1008603;
inline constexpr std::int64_t railingThickness = -1008604;
inline constexpr std::int64_t balusterShape = -1008605;
inline constexpr std::int64_t balusterSpacingType = -1008608;
inline constexpr std::int64_t balusterSpacing = -1008609;
inline constexpr std::int64_t balustersPerTread = -1008610;
inline constexpr std::int64_t balusterWidth = -1008611;
inline constexpr std::int64_t balusterLength = -1008612;
inline constexpr std::int64_t railShape = -1008614;
inline constexpr std::int64_t oneRailOffset = -1008617;
inline constexpr std::int64_t balusterFamily = -1008618;
inline constexpr std::int64_t balusterOffset = -1008619;
inline constexpr std::int64_t heightAdjustmentType = -1008628;
inline constexpr std::int64_t heightShift = -1008629;
inline constexpr std::int64_t tangentSmoothing = -1008630;
inline constexpr std::int64_t angledSmoothing = -1008631;
inline constexpr std::int64_t railsConnection = -1008632;
// From here on the ids leave the range of the railing type's other parameters (-10086xx) for the
// one that RailTypeParameter also uses (-11503xx), so the range doesn't tell a railing type from a
// rail type.
inline constexpr std::int64_t topRailType = -1150327;
inline constexpr std::int64_t topRailHeight = -1150328;
inline constexpr std::int64_t primaryHandRailType = -1150329;
inline constexpr std::int64_t primaryHandRailPosition = -1150330;
inline constexpr std::int64_t secondaryHandRailType = -1150333;
inline constexpr std::int64_t secondaryHandRailPosition = -1150334;
inline constexpr std::int64_t hasTopRail = -1150380;
}  // namespace RailingTypeParameter

// Of the types of top rails and hand rails; height and supports are those of hand rails.
namespace RailTypeParameter {
inline constexpr std::int64_t defaultJoin = -1150337;
inline constexpr std::int64_t filletRadius = -1150338;
inline constexpr std::int64_t profile = -1150339;
inline constexpr std::int64_t height = -1150340;
inline constexpr std::int64_t projection = -1150341;
inline constexpr std::int64_t handClearance = -1150342;
inline constexpr std::int64_t transition = -1150343;
inline constexpr std::int64_t material = -1150344;
inline constexpr std::int64_t beginningTermination = -1150345;
inline constexpr std::int64_t endTermination = -1150346;
inline constexpr std::int64_t beginningExtensionStyle = -1150347;
inline constexpr std::int64_t startExtensionLength = -1150348;
inline constexpr std::int64_t endExtensionStyle = -1150349;
inline constexpr std::int64_t endExtensionLength = -1150350;
inline constexpr std::int64_t supportType = -1150351;
inline constexpr std::int64_t supportLayout = -1150352;
inline constexpr std::int64_t supportSpacing = -1150353;
inline constexpr std::int64_t supportNumber = -1150354;
inline constexpr std::int64_t supportJustification = -1150355;
// Its number follows directly on RailParameter::length (-1150360), yet this one is of the type and
// that one of the rail itself.
inline constexpr std::int64_t plusOneTreadDepth = -1150361;
}  // namespace RailTypeParameter

// Of the families of supports and terminations.
namespace RailPartParameter {
inline constexpr std::int64_t supportReach = -1152165;
inline constexpr std::int64_t supportHeight = -1152166;
inline constexpr std::int64_t terminationLength = -1152167;
// Two ids under one name, so a test must go through both elements; the name itself can't be
// compared with a single id.
inline constexpr std::int64_t placement[] = {-1001363, -1001364};
}  // namespace RailPartParameter

namespace RailParameter {
inline constexpr std::int64_t length = -1150360;
inline constexpr std::int64_t joinOption = -1150373;
}  // namespace RailParameter

// The kinds of items that can be numbered.
namespace NumberParameter {
// The riser has the lower number, -1152103 against -1152102 for the tread, so sorting by id puts
// it first.
inline constexpr std::int64_t riser = -1152103, tread = -1152102;
}

namespace SketchLineParameter {
inline constexpr std::int64_t curveType = -1006100;
inline constexpr std::int64_t firstRun = -1006101;
inline constexpr std::int64_t secondRun = -1006102;
// A parameter of a sketch curve, unlike NumberParameter::riser, which names a kind of item that
// can be numbered.
inline constexpr std::int64_t riserNumber = -1006103;
inline constexpr std::int64_t boundarySide = -1006104;
inline constexpr std::int64_t orientation = -1006105;
inline constexpr std::int64_t segmentNumber = -1006106;
inline constexpr std::int64_t faceTag = -1006107;
inline constexpr std::int64_t curveTag = -1006108;
}  // namespace SketchLineParameter

// By which the oldest stairs and ramps described their railings: first on their types, then on themselves, until real
// railings took their place. Of those with a number documents keep the values, and no code reads them.
namespace OlderRailingValues {
inline constexpr std::int64_t leftBalusters = -1007214, rightBalusters = -1007222;
inline constexpr std::int64_t hasLeft = -1007220, hasRight = -1007221;
// Same name as RailTypeParameter::height but another parameter; balusterSpacing and its neighbours
// likewise repeat names of RailingTypeParameter with other ids, such as -1007227 against -1008609.
inline constexpr std::int64_t height = -1007215, railWidth = -1007216, railThickness = -1007217;
inline constexpr std::int64_t balusterSpacingType = -1007226, balusterSpacing = -1007227, balustersPerTread = -1007228;
inline constexpr std::int64_t choice1 = -1007223, thickness1 = -1007229, thickness2 = -1007230;
inline constexpr std::int64_t offset1 = -1007224, offset2 = -1007225, offset3 = -1007231, offset4 = -1007232,
                              offset5 = -1007233;
// Left out of the array below, so a loop over it doesn't reach this id; whoever needs it has to
// name it.
inline constexpr std::int64_t ofRampsOnly = -1008300;

// Holds the 18 other constants of this namespace. The length comes from the initializer, so a
// constant added above stays out until it is listed here too. The order is neither numeric nor
// that of the declarations (offset2 precedes offset1, offset4 precedes offset3), so don't derive
// an index from either.
inline constexpr std::int64_t all[] = {
    balustersPerTread, choice1,       balusterSpacingType, hasLeft, hasRight, leftBalusters, rightBalusters, height,
    railWidth,         railThickness, balusterSpacing,     offset2, offset1,  offset4,       offset3,        offset5,
    thickness1,        thickness2};
}  // namespace OlderRailingValues
