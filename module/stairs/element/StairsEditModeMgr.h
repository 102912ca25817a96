#pragma once
#include "stairs/multistory/ConnectLevelsEditModeMgr.h"

class StairsElement;

// The mode in which one stairs is created or edited; one a document.
class StairsEditModeMgr : public ConnectLevelsEditModeMgr {
  RUNTIME_CLASS(StairsEditModeMgr, ConnectLevelsEditModeMgr)
 public:
  int getInfoType() const override { return AppInfoType::stairsEditMode; }
  void leaveAfterLoad() override;

  const AString& getTransactionGroupName() const { return m_transactionGroupName; }
  void setTransactionGroupName(const AString& name);
  bool getIsCreatingStairs() const { return m_isCreatingStairs; }
  // Railing paths without a railing when the mode was entered; -1 = not counted.
  void setNumOfBdriesNoRailing(int count);
  bool getIsPickingLevels() const { return m_isPickingLevels; }
  void setIsPickingLevels(bool picking) { m_isPickingLevels = picking; }

  // Each enters the mode, in a transaction of its own, and answers the stairs, or the invalid id when the document
  // stays as it was. A new stairs takes as many risers as its type needs. Strict: an unresolved error throws.
  ElementId startEditing(ADocument* document, ElementId stairsTypeId, ElementId baseLevelId, ElementId topLevelId,
                         const AString& transactionName, bool strict, bool plainStart);
  ElementId startEditing(ADocument* document, ElementId baseLevelId, ElementId topLevelId,
                         const AString& transactionName, bool strict, bool plainStart);
  ElementId startEditing(ADocument* document, ElementId baseLevelId, double height, const AString& transactionName,
                         bool strict, bool plainStart);
  ElementId startEditing(ADocument* document, ElementId stairsId, const AString& transactionName, bool strict,
                         bool plainStart);
  // The step that they share, in the open transaction. A failure rolls that transaction back.
  Err startEditing(ADocument* document, ElementId stairsId, bool isCreating, const AString& transactionName,
                   bool plainStart);

  // Closes the mode: 0 when it ended, was cancelled (a new stairs without components) or deleted its stairs (an old one
  // without). Otherwise nothing has changed and the mode is still open.
  static Err finish(ADocument* document, FinishEditingOptions& options);
  FinishMethod getFinishMethod() const override { return &finish; }
  void killEditMode(ADocument* document) { cancel(document); }

  // Runs, landings and supports that are made in the mode join the edited stairs.
  void onElementSetTransient(ElementId id, ADocument* document) override;
  void onElementAddition(ElementId id, ADocument* document) override;  // and so do dimensions and reference planes
  // The edited stairs, its members and their sketches.
  bool isElementModifiable(const ElemRecAccess& record, bool check) const override;
  // The dimensions and reference planes of a stairs are seen only while it is edited.
  bool quickRejectElementVisibilityByEditMode(const ElemRecAccess& record) const override;
  // Inside are the parts of the edited stairs or, while the user picks levels, those that he may pick.
  bool isOutOfModeElement(const Element& element) const override;

  bool canAddConnectedLevel(const Element* element) const override;
  bool canRemoveConnectedLevel(const Element* element) const override;

 private:
  ElementId startCreating(ADocument& document, ElementId stairsTypeId, ElementId baseLevelId, ElementId topLevelId,
                          double height, const AString& transactionName, bool plainStart);
  Err postEndEditing(ADocument& document);
  Err deleteEditingStairsAndFinish(ADocument& document, FinishEditingOptions& options);

  // How far the components of a stairs reach past its ends, or fall short of them when negative.
  struct Overhang {
    static constexpr bool storedAsNumbers = true;
    double atBottom = 0, atTop = 0;
    bool operator==(const Overhang&) const = default;
  };
  static Overhang findOverhang(const StairsElement& stairs);

  AString m_transactionGroupName;
  Overhang m_overhangBefore;  // when the mode was entered
  int m_numOfBdriesNoRailing = -1;
  bool m_isCreatingStairs = false;
  bool m_isPickingLevels = false;  // not stored
};

const StairsEditModeMgr* getStairsEditModeMgr(const ADocument* document);
StairsEditModeMgr* getStairsEditModeMgrForWrite(ADocument* document);  // made when missing

// Whether this is the stairs that is open in the edit mode.
bool isStairsInEditing(const ADocument* document, ElementId stairsId);
void addElementToStairsGroup(ADocument* document, StairsElement* stairs, const Element* element);
