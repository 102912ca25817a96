/*
 * Declares the element that numbers the risers or treads of a run, as a set of choices: what to
 * number, which numbers to show, along which line, and how they look. Callers start with one of
 * the static create methods, which validate their input; the validity tests they use are public,
 * so a command can ask beforehand. Positions, counts and drawing are worked out on demand from the
 * host through a NumberSystemHelper. The host is held by id, so it is looked up again for each
 * question.
 */
#pragma once
#include <optional>

#include "TolvaneDB/Element.h"
#include "frame/Categories.h"
#include "frame/StairsEnumerations.h"
#include "stairs/annotation/NumberSystemHelper.h"

class FunctionId;
class GGroup;
class StairsRun;
struct ClassUpgradeContext;

namespace NumberSystemParameter {
// Each id is used twice: as the key of a row in the property table and in the atom that the
// matching setter reports. Both places must take it from here.
inline constexpr std::int64_t justifyOffset = -1006637, referenceOffset = -1006638, orientation = -1006639,
                              justifyOption = -1006641, referenceOption = -1006642, displayRule = -1006643,
                              tagType = -1006644, numberSize = -1006645;
}

// The numbers of the risers or treads of one run in one plan or elevation. It keeps no geometry and dies with its run
// and its view. Lengths are in feet on paper.
class NumberSystem : public Element {
  RUNTIME_CLASS(NumberSystem, Element)
 public:
  NumberSystem() = default;  // for loading
  // Checks nothing itself and skips a view id that names no view. Use create for validated input
  // and for adding the result to the document.
  NumberSystem(const ControlledDocAccess& access, ElementId viewId, const HostOrLinkElementId& numberedElementId,
               const HostOrLinkElementId& placementLevelId);

  // -- Creation: along a picked line of the run; for the instance of its stairs on a level; without a line yet
  static NumberSystem* create(ADocument* document, ElementId viewId, const HostOrLinkElementId& numberedElementId,
                              const Pick& referenceCurve);
  // The only form that sets a placement level. It allows several number systems for one run in one
  // view, provided that their levels differ.
  static NumberSystem* create(ADocument* document, ElementId viewId, const HostOrLinkElementId& hostElementId,
                              StairsNumberSystemReferenceOption::Enum referenceOption,
                              const HostOrLinkElementId& placementLevelId);
  // The reference option stays -1 until one is set. A dummy does not list its reference option
  // among its parameters.
  static NumberSystem* create(ADocument* document, ElementId viewId, const HostOrLinkElementId& numberedElementId,
                              bool isDummy, bool isTransient);
  // On any level, or on the given one.
  static bool doesntExistNumberSystemOnHostInView(const ADocument* document, const HostOrLinkElementId& host,
                                                  ElementId viewId,
                                                  const std::optional<HostOrLinkElementId>& placementLevelId = {});
  static bool isValidViewId(const ADocument* document, ElementId viewId);
  static bool isValidHostId(const ADocument* document, const HostOrLinkElementId& host);
  // False for an empty level, for a host that is no run and for a level where the stairs neither
  // starts nor has an instance.
  static bool isValidPlacementLevel(const ADocument* document, const HostOrLinkElementId& host,
                                    const HostOrLinkElementId& placementLevelId);
  // An invalid host is an error here, not a false answer.
  static bool isValidReferenceCurve(const ADocument* document, const HostOrLinkElementId& hostId, const Pick& pick);
  static bool isValidReferenceOption(StairsNumberSystemReferenceOption::Enum referenceOption);
  // Of that run in all views, by ascending id.
  static Arr<NumberSystem*> findNumberSystemsOf(const ADocument& document, const HostOrLinkElementId& host);

  // -- What it numbers
  HostOrLinkElementId getNumberedElementId() const { return m_numberedElementId; }
  // Looked up on each call, in a linked document if the id points there, so the pointer should not
  // be kept.
  const Element* getConstNumberedElement() const;
  HostOrLinkElementId getPlacementLevelId() const { return m_placementLevelHostOrLinkElementId; }  // may be empty
  double getVerticalOffsetInMS() const;  // from the stairs itself to its instance on that level, in the model
  NumberSystemTagType::Enum getTagType() const { return m_tagType; }
  NumberSystemDisplayRule::Enum getNumberDisplayRule() const { return m_numberDisplayRule; }
  int getStartNumber() const;
  bool satisfyDisplayRule(int number) const;
  // Neither this setter nor the next one validates. The caller has to make sure that the new run
  // is free in this view, as the paste helper does.
  void setNumberedElementId(const HostOrLinkElementId& id) { setField(m_numberedElementId, id, AtomKind::element); }
  void setPlacementLevelId(const HostOrLinkElementId& id) { changeField(m_placementLevelHostOrLinkElementId, id); }
  void setTagType(NumberSystemTagType::Enum tagType);
  void setNumberDisplayRule(NumberSystemDisplayRule::Enum numberDisplayRule);

