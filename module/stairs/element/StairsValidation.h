#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "frame/StairsEnumerations.h"

class ADocument;
class AString;
class Element;
class FunctionId;
class GCurve;
class GLine;
class SketchedStairsCurveData;
class StairsRun;
struct XYZ;

// Yes-or-no tests of the arguments of stairs, runs and landings. The public ones throw for null pointers and for values
// outside their enumeration; the others answer false. Lengths are in feet.
class StairsValidation {
 public:
  using Justification = StairsRunLocationPathJustification;

  static bool isAStairs(const ADocument* document, ElementId stairsId);
  static bool isAStairsRun(const ADocument* document, ElementId runId);
  static bool isElementValid(const Element* cdaElement, ElementId id);  // in the element's document
  static bool isElementValidAllowNone(const Element* cdaElement, ElementId id);
  static bool doesStairsHaveValidLandingType(const ADocument* document, ElementId stairsId);
  // Of one type and, unless level landings may be made, of one stairs.
  static bool isProperRunPair(const ADocument* document, ElementId firstRunId, ElementId secondRunId);

  static bool isBoundLine(const GLine* line);
  static bool isValidLineForLocationPath(const GLine* line);  // level, and with a length
  // That, and not below the bottom of the stairs.
  static bool isValidLocationPath(const ADocument* document, ElementId stairsId, const GLine* line);
  static bool isValidLocationPath(const StairsRun* stairsRun, const GLine* line);
  static bool isValidRunElevation(const ADocument* document, ElementId stairsId, double elevation);
  static bool isValidRunElevation(const StairsRun* stairsRun, double elevation);
  static bool validRelativeBaseElev(double value);  // above the bottom of the stairs

  static bool isValidSpiralCenter(const ADocument* document, ElementId stairsId, const XYZ& center);
  static bool isValidSpiralCenter(const StairsRun* stairsRun, const XYZ& center);
  // Clockwise as seen from above. The base line must stay clear of the centre by a quarter of the least run width.
  static bool isValidSpiralRadius(const ADocument* document, ElementId stairsId, double radius, bool clockwise,
                                  Justification::Enum justification);
  static bool isValidSpiralRadius(const StairsRun* stairsRun, double radius, bool clockwise,
                                  Justification::Enum justification);

  static bool isAStairs_(const ADocument* document, ElementId stairsId);
  static bool isAStairsRun_(const ADocument* document, ElementId runId);

  // Whether curves make a sketched run. Each throws for the argument that is at fault, with the identity of the caller.
  static void validate_areValidSketchRunCurves_(const FunctionId& operation, const ADocument* document,
                                                const AString& documentName, const Arr<const GCurve*>& risers,
                                                const AString& risersName, const Arr<const GCurve*>& boundaries,
                                                const AString& boundariesName, const Arr<const GCurve*>& path,
                                                const AString& pathName);
  static void validate_areValidSketchedRunCurves_(const FunctionId& operation, const ADocument* document,
                                                  const AString& documentName, const Arr<const GCurve*>& risers,
                                                  const AString& risersName,
                                                  const Arr<const SketchedStairsCurveData*>& boundaries,
                                                  const AString& boundariesName, const Arr<const GCurve*>& path,
                                                  const AString& pathName);
};
