// What a rail answers about its path, its profile and its extensions.
#include "Tarvek/Checks.h"
#include "Velkin/Path3d.h"
#include "Velkin/SketchPlane.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathProvider.h"
#include "sweep/ProfileLoops.h"

namespace {

constexpr double defaultProfileSize = 1.0 / 6;  // feet

// Any index but 0 and 1 warns and gives false. The getters then return an invalid id and the
// setters change nothing, so the arrays are not read past their two ends.
bool isEndIndex(int end, const char* warning) { return end == 0 || end == 1 || warnAnd(warning, false); }

OwnerArr<GCurve> getExtensionPath(const ContinuousRail& rail, RailPathCurveData::IdentificationType type) {
  OwnerArr<GCurve> extension;
  // Without a Path3d getPath returns no curves, so the path is not dereferenced in the loop.
  for (Owner<GCurve>& curve : rail.getPath()) {
    const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(*rail.getPath3d(), *curve);
    // The first curve without identification ends the search, and what was found before it is
    // returned.
    if (!data) break;
    if (data->getType() == type) extension.append(std::move(curve));
  }
  return extension;
}

template <class T = int>
T warnNotImplemented(T answer = {}) {
  return warnAnd("Not implemented.", answer);
}

}  // namespace

// -- Path

void ContinuousRail::acquirePathProvider(Owner<RailPathProviderBase> pathProvider) {
  checks(FUNCTION_ID).notNull(pathProvider.get(), "pathProvider");
  // Touched before the field changes, as in the FW getters below.
  preTouchElement();
  m_oPathProvider = std::move(pathProvider);
}

// Null when there is no provider, when it is of another kind, or when its Path3d is not found.
Path3d* ContinuousRail::getPath3d() const {
  const auto* provider = as<Path3dRailPathProvider>(m_oPathProvider.get());
  return provider ? getOther<Path3d>(provider->getPath3dElemId()) : nullptr;
}

OwnerArr<GCurve> ContinuousRail::getPath() const {
  OwnerArr<CurveLoop> loops;
  // A path that is found also proves that the provider is there.
  if (getPath3d()) m_oPathProvider->getContinuousRailPathCurves(getDocAccess(), loops);
  OwnerArr<GCurve> curves;
  // The curves move out of their loops into one array in path order, so the borders between loops
  // are lost.
  for (auto& loop : loops)
    for (Owner<GCurve>& curve : loop->relinquishCurves()) curves.append(std::move(curve));
  return curves;
}

// Gives the path without its extensions. Curves without identification are left out as well.
OwnerArr<CurveLoop> ContinuousRail::getRailTopLine() const {
  const Path3d* path = getPath3d();
  if (!path) return {};
  OwnerArr<CurveLoop> loops = path->getCurveLoops();
  for (auto& loop : loops) {
    const auto numErased = std::erase_if(loop->getCurveArray(), [&](const Owner<GCurve>& curve) {
      const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(*path, *curve);
      return !data || data->isExtension();
    });
    // A loop that lost a curve no longer closes. A loop of five curves with two extensions keeps
    // three and is marked open.
    if (numErased) loop->setIsOpen(true);
  }
  // Loops that held nothing but extensions are empty by now.
  std::erase_if(loops, [](const Owner<CurveLoop>& loop) { return loop->isEmpty(); });
  return loops;
}

// The caller writes through the reference, so the element is touched beforehand, even if nothing
// is written in the end.
RailPathIdxesMap& ContinuousRail::getRailPathIdxesMapFW() {
  preTouchElement();
  return m_railPathIdxesMap;
}

int ContinuousRail::reserveOrGetRailPathIdx(int pathType, ContinuousRailPathHis::Identifier first,
                                            ContinuousRailPathHis::Identifier second,
                                            ContinuousRailPathHis::Identifier additional) {
  // The leading :: is needed, as the member of the same name would hide the free function. The
  // four numbers together are the key in the map.
  return ::reserveOrGetRailPathIdx(*this, m_railPathIdxesMap, {pathType, first, second, additional});
}

