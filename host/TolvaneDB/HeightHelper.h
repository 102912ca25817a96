#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/HelperFactory.h"

class ADocument;
class GCurve;

// The parameters by which an element stands between levels; invalid ids where it has none.
struct HeightParamInfo {
  ElementId baseLevel, baseOffset, topLevel, topOffset;
};

// Levels and offsets of an element, whatever its class. Belongs to the caller.
class HeightHelper {
 public:
  using FactorySlot = HelperFactorySlot<HeightHelper>;
  static Owner<HeightHelper> createHelper(Element* element) { return FactorySlot::createHelper(element); }

  explicit HeightHelper(Element& element) : m_element(element) {}
  virtual ~HeightHelper() = default;
  Element* getElement() const { return &m_element; }
  virtual HeightParamInfo getHeightParamInfo() const = 0;

  double getOffset(bool isBase) const;                // feet; 0 when missing
  virtual Err setOffset(bool isBase, double offset);  // fails for what is no length
  Atom getOffsetAtom(bool isBase) const;
  void addOffsetParams();                      // enters those offsets as 0 that the element does not have yet
  void listParams(Arr<ElementId>& ids) const;  // base level, base offset, top level, top offset

  // -- The levels that the element names, by number: its base level, its top level, then any others
  virtual int getInstanceLevelCount() const { return 0; }
  virtual ElementId getInstanceLevelId(int) const { return invalidElementId; }
  virtual void setInstanceLevelId(ADocument*, int, ElementId /*level*/) {}
  virtual bool allowLevelForPasteAndPossiblyWarn(ADocument*, int, ElementId /*level*/, double /*offset*/) {
    return true;
  }

  virtual ElementId getSketchLevelId() const;  // the element's own level
  // Pairs of a parameter of the curve and the element's height there; 7: it has none.
  virtual Err getHeightsAlongCurve(const GCurve&, Arr<std::pair<double, double>>&, int /*mode*/) const {
    return ErrCode::notApplicable;
  }

  // Whether railings that lie on this element fit the other one as they are.
  virtual bool isSameHostForRailings(const Element* other) const { return other == &m_element; }

 private:
  ElementId offsetId(bool isBase) const;
  Element& m_element;
};
