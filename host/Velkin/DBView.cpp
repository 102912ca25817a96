/*
 * Decides which elements a view shows and builds their graphics into one picture. draw sets
 * m_drawing to a store that lasts for the call, and getGRep_Impl fills it by way of shows and
 * generateGRepOf, then applies hidden categories and the style override. Once all graphics are
 * there the elements tweak them, and copies go into the picture. Outside draw there is no store,
 * and each request makes the graphics anew.
 */
#include "Velkin/DBView.h"

#include "Lumora/GInstance.h"
#include "Lumora/GRep.h"
#include "Lumora/GRepCutVisitor.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/ViewCutters.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ScopedValue.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/EditModeMgr.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/StyleSettings.h"

// Of the fields of DBView only m_drawing has no entry below: it points to a local variable of
// draw.
RUNTIME_CLASS_IMPL(OverrideGraphicSettings, 1, makeADDEntry("cutPatternId", &Self::cutPatternId),
                   makeADDEntry("materialId", &Self::materialId))
RUNTIME_CLASS_IMPL(DBViewType, 1, makeADDEntry("m_family", &Self::m_family),
                   makeADDEntry("m_pocheMaterialId", &Self::m_pocheMaterialId))
RUNTIME_CLASS_IMPL(DBView, 1, makeADDEntry("m_kind", &Self::m_kind), makeADDEntry("m_right", &Self::m_right),
                   makeADDEntry("m_up", &Self::m_up), makeADDEntry("m_scale", &Self::m_scale),
                   makeADDEntry("m_detailLevel", &Self::m_detailLevel), makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_hiddenElements", &Self::m_hiddenElements),
                   makeADDEntry("m_hiddenCategories", &Self::m_hiddenCategories),
                   makeADDEntry("m_primaryViewId", &Self::m_primaryViewId), makeADDEntry("m_phaseId", &Self::m_phaseId),
                   makeADDEntry("m_styleOverrides", &Self::m_styleOverrides),
                   makeADDEntry("m_phaseOverrides", &Self::m_phaseOverrides))

ElementId DBViewType::getDefDBViewTypeId(ADocument* document, int family, bool create) {
  for (const DBViewType* type : document->all<DBViewType>())
    if (type->m_family == family) return type->getId();
  return create ? document->addSymbol(makeOwner<DBViewType>(document, family)) : invalidElementId;
}

DBView::DBView(const ControlledDocAccess& access, DBViewKind kind, const XYZ& right, const XYZ& up)
    : Element(access), m_kind(kind), m_right(right), m_up(up), m_scale(getDefaultViewScale(access.getDocument())) {}

// Right is the direction crossed with the vertical, and up is right crossed with the direction.
// Looking along (0, 1, 0) gives right (1, 0, 0) and up (0, 0, 1). Looking along (0, 0, -1) the
// first product vanishes, and the default right (1, 0, 0) gives up (0, 1, 0). A direction without
// length leaves the defaults.
DBView::DBView(const ControlledDocAccess& access, const XYZ& lookingAlong, DBViewKind kind) : DBView(access, kind) {
  XYZ along;
  if (!vecUnit(lookingAlong, along)) return;
  vecCrossUnit(along, zAxis, m_right);
  m_up = vecCross(m_right, along);
}

// Sets the fields directly, without announcing a change as the setters do. What is hidden or
// overridden stays this view's own.
void DBView::lookAs(const DBView& other, const Trf& trf) {
  m_kind = other.m_kind;
  m_right = trf.transformVector(other.m_right);
  m_up = trf.transformVector(other.m_up);
  m_scale = other.m_scale;
  m_detailLevel = other.m_detailLevel;
}

void DBView::getViewDirections(XYZ& right, XYZ& up, XYZ& view) const {
  right = m_right;
  up = m_up;
  view = vecCross(m_right, m_up);
}

Plane DBView::getProjectionPlane() const { return Plane(m_right, m_up, vecCross(m_right, m_up), getOrigin()); }

// Without a document the scale is 1/96 too, which is 1/8 inch on paper for a foot.
double DBView::getDefaultViewScale(const ADocument* document) {
  return document && document->getDisplayUnitSystem_() == DisplayUnitSystem::Metric ? 1. / 100 : 1. / 96;
}

// Takes 96 pixels to the inch of paper, then divides by the scale to get from paper to model. At
// 1/96, 12 pixels are 1/96 foot on paper and 1 foot in the model. The scale must not be zero.
double DBView::convertPixelSizeIntoPhisical(double pixels) const {
  constexpr double pixelsPerFoot = 96 * 12;
  return pixels / pixelsPerFoot / m_scale;
}

Err DBView::changeTypeIdImpl(ElementId id, ElementId*, bool) {
  changeField(m_typeId, id);
  return ErrCode::ok;
}

