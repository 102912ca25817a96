#pragma once
#include "frame/BuiltInParameters.h"
#include "frame/RailingEnumerations.h"
#include "frame/TypeWithProperties.h"

class BalusterInfo;
class BalusterPattern;
class BalusterPlacement;
class BaseRailingSym;
class HandRailType;
class NonContinuousRailInfo;
class NonContinuousRailStructure;
class PostPattern;
struct ClassUpgradeContext;

// The type of railings: the types of its top rail and hand rails, which are elements of their own, its non-continuous
// rails, and its balusters and posts. It always has a rail structure and a baluster placement. Lengths are in feet.
//
// The attribute version tells its generation, and so its parameters and its generator: 0 has one rail and balusters of
// simple shapes, 1 a rail structure and baluster families, 4 patterns, and 6, a railing system, continuous rails.
class BaseRailingAttr : public TypeWithProperties {
  RUNTIME_CLASS(BaseRailingAttr, ElementType)
 public:
  // Values of the classic parameters.
  enum Shape { Rectangle, Circle, NoShape };
  enum Smoothing { FlatVertical, Gap, Smooth };
  static constexpr int railingSystemVersion = 6;

  BaseRailingAttr();  // for loading
  ~BaseRailingAttr() override;

  int getAttrVersion() const { return m_baseRailingAttrVersion; }
  void setAttrVersion(int version) { changeField(m_baseRailingAttrVersion, version); }
  bool isNew2013RailingType() const { return m_baseRailingAttrVersion == railingSystemVersion; }
  // 4 when the 5.1 generator cannot make its railings, else 0.
  int getMinSymbolVersion() const { return m_minSymVer; }
  // Gives each older type of the document a top rail in place of its highest rail. 1 when one cannot be converted; the
  // types after it then stay as they are.
  static Err convertOldRailingsToNewTypes(ADocument* document);

  // -- Top rail (RailingTypeRails.cpp). The railing height follows it, or without one the highest rail.
  bool getHasTopRail() const { return m_topRailTypeId.isValid(); }
  ElementId getTopRailTypeId() const { return m_topRailTypeId; }
  double getTopRailHeight() const { return m_topRailHeight; }
  bool isValidTopRailType(ElementId id) const;
  void setHasTopRail(bool has);  // takes the oldest top rail type
  void setTopRailTypeId(ElementId topRailType) { set(FUNCTION_ID, m_topRailTypeId, topRailType); }
  void setTopRailHeight(double height) { set(FUNCTION_ID, m_topRailHeight, height); }

  // -- Hand rails (RailingTypeRails.cpp). Heights and offsets are those of their types.
  bool hasPrimaryHandRail() const;
  bool hasSecondaryHandRail() const;
  ElementId getPrimaryHandRailTypeId() const { return m_primaryHandRailTypeId; }
  ElementId getSecondaryHandRailTypeId() const { return m_secondaryHandRailTypeId; }
  HandRailPosition::Enum getPrimaryHandRailPosition() const { return m_primaryHandRailPos; }
  HandRailPosition::Enum getSecondaryHandRailPosition() const { return m_secondaryHandRailPos; }
  double getPrimaryHandrailHeight() const;
  double getSecondaryHandrailHeight() const;
  double getPrimaryHandrailLateralOffset() const;
  double getSecondaryHandrailLateralOffset() const;
  bool isValidHandRailType(ElementId id) const;
  void setPrimaryHandRailTypeId(ElementId handRailTypeId) { set(FUNCTION_ID, m_primaryHandRailTypeId, handRailTypeId); }
  void setSecondaryHandRailTypeId(ElementId handRailTypeId) {
    set(FUNCTION_ID, m_secondaryHandRailTypeId, handRailTypeId);
  }
  void setPrimaryHandRailPosition(HandRailPosition::Enum position) { set(FUNCTION_ID, m_primaryHandRailPos, position); }
  void setSecondaryHandRailPosition(HandRailPosition::Enum position) {
    set(FUNCTION_ID, m_secondaryHandRailPos, position);
  }

  // -- Continuous rails by their place (RailingTypeRails.cpp)
  bool hasContinuousRails() const;
  bool shouldContinousRailExistAt(RailIndex::Enum index) const;
  ElementId getContinousRailTypeId(RailIndex::Enum index) const;

