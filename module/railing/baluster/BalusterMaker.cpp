/*
 * Builds the instance for one place of a layout. It looks up the family, lets the derived
 * generator find the foot, direction and shape, gets a variant of that shape from the symbol and
 * adds an instance of it there. Each check that can fail comes before the instance is made.
 */
#include "railing/baluster/BalusterMaker.h"

#include "Lumora/GInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BaseRailingAttr.h"

BalusterMaker::BalusterMaker(BaseRailingSym& symbol)
    : m_symbol(symbol),
      m_type(*symbol.getBaseRailingAttr()),
      m_host(RailingHostHelper::create(symbol.getBaseRailing())) {}

Err BalusterMaker::createOneBalusterInstance(const BalusterPlace& place) {
  const ElementId familyId = place.baluster.getBalusterFamilyId();
  if (!familyId.isValid()) return ErrCode::ok;
  if (m_type.getAttrVersion() <= 1 && familyId == m_type.getId()) return noFamily;
  const auto* familySymbol = m_symbol.getOther<FamilySymbol>(familyId);
  if (!familySymbol) return warnAnd("Baluster family symbol is missing - shouldn't be", noFamily);
  const Owner<ParameterValue> postFlag = familySymbol->getParameterValue(FamilySymbol::postParameter);
  const double side = m_symbol.getSideSign(), ownOffset = side * place.baluster.getOffset();
  // Own offset counts against that of the type: with side -1, offsets of 0.2 and 0.05 give -0.15.
  const Family family{*familySymbol, postFlag && postFlag->isInteger() && postFlag->asInteger() != 0,
                      m_type.getBalusterOffset() * side - ownOffset};
  m_symbol.growMaxOffset(std::abs(family.lateralOffset));

  Standing standing;
  if (const Err err = findStanding(place, family, standing)) return err;
  if (standing.shape.height < almostZero) return noHeight;
  standing.foot.z = BalusterShape::inSteps(standing.foot.z);
  const ElementId variant =
      m_symbol.getNewBalusterSymId(familyId, standing.shape, m_symbol.getBalusterParamsAndIdsForWrite());
  // No variant is not an error: balusters of this shape may have been left out on purpose.
  if (!variant.isValid()) return ErrCode::ok;

  // For a path along +x, y is -x and x is +y, the left of the path.
  const XYZ y = -asUnitOrZero(standing.along), x = vecCross(y, zAxis);
  auto instance = makeOwner<GInstance>(
      InstanceInfo{m_symbol.getDocument(), {x * -side, y, zAxis, standing.foot + x * ownOffset}, variant});
  instance->setTag(m_symbol.getCurveTag(RailingCurveType::baluster, place.loopCounter, place.balusterCounter));
  m_symbol.addBalusterInstance(std::move(instance));
  return ErrCode::ok;
}

std::optional<SurfaceHeight> BalusterMaker::askHost(
    const std::function<std::optional<SurfaceHeight>(const Geometry*)>& question) {
  if (!m_hostGeometry) {
    if (const std::optional<SurfaceHeight> onTread = question(nullptr)) return onTread;
    // Once the solids are here, later questions go straight to them. The optional remembers the
    // fetch even if it brought null.
    m_hostGeometry = m_host->getHostGeometry();
  }
  return question(m_hostGeometry->get());
}
