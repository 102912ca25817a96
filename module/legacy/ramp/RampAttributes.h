/*
 * Declares the ramp type, whose values live in parameters under built-in ids instead of in fields
 * of their own. The upgrade steps set these through the same setters that other code uses, and the
 * small helpers at the end serve the registration and the oldest documents.
 */
#pragma once
#include "legacy/stairs/LegacyTypeBase.h"

// The type of ramps. Lengths are in feet.
class RampAttributes : public LegacyTypeBase {
  RUNTIME_CLASS(RampAttributes, ElementType)
 public:
  // The Shape parameter stores these numbers, so they must keep their meaning for existing
  // documents.
  enum RampShape { Slab = 0, Solid = 1 };

  RampAttributes() = default;  // for loading
  RampAttributes(const ControlledDocAccess& access, double maxInclineLength, double runPerRise, int shape,
                 double thickness, ElementId materialId);

  LEGACY_TYPE_PARAMETER(MaxInclineLength, -1008303, double)  // of one run in plan; no limit unless above 0
  LEGACY_TYPE_PARAMETER(RunPerRise, -1008301, double)
  LEGACY_TYPE_PARAMETER(Shape, -1008305, int)
  LEGACY_TYPE_PARAMETER(Thickness, -1008304, double)
  LEGACY_TYPE_PARAMETER(MaterialId, -1008308, ElementId)
  LEGACY_TYPE_PARAMETER(TextSize, -1008310, double)
  LEGACY_TYPE_PARAMETER(TextFont, -1008309, AString)

  int getCreateInstanceCommand(const ADocument* document, Owner<InstancePreparer>& preparer) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  static const TypeProperties& propertyTable();

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::ramp; }
  std::optional<Family> getFamily() const override;
  const LinkedParameters& getLinkedParameters() const override;

 private:
  // Feet, so runs of older types get a limit of 30 feet each.
  void upgrade_1_() { setMaxInclineLength(30); }
  void upgrade_2_();
  void upgrade_3_();
  void upgrade_4_();
  void upgrade_5_() { setMaterialId(invalidElementId); }
  void upgrade_7_();
};

// How the oldest ramps place the balusters of their two sides.
namespace RampParameter {
// Step 4 reads these two ids, copies their values to OlderRailingValues and removes them.
inline constexpr std::int64_t leftBalusters = -1008306, rightBalusters = -1008307;
}

inline constexpr ResourceId rampName{"IDS_RAMP", 38655};

// Classes derived from RampAttributes pass as well; a null record does not.
inline bool rampSymbolTest(const ARuntimeClass* record) {
  return record && record->isKindOf(RampAttributes::s_GetARunTimeClass());
}
