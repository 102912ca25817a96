#pragma once
#include "Tarvek/Trf.h"
#include "TolvaneDB/Element.h"

class FamilySymbol;

// A family symbol at a place. A baluster has a height and end angles as parameters, and shows a symbol that is computed
// for them and dies with it; any other instance shows its symbol as it is.
class FamilyInstance : public Element {
  RUNTIME_CLASS(FamilyInstance, Element)
 public:
  static constexpr ElementId heightParameter{-1008622}, topAngleParameter{-1008623}, bottomAngleParameter{-1008624},
      slopeAngleParameter{-1008625};
  // Of supports and terminations of rails.
  static constexpr ElementId railParameters[] = {ElementId(-1152165), ElementId(-1152166), ElementId(-1152167)};
  static constexpr int placementAtom = 23;

  FamilyInstance() = default;
  // Not in the document yet; none when the id names no family symbol.
  static Owner<FamilyInstance> create(ADocument* document, const XYZ& origin, ElementId symbolId,
                                      const XYZ& refDir = {1, 0, 0});

  // -- The place. These setters are for owners: only a move by the user touches AtomKind::instanceMovedByUser.
  const XYZ& getInstanceOrigin() const { return m_origin; }
  void setInstanceOrigin(const XYZ& origin) { setField(m_origin, origin, placementAtom); }
  // A vector without length changes nothing. Callers keep the two at a right angle.
  void setRefDir(const XYZ& direction);
  void setZAxis(const XYZ& direction);
  Trf getTrf() const { return {m_refDir, vecCross(m_zAxis, m_refDir), m_zAxis, m_origin}; }

  // -- Symbols
  FamilySymbol* getAnyFamilySymbol() const;  // the loaded one, which is the type
  // Brings the computed symbol and its body up to date now, also inside a step. The instance stands in the document.
  Err makeSymbolConsistent(ADocument* document);
  FamilySymbol* getComputedSymbol() const;  // the loaded one where none is computed
  ElementId getComputedSymbolId() const;

  ElementId getCategoryId() const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  MoveHelper* getMoveHelper() override;
  // The support of a rail looks as the rail does, and its changes reach the rail.
  RegenHelper* getRegenHelper() override;
  void getNonDetermPropChildren(ElementIdSet& children) const override;

 protected:
  ElementId getTypeId_() const override { return m_symbolId; }
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
  Err changeTypeIdImpl(ElementId id, ElementId*, bool) override;

 private:
  bool hasComputedShape() const { return getParamStore().get(heightParameter); }

  ElementId m_symbolId, m_computedSymbolId;
  XYZ m_origin, m_refDir{1, 0, 0}, m_zAxis{0, 0, 1};
};

namespace FamilyUtil {
bool isRailingSupport(const Element* element);
// The names under which the filter of a selection lists a part of a stairs or railing: the two categories, by number.
void getStairsRailingSelectionFilterPath(ElementId systemCategory, ElementId partCategory, Arr<AString>& path);
}  // namespace FamilyUtil
