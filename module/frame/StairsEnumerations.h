#pragma once
#include "Tarvek/EnumNames.h"

// The enumerations of stairs, their components and annotations that the public interface shares.

struct CutLine {
  enum Enum : int { Primary, Secondary, Total };
  static constexpr const char* enumName = "CutLine";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {{Primary, "Primary"}, {Secondary, "Secondary"}, {Total, "Total"}};
};

struct CutLineType {
  enum Enum : int { SingleLine, DoubleLine };
  static constexpr const char* enumName = "CutLineType";
  static constexpr int firstText = 6105;
  static constexpr EnumMember members[] = {{SingleLine, "SingleLine"}, {DoubleLine, "DoubleLine"}};
};

struct CutMarkSymbol {
  enum Enum : int { None, Zigzag, Curve };
  static constexpr const char* enumName = "CutMarkSymbol";
  static constexpr int firstText = 6107;
  static constexpr EnumMember members[] = {{None, "None"}, {Zigzag, "Zigzag"}, {Curve, "Curve"}};
};

struct InternalRunType {
  enum Enum : int { Invalid = -1, Common, Winder, Sketched, Straight, Spiral, MaxValue };
  static constexpr const char* enumName = "InternalRunType";
  static constexpr int firstText = 6300;
  static constexpr EnumMember members[] = {{Invalid, "Invalid", false},  {Common, "Common"},     {Winder, "Winder"},
                                           {Sketched, "Sketched"},       {Straight, "Straight"}, {Spiral, "Spiral"},
                                           {MaxValue, "MaxValue", false}};
};

struct LineShape {
  enum Enum : int { Straight, Curved };
  static constexpr const char* enumName = "LineShape";
  static constexpr int firstText = 6321;
  static constexpr EnumMember members[] = {{Straight, "Straight"}, {Curved, "Curved"}};
};

struct NumberSystemDisplayRule {
  enum Enum : int { All, Odd, Even, StartAndEnd };
  static constexpr const char* enumName = "NumberSystemDisplayRule";
  static constexpr int firstText = 6356;
  static constexpr EnumMember members[] = {{All, "All"}, {Odd, "Odd"}, {Even, "Even"}, {StartAndEnd, "StartAndEnd"}};
};

struct NumberSystemJustify {
  enum Enum : int { Front, Center, Back };
  static constexpr const char* enumName = "NumberSystemJustify";
  static constexpr int firstText = 6363;
  static constexpr EnumMember members[] = {{Front, "Front"}, {Center, "Center"}, {Back, "Back"}};
};

struct NumberSystemJustifyOption {
  enum Enum : int { Front, Center, Back };
  static constexpr const char* enumName = "NumberSystemJustifyOption";
  static constexpr int firstText = 6360;
  static constexpr EnumMember members[] = {{Front, "Front"}, {Center, "Center"}, {Back, "Back"}};
};

struct NumberSystemTagType {
  enum Enum : int { Riser, Tread };
  static constexpr const char* enumName = "NumberSystemTagType";
  static constexpr int firstText = 6366;
  static constexpr EnumMember members[] = {{Riser, "Riser"}, {Tread, "Tread"}};
};

struct RunBoundary {
  enum Enum : int { Left, Right, Total };
  static constexpr const char* enumName = "RunBoundary";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {{Left, "Left"}, {Right, "Right"}, {Total, "Total"}};
};

struct StairsComponentLogicJoinEndType {
  enum Enum : int { ET_Invalid = -1, ET_Landing, ET_RunStart, ET_RunEnd };
  static constexpr const char* enumName = "StairsComponentLogicJoinEndType";
  static constexpr int firstText = 6607;
  static constexpr EnumMember members[] = {{ET_Invalid, "ET_Invalid", false},
                                           {ET_Landing, "ET_Landing"},
                                           {ET_RunStart, "ET_RunStart"},
                                           {ET_RunEnd, "ET_RunEnd"}};
};

struct StairsComponentType {
  enum Enum : int { Undefined, Run, Landing };
  static constexpr const char* enumName = "StairsComponentType";
  static constexpr int firstText = 6610;
  static constexpr EnumMember members[] = {{Undefined, "Undefined"}, {Run, "Run"}, {Landing, "Landing"}};
};

struct StairsConstructionMethod {
  enum Enum : int { Assembled, CastInPlace, Precast };
  static constexpr const char* enumName = "StairsConstructionMethod";
  static constexpr int firstText = 6613;
  static constexpr EnumMember members[] = {
      {Assembled, "Assembled"}, {CastInPlace, "CastInPlace"}, {Precast, "Precast"}};
};

struct StairsGeomUnjoinedEndCutStyle {
  enum Enum : int { StraightCut, Notch };
  static constexpr const char* enumName = "StairsGeomUnjoinedEndCutStyle";
  static constexpr int firstText = 6616;
  static constexpr EnumMember members[] = {{StraightCut, "StraightCut"}, {Notch, "Notch"}};
};

