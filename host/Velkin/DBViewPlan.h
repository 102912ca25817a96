#pragma once
#include "Velkin/DBView.h"

// Where an element lies for a plan.
enum class ViewCondition { NotShown = 0, Above = 1, BelowPrimaryRange = 2, BelowCutPlane = 3, Cut = 4 };

// Heights of a plan above its level, in feet.
struct PlanViewRange {
  RUNTIME_CLASS(PlanViewRange, NoBase)
 public:
  double topClip = 7.5, cutPlane = 4;
  double bottom = 0;  // of the primary range
  double depth = -4;  // nothing below is seen
  bool operator==(const PlanViewRange&) const = default;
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
  // Above the origin.
  double getLevelElevation_() const;
  double getCutPlaneElev_() const { return getLevelElevation_() + m_range.cutPlane; }
  double getTopClipElev_() const { return getLevelElevation_() + m_range.topClip; }
  Plane getCutPlane() const;  // its normal points up
  ElementId getUnderlayBaseLevel() const { return getAssocLevelId(); }
  // By the height of its base representation. The range holds for the whole plan: there are no plan regions.
  ViewCondition getViewCondition(const Element& element) const;

  Owner<GenericCutterBase> getCutter() const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;

 protected:
  XYZ getOrigin() const override { return {0, 0, getLevelElevation_()}; }
  bool isInRange(const Element& element) const override;

 private:
  PlanViewRange m_range;
};

ElementIdSet getViewsForLevel(const ADocument& document, ElementId levelId);

// The sketch plane that lies on the level of the view, made at the first request; invalid for a view without a level.
ElementId getCurSketchPlaneIdInEnv(ADocument* document, const DBView& view);
