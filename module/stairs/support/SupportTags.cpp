#include "stairs/support/SupportTags.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "Velkin/IndependentTag.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/SupportKeepsakes.h"

namespace {

void rehost(IndependentTag& tag, StairsSupport& support) {
  support.changeAppearance();
  tag.setNewHost_(support.getId(), tag.getSubelementKey());
}

// None for paths that run against each other, as those on two sides of a landing do.
std::optional<double> findDistance(const GCurve& old, const GCurve& now) {
  const CurveNearest onNow = now.closestPoint(old.evaluate(0.5, true), false),
                     onOld = old.closestPoint(now.evaluate(0.5, true), false);
  if (vecDot(old.unitTangent(0.5, true), now.unitTangent(onNow.param)) < -almostZero) return {};
  return std::min(onNow.distance, onOld.distance);
}

StairsSupport* findNearest(const StairsSupport& leaving, const ElementIdSet& staying) {
  StairsSupport* nearest = nullptr;
  double least = std::numeric_limits<double>::max();
  for (const ElementId id : staying) {
    auto* support = leaving.getDocument()->get<StairsSupport>(id);
    const GCurve* path = support ? support->getSupportHostRefCrv() : nullptr;
    const auto distance = path ? findDistance(*leaving.getSupportPathCurve(), *path) : std::nullopt;
    if (distance && *distance < least) least = *distance, nearest = support;
  }
  return nearest;
}

}  // namespace

void settleSupportTags(StairsRunAndLanding& host, const ElementIdSet& leaving, const ElementIdSet& staying) {
  ADocument& document = *host.getDocument();
  for (const ElementId id : staying) {
    auto& support = *document.get<StairsSupport>(id);
    const auto keepsake = SupportTagsCell::take(host, support.getHostRefCrvTag());
    if (!keepsake) continue;
    for (const ElementId tagId : keepsake->m_tags) {
      auto* tag = document.get<IndependentTag>(tagId);
      // In a copy of the host it may be that of the original.
      const auto* present = tag ? document.get<StairsSupport>(tag->getTaggedElementId()) : nullptr;
      if (present && present->getHostCompId() == host.getId()) rehost(*tag, support);
    }
  }
  for (const ElementId id : leaving) {
    const auto* support = document.get<StairsSupport>(id);
    StairsSupport* heir = support && support->getSupportPathCurve() ? findNearest(*support, staying) : nullptr;
    if (!heir) continue;
    SupportTagsKeepsake own;
    for (const ElementId child : ElemDepFunctions::getChildren(document, id)) {
      auto* tag = document.get<IndependentTag>(child);
      if (!tag || tag->getTaggedElementId() != id) continue;
      const auto* cell = host.getCell<SupportTagsCell>();
      if (!cell || !cell->isWaiting(child)) own.m_tags.append(child);
      rehost(*tag, *heir);
    }
    SupportTagsCell::keep(host, support->getHostRefCrvTag(), std::move(own));
  }
}
