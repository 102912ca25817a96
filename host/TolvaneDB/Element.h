#pragma once
#include <array>

#include "Tarvek/AObject.h"
#include "Tarvek/ParamSet.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/Cell.h"
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/ElementHelper.h"

class ADumpContext;
class AUnits;
class DBView;
class Dimension;
class ElementGroup;
class ElemPick;
class FailureMessage;
class FamilyHelper;
class GRep;
class GeomRef;
class GeomStep;
class GeomStepList;
class Geometry;
class GNode;
class GroupHelper;
class InstancePreparer;
class LeaderHelper;
class MoveHelper;
class PartitionHelper;
class PasteHelper;
class PatternHelper;
class Pick;
class PickPredicate;
class RegenHelper;
class SketchHelper;
struct TempDimData;

// Stored flags of an element.
enum class ElementFlag { Transient, Dummy, Moribund, Locked, Invisible, Edited, InAFamily, Count };

// What an element is in one phase of the building. A temporary one is made and demolished in it.
enum class PhaseStatus { None, Past, Existing, Demolished, New, Temporary, Future };

namespace detail {
// Equality by which setters decide whether anything changes.
template <class T>
bool sameValue(const T& a, const T& b) {
  return a == b;
}
inline bool sameValue(double a, double b) { return doublesAlmostEqual(a, b); }
inline bool sameValue(const XYZ& a, const XYZ& b) { return vecAlmostEqual(a, b); }
}  // namespace detail

// A stored object of a document. The document owns it; it keeps its address until it is deleted, also through
// rollbacks. The default constructor serves loading and attaches nothing.
//
// Every setter compares, announces (preTouchElement), assigns and touches its atom. The announcement feeds undo, the
// touch feeds regeneration; the host never watches fields.
class Element : public AObject, public ReferenceableClass {
  RUNTIME_CLASS(Element, AObject)
 public:
  Element();
  explicit Element(const ControlledDocAccess& access);
  ~Element() override;
  Element(const Element&) = delete;
  void fieldsReplaced() override;  // gives cells and geometry steps their owner; overrides call it

  // -- Identity and services
  ElementId getId() const { return m_id; }
  ADocument* getDocument() const { return m_id.isValid() ? m_document : nullptr; }             // null until added
  ControlledDocAccess getDocAccess() const { return m_document; }                              // from construction on
  void setDocAccess(const ControlledDocAccess& access) { m_document = access.getDocument(); }  // of a loose clone
  Element* getOtherElement(ElementId id) const { return getDocAccess().getElement(id); }
  template <class T>
  T* getOther(ElementId id) const {
    return as<T>(getOtherElement(id));
  }

  void preTouchElement();
  void markAtomTouched(int kind, std::int64_t third = -1);
  void markAtomTouched(int kind, ElementId third) { markAtomTouched(kind, third.asInteger64()); }

  // Compares, announces and assigns; answers whether the value changed, and the caller then touches the atom.
  template <class T, class V>
  bool changeField(T& field, const V& value) {
    const T wanted = static_cast<T>(value);
    if (detail::sameValue(field, wanted)) return false;
    preTouchElement();
    field = wanted;
    return true;
  }
  // The whole setter for a field with one atom.
  template <class T, class V>
  bool setField(T& field, const V& value, int atomKind, std::int64_t third = -1) {
    if (!changeField(field, value)) return false;
    markAtomTouched(atomKind, third);
    return true;
  }

  // -- Stored state
  bool hasFlag(ElementFlag flag) const { return m_flags >> static_cast<int>(flag) & 1; }
  void setFlag(ElementFlag flag, bool on);
  bool isTransient() const { return hasFlag(ElementFlag::Transient); }
  void setTransientBeforeAddingToDocument() { m_flags |= 1u << static_cast<int>(ElementFlag::Transient); }
  void makePermanent(ADocument* document);
  bool isDummy() const { return hasFlag(ElementFlag::Dummy); }
  void setDummy(bool on) { setFlag(ElementFlag::Dummy, on); }
  // A moribund element dies at the end of the round.
  bool isMoribund() const { return hasFlag(ElementFlag::Moribund); }
  void setMoribund(bool on = true) { setFlag(ElementFlag::Moribund, on); }
  bool isLocked() const { return hasFlag(ElementFlag::Locked); }
  void setLocked_(bool on) { setFlag(ElementFlag::Locked, on); }
  bool isInvisible() const { return hasFlag(ElementFlag::Invisible); }
  void setInvisible(bool on) { setFlag(ElementFlag::Invisible, on); }
  bool isInAFamily() const { return hasFlag(ElementFlag::InAFamily); }  // came into the project with a loaded family
  void setInAFamily(bool on) { setFlag(ElementFlag::InAFamily, on); }
  bool getIsEdited() const { return getIsEditedImpl_(); }
  void setIsEdited(bool edited) { setIsEditedImpl_(edited); }
  // States that only the application's own commands bring about.
  bool isProvisional() const { return false; }
  bool isLockedByElement() const { return false; }

