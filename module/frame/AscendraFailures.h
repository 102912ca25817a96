/*
 * Gives each failure a fixed id as a compile-time constant, so that the code which posts a failure
 * and the code which defines it mean the same one. The constants carry neither text nor severity;
 * they are the key by which the two sides meet. They stand in two namespaces, in which some names
 * recur. Within each namespace the entries are sorted by name, letter case aside, and no two ids
 * in either are alike.
 */
#pragma once
#include "TolvaneDBCore/HostFailures.h"

// The ids of all failures of stairs, ramps and railings. Those that AscendraDBFailures.cpp does not define are defined
// beside the code that posts them.
namespace AscendraFailures {
// Inline gives the program one object for each name, however many sources include the header.
// Constexpr has it ready before any dynamic initialiser runs, so static objects may use it in
// whatever order they start. A new entry needs a newly made GUID: with one copied from a
// neighbour, two failures could not be told apart by their ids.
inline constexpr FailureIdConstant AntiparallelRampRisers = "{BEB4E891-877F-4D7A-91CA-8E9D97BED901}";
// Where a name comes once bare and once with Error, the two are separate failures with unrelated
// ids. Nothing derives one from the other, so code that looks for the bare one does not catch its
// twin and has to name both.
inline constexpr FailureIdConstant AntiparallelRampRisersError = "{93783DD2-91B2-49FA-A78A-471E451EBBBA}";
inline constexpr FailureIdConstant ArcRunRadiusTooSmall = "{24AE9467-783C-4293-9837-673E487259A8}";
inline constexpr FailureIdConstant ArcRunWidthTooLongFailure = "{14E538AA-7307-4B4A-86BC-66E970A5F446}";
// The value moves to a second line where the entry would pass 120 columns. That happens from a
// name of 42 letters on: the fixed text takes 79 columns, so 41 letters still fit exactly. A
// search that expects the name and the id on one line misses the wrapped entries.
inline constexpr FailureIdConstant AutomaticLandingConvertedToSketchedLandingWarning =
    "{7E9E659B-058D-49A2-8AFD-BB197F3FB05D}";
inline constexpr FailureIdConstant BadBalustersPerTread = "{AC8E20B7-B460-4085-B092-EB00ED5DC88F}";
inline constexpr FailureIdConstant BadRailings = "{963830B6-88A6-4106-A040-472BB6D9068C}";
inline constexpr FailureIdConstant BadRailingsError = "{7E290D2E-34DB-41F8-8510-A6215CECBC50}";
inline constexpr FailureIdConstant BalustersTooClose = "{5A7941C2-EAD7-4C11-AE0C-FF55FCD7E368}";
inline constexpr FailureIdConstant BalustersTooCloseAbsolute = "{0A6DDEBC-763F-4B16-BF39-99286EB69DA5}";
inline constexpr FailureIdConstant CannotAlignSupportOnPosts = "{1F79E353-A40B-4E76-BB4B-8545C771EF8F}";
inline constexpr FailureIdConstant CannotCreateBaluster = "{A8159CDF-006B-4906-BB5A-C33231767BCC}";
// Here the bare name is paired with Warn, where others are paired with Error, so a bare name by
// itself does not tell how severe its failure is. Look at the definition before posting one of a
// pair in place of the other.
inline constexpr FailureIdConstant CannotCreateRail = "{76C120F1-D404-4403-A017-842AEB6ECA71}";
inline constexpr FailureIdConstant CannotCreateRailWarn = "{A832DD72-5FE6-48EC-B004-57AD13032F9B}";
inline constexpr FailureIdConstant CannotCreateStairForLevelOverlapping = "{C488331A-5C36-4C72-BD4D-576D1C89D474}";
inline constexpr FailureIdConstant CannotDrawStairs = "{F38FB456-107C-4527-B7A2-B4DC59DDDCC9}";
inline constexpr FailureIdConstant CannotDrawStairsError = "{6FE4B56B-6929-4B74-9420-FDD4FED51B22}";
inline constexpr FailureIdConstant CannotGenerateFaces = "{CBB9A70A-9B04-44FC-9518-7684E12B017A}";
inline constexpr FailureIdConstant CannotGenerateFacesError = "{E475E692-9704-4ED5-96A0-C9AF8F2A912C}";
inline constexpr FailureIdConstant CannotGenerateRamp = "{20242781-D916-4EC7-9EA3-50B2597BA738}";
inline constexpr FailureIdConstant CannotGenerateRampError = "{16439F7D-D216-454F-A2C7-8E415C5DBF8A}";
inline constexpr FailureIdConstant CannotMakeLanding = "{6FD78CAD-04D2-4A66-BB03-3524537871CC}";
inline constexpr FailureIdConstant CannotOffsetBoundary = "{2C9C9338-AEDA-4C71-BC7C-9483DC7AA49E}";
inline constexpr FailureIdConstant CannotPlaceRailingOnStringerWarning = "{4AC4130C-B564-438C-87EB-EE9C38A8A800}";
inline constexpr FailureIdConstant CannotProcessInStairsSketchEditMode = "{BE6EAD49-9D15-4AB7-BEB8-15DFC1E61768}";
inline constexpr FailureIdConstant CannotSplitRailingWithExtensions = "{BC109C8D-B3DA-44B6-8D31-A5A23133C6A0}";
// Fillet creation has three ids, ending in Error, Parallel and Warning, and no bare name beside
// them. The code that posts has to settle on one of the three.
inline constexpr FailureIdConstant ContinuousRailFilletCreationError = "{C5282F5A-1D5A-401A-B1A1-ABA03E1E055A}";
inline constexpr FailureIdConstant ContinuousRailFilletCreationParallel = "{A53A4778-680D-436E-9257-DC835E608CDF}";
inline constexpr FailureIdConstant ContinuousRailFilletCreationWarning = "{150BEBFB-F1BF-4923-8BC2-F5B461CE2FAE}";
inline constexpr FailureIdConstant ContinuousRailGometryCreationFailure = "{E7567900-7765-41B4-9606-F503D949E6B6}";
inline constexpr FailureIdConstant ContinuousRailNotContinuous = "{4D5FEA31-BA0D-45D0-B439-7008C39A42B7}";
inline constexpr FailureIdConstant ContinuousRailSupportPlacementFailure = "{0ECCEF6C-A2AE-4966-AE55-015805CA4F80}";
inline constexpr FailureIdConstant ContinuousRailTransitionFailure = "{A2158DE7-3A5A-4955-986C-BFC91A971CEC}";
// Going by the names, the same extension is held against two elevations, the landing's base here
// and the run's top in the next entry. One limit may be broken while the other is kept: 3 is
// greater than 2 but not than 4. Each therefore needs its own check and its own id.
inline constexpr FailureIdConstant ExtendBelowBaseGreaterThanLandingBaseElevation =
    "{A9FCDD01-E1BA-405A-8409-0A580DF02B12}";
inline constexpr FailureIdConstant ExtendBelowBaseGreaterThanRunTopElevation = "{0C0888FE-2F29-44AA-BABD-26C2DE7B0260}";
inline constexpr FailureIdConstant FailToReOrientSketchCurvesFailure = "{19D71043-6D1B-461F-8E6B-4105EFB9C4E2}";
inline constexpr FailureIdConstant HeightOfRunIsTooSmall = "{879FA056-10FB-4EC1-BE1D-C3E3DBF8C220}";
inline constexpr FailureIdConstant IntermediateLandingHigherThanTopRunFailure =
    "{33F56D4B-497B-4E2E-ABE6-9E0D99ED80D3}";
inline constexpr FailureIdConstant InvalidLocationLineJustificationFailure = "{84B10A5D-747A-4F65-B1F1-1F188AA63460}";
inline constexpr FailureIdConstant InvalidParameters = "{2BAC5F50-83F5-4813-ACC1-7EB45772C602}";
inline constexpr FailureIdConstant InvalidRailProfile = "{0DB22E45-5CDF-4917-86E4-AD3CA3AB5177}";
inline constexpr FailureIdConstant InvalidStairsPathFailure = "{8449B8DC-2B66-4E6A-8C44-70AC945807B2}";
// The next entry, with Ramp at its end, is the counterpart for ramps. Code that serves both stairs
// and ramps has to choose by the kind of element, as it does between StairsStartHigherThanEnd and
// RampStartHigherThanEnd.
inline constexpr FailureIdConstant InvalidStartLevel = "{C6AA9C89-CFF6-4A98-BC2B-C35FA9E10826}";
inline constexpr FailureIdConstant InvalidStartLevelRamp = "{18ED70BA-9331-4B82-93D3-603774EDE209}";
inline constexpr FailureIdConstant LandingDepthIsLessThanRunWidthWarning = "{DFCE6E6A-033D-4A95-B669-BA998A5753EF}";
inline constexpr FailureIdConstant LandingHeightUnderStairsBottom = "{78C6DA3D-23FF-4E8E-9387-DF69D7E58F4B}";
inline constexpr FailureIdConstant LandingShapeHandleOnPinnedRunFailure = "{85F52FDB-856E-40BF-A9E4-DE0C6BBC016B}";
inline constexpr FailureIdConstant MayUnjoinRailAndSupports = "{398FCB66-C37E-4B79-9F48-445A9B625B89}";
inline constexpr FailureIdConstant MultistoryLevelBelowTopbottomLevel = "{B6536932-1FC4-4841-B4C7-C41BCAF2C6BC}";
inline constexpr FailureIdConstant MultistoryLevelBelowTopbottomLevelError = "{BC8FC255-60AF-48EE-8AEF-B3FDEF1BFE53}";
inline constexpr FailureIdConstant MultistoryStairsAutomaticLevelLandingsDeleted =
    "{A0DDC501-0230-42A9-9B53-26821D5CA929}";
// This is not the id of StairsComponentJoinFailure; the prefix makes it a separate failure.
// Changing how one of them is treated leaves the other as it was.
inline constexpr FailureIdConstant MultistoryStairsComponentJoinFailure = "{53ADD6B1-93E2-4832-BCAB-64DCE07F5BAF}";
inline constexpr FailureIdConstant MultistoryStairsHideTopLevelParameter = "{D96EF2B3-D1CB-49F2-8334-A2CF7AA7D457}";
// Bottom and top have an id each, here and in the entries without the prefix,
// StairsBottomEndExceedsOrNotReachWarning and StairsTopEndExceedsOrNotReachWarning. A stair that
// misses at both ends can thus have both reported. Whether it goes too far or falls short is not
// told by the id, for one name covers both.
inline constexpr FailureIdConstant MultistoryStandardStairBottomEndExceedsOrNotReach =
    "{8F8398A7-9331-4676-AC58-066495F338A2}";
inline constexpr FailureIdConstant MultistoryStandardStairTopEndExceedsOrNotReach =
    "{D7DB4284-8AC1-4DFC-B5B9-755FA556F420}";
inline constexpr FailureIdConstant MultusegmentRampRiser = "{E2D3770C-54F6-4E95-B091-EAD14D010262}";
inline constexpr FailureIdConstant MultusegmentRampRiserError = "{9F605E6B-9EA4-456E-ABFB-D08E4E9860F7}";
inline constexpr FailureIdConstant NoCurvesInRailing = "{62377E73-FD8F-4A68-93F6-1DC34386C706}";
inline constexpr FailureIdConstant NoProfileForRail = "{340FD90E-2BD5-4E3B-8BF4-70DAD1D5B44C}";
inline constexpr FailureIdConstant NoRailingsStringer = "{DA374434-F036-439C-A202-AAE944AE7139}";
inline constexpr FailureIdConstant NoRisersInPureMonolithicStairs = "{5127E2FE-3DF8-4289-89EB-9D1D63DDD8A8}";
inline constexpr FailureIdConstant NoRunsRamp = "{BC5DE9E2-2851-4E32-B1F6-1D3F6E848140}";
inline constexpr FailureIdConstant NoRunsRampError = "{90639807-9691-4F03-BF27-441039AF8F61}";
inline constexpr FailureIdConstant NotALineRiserRamp = "{DEE2EFB2-B51E-4872-A876-AC377D28D38E}";
inline constexpr FailureIdConstant NotALineRiserRampError = "{0E1AE364-713A-4D83-8C1D-FD15301DB277}";
inline constexpr FailureIdConstant NotchThicknessIsLargerThanLandingWarning = "{E33CAAB2-B78A-4B80-AB54-1E19AA93BE95}";
inline constexpr FailureIdConstant OnlyMonolithicStairs = "{3F74EA9C-1FBF-49E4-8479-7A2730C53819}";
inline constexpr FailureIdConstant PartOfRiserLiesOnBoundaryFailure = "{2BB7F639-60BA-4AD9-B395-B5BA1ACEAD91}";
inline constexpr FailureIdConstant PathDoesntJoinToBorderRisersFailure = "{E4562A2A-66DB-4E32-A2AB-EBBBBFA8DBD3}";
inline constexpr FailureIdConstant RailingBadOffset = "{F87824EC-A964-492C-93D7-1FFB7C3B270E}";
// This name and RailingNotConnected exist in SketchFailures too, with other ids. Qualify them:
// where using-directives bring in both namespaces the bare name is ambiguous and does not compile,
// and where only one is brought in it quietly means the id from that one.
inline constexpr FailureIdConstant RailingDoublyConnected = "{B2099BFA-EF8F-47C8-A777-9B340B92B67C}";
inline constexpr FailureIdConstant RailingNotConnected = "{D5D2071D-8B4B-4610-82FA-4ECAF07BED95}";
inline constexpr FailureIdConstant RailPathCloseLoopForExtensionWarning = "{FA77119E-A578-4FE9-8DBC-5CA540604A2E}";
// This and the next entry differ only in their last word. Either compiles in the other's place, so
// a slip between them shows up only as a different failure being posted.
inline constexpr FailureIdConstant RailProfileLowerThanFilletError = "{D369731A-BFB3-47A3-94CF-ABA64A696E10}";
inline constexpr FailureIdConstant RailProfileLowerThanFilletFailure = "{A1A36606-CB79-4396-BD42-970489F7223E}";
inline constexpr FailureIdConstant RailTypeChangeInconsistancyWarningWithResetBtn =
    "{08E1DEB8-E232-49C7-8BD4-A632E50D9EC6}";
inline constexpr FailureIdConstant RampLandingNotCreated = "{190FAA73-D303-430E-B8C2-3E55A31EB3C6}";
inline constexpr FailureIdConstant RampStartHigherThanEnd = "{8425AE08-8B89-4BFA-9D15-655F1707F627}";
inline constexpr FailureIdConstant RiserHeightIsTooSmall = "{829F8AAF-A1FC-4F0A-B6A9-C8D7760E1CA2}";
// Several names tell how a riser meets the boundary: more than one intersection here, a number
// other than two in StairsOtherThan2IntsByRiserAndBoundaryFailure, a stretch in common in
// PartOfRiserLiesOnBoundaryFailure. Three intersections would suit the first two alike, so the
// order of the checks decides which is posted.
inline constexpr FailureIdConstant RiserIntWithBoundaryMoreThanOnceFailure = "{B19B31B8-295C-4E0C-859C-418FEFB6F29B}";
inline constexpr FailureIdConstant RisersAtSameLocation = "{A56878BE-D339-40E6-9A3C-3CD3977E2F71}";
inline constexpr FailureIdConstant RiserThicknesssResetToZero = "{96B1C0CB-BBE8-43FC-A0D2-04798CC260A4}";
// A bottom above the top and a top below the bottom are one and the same relation: with the bottom
// at 10 and the top at 8, RunTopLowerThanBottomFailure fits as well. The ids differ all the same,
// so code that reacts to such a run has to look for both.
inline constexpr FailureIdConstant RunBottomHigherThanTopFailure = "{1A05FBA0-CD56-4BAB-9CA5-C70D3870021F}";
inline constexpr FailureIdConstant RunBottomUnderStairsBottomFailure = "{5C164141-9355-4E8B-A1B6-3DD1C8F7F50E}";
inline constexpr FailureIdConstant RunIsJoiningLandingWithRiserSoNotchDoesNotWorkWarning =
    "{31843105-CC58-42B5-8659-89EAF0895EC6}";
inline constexpr FailureIdConstant RunTopLowerThanBottomFailure = "{818AF41D-BB53-4130-8875-5885E1E95EBC}";
inline constexpr FailureIdConstant SpiralRunRadiusTooSmallFailure = "{67E87383-210A-4F49-AED1-5E44F88F0190}";
inline constexpr FailureIdConstant StairIncompleteFailure = "{BC9938AD-D0CB-4EBD-AAD3-AFA391446D3C}";
// This and the next two entries name an actual size against a limit, but the first limit is a
// maximum and the others are minimums. A shared check must turn its comparison round: 8 against a
// limit of 7 is too much for a riser and enough for a tread.
inline constexpr FailureIdConstant StairsActualRiserHeightGreaterThanMaximumFailure =
    "{5E59FB09-9F8E-4600-89C8-C524DC481196}";
inline constexpr FailureIdConstant StairsActualRunWidthLessThanMinimumFailure =
    "{5D337EC0-5EC1-4039-917A-55B1C420DB59}";
inline constexpr FailureIdConstant StairsActualTreadDepthLessThanMinimumFailure =
    "{A1DD57C7-A66F-468C-B3FD-7EEE3C1E8279}";
inline constexpr FailureIdConstant StairsAlreadyAttachedToCurrentLevel = "{0EEEFA66-B3D3-4639-AF4C-294F80B0FBDE}";
inline constexpr FailureIdConstant StairsAreUpdatedDueToLevelHeightChange = "{680390F3-B191-4F5A-AB77-D68085BFADFD}";
inline constexpr FailureIdConstant StairsAutomaticLandingLayoutFailure = "{2B3F2D65-2CE9-44AC-BB1E-CE1C8D3003A8}";
inline constexpr FailureIdConstant StairsAutomaticLandingLayoutWarn = "{F1E4FAD3-5DD0-49D8-A426-5036C0023ED3}";
inline constexpr FailureIdConstant StairsBottomEndExceedsOrNotReachWarning = "{E79A1D64-A28F-4ABE-9A89-3963BE321F97}";
inline constexpr FailureIdConstant StairsCannotExtendToFloorStructureLayerWarning =
    "{FF333642-5B8F-407E-BB74-4DC1B8921FCE}";
inline constexpr FailureIdConstant StairsCommonRunGenerateLayoutFailure = "{9BAAF106-B6E0-461A-939D-0FE633655F33}";
inline constexpr FailureIdConstant StairsComponentJoinFailure = "{47CBE90B-4227-4D24-86F6-26C4632C7C5B}";
inline constexpr FailureIdConstant StairsCrossingRisersDisallowedFailure = "{9B7B9603-D884-4B37-ACF0-C0386DFCE9DD}";
// This, the next entry and WinderGenericError name no cause, so whoever finds one of them learns
// only that something failed. Posting a more particular id where one fits keeps the cause.
inline constexpr FailureIdConstant StairsGenericFailure = "{4CFD012F-7245-495C-BB97-2B57A20ADA6B}";
inline constexpr FailureIdConstant StairsGenericTransformFailure = "{414551A2-19D5-4662-B9F9-A5EBFF05A52A}";
// Zero has an id of its own, StairsZeroDesiredRisers, though it may also count as an illegal
// number. To be reported as zero it has to be tested first, or the general check takes the case.
inline constexpr FailureIdConstant StairsIllegalDesiredNumRisers = "{D7D5336C-3A55-49C4-B0C8-378B1C7725D3}";
inline constexpr FailureIdConstant StairsInMultistoryExceedTopConstraint = "{F1D7B33E-CC1E-49A0-B604-E2E164F68AB6}";
inline constexpr FailureIdConstant StairsOnlySingleBoundaryHasRiserWithBothEndsOnBoundaryFailure =
    "{4BDA1DE7-22E8-4705-9BD5-782204AEBDC5}";
inline constexpr FailureIdConstant StairsOtherThan2IntsByRiserAndBoundaryFailure =
    "{AF28B891-9C99-43F3-ABDD-42F5B55C288A}";
inline constexpr FailureIdConstant StairsPathPositionResetWarning = "{F866255E-3925-4A20-9E5F-0F634B479E20}";
inline constexpr FailureIdConstant StairsRunRunJoinNotAllowedFailure = "{782C5177-CB5D-4D0D-8D64-72493EBE572B}";
inline constexpr FailureIdConstant StairsStartHigherThanEnd = "{8EF4F126-B7F9-4D53-A984-D9BA477777FD}";
inline constexpr FailureIdConstant StairsStringerCannotBeCreated = "{EC6972E5-3F54-4689-BF41-58AFC4618978}";
inline constexpr FailureIdConstant StairsSubElementsNotConnectedWarning = "{3CB50FB0-840C-4EA9-B06F-E2C1AB524DA8}";
inline constexpr FailureIdConstant StairsSupportOverlapFailure = "{988F33CC-93AB-47F4-950A-13E9835FF28D}";
inline constexpr FailureIdConstant StairsSupportTooShort = "{69367E37-C231-4C7A-9B7E-C403816A8DA3}";
inline constexpr FailureIdConstant StairsTopEndExceedsOrNotReachWarning = "{057AF793-26E5-4556-BC69-91D67E8A6FD2}";
inline constexpr FailureIdConstant StairsTopLowerThanBaseFailure = "{D3F23217-5AB6-4070-AB02-17D5F30D75A2}";
// Some names begin with Stair and others with Stairs, and the sorting mixes them. This one follows
// StairsTopLowerThanBaseFailure because, after the same seven letters, r comes after o. Look under
// both beginnings before adding an entry.
inline constexpr FailureIdConstant StairStringerCantOffset = "{71426EFA-D673-4884-BD0A-EB64E0E81F47}";
// This and the next entry concern winders too but stand apart from the names that begin with
// Winder. A search for that beginning alone leaves them out.
inline constexpr FailureIdConstant StairsWinderGenLayoutFailure = "{24BACF93-96E6-497A-A91C-CC4C81209A5B}";
inline constexpr FailureIdConstant StairsWinderInvalidParamsFailure = "{F89E2498-2458-4AF7-9635-41AE682988E3}";
inline constexpr FailureIdConstant StairsZeroDesiredRisers = "{EBC3A5A1-2DA5-4737-A49D-5EA41F9CF96D}";
inline constexpr FailureIdConstant TooShortCurveDowngradeGeometry = "{20D0D9CD-45F1-4B34-943C-923435185734}";
inline constexpr FailureIdConstant TreadDepthTooBigFailure = "{E9675262-0441-45F7-BB4F-A903018F166B}";
inline constexpr FailureIdConstant TreadFrontProfileInvalid = "{ACE893B2-42A4-4619-83E2-27C9C094CBCA}";
inline constexpr FailureIdConstant UnableToCreateMultistoryStairs = "{53DD5C99-AB5D-4CC7-9AA7-239B0CA2AE8F}";
inline constexpr FailureIdConstant UnexpectedCurveIntersectionFailure = "{F61EED32-827A-46E0-AAB3-61B865F53E84}";
// From here to the end of the namespace all names begin with Winder. Those with Or put more than
// one cause under a single id, so the id alone does not tell which of the sizes is to blame, only
// that they do not go together.
inline constexpr FailureIdConstant WinderFilletRadiusTooLargeFailure = "{55157B06-8275-4286-A7A6-DF9A102234CE}";
// The first, second and third leg have an id each, while
// WinderLegTooShortOrRunWidthTooGreatFailure names none. Posting that one where the leg is known
// loses which leg it was.
inline constexpr FailureIdConstant WinderFirstLegTooShortOrRunWidthTooGreatFailure =
    "{4E6F90BD-5957-482B-BB5B-E50CC8DD7F78}";
inline constexpr FailureIdConstant WinderGenericError = "{CB43C94D-BC23-4EC1-982C-84F637EAF304}";
inline constexpr FailureIdConstant WinderLegIsTooShortFailure = "{AFEDDD42-6EFE-4D3C-A4F9-0DB0FCD3F61A}";
inline constexpr FailureIdConstant WinderLegsAngleTooGreatOrRunWidthTooSmallFailure =
    "{1DCF4B0C-711D-4366-B1ED-A61DECE06241}";
inline constexpr FailureIdConstant WinderLegTooShortOrRunWidthTooGreatFailure =
    "{E18D735B-54E7-48AC-8722-C3427A8A64A1}";
inline constexpr FailureIdConstant WinderMinWidthTooLargeFailure = "{EB8285F0-686C-4422-BA27-686A7DF4F9C8}";
inline constexpr FailureIdConstant WinderMinWidthTooLargeForParallelTreadsFailure =
    "{AF5806CF-C15B-46A6-8A74-0C4C47014F47}";
inline constexpr FailureIdConstant WinderParallelLegsFailure = "{48739290-34FC-4222-84B5-E82AFED8CB8D}";
inline constexpr FailureIdConstant WinderParallelTreadsNumberFailure = "{9BB4C351-CF20-4B5A-AED0-370652829FFB}";
inline constexpr FailureIdConstant WinderRunCreationFailure = "{8DDCB5CB-C65B-4CD7-8CEE-2AA2ECE025CA}";
inline constexpr FailureIdConstant WinderRunInsideMinTreadDepthFailure = "{79364B5E-9868-4D33-B389-F9DF69766643}";
inline constexpr FailureIdConstant WinderRunInsideWalklineOffsetFailure = "{805ECE36-FDD5-4B9E-BD84-08BE3484079D}";
// The limit in the name is twice the minimum width, not the minimum itself. With a minimum of 1, a
// run 1.5 wide is above the minimum and still falls under this failure.
inline constexpr FailureIdConstant WinderRunWidthLessThan2TimesMinWidthFailure =
    "{1FB1778D-7BF8-4BD5-B3E4-E61D29C65DDF}";
inline constexpr FailureIdConstant WinderRunWidthLessThanWalkLineOffsetFailure =
    "{B27574CF-E8B7-4457-BD3E-39840BC384CB}";
inline constexpr FailureIdConstant WinderRunWidthOrMinWidthOrTooGreatParallelTreadsFailure =
    "{B8327FED-9A20-4C09-8F66-78AD3AA50FC6}";
inline constexpr FailureIdConstant WinderRunWidthOrMinWidthOrTooShortFailure = "{103BDB65-B4AB-4B26-9D1E-5379292F6D1A}";
inline constexpr FailureIdConstant WinderSecondLegTooShortOrRunwidthTooGreatFailure =
    "{F8A7EB52-412F-460A-8599-F2168F0A07DA}";
inline constexpr FailureIdConstant WinderStraightStepsNumberFailure = "{5776BD58-E5C9-49F5-93ED-32341FFADE89}";
inline constexpr FailureIdConstant WinderThirdLegTooShortOrRunWidthTooGreatFailure =
    "{D61D761B-403A-4097-91FD-7321833AB79C}";
// This and WinderTooManyStartParallelTreadsOrRunWidthFailure count the run width among the causes;
// the two names with AtEnd and AtHead speak of the treads alone. Choose by whether the width took
// part in the check.
inline constexpr FailureIdConstant WinderTooManyEndParallelTreadsOrRunWidthFailure =
    "{4EB2701E-5A6A-4D7A-902A-43D617C3C114}";
inline constexpr FailureIdConstant WinderTooManyParallelTreadsAtEndFailure = "{3127917A-A674-488A-BF56-5E8794E3C4D9}";
inline constexpr FailureIdConstant WinderTooManyParallelTreadsAtHeadFailure = "{AB1C50F7-C106-48F9-A512-EC8FA4C326FF}";
inline constexpr FailureIdConstant WinderTooManyStartParallelTreadsOrRunWidthFailure =
    "{15211473-7A5D-4E79-9FE2-9C20E013BFFC}";
}  // namespace AscendraFailures

