#include "railing/host/RailingHostHelper.h"

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "frame/NotBuiltYet.h"
#include "railing/element/BaseRailing.h"

REGISTERED_LIST(HelperFactorySlot<RailingHostHelper>)

namespace {
class NullObjectRailingHostHelper : public RailingHostHelper {
 public:
  NullObjectRailingHostHelper() : RailingHostHelper(nullptr) {}
  HostType getHostType() const override { return {}; }
};
}  // namespace

Owner<RailingHostHelper> RailingHostHelper::create(const Element* host) {
  if (const auto* railing = as<BaseRailing>(host)) host = railing->getHost();
  if (Owner<RailingHostHelper> helper = FactorySlot::createHelper(host)) return helper;
  return makeOwner<NullObjectRailingHostHelper>();
}

RailingHostHelper::RailingHostHelper(const Element* host)
    : m_hostId(host ? host->getId() : invalidElementId), m_document(host ? host->getDocument() : nullptr) {}

Element* RailingHostHelper::getHost() const { return m_document ? m_document->getElement(m_hostId) : nullptr; }

bool RailingHostHelper::isHostInEditMode() const {
  const SketchHelper* helper = getHost() ? getHost()->getSketchHelper() : nullptr;
  const Sketch* sketch = helper ? helper->getSketch() : nullptr;
  return sketch && sketch->isBeingEdited();
}

void RailingHostHelper::addHostParents(Arr<Atom>& parents, const BaseRailing&) const {
  if (m_hostId.isValid()) parents.append(Atom(AtomKind::element, m_hostId));
}

ElementId RailingHostHelper::getHostLevelId(const BaseRailing* railing) const {
  const Element* onLevel = getHost() ? getHost() : railing;
  return onLevel ? onLevel->getAssocLevelId() : invalidElementId;
}

double RailingHostHelper::getHostLevelElevation() const {
  const Level* level = getHost() ? m_document->get<Level>(getHost()->getAssocLevelId()) : nullptr;
  return level ? level->getElevation() : 0;
}

double RailingHostHelper::getHostTopElevation() const {
  return dbgWarnAnd(0.0, __FILE__, __LINE__, "should not call this");
}

Err RailingHostHelper::getHostTopFaces(Geometry&, const CurveLoop*) const { return notBuiltYet("getHostTopFaces"); }
