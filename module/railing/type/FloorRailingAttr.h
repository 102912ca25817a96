/*
 * Declares a railing type that hands its three measures to BaseRailingAttr, with false as the last
 * argument, and adds only its own family and an upgrade step for stored data.
 */
#pragma once
#include "railing/type/BaseRailingAttr.h"

// The type of older railings on floors.
class FloorRailingAttr : public BaseRailingAttr {
  RUNTIME_CLASS(FloorRailingAttr, BaseRailingAttr)
 public:
  FloorRailingAttr() = default;
  FloorRailingAttr(const ControlledDocAccess& access, double railingHeight, double balusterSpacing,
                   double balusterOffset)
      : BaseRailingAttr(access, railingHeight, balusterSpacing, balusterOffset, false) {}

 protected:
  std::optional<Family> getFamily() const override { return Family{{"IDS_FLOOR_RAILING", 38810}, 38}; }

 private:
  void upgrade_1_();
};
