#pragma once
#include "Tarvek/EnumNames.h"

// The enumerations of railings and rails that the public interface shares.

struct BreakCornerCondition {
  enum Enum : int { EachSegmentEnd, AnglesGreaterThan, Never };
  static constexpr const char* enumName = "BreakCornerCondition";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {
      {EachSegmentEnd, "EachSegmentEnd"}, {AnglesGreaterThan, "AnglesGreaterThan"}, {Never, "Never"}};
};

struct BreakPatternCondition {
  enum Enum : int { EachSegmentEnd, AnglesGreaterThan, Never };
  static constexpr const char* enumName = "BreakPatternCondition";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {
      {EachSegmentEnd, "EachSegmentEnd"}, {AnglesGreaterThan, "AnglesGreaterThan"}, {Never, "Never"}};
};

// RailingSweepSegment::ContinuityType; the class takes it over with a using declaration.
struct ContinuityType {
  enum Enum : int { Continuity_Higher_Level = -1, Continuity_Present, Continuity_Lower_Level };
  static constexpr const char* enumName = "ContinuityType";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {{Continuity_Higher_Level, "Continuity_Higher_Level"},
                                           {Continuity_Present, "Continuity_Present"},
                                           {Continuity_Lower_Level, "Continuity_Lower_Level"}};
};

struct HandRailPosition {
  enum Enum : int { None, Left, Right, LeftAndRight };
  static constexpr const char* enumName = "HandRailPosition";
  static constexpr int firstText = 6284;
  static constexpr EnumMember members[] = {
      {None, "None"}, {Left, "Left"}, {Right, "Right"}, {LeftAndRight, "LeftAndRight"}};
};

struct PatternJustification {
  enum Enum : int { Beginning, End, Center, SpreadPatternToFit };
  static constexpr const char* enumName = "PatternJustification";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {
      {Beginning, "Beginning"}, {End, "End"}, {Center, "Center"}, {SpreadPatternToFit, "SpreadPatternToFit"}};
};

struct RailAngledJoinOption {
  enum Enum : int { AddVerticalOrHorizontalSegments, NoConnector };
  static constexpr const char* enumName = "RailAngledJoinOption";
  static constexpr int firstText = 6453;
  static constexpr EnumMember members[] = {{AddVerticalOrHorizontalSegments, "AddVerticalOrHorizontalSegments"},
                                           {NoConnector, "NoConnector"}};
};

struct RailConnectionOption {
  enum Enum : int { Trim, Weld };
  static constexpr const char* enumName = "RailConnectionOption";
  static constexpr int firstText = 6455;
  static constexpr EnumMember members[] = {{Trim, "Trim"}, {Weld, "Weld"}};
};

struct RailExtensionStyle {
  enum Enum : int { None, Wall, Floor, Post };
  static constexpr const char* enumName = "RailExtensionStyle";
  static constexpr int firstText = 6457;
  static constexpr EnumMember members[] = {{None, "None"}, {Wall, "Wall"}, {Floor, "Floor"}, {Post, "Post"}};
};

struct RailIndex {
  enum Enum : int { Top, LeftPrimary, RightPrimary, LeftSecondary, RightSecondary };
  static constexpr const char* enumName = "RailIndex";
  static constexpr int firstText = 6461;
  static constexpr EnumMember members[] = {{Top, "Top"},
                                           {LeftPrimary, "LeftPrimary"},
                                           {RightPrimary, "RightPrimary"},
                                           {LeftSecondary, "LeftSecondary"},
                                           {RightSecondary, "RightSecondary"}};
};

struct RailJoinOption {
  enum Enum : int { ByType = -1, Miter, Fillet };
  static constexpr const char* enumName = "RailJoinOption";
  static constexpr int firstText = 6466;
  static constexpr EnumMember members[] = {{ByType, "ByType"}, {Miter, "Miter"}, {Fillet, "Fillet"}};
};

struct RailSupportJustification {
  enum Enum : int { Begin, Center, End };
  static constexpr const char* enumName = "RailSupportJustification";
  static constexpr int firstText = 6469;
  static constexpr EnumMember members[] = {{Begin, "Begin"}, {Center, "Center"}, {End, "End"}};
};

