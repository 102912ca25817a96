#include "stairs/support/SupportTags.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/IndependentTag.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/SupportKeepsakes.h"

namespace {

// To another support, or to the run or landing itself, where a tag is not seen.
void rehost(IndependentTag& tag, Element& to) { moveTag(tag, to, as<StairsSupport>(&to)); }

// In a copy of the host it may be that of the original.
bool isTagOf(const StairsRunAndLanding& host, const IndependentTag& tag) {
  const auto* support = host.getOther<StairsSupport>(tag.getTaggedElementId());
  return (support ? support->getHostCompId() : tag.getTaggedElementId()) == host.getId();
}

// The one that the user would take for it: between the sides or not, on the same side of a landing, and nearest.
struct Likeness {
  bool isOfOtherKind, runsOtherWay;
  double distance;
  auto operator<=>(const Likeness&) const = default;
};

Likeness compare(const StairsSupport& leaving, const StairsSupport& staying, const GCurve& now) {
  const GCurve& old = *leaving.getSupportPathCurve();
  const CurveNearest onNow = now.closestPoint(old.evaluate(0.5, true), false),
                     onOld = old.closestPoint(now.evaluate(0.5, true), false);
  return {leaving.isMiddleSupport() != staying.isMiddleSupport(),
          vecDot(old.unitTangent(0.5, true), now.unitTangent(onNow.param)) < -almostZero,
          std::min(onNow.distance, onOld.distance)};
}

StairsSupport* findHeir(const StairsSupport& leaving, const Arr<StairsSupport*>& staying) {
  StairsSupport* heir = nullptr;
  std::optional<Likeness> best;
  for (StairsSupport* support : staying)
    if (const Likeness likeness = compare(leaving, *support, *support->getSupportHostRefCrv());
        !best || likeness < *best)
      best = likeness, heir = support;
  return heir;
}

void settle(StairsRunAndLanding& host) {
  ADocument& document = *host.getDocument();
  Arr<StairsSupport*> leaving, staying;
  for (const ElementId id : host.getStringerArr())
    if (auto* support = document.get<StairsSupport>(id))
      (support->isMoribund() || !support->getSupportHostRefCrv() ? leaving : staying).append(support);
  for (StairsSupport* support : staying) {
    const auto keepsake = SupportTagsCell::take(host, support->getHostRefCrvTag());
    if (!keepsake) continue;
    keepsake->giveTo(*support);
    for (const ElementId tagId : keepsake->m_tags)
      if (auto* tag = document.get<IndependentTag>(tagId); tag && isTagOf(host, *tag)) rehost(*tag, *support);
  }
  for (StairsSupport* support : leaving) {
    Element* heir = support->getSupportPathCurve() ? findHeir(*support, staying) : nullptr;
    if (!heir) heir = &host;
    SupportTagsKeepsake own;
    own.takeFrom(*support);
    for (IndependentTag* tag : findTags(*support)) {
      const auto* cell = host.getCell<SupportTagsCell>();
      if (!cell || !cell->isWaiting(tag->getId())) own.m_tags.append(tag->getId());
      rehost(*tag, *heir);
    }
    SupportTagsCell::keep(host, support->getHostRefCrvTag(), std::move(own));
  }
}

class SettleSupportTagsCallback : public AfterExecutionCallback {
 public:
  explicit SettleSupportTagsCallback(ElementId host) : m_host(host) {}
  Err run(ADocument* document) override {
    if (auto* host = document->get<StairsRunAndLanding>(m_host)) settle(*host);
    return ErrCode::ok;
  }

 private:
  ElementId m_host;
};

}  // namespace

void settleSupportTags(ADocument& document, ElementId host) {
  document.postAfterExecutionCallback(makeOwner<SettleSupportTagsCallback>(host));
}