struct StairsLandingSupportType {
  enum Enum : int { RightSupport, LeftSupport, IntermediateSupport };
  static constexpr const char* enumName = "StairsLandingSupportType";
  static constexpr int firstText = 6618;
  static constexpr EnumMember members[] = {
      {RightSupport, "RightSupport"}, {LeftSupport, "LeftSupport"}, {IntermediateSupport, "IntermediateSupport"}};
};

struct StairsNosingPlacement {
  enum Enum : int { FrontOnly, FrontAndLeft, FrontAndRight, FrontLeftAndRight };
  static constexpr const char* enumName = "StairsNosingPlacement";
  static constexpr int firstText = 6621;
  static constexpr EnumMember members[] = {{FrontOnly, "FrontOnly"},
                                           {FrontAndLeft, "FrontAndLeft"},
                                           {FrontAndRight, "FrontAndRight"},
                                           {FrontLeftAndRight, "FrontLeftAndRight"}};
};

struct StairsNotchWidthStyle {
  enum Enum : int { FullRunWidth, Custom };
  static constexpr const char* enumName = "StairsNotchWidthStyle";
  static constexpr int firstText = 6625;
  static constexpr EnumMember members[] = {{FullRunWidth, "FullRunWidth"}, {Custom, "Custom"}};
};

struct StairsNumberSystemReferenceOption {
  enum Enum : int { Center, Left, Right, LeftQuarter, RightQuarter };
  static constexpr const char* enumName = "StairsNumberSystemReferenceOption";
  static constexpr int firstText = 6627;
  static constexpr EnumMember members[] = {{Center, "Center"},
                                           {Left, "Left"},
                                           {Right, "Right"},
                                           {LeftQuarter, "LeftQuarter"},
                                           {RightQuarter, "RightQuarter"}};
};

struct StairsPathDirection {
  enum Enum : int { AlwaysUp, AutomaticUpDown };
  static constexpr const char* enumName = "StairsPathDirection";
  static constexpr int firstText = 6632;
  static constexpr EnumMember members[] = {{AlwaysUp, "AlwaysUp"}, {AutomaticUpDown, "AutomaticUpDown"}};
};

struct StairsRiserStyle {
  enum Enum : int { Straight = 1, Slanted };
  static constexpr const char* enumName = "StairsRiserStyle";
  static constexpr int firstText = 6634;
  static constexpr EnumMember members[] = {{Straight, "Straight"}, {Slanted, "Slanted"}};
};

struct StairsRiserToTreadConnection {
  enum Enum : int { RiserBehindTread, TreadUnderRiser, JoinAll };
  static constexpr const char* enumName = "StairsRiserToTreadConnection";
  static constexpr int firstText = 6636;
  static constexpr EnumMember members[] = {
      {RiserBehindTread, "RiserBehindTread"}, {TreadUnderRiser, "TreadUnderRiser"}, {JoinAll, "JoinAll"}};
};

struct StairsRunLocationPathJustification {
  enum Enum : int { Left, Center, Right, LeftExterior, RightExterior };
  static constexpr const char* enumName = "StairsRunLocationPathJustification";
  static constexpr int firstText = 6639;
  static constexpr EnumMember members[] = {{Left, "Left"},
                                           {Center, "Center"},
                                           {Right, "Right"},
                                           {LeftExterior, "LeftExterior"},
                                           {RightExterior, "RightExterior"}};
};

struct StairsRunWidthMeasurement {
  enum Enum : int { TotalRunWidth, TreadWidth };
  static constexpr const char* enumName = "StairsRunWidthMeasurement";
  static constexpr int firstText = 6644;
  static constexpr EnumMember members[] = {{TotalRunWidth, "TotalRunWidth"}, {TreadWidth, "TreadWidth"}};
};

struct StairsSupportEndCondition {
  enum Enum : int { Perpendicular, Vertical, Horizontal };
  static constexpr const char* enumName = "StairsSupportEndCondition";
  static constexpr int firstText = 6646;
  static constexpr EnumMember members[] = {
      {Perpendicular, "Perpendicular"}, {Vertical, "Vertical"}, {Horizontal, "Horizontal"}};
};

struct StairsSupportExistenceType {
  enum Enum : int { Existing, AutoCreating, Deleted };
  static constexpr const char* enumName = "StairsSupportExistenceType";
  static constexpr int firstText = 6649;
  static constexpr EnumMember members[] = {
      {Existing, "Existing"}, {AutoCreating, "AutoCreating"}, {Deleted, "Deleted"}};
};

struct StairsSupportJoinType {
  enum Enum : int { NO_JOIN, BUTT_JOIN, MITER_JOIN, SQUARE_OFF_JOIN };
  static constexpr const char* enumName = "StairsSupportJoinType";
  static constexpr int firstText = 6652;
  static constexpr EnumMember members[] = {
      {NO_JOIN, "NO_JOIN"}, {BUTT_JOIN, "BUTT_JOIN"}, {MITER_JOIN, "MITER_JOIN"}, {SQUARE_OFF_JOIN, "SQUARE_OFF_JOIN"}};
};