  // -- The user's groups of elements (ElementGroup.cpp)
  ElementGroup* getElementGroup() const;  // null: it is in none
  bool isElementGroupMember() const { return getElementGroup(); }
  bool isLockedByGroupMembership() const;  // its group is not being edited
  ElementId getUnplacedOwnerId() const;    // its group, if that stands nowhere in the building
  bool isUnplaced_() const { return getUnplacedOwnerId().isValid(); }

  // The element dies with its owner and with its owner view.
  ElementId getOwnerElemId() const { return m_ownerElemId; }
  void setOwnerElemId(ElementId id) { changeField(m_ownerElemId, id); }
  ElementId getOwnerDBViewId() const { return m_ownerViewId; }
  void setOwnerDBView(ElementId id) { changeField(m_ownerViewId, id); }
  ElementId getAssocLevelId() const { return m_assocLevelId; }
  void setAssocLevelId_Internal(ElementId id) { changeField(m_assocLevelId, id); }
  virtual bool supportAssocLevelId() const { return false; }

  // -- Design options: alternatives of the building, of which none may rest on another
  ElementId getDesignOptionId() const;  // invalid: it belongs to all; kept as a parameter
  void setDesignOptionId(ElementId id);
  bool canReferenceOneWayGivenDesignOptionRules(const Element& referenced) const;
  virtual bool canRefViolateDesignOptionRules(const Element* /*referenced*/) const { return false; }

  ElementId getTypeId() const { return getTypeId_(); }
  Err changeTypeId(ElementId typeId, ElementId* newElementId = nullptr);  // an error when it does not take the type
  virtual ElementId getCategoryId() const { return invalidElementId; }
  virtual AString getName() const { return {}; }
  virtual bool hasName() const { return false; }
  virtual void dumpElem(ADumpContext& context) const;
  bool isElemPick(const Pick& pick) const;  // the pick names this element as a whole

  void changeAppearance() { markAtomTouched(AtomKind::appearance); }
  // Runs the steps of this element now; 1 when one failed.
  Err makeConsistent(ADocument* document);

  // -- Phases, kept as parameters. They follow each other as their ids do.
  ElementId getPhaseCreated_() const;
  ElementId getPhaseDemolished_() const;
  void setPhaseCreated_(ElementId phase);
  void setPhaseDemolished_(ElementId phase);
  PhaseStatus getElementPhaseStatus(ElementId phase) const;  // None when either has no phase

  // -- Parameters. The element's own ones come from the virtuals; the store keeps those that were entered.
  Owner<ParameterValue> getParameterValue(ElementId id) const { return getParameterValueImpl(id); }
  // Takes no number that is greater than any length.
  Err setParameterValue(ElementId id, const ParameterValue& value);
  Err setParameterValue_(ElementId id, const ParameterValue& value) { return setParameterValue(id, value); }
  bool isParameterModifiable(ElementId id, bool = false) const { return isParameterModifiableImpl(id); }
  bool isValidParameterValue(ElementId id, const ParameterValue& value,
                             Owner<FailureMessage>* failure = nullptr) const {
    return isValidParameterValueImpl(id, value, failure);
  }
  Arr<ElementId> listAllParams() const;
  void publicListParams(Arr<ElementId>& ids) const { listParams(ids); }
  // Whether an editor must regenerate after this parameter before it shows the others.
  virtual bool paramNeedsRegenToUpdateOtherParams(ElementId) const { return false; }
  virtual Err getParameterValueAtoms_(ElementId id, Arr<Atom>& atoms) const;  // those on which the value rests
  virtual void addComputedDataParents_(Arr<Atom>&) const {}
  virtual void addInstParamIdsToMatch(Arr<ElementId>&) const {}  // those that go over when properties are matched
  void addParamInt(ElementId id, int value);
  void addParamDouble(ElementId id, double value);
  void addParamElementId(ElementId id, ElementId value);
  void addParamAString(ElementId id, const AString& value);
  void removeParam(ElementId id);
  const ParamSet& getParamStore() const { return m_params; }