  // -- The line along which the numbers stand, and how far beside it (NumberSystem.cpp, NumberSystemGraphics.cpp)
  int getReferenceOption() const { return m_referenceOption; }  // -1: none yet
  Owner<Pick> getReferencePick() const;
  // Asks the helper of the current host, so the answer can change with setNumberedElementId. False
  // without a helper.
  bool isValidReferencePick(const Pick& pick) const;
  double getReferenceOffset() const { return m_referenceOffset; }
  void setReferenceOption(int option);
  void setReferencePick(const Pick& referencePick);
  void setReferenceOffset(double referenceOffset);
  // Static, with host and option as arguments, so a path can be computed before a NumberSystem
  // exists.
  static Owner<CurveLoop> computeReferencePath(const ControlledConstDocAccess& access, const HostOrLinkElementId& host,
                                               int referenceOption);
  static Owner<CurveLoop> computeOffsetReferencePath(const ControlledConstDocAccess& access, const DBView& view,
                                                     const HostOrLinkElementId& host, int referenceOption,
                                                     double offset);

  // -- The place of each number along that line, and its look
  NumberSystemJustifyOption::Enum getJustifyOption() const { return m_justifyOption; }
  double getJustifyOffset() const { return m_justifyOffset; }
  double getNumberSize() const { return m_numberSize; }
  TagOrientation::Enum getNumberSystemOrientation() const { return m_numberSystemOrientation; }
  // A value outside the enumeration is an error; AnyModelDirection is simply false.
  bool isNotModel(TagOrientation::Enum orientation) const;
  void setJustifyOption(NumberSystemJustifyOption::Enum justifyOption);
  void setJustifyOffset(double justifyOffset);
  void setNumberSize(double size);
  void setNumberSystemOrientation(TagOrientation::Enum orientation);

  // -- What the host asks
  ElementId getCategoryId() const override { return StairsCategory::treadNumbers; }
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  // With a list it collects parents, with null it finishes the element; the two uses never mix in
  // one call.
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  // Gives the same command whatever the document or type, and leaves the preparer untouched.
  int overloadedGetCreateSimilarCommand(const ADocument*, ElementId, Owner<InstancePreparer>&) const override {
    return 53827;
  }
  PasteHelper* getPasteHelper() override;
  RegenHelper* getRegenHelper() override;

 protected:
  Err changeTypeIdImpl(ElementId, ElementId*, bool) override { return ErrCode::ok; }  // it has no type
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;

 private:
  // Null if no helper fits the host. Each call makes a new one, so a method with several questions
  // should keep the result in a local variable.
  static Owner<NumberSystemHelper> createHelper(const ControlledConstDocAccess& access,
                                                const HostOrLinkElementId& host);
  Owner<NumberSystemHelper> createHelper() const { return createHelper(getDocAccess(), m_numberedElementId); }
  // The invalid id if the tag type is neither riser nor tread.
  ElementId getNumberParameterId() const;
  // True if the stairs no longer stands on the placement level, and also if the run has no stairs.
  bool hasLostItsPlace() const;
  // Takes a level stored as a plain ElementId under the name m_placementLevelId and wraps it into
  // the id type used now. The name is bound to this method in RUNTIME_CLASS_IMPL.
  void upgrade_m_placementLevelId_(const ElementId& id, const ClassUpgradeContext&) {
    setPlacementLevelId(HostOrLinkElementId(id));
  }

  // -- NumberSystemGraphics.cpp
  void addNumbersToGRep(const DBView& view, GGroup& group) const;
  // Empty if the item gets no position, so the caller must test it before placing a number.
  std::optional<XYZ> computeNumberPosition(const NumberSystemHelper& helper, const GeomRef& item,
                                           const DBView& view) const;
  void addReferencePathAndLeader(const DBView& view, GGroup& root) const;

  // These fields are each named in RUNTIME_CLASS_IMPL, and a new one needs an entry there as well.
  // The default size of 1/256 foot is 12/256 inch, or 3/64 inch on paper, about 1.2 mm.
  double m_justifyOffset = 0, m_numberSize = 1.0 / 256, m_referenceOffset = 0;
  NumberSystemJustifyOption::Enum m_justifyOption = NumberSystemJustifyOption::Back;
  // Empty means no particular level: the vertical offset is then 0 and hasLostItsPlace does not
  // judge the level.
  HostOrLinkElementId m_placementLevelHostOrLinkElementId;
  NumberSystemDisplayRule::Enum m_numberDisplayRule = NumberSystemDisplayRule::All;
  TagOrientation::Enum m_numberSystemOrientation = TagOrientation::Horizontal;
  HostOrLinkElementId m_numberedElementId;
  // An int and not the enumeration, because it also has to hold -1 and whatever option the helper
  // derives from a pick.
  int m_referenceOption = -1;
  NumberSystemTagType::Enum m_tagType = NumberSystemTagType::Riser;
};
