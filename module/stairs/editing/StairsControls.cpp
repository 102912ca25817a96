/*
 * Places and draws the end handles of runs, the handles of automatic landings and the pins of
 * stairs instances, each drawn with the number of a host command. The first two work in two steps:
 * regenAtomic reads the run or landing and stores the place, and generateGRep later draws at the
 * stored place. The pin computes its place while drawing, from the graphics of the stairs in that
 * view. Every way out of a generateGRep passes through showControl or showNoControl, so the
 * graphics and the shown flag agree.
 */
#include "stairs/editing/StairsControls.h"

#include "Lumora/Annotations.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Face.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/Controls.h"
#include "Velkin/DBView.h"
#include "Velkin/Level.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"

// The view id of the lock control has no entry in these tables. After loading it is therefore
// unset, and generateGRep draws no pin.
RUNTIME_CLASS_IMPL(StairsRunEndControl, 1, makeADDEntry("m_origin", &Self::m_origin),
                   makeADDEntry("m_runId", &Self::m_runId), makeADDEntry("m_end", &Self::m_end))
RUNTIME_CLASS_IMPL(StairsLandingDragControl, 1, makeADDEntry("m_origin", &Self::m_origin),
                   makeADDEntry("m_direction", &Self::m_direction), makeADDEntry("m_landingId", &Self::m_landingId),
                   makeADDEntry("m_handleTag", &Self::m_handleTag))
RUNTIME_CLASS_IMPL(StairsLockControl, 1, makeADDEntry("m_levelOfInstance", &Self::m_levelOfInstance),
                   makeADDEntry("m_origin", &Self::m_origin), makeADDEntry("m_stairsId", &Self::m_stairsId),
                   makeADDEntry("m_nCommand", &Self::m_nCommand), makeADDEntry("m_pinned", &Self::m_pinned))

namespace {

// Numbers of the host.
constexpr int dragRunEndCommand = 54053, dragLandingCommand = 54054;
constexpr int endPointBitmap = 26, pinnedBitmap = 126, unpinnedBitmap = 127;
// Given to the run end and landing controls, which are dragged. The pin passes no flag.
constexpr std::uint32_t dragControlFlag = 0x800;

// Takes over the control and hangs it into new graphics that the caller owns. The shown pointer
// may be null. Flags of 0 set nothing.
Owner<GRep> showControl(Owner<GControl> control, bool* shown, std::uint32_t flags = 0) {
  auto graphics = makeOwner<GRep>();
  graphics->attachSubNode(std::move(control));
  graphics->setFlag(flags, true);
  if (shown) *shown = true;
  return graphics;
}

// Null graphics go together with a false flag. Returning both from one call lets it stand as the
// result inside warnAnd.
Owner<GRep> showNoControl(bool* shown) {
  if (shown) *shown = false;
  return nullptr;
}

Owner<GBitmap> makeButton(int bitmap, const XYZ& position, int command) {
  auto button = makeOwner<GBitmap>(bitmap, position);
  button->command = command;
  return button;
}

// Any end other than 0 means the back. Null covers a missing face as well as one that isn't
// planar.
const Plane* getEndPlane(const StairsRun& run, int end) {
  const Face* face = end == 0 ? run.getFrontRefFace() : run.getBackRefFace();
  return face ? as<Plane>(face->getSurface()) : nullptr;
}

}  // namespace

// -- The end of a run

StairsRunEndControl::StairsRunEndControl(const ControlledDocAccess& access, ElementId runId, int end)
    : Element(access), m_runId(runId), m_end(end) {
  // A first place, until regenAtomic moves the handle to the location line. The lookup works here
  // because the run id is already initialized. Without a run or plane the origin keeps its
  // default.
  if (const Plane* plane = getStairsRun() ? getEndPlane(*getStairsRun(), end) : nullptr) m_origin = plane->getOrigin();
}

const StairsRun* StairsRunEndControl::getStairsRun() const { return getOther<StairsRun>(m_runId); }

// Finds the crossing of the location line with the end face, as the handles of a straight run do.
// Each failure keeps the old origin and still returns ok, so a run that can't be evaluated doesn't
// make the regeneration fail.
Err StairsRunEndControl::regenAtomic() {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("invalid run", ErrCode::ok);
  if (!run->getCommonRunCell()) return ErrCode::ok;
  const OwnerArr<GCurve> location = run->getCommonRunCell()->getLocationPath();
  // Just a path of one straight line moves the handle. Several curves, or one that isn't a line,
  // leave it where it was.
  if (location.count() != 1) return warnAnd("Unexpected location line number.", ErrCode::ok);
  const auto* line = as<GLine>(location[0].get());
  if (!line) return warnAnd("Unexpected location line type", ErrCode::ok);
  const Plane* plane = getEndPlane(*run, m_end);
  if (!plane) return warnAnd("invalid end face", ErrCode::ok);
  const std::optional<XYZ> crossing = plane->intersectWithLine(*line);
  if (!crossing) return warnAnd("location path didn't intersect with face", ErrCode::ok);
  // The same height function serves the shape handles of the run, which keeps both at one level.
  setOrigin(atHeight(*crossing, run->getHandleHeightAtEnd(m_end)));
  return ErrCode::ok;
}