  // -- Cells
  Cell* addCell_impl(Owner<Cell> cell);  // null when refused: one cell of each unique class
  bool addCell(Owner<Cell> cell) { return addCell_impl(std::move(cell)) != nullptr; }
  Owner<Cell> removeCell(const ARuntimeClass* uniqueClass);
  const OwnerArr<Cell>& getCells() const { return m_cells; }
  const Cell* getUniqueCell(const ARuntimeClass* uniqueClass) const;
  Cell* getUniqueCellFW(const ARuntimeClass* uniqueClass);  // announces the change
  template <class T>
  const T* getCell() const {
    return as<T>(getUniqueCell(T::s_GetARunTimeClass()));
  }
  template <class T>
  T* getCellForWrite() {
    return as<T>(getUniqueCellFW(T::s_GetARunTimeClass()));
  }

  // -- Groups: the element's member list, when it has one
  virtual const GroupHelper* getGroupHelper() const;
  virtual GroupHelper* getGroupHelperForWrite();
  virtual GroupHelper* getOrCreateGroupHelper() { return getGroupHelperForWrite(); }

  // -- Materials (ElementMaterials.cpp). Unless a class knows better, those of the faces of the base representation.
  const PatternHelper* getPatternHelper() const;
  PatternHelper* getPatternHelperForWrite();
  virtual PatternHelper* getOrCreatePatternHelper();
  // What has no material, as with the default types of stairs, is found under the invalid id.
  virtual void getMaterials_(ElementIdSet& materials, bool painted) const;
  virtual double getMaterialArea_(ElementId material, bool painted) const;  // square feet
  virtual double getMaterialVolume_(ElementId material) const;              // cubic feet

  // -- Geometry (ElementGeometry.cpp). The solid and the base representation are results of the geometry steps, not
  // stored.
  const GeomStepList& getGeomSteps() const;
  GeomStepList& getGeomStepsForWrite();  // announces the change
  const Geometry* getGeometry() const;   // null without solid steps
  Geometry* getGeometryForWrite();
  const GRep* getGRep() const { return m_baseGRep.get(); }
  GRep* getGRepForWrite();
  GRep* getOrCreateAndAddBaseGRep();
  // The curve, face or point with that id, over the solid and what the steps list.
  const GNode* getGeometryFromId(int id) const;
  Err convertPickToGeomRef(const ElemPick& pick, GeomRef& ref) const;
  Err convertGeomRefToPick(const GeomRef& ref, ElemPick& pick) const;

  // All elements are read. False: another one is not what this one takes it for, and the document is refused.
  virtual bool fitsLoadedElements() const { return true; }

