#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/DocAccess.h"
#include "frame/StairsEnumerations.h"

class ADocument;
class CurveLoop;
class Dimension;
class ElementType;
class GGroup;
class GRep;
class PlaneRef;
class Sketch;
class StairsElement;
class StairsLogicJoin;
class StairsRun;
class Stairs_Legacy;
struct Atom;
struct SegInPlaneRef;
struct Trf;
struct TypeKind;

// Questions that all parts of the module ask about stairs and their types. A public operation throws for a null
// pointer.
class StairsUtils {
 public:
  // -- Default types (StairsUtilsTypes.cpp): the one registered for new elements, else the oldest of the document. The
  // invalid id, after a debug warning, when there is none.
  static ElementId getDefaultStairsTypeId(const ADocument* pADoc);
  static ElementId getDefaultStairsLandingTypeId(const ADocument* pADoc);
  static ElementId getDefaultStairsSupportTypeId(const ADocument* pADoc);
  static ElementId getDefaultStairsRunTypeId(const ADocument* pADoc);
  static ElementId getDefaultStairsCutMarkTypeId(const ADocument* pADoc);
  static ElementId getDefaultStairsPathTypeId(const ADocument* pADoc);
  static ElementId getDefaultMultistoryStairsTypeId(const ADocument* pADoc);  // only a registered one
  static ElementId getDefaultTypeId_(const ADocument* document, const TypeKind& kind);

  // Looks at run types alone.
  static bool doesStairsRelatedTypesExist(const ADocument* pADoc);
  // Makes the default types of all kinds, when there are none yet.
  static void ensureStairsRelatedTypesExist(ADocument* pADoc);
  static void populateStairsRelatedTypes(ADocument* pADoc);
  static void ensureMultistoryStairsTypeExist(ADocument* pADoc);

  // A profile symbol for that use, or for any. The usage is one of ParamDefProfileFamily.
  static bool isValidProfile(const ControlledConstDocAccess& access, ElementId id, bool singleLoop, int usage,
                             bool allowNone);

  // -- From older stairs; see upgrade. Makes the types of components for all older types; one that cannot be converted
  // is skipped.
  static Err upgradeOldStairsTypes(ADocument* pADoc, bool);
  // To a stairs, run, landing or support, or to its type; false for anything else, and from a ramp.
  static bool copyStairsInstanceParams(const Stairs_Legacy* oldStairs, Element* newStairsElem);
  static bool copyStairsTypeParams(const Stairs_Legacy* oldStairs, ElementType* newStairsTypeElem);

  // -- A stairs and its components (StairsUtilsComponents.cpp)
  static ElementId getStairsLandingTypeId(const StairsElement* stairs);
  // Invalid for an invalid id; throws when the element is no stairs.
  static ElementId getStairsLandingTypeId(const ControlledConstDocAccess& access, ElementId stairs);
  static bool isCastInPlaceStairs(const StairsElement* stairs);
  // Has a run that is not sketched.
  static bool hasComponentRun(const StairsElement* pStairs);
  // The user draws the sketch of one of its runs or landings.
  static bool isStairsInSketchEditMode(const ADocument* adoc, ElementId stairs);
  static bool doesStairsJoinToFloor(const StairsElement* stairs, ElementId floor);
  // Two runs or landings of one stairs.
  static bool belongToTheSameStairs(const ControlledDocAccess& access, ElementId first, ElementId second);
  // Gives a run, landing or support the phases of its stairs. With an array: only appends what they follow.
  static Err syncStairsComponentPhaseIdsWithStairs(const ControlledDocAccess& access, ElementId component,
                                                   Arr<Atom>* atoms);
  // Lets the box of the representation reach from the bottom to the top of the stairs.
  static void matchGRepBBoxWithStairs(GRep* representation, const StairsElement* stairs);
  // The next regeneration runs all steps of the stairs and of its components.
  static void markAllAtomsTouchedOfStairs(StairsElement* stairs, ADocument* aDoc);

  // -- Moves (StairsUtilsMoves.cpp, StairsComponents.cpp)
  // A sketch dies with the level on which it lies, and its user with it. One that lies elsewhere stays.
  static void takeSketchToLevel(Sketch* sketch, ElementId oldLevel, ElementId newLevel);
  static void takeSketchToPlane(Sketch& sketch, const PlaneRef& plane);
  // Moves runs and landings; automatic landings follow their runs and only change their height. A change of height can
  // leave the lowest or the highest components at their old bottom or top: a run that would become too low for that
  // posts a failure and moves as a whole.
  static Err applyTrfAndElevationChangeToComponets(const ControlledDocAccess& doc, const ElementIdSet& componentIds,
                                                   const Trf& trf, double elevationChange, bool keepBottom,
                                                   bool keepTop);
  // All that hangs on the peer of the join, without going through the join's own component.
  static Err getStairsComponetsConnectToLogicJoin(const ControlledConstDocAccess& doc, const StairsLogicJoin& join,
                                                  ElementIdSet& result);
  // Components stay upright, and supports only shift. Posts a failure for any other transform.
  static bool ValidateTrfAndPostFailure(const Element* element, const Trf* trf);

  // -- Temporary dimensions (Dimensions.cpp)
  // The two ends of the line by which the width of the run is measured, in either order.
  static bool areTempRunWidthDimRefs(const StairsRun* Run, const SegInPlaneRef& first, const SegInPlaneRef& second);
  static void makeDimTextsNonEditable(OwnerArr<Dimension>* dims);