  // -- Non-continuous rails (RailingTypeRails.cpp). An index without a rail gives a debug warning and a neutral answer.
  const NonContinuousRailStructure* getRailStructure() const { return m_pRailStructure.get(); }
  NonContinuousRailStructure* getRailStructure() { return m_pRailStructure.get(); }
  void acquireRailStructure(Owner<NonContinuousRailStructure> railStructure);
  void initNonContinuousRailStructure();
  // All arrays have one length.
  void setRails(const Arr<double>& heights, const Arr<double>& offsets, const Arr<ElementId>& profileIds,
                const Arr<ElementId>& materialIds, const Arr<AString>& names, const Arr<int>* railIds = nullptr);

  int getNumRails() const;
  const NonContinuousRailInfo* getNonContinuousRailInfo(int index) const;  // null without one
  NonContinuousRailInfo* getNonContinuousRailInfoFW(int index);
  AString getRailName(int index) const;
  double getRailHeight(int index) const;
  double getRailOffset(int index) const;
  ElementId getRailProfileId(int index) const;
  ElementId getRailMaterialId(int index) const;
  int getRailId(int index) const;
  void setRailName(int index, const AString& name);
  void setRailOffset(int index, double offset);
  void setRailProfileId(int index, ElementId id);
  void setRailMaterialId(int index, ElementId id);

  bool isValidNonContinuousRailHeight(double height) const { return height < m_topRailHeight + almostZero; }
  bool isValidNonContinuousRailMaterial(ElementId id) const;
  bool isValidNonContinuousRailName(const AString& name) const;
  bool isValidNonContinuousRailProfile(ElementId id) const;

  // -- What balusters refer to (RailingTypeRails.cpp): the host, the top rail, or a non-continuous rail by its id
  int findRailIdxById(int id) const;  // -1 without one
  int getTopRailId() const;           // of the highest non-continuous rail; the host without one
  int getTopBaseRefIdForBaluster() const;
  BalusterInfo makeBalusterToTop(ElementId family, const AString& name, double space) const;  // from the host
  bool getRailIdFromName(const AString& name, int* id) const;  // the same letter case goes first
  bool getRailNameFromId(int id, AString* name) const;
  // Balusters and posts whose rail is gone take the default top and the host.
  void updateBalusterReferenceIds();
  void upgradeBalusterReferences(const crs::Set<AString>& hostNames, const crs::Set<AString>& topRailNames);

  // -- Balusters and posts (BaseRailingAttr.cpp, RailingTypeParameters.cpp). Patterns that are asked for writing are
  // announced as changed.
  const BalusterPlacement* getBalusterPlacement() const { return m_oBalusterPlacement.get(); }
  BalusterPlacement* getBalusterPlacement() { return m_oBalusterPlacement.get(); }
  void acquireBalusterPlacement(Owner<BalusterPlacement> balusterPlacement);
  const BalusterPattern* getBalusterPattern() const;
  const PostPattern* getPostPattern() const;
  BalusterPattern* getBalusterPattern();
  PostPattern* getPostPattern();
  void assignBalusterPattern(const BalusterPattern* pattern);
  void assignPostPattern(const PostPattern* pattern);
  void onPatternEdited();  // told by the patterns when a caller has changed them in place
  // One baluster and three posts, from the classic parameters. A railing system takes the oldest baluster family.
  void createDefaultCornerBalusterData(bool isRailingSystem);
  // Whether the patterns are just these, up to the highest rail.
  bool balusterPatternIs51compatible() const;

  // The pattern that is laid out for a railing.
  virtual Owner<BalusterPattern> getBalusterPatternCopy(const BaseRailingSym* symbol) const;
  // What the type asks for, and whether a railing can follow.
  virtual bool isBalusterPerTreadSet() const { return false; }
  virtual bool useBalusterPerTread(const BaseRailingSym*) const { return false; }

  static bool balusterSpacingTooSmall(double spacing, ElementId = invalidElementId);
  // The extent of a family symbol along its y axis; 0 for anything else.
  double getFamilyBalusterLength(ElementId symbolId) const;