// -- Profile

Owner<CurveLoop> ContinuousRail::getProfileLoop() const {
  using namespace StairsRailingGeometryUtils;
  // The sketch comes first, then the profile family, then a square of 1/6 foot, which is 2 inches.
  // A sketch that yields no loop falls through to the family.
  Owner<CurveLoop> loop;
  if (const ElementId id = m_profileData.profileSketchId; id.isValid())
    loop = getProfileLoopFromSketch(getDocAccess(), id);
  if (const ElementId id = m_profileData.profileFamSymId; !loop && id.isValid())
    loop = getProfileLoopFromProfileFamily(getDocAccess(), id);
  // The explicit move is needed because a conditional expression would otherwise try to copy the
  // owner.
  return loop ? std::move(loop) : makeRectangularProfileLoop(defaultProfileSize, defaultProfileSize);
}

bool ContinuousRail::hasProfileLoop() const { return getProfileLoop() != nullptr; }

ProfileData& ContinuousRail::getProfileDataFW() {
  preTouchElement();
  return m_profileData;
}

// -- Extensions

OwnerArr<GCurve> ContinuousRail::getStartExtensionPath() const {
  return getExtensionPath(*this, RailPathCurveData::StartExtension);
}

OwnerArr<GCurve> ContinuousRail::getEndExtensionPath() const {
  return getExtensionPath(*this, RailPathCurveData::EndExtension);
}

ElementId ContinuousRail::getExtensionSketchPlaneId(int end) const {
  return isEndIndex(end, "bad refplane index") ? m_extensionSketchPlanes[std::size_t(end)] : invalidElementId;
}

ElementId ContinuousRail::getExtensionHorizentalSketchPlaneId(int end) const {
  return isEndIndex(end, "bad extension horizental sketch plane index")
             ? m_extensionHorizentalSketchPlanes[std::size_t(end)]
             : invalidElementId;
}

ElementId ContinuousRail::getExtensionRefPlaneId(int end) const {
  // The index is checked, with its warning, in getExtensionSketchPlaneId.
  const auto* plane = getOther<SketchPlane>(getExtensionSketchPlaneId(end));
  return plane ? plane->getRefElemId_() : invalidElementId;
}

void ContinuousRail::setExtensionSketchPlaneId(int end, ElementId id) {
  if (isEndIndex(end, "bad extension reference plane index"))
    changeField(m_extensionSketchPlanes[std::size_t(end)], id);
}

void ContinuousRail::setExtensionHorizentalSketchPlaneId(int end, ElementId id) {
  if (isEndIndex(end, "bad extension horizental sketch plane index"))
    changeField(m_extensionHorizentalSketchPlanes[std::size_t(end)], id);
}

// -- Public operations without effect

void ContinuousRail::setStartExtensionPath(const OwnerArr<GCurve>&) { warnNotImplemented(); }
void ContinuousRail::setEndExtensionPath(const OwnerArr<GCurve>&) { warnNotImplemented(); }
int ContinuousRail::getRailJoinNumber() const { return warnNotImplemented(0); }
RailJoinOption::Enum ContinuousRail::getRailJoinOption(int) const { return warnNotImplemented(RailJoinOption::ByType); }
double ContinuousRail::getFilletRadiusOfRailJoin(int) const { return warnNotImplemented(0.0); }

void ContinuousRail::setRailJoinOption(int, RailJoinOption::Enum option) {
  // The option is checked although the call then only warns and stores nothing.
  checks(FUNCTION_ID).inEnum<RailJoinOption>(option, "option");
  warnNotImplemented();
}

void ContinuousRail::setFilletRadiusOfRailJoin(int, double radius) {
  checks(FUNCTION_ID).positiveLength(radius, "radius");
  warnNotImplemented();
}
