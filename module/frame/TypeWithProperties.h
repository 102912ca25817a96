#pragma once
#include "Tarvek/Checks.h"
#include "TolvaneDB/ElementType.h"
#include "frame/TypeKind.h"
#include "frame/TypeProperty.h"

// Base of the element types of stairs, ramps and railings. A type declares its fields with their defaults and one table
// of properties; storing, setters, checks, parameters and references to other elements follow from the table here.
class TypeWithProperties : public ElementType {
 public:
  using ElementType::ElementType;

  Atom getParameterAtom(std::int64_t parameter) const { return {AtomKind::parameter, getId(), parameter}; }

  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  ElementId getCategoryId() const override { return getKind().category; }
  RejectedViewRules getRejectedViewRules() const override;
  void getFamilyNameAndPartitionType(AString& name, int* partitionType,
                                     TransferStandardsOptions* options) const override;
  int getCreateInstanceCommand(const ADocument* document, Owner<InstancePreparer>& preparer) const override;
  void dumpElem(ADumpContext& context) const override;

 protected:
  virtual const TypeProperties& getProperties() const = 0;
  virtual const TypeKind& getKind() const = 0;
  // Under which the host lists the type, with a number for what may be transferred between documents.
  struct Family {
    ResourceId name;
    int partition = 22;
  };
  virtual std::optional<Family> getFamily() const = 0;

  // The plain setter of a field: compares, announces, assigns and touches the atom of its parameter.
  template <class V>
  void put(V& field, std::type_identity_t<V> value) {
    setField(field, value, AtomKind::parameter, propertyOf(&field).parameter.asInteger64());
  }
  // The public setter of a field: the checks of its property, then its way to store the value.
  template <class V>
  Err set(const FunctionId& operation, V& field, std::type_identity_t<V> value) {
    return setChecked(operation, propertyOf(&field), detail::toParameterValue(value));
  }

  // -- Values that are kept in the store of parameters. One that is absent or of another kind reads as 0 or no id.
  void addKeptParameters();  // those that the type lacks, with their initial values
  template <class V>
  V getKept(std::int64_t id) const {
    const ParameterValue* value = getParamStore().get(ElementId(id));
    return value && (value->*detail::kindTestOf<V>)() ? detail::fromParameterValue<V>(*value) : V{};
  }
  // Sets the parameter, or adds it; its atom is touched even by an unchanged value.
  template <class V>
  void setKept(std::int64_t id, V value) {
    setKept(ElementId(id), detail::toParameterValue(value));
  }

  void listParams(Arr<ElementId>& ids) const override;
  // The listed properties alone.
  void listProperties(Arr<ElementId>& ids) const;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isParameterModifiableImpl(ElementId id) const override;

  void appendParameterAtoms(Arr<Atom>& atoms, std::initializer_list<std::int64_t> parameters) const;

 private:
  void setKept(ElementId id, const ParameterValue& value);
  void enter(ElementId id, const ParameterValue& value);
  const TypeProperty& propertyOf(const void* field) const;
  Err setChecked(const FunctionId& operation, const TypeProperty& property, const ParameterValue& value);
};