  // -- Classic parameters (RailingTypeParameters.cpp). Shapes and their sizes count for attribute version 0.
  double getRailingHeight() const { return getKept<double>(RailingTypeParameter::railingHeight); }
  double getBalusterOffset() const { return getKept<double>(RailingTypeParameter::balusterOffset); }
  ElementId getBalusterFamilySymbolId() const { return getKept<ElementId>(RailingTypeParameter::balusterFamily); }
  double getBalusterSpacing() const { return getKept<double>(RailingTypeParameter::balusterSpacing); }
  int getHeightAdjustmentType() const { return getKept<int>(RailingTypeParameter::heightAdjustmentType); }
  double getHeightShift() const { return getKept<double>(RailingTypeParameter::heightShift); }
  int getTangentConnectionSmoothing() const { return getKept<int>(RailingTypeParameter::tangentSmoothing); }
  int getAngledConnectionSmoothing() const { return getKept<int>(RailingTypeParameter::angledSmoothing); }
  int getRailsConnection() const { return getKept<int>(RailingTypeParameter::railsConnection); }
  int getRailShape() const { return getKept<int>(RailingTypeParameter::railShape); }
  double getRailingWidth() const { return getKept<double>(RailingTypeParameter::railingWidth); }
  double getRailingThickness() const { return getKept<double>(RailingTypeParameter::railingThickness); }
  double getOneRailOffset() const;  // that of the first rail, when there is one
  int getBalusterShape() const { return getKept<int>(RailingTypeParameter::balusterShape); }
  double getBalusterWidth() const { return getKept<double>(RailingTypeParameter::balusterWidth); }
  double getBalusterLength() const { return getKept<double>(RailingTypeParameter::balusterLength); }
  bool useVerticalTrimPlanes() const { return getRailsConnection() == RailConnectionOption::Trim; }

  void setRailingHeight(double value) { setKept(RailingTypeParameter::railingHeight, value); }
  void setBalusterOffset(double value) { setKept(RailingTypeParameter::balusterOffset, value); }
  void setBalusterFamilySymbolId(ElementId value) { setKept(RailingTypeParameter::balusterFamily, value); }
  void setBalusterSpacing(double value) { setKept(RailingTypeParameter::balusterSpacing, value); }
  void setHeightAdjustmentType(int value) { setKept(RailingTypeParameter::heightAdjustmentType, value); }
  void setHeightShift(double value) { setKept(RailingTypeParameter::heightShift, value); }
  void setTangentConnectionSmoothing(int value) { setKept(RailingTypeParameter::tangentSmoothing, value); }
  void setAngledConnectionSmoothing(int value) { setKept(RailingTypeParameter::angledSmoothing, value); }
  void setRailsConnection(int value) { setKept(RailingTypeParameter::railsConnection, value); }
  void setRailShape(int value) { setKept(RailingTypeParameter::railShape, value); }
  void setRailingWidth(double value) { setKept(RailingTypeParameter::railingWidth, value); }
  void setRailingThickness(double value) { setKept(RailingTypeParameter::railingThickness, value); }
  void setOneRailOffset(double value) { setKept(RailingTypeParameter::oneRailOffset, value); }
  void setBalusterShape(int value) { setKept(RailingTypeParameter::balusterShape, value); }
  void setBalusterWidth(double value) { setKept(RailingTypeParameter::balusterWidth, value); }
  void setBalusterLength(double value) { setKept(RailingTypeParameter::balusterLength, value); }

  Atom getRailingHeightAtom() const { return getParameterAtom(RailingTypeParameter::railingHeight); }
  Atom getBalusterOffsetAtom() const { return getParameterAtom(RailingTypeParameter::balusterOffset); }
  Atom getBalusterFamilySymbolIdAtom() const { return getParameterAtom(RailingTypeParameter::balusterFamily); }
  Atom getBalusterSpacingAtom() const { return getParameterAtom(RailingTypeParameter::balusterSpacing); }
  Atom getHeightAdjustmentTypeAtom() const { return getParameterAtom(RailingTypeParameter::heightAdjustmentType); }
  Atom getHeightShiftAtom() const { return getParameterAtom(RailingTypeParameter::heightShift); }
  Atom getTangentConnectionSmoothingAtom() const { return getParameterAtom(RailingTypeParameter::tangentSmoothing); }
  Atom getAngledConnectionSmoothingAtom() const { return getParameterAtom(RailingTypeParameter::angledSmoothing); }
  Atom getRailsConnectionAtom() const { return getParameterAtom(RailingTypeParameter::railsConnection); }
  Atom getRailShapeAtom() const { return getParameterAtom(RailingTypeParameter::railShape); }
  Atom getRailingWidthAtom() const { return getParameterAtom(RailingTypeParameter::railingWidth); }
  Atom getRailingThicknessAtom() const { return getParameterAtom(RailingTypeParameter::railingThickness); }
  Atom getOneRailOffsetAtom() const { return getParameterAtom(RailingTypeParameter::oneRailOffset); }
  Atom getBalusterShapeAtom() const { return getParameterAtom(RailingTypeParameter::balusterShape); }
  Atom getBalusterWidthAtom() const { return getParameterAtom(RailingTypeParameter::balusterWidth); }
  Atom getBalusterLengthAtom() const { return getParameterAtom(RailingTypeParameter::balusterLength); }

