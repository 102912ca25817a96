/*
 * Holds the registry of helper factories, the lookup of style overrides and the setup of join
 * data.
 */
#include "Drumvel/ResolveJoinHelper.h"

REGISTERED_LIST(HelperFactorySlot<ResolveJoinHelper>)

ElementId GraphicOverrides::lookupGStyle(ElementId category, GStyleKind kind) const {
  const ElementId* style = m_styles.lookup({category, kind});
  return style ? *style : invalidElementId;
}

// Assigns all members at once, so nothing of an earlier init is left.
void GeomJoinData::init(const CompoundStructure& itsStructure, Geometry* itsGeometry, const Plane* itsPlane,
                        ElementId id, ElementId category, Owner<HostLineStylesCache> styles) {
  *this = {itsStructure, itsGeometry, itsPlane, id, category, std::move(styles)};
}
