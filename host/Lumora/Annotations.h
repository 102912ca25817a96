#pragma once
#include "Lumora/GRep.h"
#include "Tarvek/AString.h"
#include "Tarvek/XYZ.h"

// Nodes that a view lays over the model: points, texts, and the controls by which a user changes an element. They keep
// what they are given, to be read by what draws them.

class GPoint : public GNode {
  RUNTIME_CLASS(GPoint, GNode)
 public:
  GPoint() = default;
  explicit GPoint(const XYZ& point) : position(point) {}
  int kindNumber() const override { return 5; }
  // The id by which references name the point.
  std::uint32_t getId() const { return static_cast<std::uint32_t>(getTag()); }
  void setId(std::uint32_t id) { setTag(static_cast<int>(id)); }
  Err transform(const Trf& trf) override;
  Outline computeOwnOutline(const Trf& placement) const override;

  XYZ position;
};

enum class TextAlign { Plain = 0, Leading = 58, Centred = 62 };

class GText : public GNode {
  RUNTIME_CLASS(GText, GNode)
 public:
  GText() = default;
  GText(AString text, double size, double viewScale, const XYZ& right, const XYZ& up)
      : text(std::move(text)), size(size), viewScale(viewScale), right(right), up(up) {}
  Err transform(const Trf& trf) override;
  Outline computeOwnOutline(const Trf& placement) const override;

  AString text;
  double size = 0, viewScale = 1;  // height of the letters in feet
  double widthFactor = 1;          // of the letters
  XYZ position, right{1, 0, 0}, up{0, 1, 0};
  ElementId fontId;
  TextAlign align = TextAlign::Plain;
  bool hasFixedScreenSize = false;
};

// Holds nodes that a view shows or hides together, by where the test point lies.
class GGTag : public GGroup {
  RUNTIME_CLASS(GGTag, GGroup)
 public:
  Err transform(const Trf& trf) override;

  XYZ modelTestPoint;
};

struct GConditionInt {
  RUNTIME_RECORD(GConditionInt, NoBase)
 public:
  int type = 0, comparison = 0, value = 0;
};
struct GConditionDir {
  RUNTIME_RECORD(GConditionDir, NoBase)
 public:
  int type = 0;
  XYZ direction;
  bool flag = false;
};

// Shows its nodes in the views that meet the conditions. In this host every view does.
class GFilter : public GGroup {
  RUNTIME_CLASS(GFilter, GGroup)
 public:
  Arr<GConditionInt> intConditions;
  Arr<GConditionDir> dirConditions;
};

// Keeps its nodes at one size on the screen, at a point of the model.
class GScreenPlacer : public GGroup {
  RUNTIME_CLASS(GScreenPlacer, GGroup)
 public:
  Err transform(const Trf& trf) override;

  XYZ position;
  int mode = 0;
};

// A mark that starts a command when it is clicked.
class GControl : public GNode {
  RUNTIME_CLASS(GControl, GNode)
 public:
  Err transform(const Trf& trf) override;

  XYZ position;
  int command = 0;
};

// An arrow that flips the element.
class GFlipControl : public GControl {
  RUNTIME_CLASS(GFlipControl, GControl)
 public:
  GFlipControl() = default;
  GFlipControl(const XYZ& origin, const XYZ& direction, ElementId style, int command, int arrowStyle, double size,
               double size2);
  Err transform(const Trf& trf) override;

  XYZ direction{1, 0, 0};
  int arrowStyle = 0;
  double size = 0, size2 = 0;  // pixels
};

class GBiFlipControl : public GFlipControl {
  RUNTIME_CLASS(GBiFlipControl, GFlipControl)
 public:
  GBiFlipControl() = default;
  GBiFlipControl(const XYZ& position, const XYZ& direction, ElementId style, int command, double size)
      : GFlipControl(position, direction, style, command, 0, size, 0) {}
};

class GBitmap : public GControl {
  RUNTIME_CLASS(GBitmap, GControl)
 public:
  GBitmap() = default;
  GBitmap(int type, const XYZ& at) : bitmapType(type) { position = at; }

  int bitmapType = 0;
};