  // -- What the host asks while it regenerates. Module classes call the base last.
  virtual void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const;
  virtual void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level);
  // With an array: only appends the parents of the element's finish. Without one: finishes it.
  virtual Err finishOrGetParents(Arr<Atom>* parents);
  // An atomic element has a single node, which computes the element as a whole.
  virtual bool isAtomic() const { return false; }
  virtual void getParentsAtomic(Arr<Atom>&) const {}
  virtual Err regenAtomic() { return ErrCode::ok; }
  virtual void getAllAtoms(Arr<Atom>& atoms) const;  // those that the element and its cells compute or touch
  virtual void getNonDetermPropChildren(ElementIdSet&) const {}

  // -- Helpers, made at the first request and kept by the element
  virtual MoveHelper* getMoveHelper();
  virtual PasteHelper* getPasteHelper();
  virtual PartitionHelper* getPartitionHelper();
  virtual SketchHelper* getSketchHelper() { return nullptr; }  // null: has no sketch
  virtual LeaderHelper* getLeaderHelper() { return nullptr; }  // null: no leader ends here
  virtual RegenHelper* getRegenHelper() { return nullptr; }
  virtual FamilyHelper* getFamilyHelper();
  // 1 once the helper exists.
  int getDebugInternalMoveHelperState() const { return hasHelper(HelperKind::Move); }
  int getDebugInternalSketchHelperState() const { return hasHelper(HelperKind::Sketch); }
  int getDebugInternalLeaderHelperState() const { return hasHelper(HelperKind::Leader); }
  int getDebugInternalFamilyHelperState() const { return hasHelper(HelperKind::Family); }

  // Moves the element, or the picked part of it, or only appends the atoms on which the move depends.
  virtual Err move(const XYZ& vector, Arr<Atom>* atoms = nullptr);
  virtual Err movePick(const XYZ& vector, const Pick& pick, Arr<Atom>* atoms);
  // The normal of the plane in which a drag moves the pick, and whether it must stay in it; 7: any plane.
  virtual Err getPreferredMoveNormVector(const Pick&, XYZ& /*normal*/, bool* /*isBinding*/) const {
    return ErrCode::notApplicable;
  }
  // The curve elements of a sketch or path, or of what has one, and the tag by which each curve is known there.
  virtual void appendCurveElemIds(Arr<ElementId>&, Arr<int>* /*tags*/) const {}

  // -- What the host asks when elements are deleted or copied
  virtual void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                  ElementIdSet* weak) const;
  // Null arguments: elements are being deleted. Given ones: this copy lost its group.
  virtual void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted, ADocument* document);
  virtual void addCopyChildren(const CopyArgs& args, ElementIdSet& children) const;
  virtual void getAllPrimaryIds(ElementIdSet&) const {}  // what travels with a type into another document
  // Before a deletion by the user: all that would go, and what he picked himself. The message says why not, or warns.
  virtual bool canDeletePick(const Pick&, const PickPredicate& /*deleted*/, const PickPredicate& /*picked*/,
                             AString* /*message*/) const {
    return true;
  }

  // -- What the host asks about a selected element
  // The temporary dimensions that measure the element itself, and the references from which others are measured.
  virtual Err createSelfDims(ADocument*, const Pick&, ElementId /*viewId*/, int /*viewType*/, const DBView*,
                             OwnerArr<Dimension>*, Arr<ElementId>* /*ids*/) const {
    return ErrCode::ok;
  }
  virtual Err getRefsToDimensionFrom(bool, const Pick&, Arr<TempDimData>&) const { return ErrCode::ok; }
  virtual void getSelectionFilterPath_(Arr<AString>&) const {}
  // The command that makes another one of its kind, with its preparation; -1 for none.
  virtual int overloadedGetCreateSimilarCommand(const ADocument*, ElementId /*typeId*/,
                                                Owner<InstancePreparer>&) const {
    return -1;
  }

  // -- What the host asks when it draws. Null with `shown` true: the base representation; false: nothing.
  virtual Owner<GRep> generateGRep(const DBView& view, bool* shown) const;
  // An element that names any is asked to tweak once the graphics of all exist; it gets them by DBView::getGRep_Impl.
  virtual void addParentsToTweak(const DBView&, Arr<ElementId>&) const {}
  virtual Err tweakGRepsInView(const DBView&, const Arr<ElementId>&) const { return ErrCode::ok; }

 protected:
  template <class Helper>
  Helper* keepHelper() {
    Owner<ElementHelper>& kept = m_helpers[static_cast<std::size_t>(Helper::kind)];
    if (!kept) kept = makeOwner<Helper>(this);
    return static_cast<Helper*>(kept.get());
  }

  virtual ElementId getTypeId_() const { return invalidElementId; }
  virtual bool isValidTypeImpl(const ARuntimeClass*) const { return false; }
  virtual Err changeTypeIdImpl(ElementId, ElementId*, bool) { return ErrCode::failed; }
  virtual bool getIsEditedImpl_() const { return hasFlag(ElementFlag::Edited); }
  virtual void setIsEditedImpl_(bool edited) { setFlag(ElementFlag::Edited, edited); }

  virtual void listParams(Arr<ElementId>& ids) const;
  virtual Owner<ParameterValue> getParameterValueImpl(ElementId id) const;
  virtual Err setParameterValueImpl(ElementId id, const ParameterValue& value);
  virtual bool isParameterModifiableImpl(ElementId id) const;
  virtual bool isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                         Owner<FailureMessage>* failure) const;

 private:
  friend class ADocument;
  friend class Regeneration;
  friend class UndoStack;
  void enterParam(ElementId id, const ParameterValue& value);
  void adoptParts();
  bool hasHelper(HelperKind kind) const { return m_helpers[static_cast<std::size_t>(kind)] != nullptr; }

  ElementId m_id;
  ADocument* m_document = nullptr;
  unsigned m_flags = 0;
  ElementId m_ownerElemId, m_ownerViewId, m_assocLevelId;
  ParamSet m_params;
  OwnerArr<Cell> m_cells;
  Owner<GeomStepList> m_geomSteps;  // none before the first step
  std::array<Owner<ElementHelper>, static_cast<std::size_t>(HelperKind::Count)> m_helpers;
  // A shared representation is never changed in place: each round makes a new one.
  std::shared_ptr<GRep> m_baseGRep;
};

template <class T, class V>
bool Cell::changeField(T& field, const V& value) {
  const T wanted = static_cast<T>(value);
  if (detail::sameValue(field, wanted)) return false;
  preTouchElement();
  field = wanted;
  return true;
}
