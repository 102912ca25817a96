#pragma once

#include "Pintal/TextElementAttributes.h"
#include "TolvaneDB/Command.h"
#include "frame/TypeWithProperties.h"

// The id of a parameter of an older type under its stem, with its getter, its setter and its atom.
#define LEGACY_TYPE_PARAMETER(Stem, id, Value)        \
  static constexpr std::int64_t Stem = id;            \
  Value get##Stem() const { return read<Value>(id); } \
  void set##Stem(Value value) { write(id, value); }   \
  Atom get##Stem##Atom() const { return getParameterAtom(id); }

// What the types of older stairs and ramps share: values in the store of parameters, and the font of the labels.
class LegacyTypeBase : public TypeWithProperties {
 public:
  using TypeWithProperties::TypeWithProperties;

  ElementId getFontId() const { return m_pLineAndTextAttr->getFontId(); }
  ElementId getLineStyleId() const { return m_pLineAndTextAttr->getLineStyleId(); }

  void postDocAdd() override;
  PartitionHelper* getPartitionHelper() override;
  PasteHelper* getPasteHelper() override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 protected:
  // The parameters that lead to other elements: two that the font holds, and ids that are cleared when their element
  // dies.
  struct LinkedParameters {
    std::int64_t textFont, textSize;
    std::vector<std::int64_t> references;
  };
  virtual const LinkedParameters& getLinkedParameters() const = 0;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;

  // A parameter that is absent or of another kind reads as 0, no id or an empty text.
  template <class V>
  V read(std::int64_t id) const {
    const Owner<ParameterValue> value = getParameterValue(ElementId(id));
    if constexpr (std::is_same_v<V, AString>)
      return value && value->isString() ? value->asString() : AString();
    else
      return value && ((*value).*detail::kindTestOf<V>)() ? detail::fromParameterValue<V>(*value) : V{};
  }
  // Skips a value that is there already, a number within 1e-9; enters a parameter that is absent.
  template <class V>
  void write(std::int64_t id, const V& value) {
    if constexpr (std::is_same_v<V, AString>) {
      if (read<V>(id) != value) setParameterValue(ElementId(id), StringParameterValue(value));
    } else if (!holds(ElementId(id), detail::toParameterValue(value))) {
      const GivenValue together(*this);
      setKept(id, value);
    }
  }

  Owner<LineAndTextAttr> m_pLineAndTextAttr = makeOwner<LineAndTextAttr>();  // each class stores it as its own field

 private:
  ElementId asParameterOfFont(ElementId id) const;  // invalid for one that is not about texts
  bool holds(ElementId id, const ParameterValue& value) const;
};
