#pragma once
#include "Tarvek/RuntimeClass.h"
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/ParamDef.h"

// Definitions of parameters that name an element, and whose choices therefore come from the document.

// The entries of a drop-down list, in their order.
class ComboChoiceList {
 public:
  void clear() { m_ids.clear(); }
  void add(ElementId id) { m_ids.append(id); }
  const Arr<ElementId>& getIds() const { return m_ids; }

 private:
  Arr<ElementId> m_ids;
};

// The user picks from a list.
class ParamDefCombo : public ParamDef {
  RUNTIME_RECORD(ParamDefCombo, NoBase)
 public:
  virtual void getChoiceList(const ADocument* document, const Arr<ElementId>* edited, ComboChoiceList* list) const = 0;
  // False when the id is no choice.
  virtual bool getChoiceText(const ControlledConstDocAccess& access, ElementId id, AString* text) const = 0;

 protected:
  explicit ParamDefCombo(ElementId id = invalidElementId) : ParamDef(id, ParamStorageType::ElementId) {}
};

// The user sees a name, and browses for another or types it.
class ParamDefBrowseEdit : public ParamDef {
  RUNTIME_RECORD(ParamDefBrowseEdit, NoBase)
 public:
  bool getAllowEdit() const { return m_allowEdit; }
  void setAllowEdit(bool allow) { m_allowEdit = allow; }

  virtual void formatStringImpl(const ControlledConstDocAccess& access, ElementId value, AString* text) const = 0;
  // False for a text that names nothing; the message, if one is wanted, may say why.
  virtual bool scanStringImpl(const ControlledConstDocAccess& access, const AString& text, ElementId* value,
                              AString* message) const = 0;

 protected:
  explicit ParamDefBrowseEdit(ElementId id = invalidElementId) : ParamDef(id, ParamStorageType::ElementId) {}

 private:
  bool m_allowEdit = true;
};
