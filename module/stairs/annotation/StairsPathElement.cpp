/*
 * Keeps the annotation that draws a path with up and down texts on one stairs in a floor plan. The
 * element stores ids, texts, flags and offsets but no geometry: generateGRep derives the graphics
 * from the stairs as the view shows it. Edits through the parameter table and by dragging a text
 * end in the same setters that other code calls, which check that the change applies and record it
 * with setField. When the element is finished, an offset that no longer fits the stairs is put
 * back to 0. Moving, pasting and regeneration go through helpers bound to the stairs, which may
 * lie in a linked document.
 */
#include "stairs/annotation/StairsPathElement.h"

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Lumora/Pick.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/Regeneration.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "frame/TypeProperty.h"
#include "frame/Warn.h"
#include "stairs/annotation/AnnotationHelpers.h"
#include "stairs/annotation/StairsPathGRepGenerator.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

RUNTIME_CLASS_IMPL(StairsPathElement, 1, makeADDEntry("m_upTextOffset", &Self::m_upTextOffset),
                   makeADDEntry("m_downTextOffset", &Self::m_downTextOffset),
                   makeADDEntry("m_stairsPathOffset", &Self::m_stairsPathOffset),
                   makeADDEntry("m_stairsLinkElementId", &Self::m_stairsLinkElementId),
                   makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_textOrientation", &Self::m_textOrientation),
                   makeADDEntry("m_showUpText", &Self::m_showUpText),
                   makeADDEntry("m_showDownText", &Self::m_showDownText), makeADDEntry("m_upText", &Self::m_upText),
                   makeADDEntry("m_downText", &Self::m_downText))

namespace {

namespace PathParameter {
// Each id is used twice, for a row of the table and for the atom that the setter records, so both
// must name the same constant.
constexpr std::int64_t showUpText = -1006631, upText = -1006632, showDownText = -1006633, downText = -1006634,
                       textOrientation = -1006636;
}

const TypeProperties& pathProperties() {
  using Self = StairsPathElement;
  using Row = Property<Self>;
  using namespace PathParameter;
  // Built on the first call and shared by all paths, so a row holds only member functions and no
  // values. The conditions repeat what the setters check: the down text is listed only for an
  // automatic type and can be changed only while it is shown, and setDownText refuses it
  // otherwise.
  static const TypeProperties table{
      Row(showUpText).shownAs(&Self::getShowUpText).storedBy(&Self::setShowUpText).yesNo(),
      Row(upText)
          .shownAs(&Self::getUpText)
          .storedBy(&Self::setUpText)
          .modifiableIf(&Self::getShowUpText)
          .definedAs<ParamDefString>(),
      Row(showDownText)
          .shownAs(&Self::getShowDownText)
          .storedBy(&Self::setShowDownText)
          .listedIf(&Self::isAutomaticUpOrDownDirection)
          .yesNo(),
      Row(downText)
          .shownAs(&Self::getDownText)
          .storedBy(&Self::setDownText)
          .listedIf(&Self::isAutomaticUpOrDownDirection)
          .modifiableIf(&Self::getShowDownText)
          .definedAs<ParamDefString>(),
      Row(textOrientation)
          .shownAs(&Self::getTextOrientation)
          .storedBy(&Self::setTextOrientation)
          .definedBy(makeEnumParamDef<TextOrientation>),
  };
  return table;
}

// Runs with the static initialisation of the program. The table is a local static of
// pathProperties, so it is ready whenever the definitions are asked for, whatever the order of
// initialisation.
const ParamTableInit pathParameters([](ParamTable& table) { pathProperties().addDefinitions(table); });

// A path follows its stairs without moving itself. Only its texts can be dragged.
class StairsPathElementMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;
  // Allows the move if the stairs is picked as well, if a text is dragged, or if the stairs
  // belongs to a multistory stairs. In the first and last case genericTrfImpl then leaves the path
  // as it is.
  bool canMovePickImpl(const Pick& pick, const PickPredicate& selection, const DBView*) const override {
    const ElementId stairsId = static_cast<StairsPathElement*>(getElement())->getLocalStairsId();
    return selection.isPicked(stairsId) || isTextControl(pick) ||
           MultistoryStairsMembership::isAMember(getElement()->getOther<StairsElement>(stairsId));
  }
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate&, const TrfInfo& info, Arr<Atom>* atoms) override {
    // Any move that is not of a text reports success and changes nothing, because the path is
    // drawn anew from its stairs.
    if (!pick || !isTextControl(*pick) || !info.getTrf()) return ErrCode::ok;
    // Only the translation of the transform reaches the text; a rotation in it has no effect.
    return getElement()->movePick(info.getTrf()->origin, *pick, atoms);
  }

 private:
  static bool isTextControl(const Pick& pick) {
    const int tag = getPickedTag(&pick);
    return tag == StairsTags::StairsUpTextDragControl || tag == StairsTags::StairsDownTextDragControl;
  }
};

