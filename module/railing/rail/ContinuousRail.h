#pragma once
#include <array>
#include <optional>

#include "Sorvik/SweepHelper.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/Element.h"
#include "frame/Categories.h"
#include "frame/RailingEnumerations.h"
#include "railing/rail/ContinuousRailOverrides.h"
#include "railing/rail/ContinuousRailPathHis.h"

class BaseRailing;
class ContinuousRailType;
class CurveLoop;
class FamilyInstance;
class GCurve;
class GGroup;
class Path3d;
class RailPathProviderBase;
struct PartSettings;
struct TypeKind;

// The top rail or a hand rail of a railing: a profile swept along a 3D path that the railing's regeneration builds. The
// solid is its symbol's. While the railing locks it, it has the rail type of the railing's type and no edits of its
// own. Lengths are in feet; an `end` is 0 for the start and 1 for the end of the path.
class ContinuousRail : public Element {
  RUNTIME_CLASS(ContinuousRail, Element)
 public:
  using SupportOverrides = crs::Map<int, ContinuousRailSupportOverride>;

  ContinuousRail();  // for loading
  ~ContinuousRail() override;

  // -- Railing, type and symbol; null when the element is missing
  RailIndex::Enum getRailPos() const;
  ElementId getRailSystemId() const { return m_railSystemId; }
  void setRailSystemId(ElementId id) { changeField(m_railSystemId, id); }
  BaseRailing* getRailing() const;
  const ContinuousRailType* getType() const;
  ContinuousRailType* getTypeFW();
  void setTypeId(ElementId id) { setField(m_typeId, id, AtomKind::type); }
  Err takeTypeFromRailing();  // the rail type that the railing's type has at this place, if any
  ElementId getSymbolId() const { return m_symbolId; }
  void setSymbolId(ElementId id) { changeField(m_symbolId, id); }
  ElementId getMaterialId() const;
  Err getHeight(double* height) const;       // above the railing's path, as the railing's type says
  double getHeightAboveRailingPath() const;  // as its own type says, if that is a hand rail's
  bool isRailVer9HostedOnMultistoryStairs() const;
  bool getEquivalentPicksForAllStories(const Pick& pick, OwnerArr<Pick>* picks, ElementId* symbolId) const;

  // -- Edits by the user. A rail that is not system generated keeps its extensions and its profile.
  bool getSystemGenerated() const { return m_systemGenerated; }
  void setSystemGenerated(bool generated);
  bool isBeingSketched() const;  // by the edit mode for elements of several sketches
  void reset();                  // forgets them all, and the overrides of joins and supports
  PartSettings getSettings() const;

  // -- Path (RailPathAndProfile.cpp). The id of each curve is its tag in the 3D path.
  const RailPathProviderBase* getPathProvider() const { return m_oPathProvider.get(); }
  void acquirePathProvider(Owner<RailPathProviderBase> pathProvider);
  Path3d* getPath3d() const;
  OwnerArr<GCurve> getPath() const;
  OwnerArr<CurveLoop> getRailTopLine() const;  // without the extensions
  double getLength() const { return m_length; }
  void setLength(double length) { changeField(m_length, length); }
  const RailPathIdxesMap& getRailPathIdxesMap() const { return m_railPathIdxesMap; }
  RailPathIdxesMap& getRailPathIdxesMapFW();
  int reserveOrGetRailPathIdx(int pathType, ContinuousRailPathHis::Identifier first,
                              ContinuousRailPathHis::Identifier second, ContinuousRailPathHis::Identifier additional);

  // -- Profile (RailPathAndProfile.cpp): that of its sketch, else of its family symbol, else a square of two inches
  Owner<CurveLoop> getProfileLoop() const;
  bool hasProfileLoop() const;
  const ProfileData& getProfileData() const { return m_profileData; }
  const ProfileData& getProfileData4ContinuousRailSketchHelperUI() const { return m_profileData; }
  ProfileData& getProfileDataFW();
  ElementId getProfileRefPlaneId() const { return m_profileData.profileRefPlaneId; }
  void setProfileRefPlaneId(ElementId id) { changeField(m_profileData.profileRefPlaneId, id); }
  ElementId getProfileSymId() const { return m_profileSymId; }
  void setProfileSymId(ElementId id) { changeField(m_profileSymId, id); }

  // -- Extensions (RailPathAndProfile.cpp). Each lies in the upright plane through its end of the path, or in the level
  // one.
  OwnerArr<GCurve> getStartExtensionPath() const;
  OwnerArr<GCurve> getEndExtensionPath() const;
  ElementId getExtensionSketchPlaneId(int end) const;
  ElementId getExtensionHorizentalSketchPlaneId(int end) const;
  ElementId getExtensionRefPlaneId(int end) const;  // under the upright plane; its origin is the end of the path
  void setExtensionSketchPlaneId(int end, ElementId id);
  void setExtensionHorizentalSketchPlaneId(int end, ElementId id);

  // -- Terminations (RailInstances.cpp). Each instance takes the tag after the counter; an end without one uses its tag
  // up, too.
  Err addTerminations(GGroup& group, int& counter) const;  // on every instance of the stairs
  Err addTerminationsForSubelement(GGroup& group, int& counter, const Trf& placement) const;

