#pragma once
#include "TolvaneDB/ElementType.h"

class GenericCutterBase;
class Plane;
struct Trf;

enum class DBViewKind { FloorPlan = 1, CeilingPlan = 2, Section = 3, ThreeD = 4 };
enum class DetailLevel { Coarse = 1, Medium = 2, Fine = 3 };

// What a view is to draw in place of an element's own; invalid ids override nothing. Views only keep these.
struct OverrideGraphicSettings {
  RUNTIME_RECORD(OverrideGraphicSettings, NoBase)
 public:
  ElementId cutPatternId, materialId;
  bool operator==(const OverrideGraphicSettings&) const = default;
};

// What views of one family share.
class DBViewType : public ElementType {
  RUNTIME_CLASS(DBViewType, ElementType)
 public:
  static constexpr int floorPlanFamily = 109;

  DBViewType() = default;
  DBViewType(const ControlledDocAccess& access, int family) : ElementType(access), m_family(family) {}
  // The oldest type of the family; where there is none, a new one or the invalid id.
  static ElementId getDefDBViewTypeId(ADocument* document, int family, bool create);

  // Of the cut faces in coarse 3D views; invalid: each keeps its own.
  ElementId getPocheMatId_() const { return m_pocheMaterialId; }
  void setPocheMatId(ElementId id) { setField(m_pocheMaterialId, id, AtomKind::element); }

 private:
  int m_family = 0;
  ElementId m_pocheMaterialId;
};

// A picture of the building: what it shows, how it looks and at which scale. It keeps no graphics: they are made at
// each request, which changes nothing in the document.
class DBView : public Element {
  RUNTIME_CLASS(DBView, Element)
 public:
  DBView() = default;
  // Two unit vectors at a right angle, as they lie on the paper. The default is a view from above.
  DBView(const ControlledDocAccess& access, DBViewKind kind, const XYZ& right = {1, 0, 0}, const XYZ& up = {0, 1, 0});

  DBViewKind getKind() const { return m_kind; }
  void getViewDirections(XYZ& right, XYZ& up, XYZ& view) const;  // view: towards the eye
  XYZ getLookingDirection() const { return vecCross(m_up, m_right); }
  Plane getProjectionPlane() const;                 // with those three as its axes
  double getViewScale_() const { return m_scale; }  // paper / model
  void setViewScale(double scale) { setField(m_scale, scale, AtomKind::element); }
  static double getDefaultViewScale(const ADocument* document);
  double convertPixelSizeIntoPhisical(double pixels) const;  // into feet of the model
  DetailLevel getViewDetailLevel(ElementId /*category*/ = invalidElementId) const { return m_detailLevel; }
  void setViewDetailLevel(DetailLevel level) { setField(m_detailLevel, level, AtomKind::element); }
  const DBViewType* getDBViewType() const { return getOther<DBViewType>(m_typeId); }
  // A dependent view also shows the annotations of its primary view. Invalid: it depends on none.
  ElementId getPrimaryViewId() const { return m_primaryViewId; }
  void setPrimaryViewId(ElementId id) { setField(m_primaryViewId, id, AtomKind::element); }
  ElementId getViewPhaseId() const { return m_phaseId; }
  void setViewPhaseId(ElementId id) { setField(m_phaseId, id, AtomKind::element); }
  // For all elements that have this status in the phase of the view.
  OverrideGraphicSettings getPhaseOverrides(PhaseStatus status) const;
  void setPhaseOverrides(PhaseStatus status, const OverrideGraphicSettings& settings);

  // -- What it shows
  virtual Owner<GenericCutterBase> getCutter() const;  // none: all is seen
  bool isCategoryHidden_(ElementId category) const { return m_hiddenCategories.contains(category); }
  void setCategoryHidden(ElementId category, bool hidden) { setHidden(m_hiddenCategories, category, hidden); }
  // False for what is missing, unplaced, cut away, hidden by itself or its category, or belongs to another view.
  bool isElementVisible(ElementId id) const;
  bool isElementHidden(ElementId id) const { return m_hiddenElements.contains(id); }  // by itself
  void setElementHidden(ElementId id, bool hidden) { setHidden(m_hiddenElements, id, hidden); }
  // The style in which this view draws all of an element; invalid: in its own styles.
  ElementId getStyleOverride(ElementId id) const;
  void setStyleOverride(ElementId id, ElementId style);

  // -- Drawing. An element makes its own graphics for the view, cut as it likes; else its base representation is cut.
  // One node for each element that is shown, in the order of their ids, after all have been tweaked.
  Owner<GRep> draw() const;
  // Null for an element that is not shown. While the view is drawn, the graphics that go into the picture.
  std::shared_ptr<GRep> getGRep_Impl(ElementId id) const;

  // It forgets what it hid of elements that are deleted.
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 protected:
  // A view that looks along the direction with the vertical upright, or with north up when it looks down.
  DBView(const ControlledDocAccess& access, const XYZ& lookingAlong, DBViewKind kind);
  void lookAs(const DBView& other, const Trf& trf);  // takes its kind, scale and detail, and its directions turned
  virtual XYZ getOrigin() const { return {}; }
  virtual bool isInRange(const Element&) const { return true; }
  virtual bool isCutAway(const Element&) const { return false; }  // as a whole
  ElementId getTypeId_() const override { return m_typeId; }
  bool isValidTypeImpl(const ARuntimeClass* type) const override { return type == DBViewType::s_GetARunTimeClass(); }
  Err changeTypeIdImpl(ElementId id, ElementId*, bool) override;

 private:
  struct Drawing {
    bool hasUnplacedGroups;  // without one no element is asked for its own, which looks at all groups
    std::map<ElementId, std::shared_ptr<GRep>> graphics = {};
  };
  void setHidden(ElementIdSet& ids, ElementId id, bool hidden);
  bool shows(const Element& element) const;
  Owner<GRep> generateGRepOf(const Element& element) const;

  DBViewKind m_kind = DBViewKind::FloorPlan;
  XYZ m_right{1, 0, 0}, m_up{0, 1, 0};
  double m_scale = 1. / 96;
  DetailLevel m_detailLevel = DetailLevel::Medium;
  ElementId m_typeId, m_primaryViewId, m_phaseId;
  ElementIdSet m_hiddenElements, m_hiddenCategories;
  crs::Map<ElementId, ElementId> m_styleOverrides;
  crs::Map<int, OverrideGraphicSettings> m_phaseOverrides;  // by status
  mutable Drawing* m_drawing = nullptr;                     // while it is drawn
};

ElementIdSet getAllDBViews(const ADocument& document);
