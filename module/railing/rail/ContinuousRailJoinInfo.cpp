#include "railing/rail/ContinuousRailJoinInfo.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Velkin/Path3d.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/railpath/RailFillets.h"
#include "railing/type/ContinuousRailType.h"
#include "sweep/ProfileLoops.h"

RUNTIME_CLASS_IMPL(ContinuousRailJoinInfo, 1, makeADDEntry("m_filletRadius", &Self::m_filletRadius),
                   makeADDEntry("m_connectionType", &Self::m_connectionType),
                   makeADDEntry("m_curve1Idx", &Self::m_curve1Idx), makeADDEntry("m_curve2Idx", &Self::m_curve2Idx))
RUNTIME_CLASS_IMPL(ContinuousRailJoinInfoCell, 1, makeADDEntry("m_joinInfoItems", &Self::m_joinInfoItems),
                   makeADDEntry("m_hostId", &Self::m_hostId))

namespace {

const Path3d* getPathOrWarn(const ContinuousRail* rail) {
  if (!rail) warn("Invalid argument : pRail.");
  return rail && rail->getPath3d() ? rail->getPath3d() : warnAnd("Invalid rail path.", nullptr);
}

// A pair that has a record keeps the order of its curves.
void enterJoinInfo(ContinuousRailJoinInfoCell::JoinInfos& infos, int a, int b, RailJoinOption::Enum option,
                   double radius) {
  const int index = ContinuousRailJoinInfoCell::findJoinInfo(infos, a, b);
  if (index < 0) return void(infos.append({radius, option, a, b}));
  infos[index].m_connectionType = option;
  infos[index].m_filletRadius = radius;
}

}  // namespace

// -- The cell of a rail

const ContinuousRailJoinInfoCell* ContinuousRailJoinInfoCell::getCell(const Element* element) {
  return element ? element->getCell<ContinuousRailJoinInfoCell>() : nullptr;
}

ContinuousRailJoinInfoCell* ContinuousRailJoinInfoCell::getCellFW(Element* element) {
  return const_cast<ContinuousRailJoinInfoCell*>(getCell(element));  // its operations announce their changes
}

ContinuousRailJoinInfoCell* ContinuousRailJoinInfoCell::createCellIfNecessary(Element* host) {
  if (!host) return warnAnd("Invalid argument : pHost", nullptr);
  if (!getCell(host)) {
    auto cell = makeOwner<ContinuousRailJoinInfoCell>();
    cell->m_hostId = host->getId();
    host->addCell(std::move(cell));
  }
  return getCellFW(host);
}

Err ContinuousRailJoinInfoCell::resetCell(ContinuousRail* rail) {
  if (!getPathOrWarn(rail)) return ErrCode::failed;
  ContinuousRailJoinInfoCell* cell = createCellIfNecessary(rail);
  if (!cell) return warnAnd("Empty ContinuousRailJoinInfoCell.");
  cell->changeField(cell->m_hostId, rail->getId());
  cell->clearAll();
  return ErrCode::ok;
}

ContinuousRailJoinInfoCell::JoinInfos ContinuousRailJoinInfoCell::getJoinInfosOf(const ContinuousRail& rail) {
  const ContinuousRailJoinInfoCell* cell = getCell(&rail);
  return cell ? cell->m_joinInfoItems : JoinInfos();
}

ElementId ContinuousRailJoinInfoCell::getCurveElemId(const ControlledDocAccess& access, ElementId railId, int curveId) {
  const Path3d* path = getPathOrWarn(as<ContinuousRail>(access.getElement(railId)));
  return path ? path->getCurveElementIdFromTag(curveId) : invalidElementId;
}

void ContinuousRailJoinInfoCell::getDefaultRailJoinInfo(const ContinuousRail* rail, RailJoinOption::Enum* option,
                                                        double* radius, double* minRadius) {
  constexpr double margin = 1e-6;  // feet
  if (!rail) return warn("Invalid argument : pContinuousRail.");
  double ofType = 0, least = 0;
  if (const ContinuousRailType* type = rail->getType()) {
    if (type->isFilletJoinForAPI()) ofType = type->getFilletRadius();
    const ProfileBounds profile = ProfileBounds::of(type->getProfileLoop().get());
    least = profile.size() + margin;
  } else {
    warn("Cannot get valid rail type.");
  }
  assignOutput(option, ofType >= almostZero ? RailJoinOption::Fillet : RailJoinOption::Miter);
  assignOutput(radius, std::max(least, ofType));
  assignOutput(minRadius, least);
}