  // -- Joins (RailPathAndProfile.cpp). These check their arguments, then answer neutral values and change nothing; see
  // ContinuousRailJoinInfoCell.
  void setStartExtensionPath(const OwnerArr<GCurve>& curves);
  void setEndExtensionPath(const OwnerArr<GCurve>& curves);
  int getRailJoinNumber() const;
  RailJoinOption::Enum getRailJoinOption(int index) const;
  double getFilletRadiusOfRailJoin(int index) const;
  void setRailJoinOption(int index, RailJoinOption::Enum option);
  void setFilletRadiusOfRailJoin(int index, double radius);

  // -- Supports by position, which is their sub-element key too (RailSupportRecords.cpp). That of a deleted support
  // holds the invalid id.
  const Arr<ElementId>& getSupportIds() const { return m_supportIds; }
  Arr<ElementId>& getSupportIdsFW();
  Arr<ElementId> getValidSupportIds(int first = 0) const;
  int getSubelementKey(int position) const { return position; }
  int getSupportIndexAtSubelementKey(int key) const { return key; }
  FamilyInstance* getSupportAtSubelementKey(int key) const;
  PartSettings getSupportSettings(int position) const;
  Err copySupportAtSubelementKey(int key);  // the copy is hidden until the layout places it
  void removeSupportAtSubelementKey(int key);
  void clearRailSupportPositiondata();
  void resetSupportPosition();  // on multistory stairs: deletes them all, for a new layout
  // From 0 to 1 along the swept path; false for a support beside it.
  bool computeSupportRelativeOffset(const FamilyInstance* support, double* offset) const;

  // -- Their overrides (RailSupportRecords.cpp), which only the user makes. A support without one is there and locked.
  bool hasRailSupportOverride(int position) const { return m_supportOverrides.contains(position); }
  std::optional<ContinuousRailSupportOverride> getRailSupportOverride(int position) const;
  const SupportOverrides& getSupportOverrides() const { return m_supportOverrides; }
  SupportOverrides& getSupportOverridesFW();
  void updateRailSupportOverride(int position, const ContinuousRailSupportOverride& value);
  bool unlockSupportWhereItStands(int position);  // false, and nothing done, for one beside the path
  void removeRailSupportOverride(int position);
  void clearRailSupportOverrides();
  bool getSupportLockedByRail(int position) const;
  // Unlocking stores the offset 0, which the support's own step then measures anew.
  void setSupportLockedByRail(int position, bool locked);

  // -- Graphics (ContinuousRailGraphics.cpp, RailPathInPlan.cpp)
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  bool isVisibleInView(const DBView& view) const;
  ElementId getLineStyleId() const;
  void styleGraphics(GRep& graphics) const;
  // Of each loop the main part with the extensions that continue it, then those that would fold back over it.
  OwnerArr<CurveLoop> splitRailPathsForPlanView(const OwnerArr<CurveLoop>& loops) const;

  // -- What the host asks
  ElementId getCategoryId() const override { return RailingCategory::rails.below; }
  void dumpElem(ADumpContext& context) const override;
  void getSelectionFilterPath_(Arr<AString>& path) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  bool canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                     AString* message) const override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  PartitionHelper* getPartitionHelper() override;
  FamilyHelper* getFamilyHelper() override;
  RegenHelper* getRegenHelper() override;
  SketchHelper* getSketchHelper() override;

 protected:
  ContinuousRail(const ControlledDocAccess& access, ElementId railingId, ElementId typeId, RailIndex::Enum railNum,
                 bool systemGenerated);
  // With a new symbol. Null, and nothing added, when the rail names no railing.
  static ContinuousRail* addToDocument(Owner<ContinuousRail> rail, bool dummy, bool transient);
  // The default type of that kind; the function adds one to a document that has none.
  static ElementId getOrAddDefaultType(ADocument& document, const TypeKind& kind, void (*add)(ADocument*));
  static void dumpSeparator(ADumpContext& context);

  ElementId getTypeId_() const override { return m_typeId; }
  Err changeTypeIdImpl(ElementId id, ElementId*, bool) override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  bool isParameterModifiableImpl(ElementId id) const override;

 private:
  Err regenInstances();
  void addSupportInstances(GGroup& graphics, const crs::Map<int, Trf>& placements);
  void repeatSupports(GGroup& graphics, const crs::Map<int, Trf>& placements, int lastTag) const;
  Err addTerminationsAt(const crs::Map<int, Trf>& placements, GGroup& group, int& counter) const;
  std::optional<Trf> computeTerminationTrf(const OwnerArr<CurveLoop>& loops, int end) const;

  RailPathIdxesMap m_railPathIdxesMap;
  SupportOverrides m_supportOverrides;
  ProfileData m_profileData;
  Arr<ElementId> m_supportIds;
  double m_length = 0;  // as the last finish measured it
  std::array<ElementId, 2> m_extensionSketchPlanes, m_extensionHorizentalSketchPlanes;
  ElementId m_profileSymId, m_railSystemId, m_typeId, m_symbolId;
  int m_railNum = -1;
  bool m_systemGenerated = false;
  Owner<RailPathProviderBase> m_oPathProvider;
};
