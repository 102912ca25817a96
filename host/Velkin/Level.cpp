/*
 * Keeps the elevation of levels and answers which level comes next or fits a height best. A direct
 * change and a move both end in setElevation, so the check and the notices to dependents sit in
 * one place. The searches go through findAllLevels, which keeps only levels with the same unplaced
 * owner. The sketch plane of a level is made on demand and remembered by its id.
 */
#include "Velkin/Level.h"

#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/EditModeMgr.h"
#include "TolvaneDB/ParamDef.h"
#include "TolvaneDB/TransformMoveHelper.h"
#include "Velkin/SketchPlane.h"

RUNTIME_CLASS_IMPL(DatumPlane, 1)
RUNTIME_CLASS_IMPL(Level, 1, makeADDEntry("m_elevation", &Self::m_elevation), makeADDEntry("m_name", &Self::m_name),
                   makeADDEntry("m_sketchPlaneId", &Self::m_sketchPlaneId),
                   makeADDEntry("m_isBuildingStory", &Self::m_isBuildingStory))

bool ParamDefLevel::offers(const Element& element) const { return as<Level>(&element); }

void DatumPlane::getPlaneVecs(XYZ& x, XYZ& y, XYZ& normal, XYZ& origin) const {
  getPlane().getVecs(x, y, normal, origin);
}

Level::Level(const ControlledDocAccess& access, double elevation, const AString& name)
    : DatumPlane(access), m_elevation(elevation), m_name(name) {
  checks(FUNCTION_ID).length(elevation, "elevation");
}

void Level::setElevation(double elevation) {
  const GivenValue together(*this);
  checks(FUNCTION_ID).length(elevation, "elevation");
  // An unchanged elevation stops here, so stairs are not notified for nothing.
  if (!setField(m_elevation, elevation, AtomKind::levelHeight)) return;
  // While stairs are being edited, the level is only noted with the edit mode, and the notice to
  // stairs is not sent from here.
  if (getDocument() && getDocument()->inStairsEditMode())
    AppInfo::getForWrite<EditModeMgr>(getDocument(), AppInfoType::stairsEditMode)->rememberMovedLevel(getId());
  else
    markAtomTouched(AtomKind::levelHeightForStairs);
}

namespace {
Err moveLevel(Level& level, const Trf& trf) {
  if (!vecsAreParallel(trf.z, zAxis)) return ErrCode::failed;  // a level stays level
  // Only the height is read from the result: a shift by (3, 0, 2) takes a level from 10 to 12, and
  // a purely horizontal one changes nothing.
  const double elevation = trf.transformPoint({0, 0, level.getElevation()}).z;
  // Tested before setElevation, so a move out of range returns an error and leaves the level as it
  // was.
  if (!DoubleValidation::isLength_(elevation)) return ErrCode::failed;
  level.setElevation(elevation);
  return ErrCode::ok;
}

class LevelMoveHelper : public TransformMoveHelper<Level, AtomKind::levelHeight, moveLevel> {
 public:
  using TransformMoveHelper::TransformMoveHelper;
  bool takesOthersAlong() const override { return false; }
};
}  // namespace

MoveHelper* Level::getMoveHelper() { return keepHelper<LevelMoveHelper>(); }

Plane Level::getPlane() const { return Plane({0, 0, m_elevation}, zAxis); }

ElementId Level::getOrCreateSketchPlaneId() {
  // Looks the plane up instead of testing the id, so one that has been deleted is replaced.
  // Without a document the stored id is returned as it is.
  if (ADocument* document = getDocument(); document && !getOther<SketchPlane>(m_sketchPlaneId))
    changeField(m_sketchPlaneId, document->addElement(makeOwner<SketchPlane>(document, newOnDatumPlaneRef(*this))));
  return m_sketchPlaneId;
}

// The lookup is by type, so the id of another kind of element is not valid either.
bool Level::isValidLevelId(const ADocument* document, ElementId id) { return document && document->get<Level>(id); }

// Finds the lowest level above the given one, or the lowest that rises by at least the height.
// With levels at 0, 10 and 20, starting from 0, a height of 10 finds 10 and a height of 12 finds
// 20. Null when none reaches that far; of two at the same elevation the first found stays.
Level* Level::nextLevel(const Level& level, std::optional<double> height, const Element* user) {
  const ADocument* document = level.getDocument();
  if (!document) return nullptr;
  Level* next = nullptr;
  for (Level* other : findAllLevels(*document, level.getUnplacedOwnerId())) {
    if (user && !user->canReferenceOneWayGivenDesignOptionRules(*other)) continue;
    const double elevation = other->getElevation();
    const double rise = elevation - level.getElevation();
    // The first test leaves out the level itself and others at its elevation; the tolerance in the
    // second accepts a rise that just equals the height.
    const bool reaches = rise > almostZero && (!height || rise > *height - almostZero);
    if (reaches && (!next || elevation < next->getElevation())) next = other;
  }
  return next;
}

Arr<Level*> findAllLevels(const ADocument& document, ElementId unplacedOwnerId) {
  Arr<Level*> levels = document.all<Level>();
  std::erase_if(levels, [&](const Level* level) { return level->getUnplacedOwnerId() != unplacedOwnerId; });
  return levels;
}

ElementIdSet getAllLevelIds(const ADocument& document) {
  ElementIdSet ids;
  for (const Level* level : findAllLevels(document)) ids.insert(level->getId());
  return ids;
}

// Picks the highest level not above the elevation, or the lowest of all when they are all above.
// With levels at 0, 10 and 20, an elevation of 12 gives the level at 10 and offset 2, while -3
// gives the level at 0 and offset -3.
std::optional<LevelMatch> findBestMatchingLevel(const ADocument& document, double elevation) {
  const Level* best = nullptr;
  const auto isAbove = [&](const Level& level) { return level.getElevation() > elevation + almostZero; };
  for (const Level* level : findAllLevels(document)) {
    // While the best so far is above, any lower level replaces it. Once it is not above, only a
    // higher one that is not above either can, so the result does not depend on the order of
    // distinct elevations.
    const bool better = !best || (isAbove(*best) ? level->getElevation() < best->getElevation()
                                                 : !isAbove(*level) && level->getElevation() > best->getElevation());
    if (better) best = level;
  }
  if (!best) return {};
  return LevelMatch{best->getId(), elevation - best->getElevation()};
}
