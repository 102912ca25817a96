/*
 * Stores a curve in a rail's 3D path and marks its element with a type and an index, by which a
 * later rebuild finds it again. A new element comes without that mark, so addRailCurveElem has to
 * be followed by addRailPathProvderNeededCells. The way back leads from a loop curve's id to its
 * element and the mark on it.
 */
#include "railing/rail/RailPathCurveData.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/Path3d.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "railing/rail/Path3dRailPathMultiPlaneJoinData.h"

RUNTIME_CLASS_IMPL(RailCurveData, 0)
RUNTIME_CLASS_IMPL(RailPathCurveData, 2, makeADDEntry("m_idType", &Self::m_idType), makeADDEntry("m_tag", &Self::m_tag))

namespace Path3dRailPathProviderUtil {

void addRailPathProvderNeededCells(CurveElem* element, RailPathCurveData::IdentificationType type, int tag,
                                   bool addJoinData) {
  if (!element) return;
  if (!element->hasPath3d()) return warn("Path3d is expected!");
  // The cell has no setters, so a changed mark means a new cell; an equal one stays.
  if (const auto* old = element->getCell<RailPathCurveData>(); !old || old->getType() != type || old->getTag() != tag) {
    element->removeCell(RailPathCurveData::s_GetARunTimeClass());
    element->addCell(makeOwner<RailPathCurveData>(type, tag));
  }
  // Join data that is there stays, so a rebuild does not reset it.
  if (addJoinData && !element->getCell<MultiPlaneJoinData>())
    element->addCell(makeOwner<Path3dRailPathMultiPlaneJoinData>());
}

CurveElem& addRailCurveElem(Path3d& path, const GCurve& curve, ElementId sketchPlaneId) {
  ADocument& document = *path.getDocument();
  auto& element = *document.get<CurveElem>(
      document.addElement(makeOwner<CurveElem>(&document, curve.copy(), path.getId(), sketchPlaneId)));
  path.addPath3dMember(element);
  element.setUserData(makeOwner<RailCurveData>());
  element.setGStyleId(
      document.getStyleSettings().getCategoryTable().getGStyleId(RailingCategory::railPaths, GStyleKind::Projection));
  return element;
}

const RailPathCurveData* getIdentification(const Path3d& path, const GCurve& curve) {
  // The id must be the curve's tag in the path. A fake tag, such as 200003 for start extension 3,
  // would wrongly be taken for a path tag.
  const CurveElem* element = path.getCurveElem(path.curveTagToElemId(static_cast<int>(curve.getId())));
  if (!element) return warnAnd("CurveElem is expected!", nullptr);
  const auto* data = element->getCell<RailPathCurveData>();
  return data ? data : warnAnd("RailPathCurveData is expected!", nullptr);
}

}  // namespace Path3dRailPathProviderUtil
