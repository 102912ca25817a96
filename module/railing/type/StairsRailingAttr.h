#pragma once
#include "railing/type/BaseRailingAttr.h"

// The railing type for stairs and ramps, and for all railing systems. On treads it can place a number of balusters on
// each in place of its pattern.
class StairsRailingAttr : public BaseRailingAttr {
  RUNTIME_CLASS(StairsRailingAttr, BaseRailingAttr)
 public:
  enum SpacingType { BySpacing, PerTread };
  static constexpr int maxBalustersPerTread = 100;

  StairsRailingAttr() = default;
  StairsRailingAttr(const ControlledDocAccess& access, double railingHeight, int balusterSpacingType,
                    double balusterSpacing, int balustersPerTread, double balusterOffset, bool isRailingSystem);
  // When the document has no railing system.
  static void addDefaultNewRailingSystemType(ADocument* document);

  int getBalusterSpacingType() const { return getKept<int>(RailingTypeParameter::balusterSpacingType); }
  int getBalustersPerTread() const { return getKept<int>(RailingTypeParameter::balustersPerTread); }
  void setBalusterSpacingType(int value) { setKept(RailingTypeParameter::balusterSpacingType, value); }
  void setBalustersPerTread(int value) { setKept(RailingTypeParameter::balustersPerTread, value); }
  Atom getBalusterSpacingTypeAtom() const { return getParameterAtom(RailingTypeParameter::balusterSpacingType); }
  Atom getBalustersPerTreadAtom() const { return getParameterAtom(RailingTypeParameter::balustersPerTread); }

  bool isBalusterPerTreadSet() const override { return getBalusterSpacingType() != BySpacing; }
  bool useBalusterPerTread(const BaseRailingSym* symbol) const override;
  Owner<BalusterPattern> getBalusterPatternCopy(const BaseRailingSym* symbol) const override;
  // The same for a host with treads of this depth, or without any.
  Owner<BalusterPattern> getBalusterPatternForTreads(std::optional<double> treadDepth) const;

  // -- What the host asks
  void getAllAtoms(Arr<Atom>& atoms) const override;
  int getCreateInstanceCommand(const ADocument* document, Owner<InstancePreparer>& preparer) const override;

 protected:
  std::optional<Family> getFamily() const override { return Family{{"String_Ascendra_CommonRailing", 6038}, 37}; }
  bool isParameterModifiableImpl(ElementId id) const override;

 private:
  bool asksForBalustersPerTread() const { return isBalusterPerTreadSet() && getBalustersPerTread() > 0; }
  void upgrade_1_();
  void upgrade_2_();
  void upgrade_3_();
  void upgrade_4_();
};

inline bool stairsRailingSymbolTest(const ARuntimeClass* record) {
  return record->isKindOf(StairsRailingAttr::s_GetARunTimeClass());
}

// Where railings that are made for stairs stand. One value for all documents, not stored.
namespace RailingPlacement {
RailingPlacementPosition::Enum getDefaultPlacementPos();
void setDefaultPlacementPos(RailingPlacementPosition::Enum position);
}  // namespace RailingPlacement