OverrideGraphicSettings DBView::getPhaseOverrides(PhaseStatus status) const {
  const OverrideGraphicSettings* found = m_phaseOverrides.lookup(static_cast<int>(status));
  return found ? *found : OverrideGraphicSettings();
}

void DBView::setPhaseOverrides(PhaseStatus status, const OverrideGraphicSettings& settings) {
  // A status without an entry reads as empty settings, so giving it empty settings changes nothing
  // and adds no entry.
  if (getPhaseOverrides(status) == settings) return;
  preTouchElement();
  m_phaseOverrides[static_cast<int>(status)] = settings;
  markAtomTouched(AtomKind::element);
}

// -- What it shows

Owner<GenericCutterBase> DBView::getCutter() const { return {}; }

// Serves elements and categories alike. preTouchElement has to come before the set changes and
// markAtomTouched after it; a call that changes nothing does neither.
void DBView::setHidden(ElementIdSet& ids, ElementId id, bool hidden) {
  if (ids.contains(id) == hidden) return;
  preTouchElement();
  if (hidden)
    ids.insert(id);
  else
    ids.erase(id);
  markAtomTouched(AtomKind::element);
}

ElementId DBView::getStyleOverride(ElementId id) const {
  const ElementId* style = m_styleOverrides.lookup(id);
  return style ? *style : invalidElementId;
}

void DBView::setStyleOverride(ElementId id, ElementId style) {
  if (style == getStyleOverride(id)) return;
  preTouchElement();
  // An invalid style removes the entry, so the map holds valid styles only and getStyleOverride
  // answers the same for a removed entry as for one never made.
  if (style.isValid())
    m_styleOverrides[id] = style;
  else
    m_styleOverrides.erase(id);
  markAtomTouched(AtomKind::element);
}

void DBView::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                ElementIdSet* weak) const {
  Element::addDeletionParents(args, strong, sets, weak);
  if (!weak) return;
  for (const ElementId id : m_hiddenElements) weak->insert(id);
  for (const auto& [id, style] : m_styleOverrides) weak->insert(id);
}

void DBView::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted, ADocument* document) {
  Element::updateForDeletion(args, isDeleted, document);
  // The ids are gathered in a set of their own, because the two setters below erase from the
  // containers they come from. For an id that is in neither container they do nothing.
  ElementIdSet named;
  addDeletionParents(DeletionParentsArgs(), nullptr, nullptr, &named);
  for (const ElementId id : named) {
    if (!isDeleted(id)) continue;
    setElementHidden(id, false);
    setStyleOverride(id, invalidElementId);
  }
}

bool DBView::isElementVisible(ElementId id) const {
  const Element* element = getOtherElement(id);
  if (!element || element->isInvisible() || m_hiddenElements.contains(id)) return false;
  // While drawing, the flag answers for all elements at once if no group is unplaced. Outside a
  // drawing each element is asked.
  if ((!m_drawing || m_drawing->hasUnplacedGroups) && element->isUnplaced_()) return false;
  const ElementId ownerView = element->getOwnerDBViewId();
  // An element that belongs to no view may appear in all. One that belongs to a view appears there
  // and in views that have it as their primary view; an invalid primary id matches nothing, since
  // the owner is known to be valid at that point.
  return (!ownerView.isValid() || ownerView == getId() || ownerView == m_primaryViewId) &&
         !isCategoryHidden_(element->getCategoryId()) && !isCutAway(*element);
}

// Stricter than isElementVisible: it also turns down types, moribund elements, what an edit mode
// rejects and what is out of range.
bool DBView::shows(const Element& element) const {
  if (as<ElementType>(&element) || element.isMoribund() || !isElementVisible(element.getId())) return false;
  const ADocument& document = *element.getDocument();
  const ElemRecAccess record(&document, element.getId());
  for (const EditModeMgr* mode : document.getEditModes())
    if (mode->quickRejectElementVisibilityByEditMode(record)) return false;
  // What is under edit is seen wherever it lies.
  const EditModeMgr* mode = document.getOpenEditMode();
  // The range is asked last and only for elements of the model: those owned by a view, being
  // edited or part of the open edit mode skip it.
  return element.getOwnerDBViewId().isValid() || element.getIsEdited() ||
         (mode && !mode->isOutOfModeElement(element)) || isInRange(element);
}

// -- Drawing