using StairsPathElementRegenHelper =
    AnnotationRegenHelper<StairsPathElement, &StairsPathElement::getStairsLinkElementId>;

// Ties a pasted path to a real stairs where a dummy stood in for it.
class StairsPathElementPasteHelper
    : public AnnotationPasteHelper<StairsPathElement, &StairsPathElement::getStairsLinkElementId> {
 public:
  using AnnotationPasteHelper::AnnotationPasteHelper;
  Err replaceDummyParents(ADocument* document, const ElementIdSet& dummies, const FindNewHostArgs* args) override {
    StairsPathElement& path = getAnnotation();
    // The replacement is taken only if it has no path in this view yet, which keeps to one path
    // for a stairs in a view. Otherwise the path keeps its present stairs, and refuseIfDoubled has
    // the last word.
    if (const auto stairs = findReplacement(path.getStairsLinkElementId(), dummies, args);
        stairs && StairsPathElement::doesntExistStairPathOnStairsInView(document, *stairs, path.getOwnerDBViewId()))
      path.setStairsLinkElementId(*stairs);
    return refuseIfDoubled([](const StairsPathElement&) { return true; });
  }
};

// The offset fits while the shifted run path still crosses each riser. If the risers reach 2 to
// either side of the path, 1.5 passes and 2.5 fails. A run without a path passes, null or empty
// risers are passed over, and a path that cannot be offset fails.
bool crossesAllRisers(const RunGeomInfo& run, double offset) {
  using namespace StairsGRepUtils;
  if (!run.getRunPath().first) return true;
  const Owner<CurveLoop> path = offsetCurveLoop(*run.getRunPath().first, offset, zAxis);
  return path && std::ranges::all_of(run.getOrderedRiserCurves(), [&](const CurveLoop* riser) {
           return !riser || riser->numCurves() == 0 ||
                  !intersectCurveLoopsInPlan(*path, *riser, false, true, false).empty();
         });
}

}  // namespace

// Delegates so that an element made without arguments also starts with the default texts.
StairsPathElement::StairsPathElement() : StairsPathElement({}, {}, invalidElementId, invalidElementId) {}

StairsPathElement::StairsPathElement(const ControlledDocAccess& access, const HostOrLinkElementId& stairsId,
                                     ElementId typeId, ElementId viewId)
    : Element(access),
      m_stairsLinkElementId(stairsId),
      m_typeId(typeId),
      m_upText(AString::formatRes({"String_Ascendra_StairsUp", 6005})),
      m_downText(AString::formatRes({"String_Ascendra_StairsDown", 6006})) {
  // An id that names no view leaves the owner view unset.
  if (getOther<DBView>(viewId)) setOwnerDBView(viewId);
}

// -- Its stairs and its type

Owner<StairsGeomAccessor> StairsPathElement::getStairsGeomAccessor() const {
  // The stairs is looked up in the document that holds it, so the result is in the coordinates of
  // that document. It can be null, and isValidStairsPathOffset tests for that.
  return StairsGeomAccessor::create(getElementFromCorrectDocument(getDocAccess(), m_stairsLinkElementId));
}

bool StairsPathElement::isStairsBeingEdited() const {
  return getStairsHostElementId().isValid() && isStairsInEditing(getDocument(), getStairsHostElementId());
}

const StairsPathType* StairsPathElement::getType() const { return getOther<StairsPathType>(m_typeId); }

bool StairsPathElement::isAutomaticUpOrDownDirection() const {
  // Without a type the answer is no, which takes the down text out of the parameters and makes its
  // setters refuse.
  return getType() && getType()->isAutomaticUpOrDownDirection();
}

bool StairsPathElement::isValidTypeImpl(const ARuntimeClass* type) const {
  return type->isKindOf(StairsPathType::s_GetARunTimeClass());
}

Err StairsPathElement::changeTypeIdImpl(ElementId typeId, ElementId*, bool) {
  // Texts and flags stay as they are. A down text that a type without automatic direction keeps
  // from the list is there again, unchanged, after a change back.
  setField(m_typeId, typeId, AtomKind::type);
  return ErrCode::ok;
}

// -- The line

bool StairsPathElement::isValidStairsPathOffset(double offset) const {
  const Owner<StairsGeomAccessor> stairs = getStairsGeomAccessor();
  // The landing joins and every run must pass. If there is no accessor for the stairs, no offset
  // is valid, not even 0.
  return stairs && stairs->checkLandingJoins() && std::ranges::all_of(stairs->getRunGeomInfos(), [&](const auto* run) {
           return crossesAllRisers(*run, offset);
         });
}

