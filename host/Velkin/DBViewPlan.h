#pragma once
#include "Tarvek/Outline.h"
#include "Velkin/DBView.h"

// Where an element lies for a plan.
enum class ViewCondition { NotShown = 0, Above = 1, BelowPrimaryRange = 2, BelowCutPlane = 3, Cut = 4 };

// Heights of a plan above its level, in feet.
struct PlanViewRange {
  RUNTIME_RECORD(PlanViewRange, NoBase)
 public:
  double topClip = 7.5, cutPlane = 4;
  double bottom = 0;  // of the primary range
  double depth = -4;  // nothing below is seen
  bool operator==(const PlanViewRange&) const = default;
};

// How one range of a plan meets an element. Elevations are above the origin.
struct PlanCut {
  ViewCondition condition;
  double cutElevation, topClip;
};

// A rectangle of one plan in which another range holds, for the elements that ask. It dies with the plan.
class PlanRegion : public Element {
  RUNTIME_CLASS(PlanRegion, Element)
 public:
  PlanRegion() = default;
  PlanRegion(const Element& plan, const Outline& area, const PlanViewRange& range);

  const PlanViewRange& getViewRange() const { return m_range; }
  void setViewRange(const PlanViewRange& range) { setField(m_range, range, AtomKind::element); }
  bool overlaps(const Outline& box) const;  // seen from above

 private:
  Outline m_area;  // its heights mean nothing
  PlanViewRange m_range;
};

// The view of a level from above, or of its ceiling from below. It follows the level and dies with it.
class DBViewPlan : public DBView {
  RUNTIME_CLASS(DBViewPlan, DBView)
 public:
  DBViewPlan() = default;
  DBViewPlan(const ControlledDocAccess& access, ElementId levelId, DBViewKind kind = DBViewKind::FloorPlan);
  // A floor plan in the document; null without such a level. The type may be invalid.
  static DBViewPlan* createDeprecated(ADocument* document, ElementId typeId, ElementId levelId);

  const PlanViewRange& getViewRange() const { return m_range; }
  void setViewRange(const PlanViewRange& range) { setField(m_range, range, AtomKind::element); }
  PlanRegion* addPlanRegion(const Outline& area, const PlanViewRange& range);  // null when the document refuses it
  // Above the origin.
  double getLevelElevation_() const { return getOrigin().z; }
  double getCutPlaneElev_() const { return getLevelElevation_() + m_range.cutPlane; }
  double getTopClipElev_() const { return getLevelElevation_() + m_range.topClip; }
  Plane getCutPlane() const;  // its normal points up
  ElementId getUnderlayBaseLevel() const { return getAssocLevelId(); }
  // By the box of its base representation, in the plan's own range. The list gets the same for each region that the
  // element reaches into.
  ViewCondition getViewCondition(const Element& element, Arr<PlanCut>* regions = nullptr) const;
  virtual Arr<PlanViewRange> getRangesOfRegionsOver(const Outline& box) const;

  Owner<GenericCutterBase> getCutter() const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;

 protected:
  XYZ getOrigin() const override;
  bool isInRange(const Element& element) const override;

 private:
  ViewCondition getConditionIn(const PlanViewRange& range, const Outline& box) const;

  PlanViewRange m_range;
};

ElementIdSet getViewsForLevel(const ADocument& document, ElementId levelId);

// The sketch plane that lies on the level of the view, made at the first request; invalid for a view without a level.
ElementId getCurSketchPlaneIdInEnv(ADocument* document, const DBView& view);