Owner<GRep> DBView::generateGRepOf(const Element& element) const {
  if (!shows(element)) return {};
  bool shown = true;
  Owner<GRep> own = element.generateGRep(*this, &shown);
  // An element can refuse to be drawn at all, which differs from returning no graphics: then its
  // base representation is used.
  if (!shown) return {};
  // In plans and sections it has cut its own graphics as it likes; a section box cuts all.
  const Owner<GenericCutterBase> cutter = own && m_kind != DBViewKind::ThreeD ? nullptr : getCutter();
  const GRep* whole = own ? own.get() : element.getGRep();
  // With nothing to cut, own graphics go out as they are. The base representation is cloned,
  // because the caller changes what it gets and the element's own must stay as it is.
  if (!whole || !cutter) return own || !whole ? std::move(own) : cloneAs(*whole);
  const ElementId style = element.getDocument()->getStyleSettings().getCategoryTable().getGStyleId(
      element.getCategoryId(), GStyleKind::Cut);
  return GRepCutVisitor::cutGRep(*whole, *cutter, [&](Face& face) { face.setGStyleId(style); });
}

// With the symbols of instances, which then draw copies of their own. The change answers whether to go on below a node.
template <class Change>
static void changeDrawnNodes(GNode& node, const Change& change, int instanceDepth = 0) {
  constexpr int deepestInstance = 16;  // an element may draw itself by mistake
  // A node that the change turns down ends the walk there: neither its children nor its symbol are
  // visited.
  if (!change(node) || instanceDepth > deepestInstance) return;
  for (int i = 0; i < node.numSubNodes(); ++i) changeDrawnNodes(*node.getSubNode(i), change, instanceDepth);
  auto* instance = as<GInstance>(&node);
  if (const GRep* symbol = instance ? instance->getSymbolGRep() : nullptr) {
    // The symbol itself is left alone, as other instances may draw it. The copy is changed down to
    // its own nested instances before this instance takes it over.
    auto copy = cloneAs<GRep>(*symbol);
    changeDrawnNodes(*copy, change, instanceDepth + 1);
    instance->embedViewSpecificSymbolGRep(std::move(copy));
  }
}

std::shared_ptr<GRep> DBView::getGRep_Impl(ElementId id) const {
  // An element that is not shown is stored as null and found again here, so it is worked out only
  // once in a drawing.
  if (m_drawing)
    if (const auto made = m_drawing->graphics.find(id); made != m_drawing->graphics.end()) return made->second;
  const Element* element = getOtherElement(id);
  std::shared_ptr<GRep> graphics(element ? generateGRepOf(*element).relinquish() : nullptr);
  if (graphics) {
    graphics->setElementId(id);
    // The element's own category was already checked in isElementVisible; this catches parts whose
    // style belongs to another category.
    if (!m_hiddenCategories.empty())
      changeDrawnNodes(*graphics, [&](GNode& node) {
        const bool isHidden = isCategoryHidden_(CategoryTable::getCategoryId(node.getGStyleId()));
        if (isHidden) node.setVisibleType(VisibleType::Hidden);
        return !isHidden;
      });
    // Has to follow the hiding of categories, which reads the category from each node's style.
    // Once the override is set, all nodes it reached have the same style.
    if (const ElementId style = getStyleOverride(id); style.isValid())
      changeDrawnNodes(*graphics, [&](GNode& node) {
        node.setGStyleId(style);
        return true;
      });
    GOutliner::computeAndSetBBox(*graphics);
  }
  if (m_drawing) m_drawing->graphics.emplace(id, graphics);
  return graphics;
}

Owner<GRep> DBView::draw() const {
  auto picture = makeOwner<GRep>();
  const ADocument* document = getDocAccess().getDocument();
  if (!document) return picture;
  // Asked once for the whole drawing, since the answer for a single element would look at all
  // groups each time.
  Drawing drawing{.hasUnplacedGroups = !ElementGroup::areAllPlaced(*document)};
  const ScopedValue whileDrawing(m_drawing, &drawing);
  std::vector<const Element*> shown;
  // Graphics for all elements are made before the first tweak, so that a tweak finds those of its
  // parents whatever the order of ids.
  for (const auto& [id, element] : document->elements())
    if (getGRep_Impl(id)) shown.push_back(element.get());

  for (const Element* element : shown) {
    Arr<ElementId> parents;
    element->addParentsToTweak(*this, parents);
    // During the drawing getGRep_Impl hands out the stored graphics themselves, so what a tweak
    // changes there shows in the picture.
    if (!parents.empty()) element->tweakGRepsInView(*this, parents);
  }
  // The lookup cannot miss or give null, as only elements with stored graphics are in the list.
  // Those without an outline are left out, and the rest are copied because the store shares
  // ownership of its graphics.
  for (const Element* element : shown)
    if (const GRep& graphics = *drawing.graphics.at(element->getId()); GOutliner::computeOutline(graphics))
      picture->attachSubNode(graphics.copyObject());
  GOutliner::computeAndSetBBox(*picture);
  return picture;
}

ElementIdSet getAllDBViews(const ADocument& document) {
  ElementIdSet ids;
  for (ElementId id : document.idsOf(DBView::s_GetARunTimeClass())) ids.insert(id);
  return ids;
}