// The offset is judged on the geometry of the present stairs, so a value accepted now can fail
// after the stairs changes. finishOrGetParents deals with that.
void StairsPathElement::setStairsPathOffset(double stairsPathOffset) {
  checks(FUNCTION_ID)
      .finite(stairsPathOffset, "stairsPathOffset")
      .that(isValidStairsPathOffset(stairsPathOffset), "stairsPathOffset",
            "The stairsPathOffset is larger than half the width of the stairs.");
  setField(m_stairsPathOffset, stairsPathOffset, AtomKind::element);
}

// An offset that no longer fits the stairs falls back to 0, but not for what stands only within a command or a
// catch-up.
Err StairsPathElement::finishOrGetParents(Arr<Atom>* parents) {
  // Has two uses: with a list it only names the type and the stairs as parents, without one it
  // settles the offset. That 0 is valid is tested first, because setStairsPathOffset would refuse
  // it too where nothing fits.
  if (parents) {
    parents->append({AtomKind::element, m_typeId});
    parents->append({AtomKind::element, getLocalStairsId()});
  } else if (std::abs(m_stairsPathOffset) > almostZero && !isStairsBeingEdited() &&
             !isValidStairsPathOffset(m_stairsPathOffset) && isValidStairsPathOffset(0)) {
    // Within an open subtransaction the offset is not touched and the path is only noted as in
    // doubt.
    if (getDocument()->undoStack().isSubTransactionOpen())
      getDocument()->regeneration().leaveInDoubt(getId());
    else
      setStairsPathOffset(0);
  }
  return ErrCode::ok;
}

// -- Texts

void StairsPathElement::checkHasUpText(const FunctionId& operation) const {
  // The id of the calling setter is handed in, so the error names that setter and not this check.
  checks(operation).that<InvalidOperationException>(
      m_showUpText, "The stairs path doesn't not show up text so the data being set is inapplicable.");
}

void StairsPathElement::checkIsAutomatic(const FunctionId& operation) const {
  checks(operation).that<InvalidOperationException>(isAutomaticUpOrDownDirection(),
                                                    "The type of this stairs path is not automatic up/down direction.");
}

void StairsPathElement::checkHasDownText(const FunctionId& operation) const {
  // The type is tested before the flag, so a path with a type that is not automatic refuses down
  // text even while m_showDownText is true.
  checkIsAutomatic(operation);
  checks(operation).that<InvalidOperationException>(
      m_showDownText, "The stairs path doesn't show down text so the data being set is inapplicable.");
}

void StairsPathElement::setShowUpText(bool show) {
  setField(m_showUpText, show, AtomKind::parameter, PathParameter::showUpText);
}

void StairsPathElement::setShowDownText(bool show) {
  // The up text can be switched with any type, the down text only with an automatic one, just as
  // its row is listed.
  checkIsAutomatic(FUNCTION_ID);
  setField(m_showDownText, show, AtomKind::parameter, PathParameter::showDownText);
}

void StairsPathElement::setUpText(const AString& text) {
  checkHasUpText(FUNCTION_ID);
  setField(m_upText, text, AtomKind::parameter, PathParameter::upText);
}

void StairsPathElement::setDownText(const AString& text) {
  checkHasDownText(FUNCTION_ID);
  setField(m_downText, text, AtomKind::parameter, PathParameter::downText);
}

void StairsPathElement::setUpTextOffset(const XYZ& offset) {
  checkHasUpText(FUNCTION_ID);
  // Offsets have no row in the parameter table, so the change is recorded for the element and not
  // for a parameter.
  setField(m_upTextOffset, offset, AtomKind::element);
}

void StairsPathElement::setDownTextOffset(const XYZ& offset) {
  checkHasDownText(FUNCTION_ID);
  setField(m_downTextOffset, offset, AtomKind::element);
}

void StairsPathElement::setTextOrientation(TextOrientation::Enum textOrientation) {
  checks(FUNCTION_ID).inEnum<TextOrientation>(textOrientation, "textOrientation");
  setField(m_textOrientation, textOrientation, AtomKind::parameter, PathParameter::textOrientation);
}

Err StairsPathElement::movePick(const XYZ& vector, const Pick& pick, Arr<Atom>* atoms) {
  const int tag = getPickedTag(&pick);
  // When atoms are asked for, nothing moves and none are added.
  if (atoms) return ErrCode::ok;
  Trf back = getLinkTransform(getDocAccess(), m_stairsLinkElementId);  // the offsets are in the stairs' coordinates
  if (!back.invert()) return ErrCode::failed;
  // A drag comes in the host's coordinates. With a link turned by 90 degrees counterclockwise, a
  // drag of (1,0,0) is stored as (0,-1,0). As a vector it is turned but not displaced by the
  // position of the link.
  const XYZ shift = back.transformVector(vector);
  // The setter refuses if the text is not shown. A pick with any other tag changes nothing and
  // still returns ok.
  if (tag == StairsTags::StairsUpTextDragControl) setUpTextOffset(m_upTextOffset + shift);
  if (tag == StairsTags::StairsDownTextDragControl) setDownTextOffset(m_downTextOffset + shift);
  return ErrCode::ok;
}