  // -- Automatic landings between runs (StairsUtilsLandings.cpp)
  using JoinEndType = StairsComponentLogicJoinEndType::Enum;
  static bool canCreateAutomaticLanding(const StairsRun* run1, JoinEndType end1, const StairsRun* run2,
                                        JoinEndType end2);
  // Between any free ends of the two.
  static bool canCreateAutomaticLanding(const StairsRun* run1, const StairsRun* run2);
  // From the end of the first to the start of the second run, between their ends and between their starts, wherever
  // that can be. The caller regenerates. Empty also when one landing failed; those made before it stay.
  static Arr<ElementId> createAutomaticLanding(ADocument* document, StairsRun* run1, StairsRun* run2);

  // -- Railings (RailingsOfStairs.cpp). The instance tag names one instance of a member of a multistory stairs, -1 all.
  // One railing for each railing path but the listed ones, of the type and at the position that are set for new stairs.
  static Err createRailingsForStairs(ADocument* document, Element* stairsOrRamp, int instanceTag,
                                     Arr<ElementId>* railingIds, const Arr<int>* pathsWithoutRailing);
  // 1 when none was made. On a member a railing of that type that has the path already takes the instance too.
  static Err createRailingsForStairs(ADocument* document, ElementId stairsOrRampId, int instanceTag,
                                     ElementId railingTypeId, Arr<ElementId>* railingIds, int placePosition,
                                     const Arr<int>* pathsWithoutRailing);
  // The instance comes back with railings of its own.
  static void removeRailingsOnPinnedLevel(ADocument* document, ElementId stairsId, int instanceTag);
  // The instance has become a copy of the stairs; the railings and their copies share out the levels.
  static void updateRailingsOnUnpinnedLevel(ADocument* document, ElementId oldStairsId, int instanceTag,
                                            const crs::Map<ElementId, ElementId>& copiedIds);

  // -- Members of a multistory stairs; see stairs/multistory, and RailingReferenceRemapping.cpp. What belongs to a
  // storey goes from the first stairs to the second; the storey is the tag of the instance that is pinned or unpinned.
  // A copy in place, between other levels; invalid when it fails.
  static ElementId copyStairsToLevels(ADocument* pADoc, ElementId stairsId, ElementId baseLevel, ElementId topLevel,
                                      crs::Map<ElementId, ElementId>* copiedIds);
  static void remapRefsOnPinBackForMultistoryStairs(ADocument* pADoc, ElementId stairsId, ElementId newStairsId,
                                                    int storey);
  static void remapRefsOnUnpinForMultistoryStairs(ADocument* pADoc, const Element* pStairs, const Element* pNewStairs,
                                                  const ElementIdSet& levels, int storey);
  static void remapRefsForMultistoryStairsInternal(ADocument* pADoc, const Element* pStairs, const Element* pNewStairs,
                                                   const ElementIdSet& levels, int storey, bool keepIndex);
  static void remapRefsForRailings(ADocument* pADoc, const Element* pOldRailing, const Element* pNewRailing,
                                   const ElementIdSet& levels);
  static void buildTriserSymGTagMap(ADocument* pADoc, const StairsElement* pOldStairs, const StairsElement* pNewStairs,
                                    crs::Map<int, int>& tags);
  static void remapIndependentTag(ADocument* aDoc, ElementId stairsId, ElementId newStairsId, int oldKey, int newKey);
  static void remapTreadNumberOnPinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                       const Element* pNewStairs);
  static void remapTreadNumberOnUnpinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                         const Element* pNewStairs, bool unpinStandard);
  static void remapStairsPathElementsOnPinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                              const Element* pNewStairs);
  static void remapOrCreateStairsPathElementsOnUnpinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                                        const Element* pNewStairs);
  // The same for a stairs of an older document, which repeated itself up to a level.
  static void AddGGroupIndexInUpgradeBeforeRemapping(ADocument* pADoc, ElementId stairsId);
  static void remapRefsForMultistoryStairsInUpgrade(ADocument* pADoc, const Element* pStairs, const Element* pNewStairs,
                                                    int firstStory, int count);
  static void remapIndependentTagInUpgradeOldMS2NewMS(ADocument* aDoc, ElementId oldStairsId,
                                                      const ElementIdSet& candidateStairs);
  static void remapOrCreateStairsPathElementsOnUpgradeForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                                          const Arr<const Element*>& newStairs);

  // -- Drawing (StairsUtilsDrawing.cpp)
  // Adds the walking path of a run or landing, with an arrowhead where nothing follows it.
  static void generateRunLandingModelPath(GGroup& graphics, const CurveLoop& path, bool withArrow, ElementId gStyleId);

  // -- Levels (StairsUtilsLevels.cpp)
  // How often a stairs is repeated up to a level; one flight without such a level. A level that is not above the top
  // and the base posts a failure: with `levelError`, which is then set, the result is 1; else only when `postFailure`
  // says so. `updateWarning` keeps the warning that the flights do not end at the level.
  static Err getNumFlightsForStair(const ControlledDocAccess& access, ElementId stairs, ElementId upToLevel,
                                   ElementId topLevel, ElementId baseLevel, double topElevation, double flightHeight,
                                   int* numFlights, bool* levelError, bool updateWarning, bool postFailure);
  // Ids that name no level come last.
  static void sortLevelsByElevation(const ADocument* pADoc, Arr<ElementId>& levels);

  // -- Switches for diagnosis (StairsUtilsSwitches.cpp)
  static bool allowAlignmentInMultistoryStairs();
  static bool allowLevelLandingCreation();
  static bool improvedMultiSelection();
};
