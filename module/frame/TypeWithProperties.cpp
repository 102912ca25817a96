/*
 * Answers for the parameters, setters and element references of a type out of its table of rows,
 * and hands to ElementType what the table does not cover. A write arrives either with a member,
 * through set, or with a parameter id, through setParameterValueImpl; both find a row and meet in
 * setChecked. The end of the code is the table itself, which finds rows by parameter or by the
 * offset of a field and gives the class its stored fields and definitions.
 */
#include "frame/TypeWithProperties.h"

#include "Tarvek/ADumpContext.h"
#include "Tarvek/StoredObject.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DeletionArgs.h"

// -- Setters

const TypeProperty& TypeWithProperties::propertyOf(const void* field) const {
  // The row is found by the distance of the field from the start of this object, so callers must
  // pass the member itself. The address of a local copy matches no row.
  return getProperties().ofField(static_cast<const char*>(field) - reinterpret_cast<const char*>(this));
}

// The checks return nothing, so only an exception from one of them keeps the value from being
// stored. The row needs a store function: one made from a field alone has none until storedBy or
// enteredBy supplies it, and calling an empty std::function throws.
Err TypeWithProperties::setChecked(const FunctionId& operation, const TypeProperty& property,
                                   const ParameterValue& value) {
  const GivenValue together(*this);
  for (const TypeProperty::Check& check : property.checks) check(checks(operation), *this, value);
  return property.store(*this, value);
}

// -- Parameters

// A parameter is written by the setter of its field, and refusals say so: m_minRunWidth has setMinRunWidth.
static FunctionId setterOf(const TypeWithProperties& type, const TypeProperty& property) {
  // Cuts off the two characters "m_", so field names in the tables need that prefix. A row without
  // a field is reported as setParameterValue.
  std::string name = property.field ? property.field->name.text().substr(2) : "ParameterValue";
  name[0] = static_cast<char>(std::toupper(name[0]));
  const StoredName signature(type.getRuntimeClass_()->getClassName() + ("::set" + name));  // lives for ever
  return {__FILE__, __LINE__, signature.text().c_str()};
}

// Values already in the store survive, so a repeated call changes nothing. Rows marked kept
// without an initial value are passed over; the constructor has to enter those.
void TypeWithProperties::addKeptParameters() {
  for (const TypeProperty& property : getProperties().rows())
    if (property.initial && !getParamStore().get(property.parameter)) enter(property.parameter, *property.initial);
}

void TypeWithProperties::setKept(ElementId id, const ParameterValue& value) {
  if (setParameterValue(id, value) != ErrCode::ok) enter(id, value);
  markAtomTouched(AtomKind::parameter, id);
}

// Booleans and enumerations take the last branch, as toParameterValue has already made integers of
// them.
void TypeWithProperties::enter(ElementId id, const ParameterValue& value) {
  if (value.isDouble())
    addParamDouble(id, value.asDouble());
  else if (value.isElementId())
    addParamElementId(id, value.asElementId());
  else
    addParamInt(id, value.asInteger());
}

void TypeWithProperties::listProperties(Arr<ElementId>& ids) const { getProperties().list(*this, ids); }

void TypeWithProperties::listParams(Arr<ElementId>& ids) const {
  listProperties(ids);
  Arr<ElementId> others;
  ElementType::listParams(others);
  // The base may also list kept parameters. One whose row hides it is dropped here, or it would
  // come back through the base; the count keeps out those listed already.
  for (ElementId id : others)
    if (const TypeProperty* property = getProperties().find(id);
        (!property || !property->isKept) && !std::ranges::count(ids, id))
      ids.append(id);
}

// The base also answers when a row has no read function, as with a kept row without shownAs, or
// when its getter returns an empty optional.
Owner<ParameterValue> TypeWithProperties::getParameterValueImpl(ElementId id) const {
  Owner<ParameterValue> value = getProperties().read(*this, id);
  return value ? std::move(value) : ElementType::getParameterValueImpl(id);
}

Err TypeWithProperties::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const TypeProperty* property = getProperties().find(id);
  if (!property || !property->isAnswered || !property->isRightKind)
    return ElementType::setParameterValueImpl(id, value);
  // For a kept parameter a wrong kind stops here, so the base gets no chance to store it: a row
  // with kept<double>() answers an integer with badArgument.
  if (!(value.*property->isRightKind)())
    return property->isKept ? ErrCode::badArgument : ElementType::setParameterValueImpl(id, value);
  return property->store ? setChecked(setterOf(*this, *property), *property, value)
                         : ElementType::setParameterValueImpl(id, value);
}

// Both must agree. The table can only forbid: for a parameter without a row or condition it says
// yes, and the base decides.
bool TypeWithProperties::isParameterModifiableImpl(ElementId id) const {
  return getProperties().allowsChange(*this, id) && ElementType::isParameterModifiableImpl(id);
}

// -- References

void TypeWithProperties::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                            ElementIdSet* weak) const {
  using Reference = TypeProperty::Reference;
  for (const TypeProperty& property : getProperties().rows()) {
    if (property.reference == Reference::None) continue;
    // The row's accessor wants a mutable element because updateForDeletion assigns through it;
    // here the id is only read.
    const ElementId id = property.id(const_cast<TypeWithProperties&>(*this));
    // A Cleared reference is always weak, a DiesWith one always strong; ClearedButCopied is strong
    // only while copying. Either set may be null, and its ids are then skipped.
    const bool isStrong = property.reference == Reference::DiesWith ||
                          (property.reference == Reference::ClearedButCopied && args.getForCopy());
    if (ElementIdSet* parents = isStrong ? strong : weak; parents && id.isValid()) parents->insert(id);
  }
  ElementType::addDeletionParents(args, strong, sets, weak);
}