namespace SketchFailures {
// Nine names in this namespace have an Error twin and six have none, among them those that begin
// with Landing and Run. Code that goes from a bare id to its twin needs an answer for those six as
// well.
inline constexpr FailureIdConstant CannotComputeRailingsElevation = "{0BB05261-7F32-4EF0-9C48-4460252540B7}";
inline constexpr FailureIdConstant CannotComputeRailingsElevationError = "{95567B21-3208-4EDC-93F6-EBB5D388019C}";
inline constexpr FailureIdConstant LandingNotEnoughBdryCurves = "{06FAEFDD-9B02-4CDB-8094-728BC0A94343}";
inline constexpr FailureIdConstant LandingTwoManyLoops = "{13A85BEB-7526-4468-BE03-9DA1D405D78D}";
inline constexpr FailureIdConstant MutipleStairsPathInOneRunFailure = "{F7CB1504-16C0-4F27-B806-45F792FDA3D8}";
inline constexpr FailureIdConstant RailingDoublyConnected = "{15F086FC-5ABB-4B73-9DC7-AD24C10ED2B9}";
inline constexpr FailureIdConstant RailingDoublyConnectedError = "{50271D9B-C989-4B80-81EB-D794A8395B94}";
inline constexpr FailureIdConstant RailingNotConnected = "{91DD31FE-22AA-423E-A71B-A0A078A4BF53}";
inline constexpr FailureIdConstant RailingNotConnectedError = "{31B5B775-882D-417A-AD0D-696AFDADD9D6}";
inline constexpr FailureIdConstant RunInvalidSketch = "{252BC504-B04A-4440-B79D-5D0F16694CC0}";
// Too few boundary curves has separate ids for Landing, Run and Stair, so a check shared between
// sketches has to be told which kind it is looking at.
inline constexpr FailureIdConstant RunNotEnoughBoundaryCurves = "{507F6C50-BD2D-456E-B9FC-458052177DB6}";
inline constexpr FailureIdConstant SketchedRunInvalidPath = "{56296FFC-9790-4EBE-B301-F2869DEDA276}";
inline constexpr FailureIdConstant StairClosedBoundaries = "{431C884D-388D-475D-AC9C-01CE103F1BA1}";
inline constexpr FailureIdConstant StairClosedBoundariesError = "{0C909AF2-ABA5-4E83-9661-FC196C272FED}";
inline constexpr FailureIdConstant StairNotEnoughBoundaryCurves = "{6DF05DDA-B90A-49FD-B4C9-A93A722250F6}";
inline constexpr FailureIdConstant StairNotEnoughBoundaryCurvesError = "{D92D479F-8A43-437E-BC43-F285FA3B17D5}";
inline constexpr FailureIdConstant StairNotEnoughRiserCurves = "{1F4FB6F1-3ADC-435D-9D0F-C4727D425C13}";
inline constexpr FailureIdConstant StairNotEnoughRiserCurvesError = "{8BFA6C91-85FF-49CF-BA53-D3D94A1EBA57}";
// A single connected boundary falls under this name and an excess under
// StairTooManyConnectedBoundaries. A check that only finds the number wrong cannot choose between
// them; it has to keep the count.
inline constexpr FailureIdConstant StairOnlyOneConnectedBoundary = "{556F010A-E3E0-492D-8C55-9F0C6B1A719F}";
inline constexpr FailureIdConstant StairOnlyOneConnectedBoundaryError = "{0C55D84E-7413-4986-B4AF-A9EC54D444A9}";
inline constexpr FailureIdConstant StairRiserDoesntIntersectBoundary = "{73FBB1A9-62B3-48EE-9EA4-E3DF2D949B1E}";
inline constexpr FailureIdConstant StairRiserDoesntIntersectBoundaryError = "{0F0CDD30-4566-4A01-9147-3FCB624F6A8F}";
inline constexpr FailureIdConstant StairTooManyConnectedBoundaries = "{99CEF262-7DC9-40FA-A513-B76BB777DF28}";
inline constexpr FailureIdConstant StairTooManyConnectedBoundariesError = "{D0D83BEC-AB5E-440C-9958-0128E99AB6AE}";
}  // namespace SketchFailures