struct RailSupportsLayout {
  enum Enum : int { None, FixedDistance, AlignWithRailingPosts, FixedNumber, MaxSpacing, MinSpacing };
  static constexpr const char* enumName = "RailSupportsLayout";
  static constexpr int firstText = 6472;
  static constexpr EnumMember members[] = {{None, "None"},
                                           {FixedDistance, "FixedDistance"},
                                           {AlignWithRailingPosts, "AlignWithRailingPosts"},
                                           {FixedNumber, "FixedNumber"},
                                           {MaxSpacing, "MaxSpacing"},
                                           {MinSpacing, "MinSpacing"}};
};

struct RailTagentJoinOption {
  enum Enum : int { AddVerticalOrHorizontalSegments, NoConnector, ExtendRailsToMeet };
  static constexpr const char* enumName = "RailTagentJoinOption";
  static constexpr int firstText = 6478;
  static constexpr EnumMember members[] = {{AddVerticalOrHorizontalSegments, "AddVerticalOrHorizontalSegments"},
                                           {NoConnector, "NoConnector"},
                                           {ExtendRailsToMeet, "ExtendRailsToMeet"}};
};

struct RailTransitionOption {
  enum Enum : int { None, Gooseneck, Simple };
  static constexpr const char* enumName = "RailTransitionOption";
  static constexpr int firstText = 6481;
  static constexpr EnumMember members[] = {{None, "None"}, {Gooseneck, "Gooseneck"}, {Simple, "Simple"}};
};

struct RailTypeDefaultJoinOption {
  enum Enum : int { Miter, Fillet };
  static constexpr const char* enumName = "RailTypeDefaultJoinOption";
  static constexpr int firstText = 6484;
  static constexpr EnumMember members[] = {{Miter, "Miter"}, {Fillet, "Fillet"}};
};

struct RailingHeightCorrectionOption {
  enum Enum : int { ByType, Custom };
  static constexpr const char* enumName = "RailingHeightCorrectionOption";
  static constexpr int firstText = 6486;
  static constexpr EnumMember members[] = {{ByType, "ByType"}, {Custom, "Custom"}};
};

struct RailingPathCurveJoinOption {
  enum Enum : int { ByType, ExtendRailsToMeet, AddVerticalOrHorizontalSegments, NoConnector };
  static constexpr const char* enumName = "RailingPathCurveJoinOption";
  static constexpr int firstText = 6488;
  static constexpr EnumMember members[] = {{ByType, "ByType"},
                                           {ExtendRailsToMeet, "ExtendRailsToMeet"},
                                           {AddVerticalOrHorizontalSegments, "AddVerticalOrHorizontalSegments"},
                                           {NoConnector, "NoConnector"}};
};

struct RailingPlacementPosition {
  enum Enum : int { Undefined = -1, Treads, Stringer };
  static constexpr const char* enumName = "RailingPlacementPosition";
  static constexpr int firstText = 6492;
  static constexpr EnumMember members[] = {{Undefined, "Undefined"}, {Treads, "Treads"}, {Stringer, "Stringer"}};
};

struct RailingSlopeOption {
  enum Enum : int { ByHost, Flat, Sloped };
  static constexpr const char* enumName = "RailingSlopeOption";
  static constexpr int firstText = 6495;
  static constexpr EnumMember members[] = {{ByHost, "ByHost"}, {Flat, "Flat"}, {Sloped, "Sloped"}};
};

// RailingSketchCurveData::SketchBegining; the class takes it over with a using declaration.
struct SketchBegining {
  enum Enum : int { SB_NULL, SB_BEGIN, SB_END };
  static constexpr const char* enumName = "SketchBegining";
  static constexpr int firstText = 0;
  static constexpr EnumMember members[] = {{SB_NULL, "SB_NULL"}, {SB_BEGIN, "SB_BEGIN"}, {SB_END, "SB_END"}};
};

struct SketchedCurveSlopeOption {
  enum Enum : int { Auto, Flat, Sloped };
  static constexpr const char* enumName = "SketchedCurveSlopeOption";
  static constexpr int firstText = 6588;
  static constexpr EnumMember members[] = {{Auto, "Auto"}, {Flat, "Flat"}, {Sloped, "Sloped"}};
};
