#include "Drumvel/PointOnFaceDriver.h"
#include "Orbisk/Face.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PostedWarning.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingRegenSteps.h"
#include "railing/element/RailingValidation.h"
#include "railing/host/RailingHostHelper.h"

// A railing on a surface keeps the frame that its host had when it last followed it. The difference to the host's frame
// of now is the move that it still has to make.

namespace {
// A turn or mirror image in the plan, with any shift.
bool keepsUpright(const Trf& trf) { return trf.isConformal() && vecsAreParallel(trf.z, zAxis) == 1; }

// Without a host a railing has other steps, so it cannot lose it in the middle of a round.
class DropHostCallback : public AfterExecutionCallback {
 public:
  explicit DropHostCallback(ElementId railingId) : m_railingId(railingId) {}
  Err run(ADocument* document) override {
    auto* railing = document->get<BaseRailing>(m_railingId);
    if (!railing) return ErrCode::ok;
    railing->removeHost();
    BasicWarning(m_railingId, BasicWarningType::RailingOffHost).reallyUpdateWarning(document, true);
    return ErrCode::ok;
  }

 private:
  ElementId m_railingId;
};
}  // namespace

bool BaseRailing::usesRegenStepBasedTransformations() const {
  return railingHasHost() && !isStairsOrRampHost(*RailingHostHelper::create(this));
}

bool BaseRailing::isOnSite() const {
  const Element* host = getHost();
  return host && RailingValidation::isSiteHost(host);
}

std::optional<Trf> BaseRailing::getHostCoordinateSystem() const {
  std::optional<Trf> frame;
  if (m_oPointOnFaceDriver) {
    if (m_oPointOnFaceDriver->getData(getDocument(), frame.emplace())) return frame;
    warn("Cannot get HostCoordinateSystem PointOnFaceDriver!");
    return {};
  }
  if (!getHost()) return {};
  frame = RailingHostHelper::create(this)->getHostCoordinateSystem();
  if (!frame) warn("Can't evaluate host coordinate system!");
  return frame;
}

void BaseRailing::setCoordinateSystem(const Trf& trf) {
  setField(m_coordinateSystemTrf, trf, RailingAtom::coordinateSystem);
}

void BaseRailing::setHostCoordinateSystem(const Trf& trf) {
  if (!m_oPointOnFaceDriver) return;
  preTouchElement();
  m_oPointOnFaceDriver->setData(getDocument(), trf);
}

void BaseRailing::noteMoveWithHost(const Trf& trf) {
  if (usesRegenStepBasedTransformations()) setCoordinateSystem(Trf::concatTrf(trf, m_coordinateSystemTrf));
}

Owner<Pick> BaseRailing::getPickToHostTopFace() const {
  Geometry faces;
  if (RailingHostHelper::create(this)->getHostTopFaces(faces, nullptr))
    return warnAnd("The new host doesn't have proper faces for adjusting the Railing.", nullptr);
  if (faces.geomIsEmpty()) return warnAnd("Geometry has no active faces.", nullptr);
  auto pick = makeOwner<Pick>(getHostId());
  pick->pushTag(faces.getFaces().front()->getTag());
  return pick;
}

void BaseRailing::resetOnHostPosition() {
  if (!usesRegenStepBasedTransformations()) return warn("This method should not be called for this railing element.");
  if (!isOnSite()) {
    const Owner<Pick> face = getPickToHostTopFace();
    if (!face) return warn("Can't create a pick to host top face.");
    preTouchElement();
    m_oPointOnFaceDriver = makeOwner<PointOnFaceDriver>();
    if (m_oPointOnFaceDriver->setData(getDocument(), *face, XYZ())) {
      m_oPointOnFaceDriver = nullptr;
      return;
    }
  }
  if (const auto frame = getHostCoordinateSystem()) setCoordinateSystem(*frame);
}

bool BaseRailing::isOnHostPositionUpToDate() const {
  if (!m_oPointOnFaceDriver) return warnAnd("No PointOnFaceDriver!", false);
  Trf frame;
  return isOnSite() || m_oPointOnFaceDriver->getData(getDocument(), frame);
}

Trf BaseRailing::computeTransformTrf() const {
  const auto frame = getHostCoordinateSystem();
  Trf back = m_coordinateSystemTrf;
  return frame && back.invert() ? Trf::concatTrf(*frame, back) : Trf();
}

void BaseRailing::regenDriverAndTransformRailing(const ElementPosition* desired) {
  if (isOnUnloadedLink()) return getDocument()->postAfterExecutionCallback(makeOwner<DropHostCallback>(getId()));
  if (desired) {
    if (desired->trf.determinant() >= 0) setHostCoordinateSystem(desired->trf);
  } else if (const Trf pending = computeTransformTrf(); !pending.isIdentity() && keepsUpright(pending)) {
    getDocument()->postAfterExecutionCallback(makeOwner<TransformRailingCallback>(getId(), pending));
  }
  if (const auto frame = getHostCoordinateSystem()) setCoordinateSystem(*frame);
}

void BaseRailing::addDriverMoveParents(Arr<Atom>* parentAtoms) const {
  checks(FUNCTION_ID).notNull(parentAtoms, "parentAtoms");
  if (m_oPointOnFaceDriver) m_oPointOnFaceDriver->addParentAtoms(*parentAtoms);
  RailingHostHelper::create(this)->addHostMoveParents(*parentAtoms);
}
