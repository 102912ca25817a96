#pragma once
#include "stairs/multistory/ConnectLevelsEditModeMgr.h"

class MultistoryStairs;

// The two edit modes of a multistory stairs. Each start, end and cancel makes its own transaction; all between a start
// and its end is one entry of undo. A failed start leaves the document as it was, a failed end leaves the mode open.

// The user picks the levels that the stairs serves; the members follow at the end.
class MultistoryStairsConnectedLevelsEditModeMgr : public ConnectLevelsEditModeMgr {
  RUNTIME_CLASS(MultistoryStairsConnectedLevelsEditModeMgr, ConnectLevelsEditModeMgr)
 public:
  int getInfoType() const override { return AppInfoType::connectedLevels; }
  // One choice for all documents.
  static bool getAlignWithFirstRiser() { return s_alignWithFirstRiser; }
  static void setAlignWithFirstRiser(bool align) { s_alignWithFirstRiser = align; }

  // With a multistory stairs, or with a stairs of which one is made.
  static Err startEditing(ADocument* document, ElementId id, int startOption);
  static Err endEditing(ADocument* document);
  static Err cancelEditing(ADocument* document);

  MultistoryStairs* getMultistoryStairs() const;
  void syncData();  // takes the levels of the edited element
  const ElementIdSet& getExcludedLevels() const { return m_excludedBaseLevels; }
  void setExcludedLevels(const ElementIdSet& levels);
  void addConnectedLevels(const ElementIdSet& levels) override;
  bool canAddConnectedLevel(const Element* element) const override;
  bool canRemoveConnectedLevel(const Element* element) const override;

 private:
  Err applyLevels(ADocument& document);

  inline static bool s_alignWithFirstRiser = false;
  ElementIdSet m_excludedBaseLevels;
};

// The user picks the members that get or lose their level landings.
class MultistoryStairsLevelLandingsEditModeMgr : public EditModeMgr {
  RUNTIME_CLASS(MultistoryStairsLevelLandingsEditModeMgr, EditModeMgr)
 public:
  int getInfoType() const override { return AppInfoType::levelLandings; }
  // What picking a member does; one value for all documents.
  enum EditorType { NoPicking = 0, AddLandings = 1, RemoveLandings = 2 };
  static EditorType getEditorType() { return s_editorType; }
  static void setEditorType(EditorType type) { s_editorType = type; }

  static Err startEditing(ADocument* document, ElementId multistoryStairsId, int startOption);
  static Err endEditing(ADocument* document);
  static Err cancelEditing(ADocument* document);

  // Each in a transaction of its own.
  static void addLevelLandings(ADocument* document, const ElementIdSet& stairsIds);
  static void removeLevelLandings(ADocument* document, const ElementIdSet& stairsIds);
  bool allowElementInMultistoryStairsLevelLandingsEditMode(const ADocument* document, const Element* element) const;
  bool isOutOfModeElement(const Element& element) const override;

 private:
  inline static EditorType s_editorType = NoPicking;
};

// The write forms make the mode when the document has none.
const MultistoryStairsConnectedLevelsEditModeMgr* getMultistoryStairsConnectedLevelsEditModeMgr(
    const ADocument* document);
MultistoryStairsConnectedLevelsEditModeMgr* getMultistoryStairsConnectedLevelsEditModeMgrForWrite(ADocument* document);
const MultistoryStairsLevelLandingsEditModeMgr* getMultistoryStairsLevelLandingsEditModeMgr(const ADocument* document);
MultistoryStairsLevelLandingsEditModeMgr* getMultistoryStairsLevelLandingsEditModeMgrForWrite(ADocument* document);

// Whether its levels are being picked.
bool isMultistoryStairsInEditing(const ADocument* document, ElementId multistoryStairsId);