Owner<GRep> StairsRunEndControl::generateGRep(const DBView& view, bool* shown) const {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("invalid run", showNoControl(shown));
  // Apart from views that look vertically, sections show the handle too; a landing control has no
  // such exception.
  if (!run->getCommonRunCell() || !(looksVertically(view) || view.getKind() == DBViewKind::Section))
    return showNoControl(shown);
  return showControl(makeButton(endPointBitmap, m_origin, dragRunEndCommand), shown, dragControlFlag);
}

void StairsRunEndControl::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong,
                                             DependencySets* sets, ElementIdSet* weak) const {
  Element::addDeletionParents(args, strong, sets, weak);
  // Deleting the run takes the control along. The set may be null if the caller doesn't want it.
  if (strong) strong->insert(m_runId);
}

// -- A handle of a landing

const StairsLanding* StairsLandingDragControl::getStairsLanding() const { return getOther<StairsLanding>(m_landingId); }

Err StairsLandingDragControl::regenAtomic() {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("invalid landing", ErrCode::ok);
  // Builds the pick that a user would make on this handle, so the landing answers with the same
  // data as for a real one.
  Pick pick(m_landingId);
  pick.pushTag(m_handleTag);
  ShapeHandleControlData handle;
  // The automatic cell is asked for only after the landing has said that it is automatic. If the
  // landing isn't, or the cell offers no handle, place and direction stay as they were.
  if (landing->getIsAutomatic() && landing->getAutomaticLandingCell()->getShapeHandleData(pick, &handle)) {
    setOrigin(handle.position);
    setDirection(handle.arrow);
  }
  return ErrCode::ok;
}

Owner<GRep> StairsLandingDragControl::generateGRep(const DBView& view, bool* shown) const {
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("invalid landing", showNoControl(shown));
  if (!landing->getIsAutomatic() || !looksVertically(view)) return showNoControl(shown);
  const ElementId style = getDocAccess().getDocument()->getStyleSettings().getCategoryTable().getGStyleId(
      SketchCategory::controls, GStyleKind::Projection);
  // Drawn from the stored origin and direction, so regenAtomic must have run since the landing
  // last changed.
  auto arrow = makeOwner<GFlipControl>(m_origin, m_direction, style, dragLandingCommand, 2, 16., 2.);
  arrow->setTag(dragLandingCommand);
  return showControl(std::move(arrow), shown, dragControlFlag);
}

void StairsLandingDragControl::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong,
                                                  DependencySets* sets, ElementIdSet* weak) const {
  Element::addDeletionParents(args, strong, sets, weak);
  if (strong) strong->insert(m_landingId);
}

// -- The pin of an instance

StairsLockControl::StairsLockControl(const ControlledDocAccess& access, ElementId stairsId, ElementId levelId,
                                     const DBView* pGView, int command, const XYZ& origin, bool pinned)
    : Element(access),
      m_levelOfInstance(levelId),
      m_origin(origin),
      m_stairsId(stairsId),
      m_nCommand(command),
      m_pinned(pinned) {
  // The view id is set in the body rather than in the initializer list, so that the pointer is
  // tested before it is used.
  checks(FUNCTION_ID).notNull(pGView, "pGView");
  m_viewId = pGView->getId();
}

const DBView* StairsLockControl::getGView() const { return getOther<DBView>(m_viewId); }

Owner<GRep> StairsLockControl::generateGRep(const DBView& view, bool* shown) const {
  if (!getGView()) return showNoControl(shown);
  const auto* stairs = getOther<StairsElement>(m_stairsId);
  if (!stairs) return warnAnd("Where is the stair?", showNoControl(shown));
  // The outline comes from the view being drawn and supplies the extent in plan. If the stairs
  // shows nothing there, it has no outline and no pin.
  const std::shared_ptr<GRep> drawn = view.getGRep_Impl(m_stairsId);
  const auto box = drawn ? GOutliner::computeOutline(*drawn) : std::nullopt;
  if (!box) return showNoControl(shown);
  const auto* level = getOther<Level>(m_levelOfInstance);
  if (!level) return warnAnd("Where is the level?", showNoControl(shown));

  // The outline keeps its extent in plan but gets the heights of this instance. A level at 20, a
  // base offset of 1 and a stairs height of 10 put it between 21 and 31, so the pin stands beside
  // its own storey.
  const double bottom = level->getElevation() + stairs->getBaseLevelOffset();
  const Outline ofInstance(atHeight(box->getMin(), bottom),
                           atHeight(box->getMax(), bottom + stairs->getStairsHeight()));
  return showControl(makeButton(m_pinned ? pinnedBitmap : unpinnedBitmap,
                                DimLockControl::computePosition(view, ofInstance), m_nCommand),
                     shown);
}

void StairsLockControl::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                           ElementIdSet* weak) const {
  Element::addDeletionParents(args, strong, sets, weak);
  // The pin belongs to one stairs on one level, so the loss of either removes it.
  if (strong)
    for (ElementId id : {m_stairsId, m_levelOfInstance}) strong->insert(id);
}