  // -- What the host asks
  void fieldsReplaced() override;
  Owner<ElementType> createIdenticalSymbol() const override;  // a railing system
  void postDocAdd() override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void addComputedDataParents_(Arr<Atom>& atoms) const override;
  void getAllPrimaryIds(ElementIdSet& ids) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

  static const TypeProperties& propertyTable();

 protected:
  // A railing system takes the oldest top rail type of the document; any other type gets one rail at its height.
  BaseRailingAttr(const ControlledDocAccess& access, double railingHeight, double balusterSpacing,
                  double balusterOffset, bool isRailingSystem);

  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::railing; }
  std::optional<Family> getFamily() const override { return std::nullopt; }
  bool isSimilarTypeImpl(const ElementType& other) const override { return as<BaseRailingAttr>(&other); }
  bool isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                 Owner<FailureMessage>* failure) const override;

  void upgradeOffsets(double railOffset, double balusterOffset);  // of the first rail

 private:
  static constexpr int firstSymbolVersionWithPatterns = 4;
  static constexpr const char* noPrimaryHandRail = "The rail has no primary hand rail.";
  static constexpr const char* noSecondaryHandRail = "The rail has no secondary hand rail.";

  // -- What the setters do once their checks have passed (RailingTypeRails.cpp, RailingTypeParameters.cpp,
  // RailingSystemConversion.cpp)
  void setTopRailTypeId_(ElementId id);
  void setTopRailHeight_(double height);
  void setPrimaryHandRailTypeId_(ElementId id) { setHandRailTypeId(m_primaryHandRailTypeId, m_primaryHandRailPos, id); }
  void setSecondaryHandRailTypeId_(ElementId id) {
    setHandRailTypeId(m_secondaryHandRailTypeId, m_secondaryHandRailPos, id);
  }
  void setHandRailTypeId(ElementId& typeId, HandRailPosition::Enum& position, ElementId id);
  void storeBalusterSpacing(double spacing);
  void storeBalusterFamily(ElementId id);
  void storeOneRailOffset(double offset);
  bool refusesAsTooClose(double spacing, ElementId family) const;

  const HandRailType& getHandRailType(const FunctionId& operation, ElementId id, const char* refusal) const;
  ElementId findOldestTopRailType() const;
  const NonContinuousRailInfo* findHighestRail() const;
  void followHighestRail();
  void replaceRails(OwnerArr<NonContinuousRailInfo> rails);
  void updateBalustersAttachementForTopRail();
  void putBalusterPlacement(Owner<BalusterPlacement> balusterPlacement);
  void onPatternAssigned(int atomKind);
  Err convertToRailingSystem();

  // -- Older documents (RailingTypeUpgrades.cpp)
  void upgrade_1_();
  void upgrade_2_();
  void upgrade_4_();
  void upgrade_m_use40Type_(const bool& uses, const ClassUpgradeContext&);
  void upgrade_m_pBalusterPattern_(const Owner<BalusterPattern>& stored, const ClassUpgradeContext&);
  void upgrade_m_pCornerBalusterData_(const Owner<BalusterPattern>& stored, const ClassUpgradeContext&);

  // -- The two walks (RailingTypeReferences.cpp); neither announces anything by itself
  enum class Posts { Without, With };
  void forEachBaluster(Posts posts, const std::function<void(BalusterInfo&)>& visit);
  enum class Role { RailProfile, RailMaterial, FamilyParameter, Baluster, ContinuousRailType };
  // Gets each valid id that the type names, and a way to clear it.
  using ReferenceVisitor = std::function<void(Role, ElementId, const std::function<void()>& clear)>;
  void forEachReference(const ReferenceVisitor& visit);
  void readReferences(const std::function<void(Role, ElementId)>& read) const;

  ElementId m_primaryHandRailTypeId, m_secondaryHandRailTypeId;
  double m_topRailHeight = 4.0;  // also the limit for non-continuous rails
  ElementId m_topRailTypeId;
  ElementId m_formerTopRailTypeId;  // of a type without a top rail: the one that it had last
  int m_baseRailingAttrVersion = 0;
  HandRailPosition::Enum m_primaryHandRailPos = HandRailPosition::None;
  HandRailPosition::Enum m_secondaryHandRailPos = HandRailPosition::None;
  int m_minSymVer = 0;
  bool m_balusterPatternIsDefault = true;  // the patterns follow the classic parameters
  Owner<BalusterPlacement> m_oBalusterPlacement;
  Owner<NonContinuousRailStructure> m_pRailStructure;
};

// Whether a railing may take types of this class.
inline bool railingSymbolTest(const ARuntimeClass* record) {
  return record->isKindOf(BaseRailingAttr::s_GetARunTimeClass());
}
