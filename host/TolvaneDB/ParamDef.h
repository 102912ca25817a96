#pragma once
#include <algorithm>
#include <array>
#include <limits>
#include <optional>

#include "Tarvek/Arr.h"
#include "Tarvek/EnumNames.h"
#include "Tarvek/SpecTypeId.h"

class Element;
class ParameterValue;

struct ParamStorageType {
  enum Enum { Integer = 1, Double = 2, String = 3, ElementId = 4 };
};

// The definition of one built-in parameter: what kind of value it has and which values an editor may enter. Elements
// check their own rules besides.
class ParamDef {
 public:
  virtual ~ParamDef() = default;
  ParamDef(const ParamDef&) = delete;

  ElementId getId() const { return m_id; }
  ParamStorageType::Enum getStorageType_() const { return m_storageType; }
  bool isReadOnly() const { return m_isReadOnly; }
  void setReadOnly(bool readOnly) { m_isReadOnly = readOnly; }
  // Whether an editor may enter the value.
  bool allows(const ParameterValue& value) const;
  // Whether an editor lets the user pick the element. Where that takes a class of a higher library, it stands there.
  virtual bool offers(const Element&) const { return true; }

 protected:
  ParamDef(ElementId id, ParamStorageType::Enum storageType) : m_id(id), m_storageType(storageType) {}
  // The value has the right kind.
  virtual bool allowsImpl(const ParameterValue&) const { return true; }

 private:
  ElementId m_id;
  ParamStorageType::Enum m_storageType;
  bool m_isReadOnly = false;
};

struct AllowedValues {
  enum Enum { NotNegative = 0, Any = 1, Positive = 2 };
};

class ParamDefValue : public ParamDef {
 public:
  ParamDefValue(ElementId id, AnvexTypeId spec, int allowed, bool = false)
      : ParamDef(id, ParamStorageType::Double), m_spec(spec), m_allowed(static_cast<AllowedValues::Enum>(allowed)) {}
  AnvexTypeId getSpec() const { return m_spec; }
  AllowedValues::Enum getAllowedValues() const { return m_allowed; }

 protected:
  bool allowsImpl(const ParameterValue& value) const override;

 private:
  AnvexTypeId m_spec;
  AllowedValues::Enum m_allowed;
};

class ParamDefInt : public ParamDef {
 public:
  ParamDefInt(ElementId id, int lowest, int highest)
      : ParamDef(id, ParamStorageType::Integer), m_lowest(lowest), m_highest(highest) {}

 protected:
  bool allowsImpl(const ParameterValue& value) const override;

 private:
  int m_lowest, m_highest;
};

struct ParamDefYesNo : ParamDefInt {
  explicit ParamDefYesNo(ElementId id, ElementId = invalidElementId, bool = false) : ParamDefInt(id, 0, 1) {}
};

struct ParamDefString : ParamDef {
  explicit ParamDefString(ElementId id, bool = true) : ParamDef(id, ParamStorageType::String) {}
};
struct ParamDefFont : ParamDef {
  explicit ParamDefFont(ElementId id) : ParamDef(id, ParamStorageType::String) {}
};
// Opens a dialog; its value is only shown.
struct ParamDefButton : ParamDef {
  explicit ParamDefButton(ElementId id) : ParamDef(id, ParamStorageType::String) {}
};
struct ParamDefTextType : ParamDef {
  explicit ParamDefTextType(ElementId id) : ParamDef(id, ParamStorageType::ElementId) {}
  bool offers(const Element& element) const override;
};
struct ParamDefMaterialBrowse : ParamDef {
  explicit ParamDefMaterialBrowse(ElementId id, int = 0, unsigned = 0xFFFFFFFF)
      : ParamDef(id, ParamStorageType::ElementId) {}
  bool offers(const Element& element) const override;
};

class ParamDefLevel : public ParamDef {
 public:
  explicit ParamDefLevel(ElementId id) : ParamDef(id, ParamStorageType::ElementId) {}
  // Offers "no level" under this caption.
  void setNoneChoice(const ResourceId& caption, std::int64_t value = -1);
  const AString& getNoneCaption() const { return m_noneCaption; }
  std::int64_t getNoneValue() const { return m_noneValue; }
  // A text that takes the name of a level; without one a level is offered under its name.
  void setNameFormat(const ResourceId& format) { m_nameFormat = format; }
  AString getCaptionOf(const AString& levelName) const;
  bool offers(const Element& element) const override;

 private:
  AString m_noneCaption;
  std::int64_t m_noneValue = -1;
  std::optional<ResourceId> m_nameFormat;
};

class ParamDefProfileFamily : public ParamDef {
 public:
  enum Usage { Rail = 6, Nosing = 7, Tread = 11, Riser = 12, Stringer = 13 };
  ParamDefProfileFamily(ElementId id, const ResourceId& noneChoice, bool, int usage);
  const AString& getNoneCaption() const { return m_noneCaption; }
  Usage getUsage() const { return m_usage; }
  bool offers(const Element& element) const override;

 private:
  AString m_noneCaption;
  Usage m_usage;
};

// Whole numbers by parameter id that travel with a choice.
class ParamDefComboNestedParams {
 public:
  void addParamInt(ElementId id, int value) { m_values.append({id, value}); }
  const Arr<std::pair<ElementId, int>>& getValues() const { return m_values; }

 private:
  Arr<std::pair<ElementId, int>> m_values;
};

// A fixed list of choices, each a whole number with its text.
class ParamDefComboStatic : public ParamDef {
 public:
  struct Choice {
    int value;
    AString text;
    ParamDefComboNestedParams nested;
  };

  explicit ParamDefComboStatic(ElementId id) : ParamDef(id, ParamStorageType::Integer) {}
  void setEnumVersion(const std::array<int, 3>& version) { m_enumVersion = version; }
  const std::array<int, 3>& getEnumVersion() const { return m_enumVersion; }
  void addImpl(int value, const ResourceId& text, ParamDefComboNestedParams nested = {});
  const Arr<Choice>& getChoices() const { return m_choices; }

 protected:
  bool allowsImpl(const ParameterValue& value) const override;

 private:
  std::array<int, 3> m_enumVersion{};
  Arr<Choice> m_choices;
};

// The choices of an enumeration: its members that have a text, in ascending order of their values.
template <class E>
Owner<ParamDef> makeEnumParamDef(ElementId id) {
  auto definition = makeOwner<ParamDefComboStatic>(id);
  definition->setEnumVersion({1, 0, 0});
  std::vector<EnumMember> members(std::begin(E::members), std::end(E::members));
  std::sort(members.begin(), members.end(), [](const auto& a, const auto& b) { return a.value < b.value; });
  for (const EnumMember& member : members)
    if (member.hasText) {
      const std::string name = Enum::textName<E>(member);
      definition->addImpl(member.value, {name.c_str(), Enum::textNumber<E>(member)});
    }
  return definition;
}
