#include "stairs/support/IntermediateSupports.h"

#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "stairs/element/StairsType.h"
#include "stairs/reference/SupportPathGSteps.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/SupportParents.h"

RUNTIME_CLASS_TEST_ONLY(StairsRunUpdateIntermediateSuppportsRegenStep)

namespace {

// One on each curve of the paths between the sides; a monolithic run has none.
Arr<StairsSupportGeomRef> findWantedIntermediateSupports(const StairsRun& run) {
  const StairsType* type = run.getStairsType();
  if (!type || !type->getHasIntermediateSupport() || !type->getIntermediateSupportTypeId().isValid() ||
      run.hasMonolithicSupport())
    return {};
  return run.getAllIntermediateSupportGeomRefs();
}

class makeNewIntermediateSupportsCB : public AfterExecutionCallback {
 public:
  explicit makeNewIntermediateSupportsCB(ElementId run) : m_id(run) {}
  Err run(ADocument* document) override {
    const auto* run = document->get<StairsRun>(m_id);
    if (!run) return ErrCode::ok;
    for (const StairsSupportGeomRef& reference : findWantedIntermediateSupports(*run))
      if (!run->getSupportFromTag(reference.getTag()) &&
          !StairsSupport::create(document, m_id, reference, run->getStairsType()->getIntermediateSupportTypeId()))
        return ErrCode::failed;
    return ErrCode::ok;
  }

 private:
  ElementId m_id;
};

}  // namespace

StairsRunUpdateIntermediateSuppportsRegenStep::StairsRunUpdateIntermediateSuppportsRegenStep(ElementId run)
    : ComponentStepOf(Atom(StairsComponentAtom::intermediateSupports, run), {ErrCode::ok, nullptr}) {}

bool StairsRunUpdateIntermediateSuppportsRegenStep::serves(const StairsRun& run) const {
  return !run.isTransient() && run.getStairsType();
}

void StairsRunUpdateIntermediateSuppportsRegenStep::addParents(const StairsRun& run, Arr<Atom>& parents) const {
  using namespace StairsTypeParameter;
  SupportParents(parents)
      .step(run.getIntermediateSupportPathGStep())
      .parameters(run.getStairsType()->getId(),
                  {hasIntermediateSupport, numberOfIntermediateSupports, intermediateSupportType})
      .kinds(run.getStairsId(), {AtomKind::type});
}

void StairsRunUpdateIntermediateSuppportsRegenStep::work(StairsRun& run) {
  const Arr<StairsSupportGeomRef> wanted = findWantedIntermediateSupports(run);
  const Arr<ElementId> present = run.getSupportsOfSide(2);
  const auto isThere = [&](const StairsSupportGeomRef& reference) { return run.getSupportFromTag(reference.getTag()); };
  const bool fits = wanted.size() == present.size() && std::ranges::all_of(wanted, isThere);
  setDidNothing(fits);
  if (fits) return;
  run.getDocument()->postAfterExecutionCallback(makeOwner<makeNewIntermediateSupportsCB>(run.getId()));
  for (const ElementId id : present) {
    auto& support = *run.getDocument()->get<StairsSupport>(id);
    if (!std::ranges::count(wanted, support.getHostRefCrvTag(), &StairsSupportGeomRef::getTag)) support.setMoribund();
  }
}
