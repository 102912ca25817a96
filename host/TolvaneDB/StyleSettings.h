#pragma once
#include "Tarvek/AString.h"
#include "Tarvek/RuntimeClass.h"
#include "Tarvek/Set.h"

enum class GStyleKind { Projection = 1, Cut = 2 };

// What the document keeps for its drawing categories.
class CategoryTable {
  RUNTIME_RECORD(CategoryTable, NoBase)
 public:
  // The id of a category's graphics style: a function of the pair alone; no element bears it.
  ElementId getGStyleId(ElementId category, GStyleKind kind) const {
    return ElementId((std::int64_t(1) << 40) - category.asInteger64() * 4 + static_cast<int>(kind));
  }
  // Invalid for an id that is no such style.
  static ElementId getCategoryId(ElementId style) {
    const std::int64_t offset = style.asInteger64() - (std::int64_t(1) << 40);
    return offset > 0 ? ElementId(-(offset / 4)) : invalidElementId;
  }
  ElementId getMaterialId(ElementId category) const {
    const ElementId* material = m_materials.lookup(category);
    return material ? *material : invalidElementId;
  }
  void setMaterialId(ElementId category, ElementId material) { m_materials[category] = material; }
  void removeCategory(ElementId category) { m_materials.erase(category); }

 private:
  crs::Map<ElementId, ElementId> m_materials;
};

class StyleSettings {
 public:
  CategoryTable& getCategoryTable() { return m_categories; }

 private:
  CategoryTable m_categories;
};