struct StairsSupportStyle {
  enum Enum : int { None, Stringer, Carriage };
  static constexpr const char* enumName = "StairsSupportStyle";
  static constexpr int firstText = 6656;
  static constexpr EnumMember members[] = {{None, "None"}, {Stringer, "Stringer"}, {Carriage, "Carriage"}};
};

struct StairsSupportTopsideSurfaceType {
  enum Enum : int { Closed, Open };
  static constexpr const char* enumName = "StairsSupportTopsideSurfaceType";
  static constexpr int firstText = 6659;
  static constexpr EnumMember members[] = {{Closed, "Closed"}, {Open, "Open"}};
};

struct StairsSupportTrim {
  enum Enum : int { DoNotTrim, MatchLevel, MatchLandingSupport };
  static constexpr const char* enumName = "StairsSupportTrim";
  static constexpr int firstText = 6661;
  static constexpr EnumMember members[] = {
      {DoNotTrim, "DoNotTrim"}, {MatchLevel, "MatchLevel"}, {MatchLandingSupport, "MatchLandingSupport"}};
};

struct StairsTags {
  enum Enum : int {
    RunLeftBoundary = 1000001,
    RunRightBoundary,
    RunPath,
    StairsPath,
    StairsUpText,
    StairsDownText,
    StairsUpTextDragControl,
    StairsDownTextDragControl,
    StairsPathDragControl
  };
  static constexpr const char* enumName = "StairsTags";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {{RunLeftBoundary, "RunLeftBoundary"},
                                           {RunRightBoundary, "RunRightBoundary"},
                                           {RunPath, "RunPath"},
                                           {StairsPath, "StairsPath"},
                                           {StairsUpText, "StairsUpText"},
                                           {StairsDownText, "StairsDownText"},
                                           {StairsUpTextDragControl, "StairsUpTextDragControl"},
                                           {StairsDownTextDragControl, "StairsDownTextDragControl"},
                                           {StairsPathDragControl, "StairsPathDragControl"}};
};

struct StairsUndersideSurfaceType {
  enum Enum : int { Stepped, Smooth, MaxValue };
  static constexpr const char* enumName = "StairsUndersideSurfaceType";
  static constexpr int firstText = 6664;
  static constexpr EnumMember members[] = {{Stepped, "Stepped"}, {Smooth, "Smooth"}, {MaxValue, "MaxValue", false}};
};

struct StairsWinderAlignment {
  enum Enum : int { Undefined, Start, Corner, End };
  static constexpr const char* enumName = "StairsWinderAlignment";
  static constexpr int firstText = 6666;
  static constexpr EnumMember members[] = {
      {Undefined, "Undefined"}, {Start, "Start"}, {Corner, "Corner"}, {End, "End"}};
};

struct StairsWinderStepFrontMeasurement {
  enum Enum : int { ByRiserLines, ByNosingLines };
  static constexpr const char* enumName = "StairsWinderStepFrontMeasurement";
  static constexpr int firstText = 6670;
  static constexpr EnumMember members[] = {{ByRiserLines, "ByRiserLines"}, {ByNosingLines, "ByNosingLines"}};
};

struct StairsWinderStyle {
  enum Enum : int { Balanced, Mathematical, SinglePoint };
  static constexpr const char* enumName = "StairsWinderStyle";
  static constexpr int firstText = 6672;
  static constexpr EnumMember members[] = {
      {Balanced, "Balanced"}, {Mathematical, "Mathematical"}, {SinglePoint, "SinglePoint"}};
};

struct SupportBoundary {
  enum Enum : int { Left, Right, Front, End, Total };
  static constexpr const char* enumName = "SupportBoundary";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {
      {Left, "Left"}, {Right, "Right"}, {Front, "Front"}, {End, "End"}, {Total, "Total"}};
};

struct TextOrientation {
  enum Enum : int { Horizontal, Vertical };
  static constexpr const char* enumName = "TextOrientation";
  static constexpr int firstText = 6738;
  static constexpr EnumMember members[] = {{Horizontal, "Horizontal"}, {Vertical, "Vertical"}};
};

struct WinderPathErr {
  enum Enum : int {
    Success,
    NumberOutOfRange,
    Unbound,
    Noncontinuous,
    NotOpenLoop,
    TooShort,
    ColinearOrOverlap,
    SelfIntersect,
    InvalidCurveType,
    NotSupported
  };
  static constexpr const char* enumName = "WinderPathErr";
  static constexpr int firstText = 6759;
  static constexpr EnumMember members[] = {{Success, "Success"},
                                           {NumberOutOfRange, "NumberOutOfRange"},
                                           {Unbound, "Unbound"},
                                           {Noncontinuous, "Noncontinuous"},
                                           {NotOpenLoop, "NotOpenLoop"},
                                           {TooShort, "TooShort"},
                                           {ColinearOrOverlap, "ColinearOrOverlap"},
                                           {SelfIntersect, "SelfIntersect"},
                                           {InvalidCurveType, "InvalidCurveType"},
                                           {NotSupported, "NotSupported"}};
};
