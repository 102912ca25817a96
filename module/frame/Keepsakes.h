#pragma once
#include "Tarvek/Engine.h"
#include "TolvaneDB/Element.h"

class IndependentTag;

// The values that the project lets the user enter for elements of the kind, such as a mark.
ParamSet collectEnteredValues(const Element& element);
void enterValues(const ParamSet& values, Element& element);

// In all views. The tags of what goes by itself wait elsewhere, unseen, and return with it.
Arr<IndependentTag*> findTags(const Element& element);
void moveTag(IndependentTag& tag, Element& to, bool isSeen);

// How a view shows an element by itself.
struct LookInView {
  RUNTIME_RECORD(LookInView, NoBase)
 public:
  ElementId m_viewId;
  bool m_isHidden = false;
  ElementId m_styleId;  // invalid for its own styles
};

// What names an element by its id, and would forget it when it goes by itself.
struct NamedByKeepsake {
  RUNTIME_RECORD(NamedByKeepsake, NoBase)
 public:
  bool isEmpty() const { return m_looks.empty() && !m_groupId.isValid(); }
  void takeFrom(Element& element);
  void giveTo(Element& element) const;
  // In a copy, before the others are in the document: only views and groups that are copied too name it. Answers
  // whether there were others.
  bool leaveToOriginal(const ADocument& document);

  Arr<LookInView> m_looks;
  ElementId m_groupId;
};

// What the user gave to something that goes by itself, such as a support with its edge of a landing, waits in a cell of
// its host, which has the cell while there is something in it. What comes back takes its keepsake out, by the key of
// the place. `Self` is the stored class. Elements that are deleted meanwhile are forgotten.
template <class Self, class Key, class Keepsake>
class KeepsakesCell : public Cell {
 public:
  static void keep(Element& host, const Key& key, Keepsake keepsake) {
    if (keepsake.isEmpty()) return;
    if (!host.getCell<Self>()) host.addCell(makeOwner<Self>());
    host.getCellForWrite<Self>()->m_keepsakes[key] = std::move(keepsake);
  }
  static const Keepsake* find(const Element& host, const Key& key) {  // null for none
    const auto* cell = host.getCell<Self>();
    return cell ? cell->m_keepsakes.lookup(key) : nullptr;
  }
  static std::optional<Keepsake> take(Element& host, const Key& key) {
    if (!find(host, key)) return {};
    auto& keepsakes = host.getCellForWrite<Self>()->m_keepsakes;
    std::optional<Keepsake> taken = std::move(keepsakes.extract(key).mapped());
    if (keepsakes.empty()) host.removeCell(Self::s_GetARunTimeClass());
    return taken;
  }

  void addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                          ElementIdSet* weak) const override {
    readValues(*this, ElementId::s_GetARunTimeClass(), [&](const void* value) {
      if (const auto id = *static_cast<const ElementId*>(value); weak && id.isValid()) weak->insert(id);
    });
  }
  // A copy is asked with arguments.
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override {
    if (args)
      visitValues(*this, NamedByKeepsake::s_GetARunTimeClass(),
                  [&](void* value) { return static_cast<NamedByKeepsake*>(value)->leaveToOriginal(*document); });
    visitValues(*this, ElementId::s_GetARunTimeClass(), [&](void* value) {
      auto& id = *static_cast<ElementId*>(value);
      return id.isValid() && isDeleted(id) && changeField(id, invalidElementId);
    });
  }

 protected:
  crs::Map<Key, Keepsake> m_keepsakes;
};
