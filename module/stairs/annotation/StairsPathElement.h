#pragma once
#include "Tarvek/HostOrLinkElementId.h"
#include "TolvaneDB/ElementType.h"
#include "frame/StairsEnumerations.h"

class FunctionId;
class StairsGeomAccessor;
class StairsPathType;

// The walking line of one stairs in one plan, with its arrow and its texts. It keeps no geometry: each drawing follows
// the stairs as it is. It dies with the stairs, its type and its view. Lengths are in feet.
class StairsPathElement : public Element {
  RUNTIME_CLASS(StairsPathElement, Element)
 public:
  StairsPathElement();
  StairsPathElement(const ControlledDocAccess& access, const HostOrLinkElementId& stairsId, ElementId typeId,
                    ElementId viewId);

  // -- Creation (StairsPathCreation.cpp). A stairs has at most one path in a plan.
  static StairsPathElement* create(ADocument* document, const HostOrLinkElementId& stairsId, ElementId typeId,
                                   ElementId planViewId, bool isDummy = false, bool isTransient = false);
  // One in each plan that shows the stairs and has none.
  static ElementIdSet createStairsPathElements(ADocument* document, const HostOrLinkElementId& stairsId,
                                               ElementId typeId);
  static Arr<StairsPathElement*> createOnMultistoryStairs(ADocument* document,
                                                          const HostOrLinkElementId& multistoryStairsId,
                                                          ElementId typeId);
  static bool canAddStairPathsOnStairs(const ADocument* document, const HostOrLinkElementId& stairsId);
  static bool canCreateOnMultistoryStairs(const ADocument* document, const HostOrLinkElementId& multistoryStairsId);
  static bool doesntExistStairPathOnStairsInView(const ADocument* document, const HostOrLinkElementId& stairsId,
                                                 ElementId viewId);
  static bool isStairsVisibleInView(const ADocument* document, const HostOrLinkElementId& stairsId, ElementId viewId);
  static bool isValidStairsId(const ADocument* document, const HostOrLinkElementId& stairsId);
  static bool isValidMultistoryStairsId(const ADocument* document, const HostOrLinkElementId& multistoryStairsId);
  static bool isValidPlanViewId(const ADocument* document, ElementId viewId);
  static bool isValidStairsPathTypeId(const ADocument* document, ElementId typeId);
  static RejectedViewRules getAcceptableViewTypes();
  // Of that stairs in all plans, by ascending id.
  static Arr<StairsPathElement*> findPathsOfStairs(const ADocument& document, const HostOrLinkElementId& stairsId);

  // -- Its stairs and its type
  HostOrLinkElementId getStairsLinkElementId() const { return m_stairsLinkElementId; }
  ElementId getStairsHostElementId() const { return isLinked() ? invalidElementId : getLocalStairsId(); }
  ElementId getStairsLinkInstanceId() const { return isLinked() ? getLocalStairsId() : invalidElementId; }
  ElementId getLocalStairsId() const { return m_stairsLinkElementId.id; }  // the stairs, or the link that holds it
  // Unchecked: for what hands paths over from one stairs to another.
  void setStairsLinkElementId(const HostOrLinkElementId& id) { setField(m_stairsLinkElementId, id, AtomKind::element); }
  Owner<StairsGeomAccessor> getStairsGeomAccessor() const;
  const StairsPathType* getType() const;
  bool isAutomaticUpOrDownDirection() const;  // false without a type

  // -- The line, sideways from the path of each run. An offset fits while the line crosses every riser.
  double getStairsPathOffset() const { return m_stairsPathOffset; }
  bool isValidStairsPathOffset(double offset) const;
  void setStairsPathOffset(double stairsPathOffset);

  // -- Texts. One that is hidden cannot be changed; only the automatic direction has a down text.
  bool getShowUpText() const { return m_showUpText; }
  bool getShowDownText() const { return m_showDownText; }
  AString getUpText() const { return m_upText; }
  AString getDownText() const { return m_downText; }
  XYZ getUpTextOffset() const { return m_upTextOffset; }
  XYZ getDownTextOffset() const { return m_downTextOffset; }
  TextOrientation::Enum getTextOrientation() const { return m_textOrientation; }
  void setShowUpText(bool show);
  void setShowDownText(bool show);
  void setUpText(const AString& text);
  void setDownText(const AString& text);
  void setUpTextOffset(const XYZ& offset);
  void setDownTextOffset(const XYZ& offset);
  void setTextOrientation(TextOrientation::Enum textOrientation);

  // -- What the host asks
  ElementId getCategoryId() const override;
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void addInstParamIdsToMatch(Arr<ElementId>& ids) const override { listParams(ids); }
  int overloadedGetCreateSimilarCommand(const ADocument* document, ElementId typeId,
                                        Owner<InstancePreparer>& preparer) const override;
  Err movePick(const XYZ& vector, const Pick& pick, Arr<Atom>* atoms) override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  RegenHelper* getRegenHelper() override;

 protected:
  ElementId getTypeId_() const override { return m_typeId; }
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
  Err changeTypeIdImpl(ElementId typeId, ElementId*, bool) override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isParameterModifiableImpl(ElementId id) const override;

 private:
  bool isLinked() const { return m_stairsLinkElementId.isLinked(); }
  bool isStairsBeingEdited() const;
  void checkHasUpText(const FunctionId& operation) const;
  void checkIsAutomatic(const FunctionId& operation) const;
  void checkHasDownText(const FunctionId& operation) const;

  XYZ m_upTextOffset, m_downTextOffset;
  double m_stairsPathOffset = 0;
  HostOrLinkElementId m_stairsLinkElementId;
  ElementId m_typeId;
  TextOrientation::Enum m_textOrientation = TextOrientation::Horizontal;
  bool m_showUpText = true, m_showDownText = true;
  AString m_upText, m_downText;
};