// -- Parameters

void StairsPathElement::listParams(Arr<ElementId>& ids) const {
  Element::listParams(ids);
  pathProperties().list(*this, ids);
}

Owner<ParameterValue> StairsPathElement::getParameterValueImpl(ElementId id) const {
  // Null means that the table has no value for this id, and Element is asked instead.
  Owner<ParameterValue> value = pathProperties().read(*this, id);
  return value ? std::move(value) : Element::getParameterValueImpl(id);
}

Err StairsPathElement::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const std::optional<Err> written = pathProperties().write(*this, id, value);
  // An error from the table is an answer too and is returned as it is. Element gets only the ids
  // that the table does not handle.
  return written ? *written : Element::setParameterValueImpl(id, value);
}

bool StairsPathElement::isParameterModifiableImpl(ElementId id) const {
  // Both must agree, so a condition in the table can narrow what Element allows but not widen it.
  return pathProperties().allowsChange(*this, id) && Element::isParameterModifiableImpl(id);
}

// -- What the host asks

ElementId StairsPathElement::getCategoryId() const { return TypeKinds::stairsPath.category; }

Owner<GRep> StairsPathElement::generateGRep(const DBView& view, bool* shown) const {
  // Set to false first, so that every early return below leaves the right answer.
  assignOutput(shown, false);
  const auto* stairs = as<StairsElement>(getElementFromCorrectDocument(getDocAccess(), m_stairsLinkElementId));
  if (DebugModes::Stairs_SuppressDocumentation.isOn() || !stairs || !getType() || isStairsBeingEdited() ||
      view.getKind() != DBViewKind::FloorPlan || !view.isElementVisible(getLocalStairsId()))
    return nullptr;
  // A stairs in a link is drawn from the view for its own document, so the generators work in its
  // coordinates throughout.
  const std::shared_ptr<const DBView> viewOfStairs = getDBViewForElement(m_stairsLinkElementId, view);
  if (!viewOfStairs) return nullptr;
  const Owner<StairsGRepGenerator> generator = StairsGRepGenerator::createForStairs(*stairs, *viewOfStairs);
  if (!generator) return warnAnd("cannot create stairs grep", Owner<GRep>());
  // A plan whose range has moved away from all storeys drops the path from view, but the element
  // stays.
  if (generator->getCutCondition() == CutCondition::NotDrawn) return nullptr;
  Owner<GRep> graphics = StairsPathGRepGenerator(*this, *generator).generateGRep();
  // The finished graphics are in the coordinates of the link, and a transformed copy takes them
  // into those of the host.
  if (graphics && isLinked())
    graphics = GCopyTrfVisitor(getLinkTransform(getDocAccess(), m_stairsLinkElementId)).exec(*graphics);
  assignOutput(shown, true);
  return graphics;
}

void StairsPathElement::getAllAtoms(Arr<Atom>& atoms) const {
  // Type changes are recorded under this kind in changeTypeIdImpl, so the atom has to be among
  // those of the path.
  atoms.append({AtomKind::type, getId()});
  Element::getAllAtoms(atoms);
}

void StairsPathElement::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                           ElementIdSet* weak) const {
  Element::addDeletionParents(args, strong, sets, weak);
  // The strong set is optional, and what follows adds to no other. Stairs and type are both strong
  // parents, as the path cannot be drawn without either.
  if (!strong) return;
  strong->insert(getLocalStairsId());
  strong->insert(m_typeId);
}

int StairsPathElement::overloadedGetCreateSimilarCommand(const ADocument*, ElementId typeId,
                                                         Owner<InstancePreparer>& preparer) const {
  // The preparer gets the path as well as the type, and the command returned belongs to this class
  // of preparer.
  preparer = makeOwner<SIMPrepStairsPath>(typeId, this);
  return SIMPrepStairsPath::command;
}

// The helper classes are local to this file, so these three getters have to be defined here.
MoveHelper* StairsPathElement::getMoveHelper() { return keepHelper<StairsPathElementMoveHelper>(); }
PasteHelper* StairsPathElement::getPasteHelper() { return keepHelper<StairsPathElementPasteHelper>(); }
RegenHelper* StairsPathElement::getRegenHelper() { return keepHelper<StairsPathElementRegenHelper>(); }
