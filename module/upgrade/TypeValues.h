#pragma once
#include <array>

#include "Tarvek/ElementId.h"
#include "Tarvek/Owner.h"
#include "Tarvek/ParameterValue.h"
#include "frame/BuiltInParameters.h"
#include "frame/StairsEnumerations.h"

class ADocument;
class ElementType;
class StairsAttributes;
class StairsLandingType;
class StairsRunType;
class StairsSupportType;
class StairsType;

// The values that decide a type of component stairs: read from an older type or written down, then compared with a
// type or put into a new one. Lengths are in feet. `create` names the type after its values; null when it fails.

struct RunTypeValues {
  double structuralDepth = 0, treadThickness = 0, riserThickness = 0, nosingLength = 0;
  ElementId runMaterialId = {}, nosingProfileTypeId = {}, treadMaterialId = {}, riserMaterialId = {};
  StairsRiserToTreadConnection::Enum riserTreadConnection = StairsRiserToTreadConnection::RiserBehindTread;
  StairsNosingPlacement::Enum nosingPlacement = StairsNosingPlacement::FrontOnly;
  bool hasMonolithicSupport = false, hasTread = false, hasRiser = false, riserIsSlanted = false;

  static RunTypeValues of(const StairsAttributes& older);
  bool matches(const StairsRunType& type) const;
  StairsRunType* create(ADocument& document) const;
};

// A landing type that takes its treads and risers from the run type.
struct LandingTypeValues {
  double thickness = 0, treadThickness = 0, nosingLength = 0;
  ElementId landingMaterialId = {}, nosingProfileTypeId = {}, treadMaterialId = {};
  StairsNosingPlacement::Enum nosingPlacement = StairsNosingPlacement::FrontOnly;
  bool hasMonolithicSupport = false, hasTread = false;

  static LandingTypeValues of(const StairsAttributes& older);
  bool matches(const StairsLandingType& type) const;
  StairsLandingType* create(ADocument& document) const;
};

enum class SupportSide { Left, Right, Middle };

struct SupportTypeValues {
  double structuralDepthOnRun = 0, structuralDepthOnLanding = 0, totalDepth = 0, width = 0;
  ElementId materialId = {};
  bool isOpen = false;  // on its topside: a carriage

  static SupportTypeValues of(const StairsAttributes& older, SupportSide side);
  bool matches(const StairsSupportType& type) const;
  StairsSupportType* create(ADocument& document) const;
};

// The parameters that describe a type and shape nothing.
inline constexpr std::array<std::int64_t, 10> passiveTypeParameters{
    -1010103, -1010104, -1010105, -1001205, -1010108,
    -1010109, -1002500, -1002501, -1140422, ElementParameter::typeFunction};

struct StairsTypeValues {
  struct Side {
    StairsSupportStyle::Enum style = StairsSupportStyle::None;
    ElementId supportTypeId = {};  // of that style
    double lateralOffset = 0;
  };

  double maxRiserHeight = 0, minTreadDepth = 0, minTreadWidthOnInsideBoundary = 0, minRunWidth = 0;
  double calcRuleMaxResult = 0, calcRuleMinResult = 0, calcRuleTargetResult = 0;
  double notchExtension = 0.5, notchThickness = 0.3, notchCustomWidth = 0.3;
  double notchHorizontalGap = 0, notchVerticalGap = 0;
  ElementId runTypeId, landingTypeId, intermediateSupportTypeId, cutMarkTypeId;
  Side left, right;
  int numberOfIntermediateSupports = 1, calcRuleRiserMultiplier = 2, calcRuleTreadMultiplier = 1;
  StairsWinderStepFrontMeasurement::Enum winderStepFrontMeasurement = StairsWinderStepFrontMeasurement::ByRiserLines;
  StairsGeomUnjoinedEndCutStyle::Enum geomUnjoinedEndCutStyle = StairsGeomUnjoinedEndCutStyle::StraightCut;
  StairsNotchWidthStyle::Enum notchWidthStyle = StairsNotchWidthStyle::FullRunWidth;
  StairsConstructionMethod::Enum constructionMethod = StairsConstructionMethod::Assembled;
  bool hasIntermediateSupport = false, useStairsCalculator = false;
  std::array<Owner<ParameterValue>, passiveTypeParameters.size()> parameterValues;

  // With the types of components that match the older type, as far as the document has them, and no cut mark.
  static StairsTypeValues of(const StairsAttributes& older);
  static StairsTypeValues of(const StairsType& type);
  static StairsTypeValues rulesOf(const StairsType& type);  // its limits and its calculator alone
  bool matches(const StairsType& type) const;
  // Not named. Throws what a setter throws, and the type is then gone again.
  StairsType* create(ADocument& document) const;
};

// The oldest that matches, or the invalid id. A side without stringers has no support type.
ElementId findMatchingRunType(const StairsAttributes& older);
ElementId findMatchingLandingType(const StairsAttributes& older);
ElementId findMatchingSupportType(const StairsAttributes& older, SupportSide side, bool ignorePresence);

// The base, or the first of "base (1)" to "base (99)" that no other type of its kind bears.
AString makeUniqueTypeName(ElementType& type, const AString& base);
