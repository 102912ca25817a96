#pragma once
#include <optional>

#include "TolvaneDB/ElementType.h"

class GGroup;

// How the end of a leader or path is marked. Other numbers are kept and drawn as a slash.
namespace TickType {
inline constexpr int dot = 3, none = 4, arrow = 8;
}

// What a mark is drawn from, in feet of the model and radians.
struct TickMarkOptions {
  int tickType = TickType::none;
  ElementId styleOverride;
  double tickSize = 0;
  ElementId styleId;
  double arrowWidthAngle = 0;
  bool isFilled = false, isClosed = false;
};

// The type of the marks at the ends of leaders. Size and angle are parameters.
class LeaderStyle : public ElementType {
  RUNTIME_CLASS(LeaderStyle, ElementType)
 public:
  static constexpr int typeGroup = 29;
  static constexpr ElementId tickSizeParameter{-1006414}, arrowWidthAngleParameter{-1006426};

  LeaderStyle() = default;
  explicit LeaderStyle(const ControlledDocAccess& access);  // an open arrow

  int getTickType() const { return m_tickType; }
  void setTickType(int type) { setField(m_tickType, type, AtomKind::element); }
  bool getArrowFilled() const { return m_isFilled; }
  void setArrowFilled(bool on) { setField(m_isFilled, on, AtomKind::element); }
  bool getArrowClosed() const { return m_isClosed; }
  void setArrowClosed(bool on) { setField(m_isClosed, on, AtomKind::element); }
  double getTickSize(double viewScale) const;  // in the model
  double getArrowWidthAngle() const;
  TickMarkOptions getTickMarkOptions(double viewScale) const;

 private:
  int m_tickType = TickType::arrow;
  bool m_isFilled = false, m_isClosed = false;
};

// Draws the mark into the group, square to the direction of view. An arrow has its tip at the point and points along
// the direction; with a full-step end its wings reach to those two points. A filled mark is a face.
void createTickMark(const XYZ& point, const XYZ& direction, const XYZ& viewDirection, const TickMarkOptions& options,
                    GGroup& group, const std::optional<std::array<XYZ, 2>>& fullStepEnd = {});
