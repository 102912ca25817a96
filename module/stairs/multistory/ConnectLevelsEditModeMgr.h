#pragma once
#include "Tarvek/Set.h"
#include "TolvaneDB/EditModeMgr.h"

// An edit mode in which the user connects levels to a stairs.
class ConnectLevelsEditModeMgr : public EditModeMgr {
  RUNTIME_CLASS(ConnectLevelsEditModeMgr, EditModeMgr)
 public:
  // What picking a level does; one value for all modes of all documents.
  enum EditorType { NoPicking = 0, AddLevels = 1, RemoveLevels = 2 };
  static EditorType getEditorType() { return s_editorType; }
  static void setEditorType(EditorType type) { s_editorType = type; }

  const ElementIdSet& getConnectedLevels() const { return m_connectedLevels; }
  void setConnectedLevels(const ElementIdSet& levels);
  virtual void addConnectedLevels(const ElementIdSet& levels);
  virtual void removeConnectedLevels(const ElementIdSet& levels);
  virtual bool canAddConnectedLevel(const Element* element) const = 0;
  virtual bool canRemoveConnectedLevel(const Element* element) const = 0;
  bool isOutOfModeElement(const Element& element) const override;

 private:
  inline static EditorType s_editorType = NoPicking;

  ElementIdSet m_connectedLevels;
};