Err ContinuousRailJoinInfoCell::couldMakeFilletBetweenCurves(const ContinuousRail* rail, int a, int b, double radius,
                                                             double profileSize) {
  if (!rail) return warnAnd("Invalid argument.", ErrCode::badArgument);
  if (!getCell(rail)) return warnAnd("Invalid rail path cell.");
  OwnerArr<CurveLoop> pieces, copies;
  Arr<bool> flags;
  if (const Err err = getRailPathPieces(*rail, pieces, flags)) return err;
  for (const auto& piece : pieces) copies.append(piece->copy());

  using StairsRailingGeometryUtils::addFilletsToRailPath;
  const ProfileBounds square{-profileSize / 2, profileSize / 2, -profileSize, 0};
  JoinInfos infos = getJoinInfosOf(*rail);
  const auto failedBefore = addFilletsToRailPath(pieces, infos, radius, square).failures;
  enterJoinInfo(infos, a, b, RailJoinOption::Fillet, radius);
  for (const std::pair<int, int>& failed : addFilletsToRailPath(copies, infos, radius, square).failures)
    if (failed == std::pair(a, b) || failed == std::pair(b, a) || !std::ranges::count(failedBefore, failed))
      return ErrCode::failed;
  return ErrCode::ok;
}

// -- Records

int ContinuousRailJoinInfoCell::findJoinInfo(const JoinInfos& infos, int a, int b) {
  const auto found = std::ranges::find_if(infos, [&](const ContinuousRailJoinInfo& info) { return info.joins(a, b); });
  return found == infos.end() ? -1 : static_cast<int>(found - infos.begin());
}

bool ContinuousRailJoinInfoCell::hasJoinInfo(int a, int b, RailJoinOption::Enum* option, double* radius) const {
  const int index = findJoinInfo(m_joinInfoItems, a, b);
  assignOutput(option, index < 0 ? RailJoinOption::ByType : m_joinInfoItems[index].m_connectionType);
  assignOutput(radius, index < 0 ? 0 : m_joinInfoItems[index].m_filletRadius);
  return index >= 0;
}

void ContinuousRailJoinInfoCell::updateJoinInfo(int a, int b, RailJoinOption::Enum joinType, double radius) {
  checks(FUNCTION_ID).inEnum<RailJoinOption>(joinType, "joinType");
  if (a == b) return warn("CurveElem should not has join info with itself.");
  if (joinType == RailJoinOption::ByType) return removeJoinInfo(a, b);
  RailJoinOption::Enum oldType{};
  double oldRadius = 0;
  if (hasJoinInfo(a, b, &oldType, &oldRadius) && oldType == joinType && doublesAlmostEqual(oldRadius, radius)) return;
  preTouchElement();
  enterJoinInfo(m_joinInfoItems, a, b, joinType, radius);
  markJoinsTouched();
}

void ContinuousRailJoinInfoCell::removeJoinInfo(int curveId) {
  removeJoinInfosIf([&](const auto& info) { return info.m_curve1Idx == curveId || info.m_curve2Idx == curveId; });
}

void ContinuousRailJoinInfoCell::removeJoinInfo(int a, int b) {
  removeJoinInfosIf([&](const auto& info) { return info.joins(a, b); });
}

void ContinuousRailJoinInfoCell::clearAll() {
  removeJoinInfosIf([](const auto&) { return true; });
}

void ContinuousRailJoinInfoCell::removeJoinInfosIf(const std::function<bool(const ContinuousRailJoinInfo&)>& goes) {
  if (std::ranges::none_of(m_joinInfoItems, goes)) return;
  preTouchElement();
  std::erase_if(m_joinInfoItems, goes);
  markJoinsTouched();
}

void ContinuousRailJoinInfoCell::restoreJoinInfos(const JoinInfos* joinInfos) {
  checks(FUNCTION_ID).notNull(joinInfos, "joinInfos");
  preTouchElement();
  m_joinInfoItems = *joinInfos;
  markJoinsTouched();
}

void ContinuousRailJoinInfoCell::markJoinsTouched() { markAtomTouched(RailAtom::joinInfos, m_hostId); }

void ContinuousRailJoinInfoCell::getAllAtoms(Arr<Atom>& atoms) const {
  atoms.append(Atom(RailAtom::joinInfos, m_hostId));
}