void TypeWithProperties::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                           ADocument* document) {
  using Reference = TypeProperty::Reference;
  for (const TypeProperty& property : getProperties().rows()) {
    if (property.reference == Reference::None || property.reference == Reference::DiesWith) continue;
    // The id must stay a reference into this object, since put finds the row by its address.
    // DiesWith rows are left out above, as their field is not to be cleared.
    if (ElementId& id = property.id(*this); id.isValid() && isDeleted(id)) put(id, invalidElementId);
  }
  ElementType::updateForDeletion(args, isDeleted, document);
}

// -- What the host's lists ask

void TypeWithProperties::appendParameterAtoms(Arr<Atom>& atoms, std::initializer_list<std::int64_t> parameters) const {
  for (std::int64_t parameter : parameters) atoms.append(getParameterAtom(parameter));
}

// Stored types are kept out of views of this type, transient ones are not.
RejectedViewRules TypeWithProperties::getRejectedViewRules() const {
  constexpr int viewType = 7;
  RejectedViewRules rules = ElementType::getRejectedViewRules();
  if (rules.viewTypeIsInRange(viewType)) rules.setBit(viewType, !isTransient());
  return rules;
}

void TypeWithProperties::getFamilyNameAndPartitionType(AString& name, int* partitionType,
                                                       TransferStandardsOptions* options) const {
  const std::optional<Family> family = getFamily();
  // Without a family the name and both outputs keep what the caller put there.
  if (!family) return;
  name.loadString(family->name);
  if (partitionType) *partitionType = family->partition;
  if (options) options->isTransferable = true;
}

int TypeWithProperties::getCreateInstanceCommand(const ADocument* document, Owner<InstancePreparer>& preparer) const {
  const TypeKind& kind = getKind();
  // In TypeKinds only landing, support and run have a command: a run type gives 50078 while a
  // stairs is edited. The document is not touched for the other kinds.
  if (kind.placementCommand < 0 || !document->inStairsEditMode())
    return ElementType::getCreateInstanceCommand(document, preparer);
  preparer = makeOwner<InstancePreparer>(kind.group, getId());
  return kind.placementCommand;
}

void TypeWithProperties::dumpElem(ADumpContext& context) const {
  context.print("\n-------------------------------------------------\n");
  ElementType::dumpElem(context);
}

// -- The table

TypeProperties::TypeProperties(const TypeProperties& base, std::initializer_list<TypeProperty> rows)
    : m_rows(base.m_rows), m_numInherited(m_rows.size()) {
  // With 5 base rows and 3 own ones, m_numInherited is 5 and ownRows gives the last 3. It is taken
  // from m_rows.size() before this insert, which relies on m_rows being declared first. As find
  // stops at the first match, a base row wins over an own row for the same parameter.
  m_rows.insert(m_rows.end(), rows);
}

const TypeProperty* TypeProperties::find(ElementId parameter) const {
  const auto at =
      std::find_if(m_rows.begin(), m_rows.end(), [=](const auto& row) { return row.parameter == parameter; });
  return at == m_rows.end() ? nullptr : &*at;
}

const TypeProperty& TypeProperties::ofField(std::ptrdiff_t offset) const {
  const auto at = std::find_if(m_rows.begin(), m_rows.end(),
                               [=](const auto& row) { return row.field && row.field->offset == offset; });
  // A field without a row is a mistake in the type's table, so it is not reported by null as in
  // find.
  if (at == m_rows.end()) fatalAssert(__LINE__, "TypeProperties");
  return *at;
}

std::vector<ADDEntry> TypeProperties::storedFields() const {
  std::vector<ADDEntry> fields;
  for (const TypeProperty& row : ownRows())
    if (row.field) fields.push_back(*row.field);
  // Rows stand in the order of listing, which may differ from that of the members; sorting by
  // offset restores the latter.
  std::ranges::sort(fields, {}, &ADDEntry::offset);
  return fields;
}

void TypeProperties::addDefinitions(ParamTable& table) const {
  for (const TypeProperty& row : ownRows())
    if (row.define) table.addParam(row.define(row.parameter));
}

void TypeProperties::list(const Element& element, Arr<ElementId>& ids) const {
  // A field without a parameter stays out because its constructor gives it a condition that is
  // always false.
  for (const TypeProperty& property : m_rows)
    if (!property.isListed || property.isListed(element)) ids.append(property.parameter);
}

Owner<ParameterValue> TypeProperties::read(const Element& element, ElementId id) const {
  const TypeProperty* property = find(id);
  const auto value = property && property->isAnswered && property->read ? property->read(element) : std::nullopt;
  return value ? makeOwner<ParameterValue>(*value) : Owner<ParameterValue>();
}

std::optional<Err> TypeProperties::write(Element& element, ElementId id, const ParameterValue& value) const {
  const TypeProperty* property = find(id);
  // An empty result means that the table has no answer, which is not an error. Testing store is
  // enough before using isRightKind, as Property sets the two together.
  if (!property || !property->store || !(value.*property->isRightKind)()) return {};
  return property->store(element, value);
}

bool TypeProperties::allowsChange(const Element& element, ElementId id) const {
  const TypeProperty* property = find(id);
  return !property || !property->isModifiable || property->isModifiable(element);
}
