#pragma once
#include "Tarvek/ElementId.h"
#include "TolvaneDB/DocAccess.h"

class Pick;
class StairsElement;

// What may carry railings. Nothing here changes anything; a null pointer throws.
class RailingValidation {
 public:
  static bool isValidNewHost(const ControlledDocAccess& access, ElementId id);
  static bool isValidNewHost(const ControlledDocAccess& access, const Pick& pick);
  static bool isValidNewHostAllowNone(const Element* railing, ElementId hostId);
  static bool hostHasNoTreadStringer(const ControlledDocAccess& access, ElementId id);
  static bool isSiteHost(const Element* element);

  static bool isANewOrLegacyStairs(const ADocument* document, ElementId id);  // or a ramp
  static bool canCreateRailingForStairsOrRamp(const ADocument* document, ElementId stairsId);
  static bool canSplitOverlappingRailingPath(const StairsElement* stairsElement);
  static bool isValidLevelOfMulitistoryStairsInstance(const ADocument* document, ElementId multistoryId,
                                                      ElementId levelId);

  static bool isARailSupportAllowNone(const Element* cdaElement, ElementId typeId);
};
