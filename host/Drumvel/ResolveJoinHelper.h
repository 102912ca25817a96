#pragma once
#include "Drumvel/HostObj.h"
#include "TolvaneDB/HelperFactory.h"
#include "TolvaneDB/StyleSettings.h"

class Edge;
class Plane;

// The styles that a view draws in place of those of the categories.
class GraphicOverrides {
 public:
  void setGStyle(ElementId category, GStyleKind kind, ElementId style) { m_styles[{category, kind}] = style; }
  ElementId lookupGStyle(ElementId category, GStyleKind kind) const;  // invalid: none

 private:
  crs::Map<std::pair<ElementId, GStyleKind>, ElementId> m_styles;
};

// The lines of a cut through layers. The maps go by the function of a layer.
struct HostLineStylesCache {
  bool hidesLayers = false;
  int cleanUpType = 0;
  ElementId outerStyleId, commonEdgeStyleId;
  crs::Map<int, ElementId> styleElementIds, styleIds;
};

// One of the elements of a join as the application resolves it in a cut.
struct GeomJoinData {
  void init(const CompoundStructure& itsStructure, Geometry* itsGeometry, const Plane* itsPlane, ElementId id,
            ElementId category, Owner<HostLineStylesCache> styles);

  CompoundStructure structure;
  Geometry* geometry = nullptr;
  const Plane* plane = nullptr;
  ElementId elementId, categoryId;
  Owner<HostLineStylesCache> lineStyles;
};

// Presents an element as one of layers where it is joined with a floor or wall. The element must outlive the helper.
class ResolveJoinHelper {
 public:
  using FactorySlot = HelperFactorySlot<ResolveJoinHelper>;
  explicit ResolveJoinHelper(Element& element) : m_element(&element) {}
  virtual ~ResolveJoinHelper() = default;
  Element* getElement() const { return m_element; }

  virtual void initGeomJoinDataImp(GeomJoinData*, const CompoundStructure&, Geometry*, const Plane*,
                                   const GraphicOverrides*, ElementId) const {}
  // The layers along an edge of the cut through a piece of the element.
  virtual Err makeCompoundStructureImp(CompoundStructure*, const GNode* /*item*/, const Edge*) const {
    return ErrCode::notApplicable;
  }
  virtual void getJoinFlagsImp(bool* /*first*/, bool* /*second*/) const {}

 private:
  Element* m_element;
};
