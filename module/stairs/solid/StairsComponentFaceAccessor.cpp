/*
 * Finds the faces on the lower side of a stairs component so that walls can be attached to them.
 * The service functions at the end tell whether an element qualifies and pass a request on to
 * getBottomFacesOfComponent, which has StairsComponentFaceAccessor::create pick an accessor for a
 * straight run or a landing. The accessor knows which kinds of face to ask for, and
 * getFacesWithGivenHistory matches the history kept by the step with the faces of the solid. The
 * pointers returned lead into the geometry of the element and own nothing.
 */
#include "stairs/solid/StairsComponentFaceAccessor.h"

#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"

namespace {

class StairsStraightRunFaceAccessor : public StairsComponentFaceAccessor {
 public:
  explicit StairsStraightRunFaceAccessor(const StairsRun& run) : m_run(run) {}
  // The underside, then where the run is cut level.
  Err getBottomFaces(Arr<const Face*>& faces) const override {
    const GeomStep* step = m_run.getBaseGStep();
    if (!step) return warnAnd("StairsCompMonolithicSupportGStep is missing!");
    if (const Err err = getFacesWithGivenHistory(*step, {StairsFaceKind::underside}, &faces)) return err;
    return getFacesWithGivenHistory(*step, {StairsFaceKind::fillerBottom}, &faces);
  }

 private:
  const StairsRun& m_run;
};

// Asks for the underside alone; the level cut that a run may have is not looked for.
class StairsLandingFaceAccessor : public StairsComponentFaceAccessor {
 public:
  explicit StairsLandingFaceAccessor(const StairsLanding& landing) : m_landing(landing) {}
  Err getBottomFaces(Arr<const Face*>& faces) const override {
    const GeomStep* step = m_landing.getBaseGStep();
    if (!step) return warnAnd("Cannot find the StairsCompMonolithicSupportGStep!");
    return getFacesWithGivenHistory(*step, {StairsFaceKind::underside}, &faces);
  }

 private:
  const StairsLanding& m_landing;
};

}  // namespace

Owner<StairsComponentFaceAccessor> StairsComponentFaceAccessor::create(const Element* element) {
  if (!element) return warnAnd("Where is the element?", nullptr);
  // A run that is not straight fails this test and the next one and ends at null, which
  // getBottomFacesOfComponent answers with failed.
  if (const auto* run = as<StairsRun>(element); run && run->isStraightRun())
    return makeOwner<StairsStraightRunFaceAccessor>(*run);
  if (const auto* landing = as<StairsLanding>(element)) return makeOwner<StairsLandingFaceAccessor>(*landing);
  return nullptr;
}

Err getBottomFacesOfComponent(const Element* element, Arr<const Face*>* faces) {
  if (!element || !faces) return warnAnd("Invalid input.", ErrCode::badArgument);
  faces->clear();
  const Owner<StairsComponentFaceAccessor> accessor = StairsComponentFaceAccessor::create(element);
  return accessor ? accessor->getBottomFaces(*faces) : ErrCode::failed;
}

Err getFacesWithGivenHistory(const GeomStep& step, const FaceHist& pattern, Arr<const Face*>* faces) {
  if (!faces) return warnAnd("Invalid input to getFacesWithGivenHistory", ErrCode::badArgument);
  const Geometry* solid = step.getElement() ? step.getElement()->getGeometry() : nullptr;
  // A missing solid is no error: the array stays as it was, so success does not mean that a face
  // was found.
  if (!solid) return ErrCode::ok;
  // The pieces of a face that was cut apart share its id.
  const std::vector<const Face*> all = solid->getFaces();
  // The table gives ids for the pattern and the faces carry ids as tags. An underside cut into
  // three pieces under one id thus yields three faces. Ids below 1 and faces without ofSolidFlag
  // are passed over.
  for (const auto& [id, hist] : MatchingFaceHistTableIter(step, pattern))
    for (const Face* face : all)
      if (id > 0 && face->getTag() == id && face->getFlags() & Face::ofSolidFlag) faces->append(face);
  return ErrCode::ok;
}

// -- Service of the module

bool DLLAccess_AscendraDBImpl::isStairsComponentForWallToAttach(const ADocument* document, ElementId id) const {
  return document && isStairsComponentForWallToAttach(document->getElement(id));
}

bool DLLAccess_AscendraDBImpl::isStairsComponentForWallToAttach(const Element* element) const {
  const auto* component = as<StairsRunAndLanding>(element);
  if (!DebugModes::EnableAttachWallToStairsComponents.isOn() || !component || !component->hasMonolithicSupport())
    return false;
  // These tests are not the one in create, which asks isStraightRun: a run that passes here but is
  // not straight gets failed from the face query.
  if (const auto* run = as<StairsRun>(component))
    return !run->isWinderRun() && !run->isSpiralRun() && !run->isSketchedRun();
  const auto* landing = as<StairsLanding>(component);
  return !landing || !landing->isSketchedLanding();
}

Err DLLAccess_AscendraDBImpl::getStairsComponentFacesForWallToAttach(const Element* element, bool top,
                                                                     Arr<const Face*>& faces) const {
  // With the mode off, or for a null element, the array keeps its content. A request for top faces
  // gets as far as emptying it and then fails.
  if (!DebugModes::EnableAttachWallToStairsComponents.isOn()) return ErrCode::failed;
  if (!element) return warnAnd("Bad input to getStairsComponentFacesForWallToAttach.", ErrCode::badArgument);
  faces.clear();
  return top ? ErrCode::failed : getBottomFacesOfComponent(element, &faces);
}
