#pragma once
#include <array>

#include "Tarvek/AObject.h"
#include "Tarvek/ParamSet.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/Cell.h"
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/ElementHelper.h"

class AUnits;
class CellList;
class DBView;
class ElemPick;
class FailureMessage;
class GRep;
class GeomRef;
class GeomStep;
class GeomStepList;
class Geometry;
class GNode;
class GroupHelper;
class LeaderHelper;
class MoveHelper;
class PartitionHelper;
class PasteHelper;
class Pick;
class RegenHelper;
class SketchHelper;

// Stored flags of an element.
enum class ElementFlag { Transient, Dummy, Moribund, Locked, Invisible, Edited, Count };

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
  bool getIsEdited() const { return getIsEditedImpl_(); }
  void setIsEdited(bool edited) { setIsEditedImpl_(edited); }

  // The element dies with its owner and with its owner view.
  ElementId getOwnerElemId() const { return m_ownerElemId; }
  void setOwnerElemId(ElementId id) { changeField(m_ownerElemId, id); }
  ElementId getOwnerDBViewId() const { return m_ownerViewId; }
  void setOwnerDBView(ElementId id) { changeField(m_ownerViewId, id); }
  ElementId getAssocLevelId() const { return m_assocLevelId; }
  void setAssocLevelId_Internal(ElementId id) { changeField(m_assocLevelId, id); }
  ElementId getDesignOptionId() const { return invalidElementId; }

  ElementId getTypeId() const { return getTypeId_(); }
  Err changeTypeId(ElementId typeId, ElementId* newElementId = nullptr);
  virtual ElementId getCategoryId() const { return invalidElementId; }
  virtual AString getName() const { return {}; }
  virtual bool hasName() const { return false; }

  void changeAppearance() { markAtomTouched(AtomKind::appearance); }
  // Runs the steps of this element now; 1 when one failed.
  Err makeConsistent(ADocument* document);

  // -- Phases, kept as parameters
  ElementId getPhaseCreated_() const;
  ElementId getPhaseDemolished_() const;
  void setPhaseCreated_(ElementId phase);
  void setPhaseDemolished_(ElementId phase);

  // -- Parameters. The element's own ones come from the virtuals; the store keeps those that were entered.
  Owner<ParameterValue> getParameterValue(ElementId id) const { return getParameterValueImpl(id); }
  Err setParameterValue(ElementId id, const ParameterValue& value) { return setParameterValueImpl(id, value); }
  Err setParameterValue_(ElementId id, const ParameterValue& value) { return setParameterValueImpl(id, value); }
  bool isParameterModifiable(ElementId id, bool = false) const { return isParameterModifiableImpl(id); }
  bool isValidParameterValue(ElementId id, const ParameterValue& value,
                             Owner<FailureMessage>* failure = nullptr) const {
    return isValidParameterValueImpl(id, value, failure);
  }
  Arr<ElementId> listAllParams() const;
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

  // -- Geometry. The solid and the base representation are results of the geometry steps, not stored.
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

  // -- What the host asks while it regenerates. Module classes call the base last.
  virtual void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const;
  virtual void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level);
  // With an array: only appends the parents of the element's finish. Without one: finishes it.
  virtual Err finishOrGetParents(Arr<Atom>* parents);
  // An atomic element has a single node, which computes the element as a whole.
  virtual bool isAtomic() const { return false; }
  virtual void getParentsAtomic(Arr<Atom>&) const {}
  virtual Err regenAtomic() { return ErrCode::ok; }

  // -- Helpers, made at the first request and kept by the element
  virtual MoveHelper* getMoveHelper();
  virtual PasteHelper* getPasteHelper();
  virtual PartitionHelper* getPartitionHelper();
  virtual SketchHelper* getSketchHelper() { return nullptr; }  // null: has no sketch
  virtual LeaderHelper* getLeaderHelper() { return nullptr; }  // null: no leader ends here
  virtual RegenHelper* getRegenHelper() { return nullptr; }

  // Moves the element, or only appends the atoms on which the move depends.
  Err move(const XYZ& vector, Arr<Atom>* atoms = nullptr);
  // The curve elements of a sketch or path, or of what has one, and the tag by which each curve is known there.
  virtual void appendCurveElemIds(Arr<ElementId>&, Arr<int>* /*tags*/) const {}

  // -- What the host asks when elements are deleted or copied
  virtual void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                  ElementIdSet* weak) const;
  // Null arguments: elements are being deleted. Given ones: this copy lost its group.
  virtual void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted, ADocument* document);
  virtual void addCopyChildren(const CopyArgs& args, ElementIdSet& children) const;
  virtual bool canDeletePick(const Pick&, AString* /*message*/) const { return true; }

  // -- What the host asks when it draws. Null with `shown` true: the base representation; false: nothing.
  virtual Owner<GRep> generateGRep(const DBView& view, bool* shown) const;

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
