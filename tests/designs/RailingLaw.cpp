#include "designs/RailingLaw.h"

#include <map>

#include "Drumvel/HostObj.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "designs/ShownBodies.h"
#include "fixtures/Loops.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

constexpr double tolerance = 1e-3;    // of heights
constexpr double steepestGap = 0.01;  // between a foot and its ground, in radians

class RailingInspection {
 public:
  explicit RailingInspection(const ADocument& document)
      : m_document(document), m_view(const_cast<ADocument*>(&document)) {
    for (const auto& [id, element] : document.elements())
      if (as<StairsElement>(element.get()) || as<Stairs_Legacy>(element.get()) || as<HostObj>(element.get()) ||
          as<MultistoryStairs>(element.get()))
        std::ranges::move(collectShownBodies(m_view, *element), std::back_inserter(m_ground));
  }

  std::string run() {
    for (const BaseRailing* railing : m_document.all<BaseRailing>()) inspect(*railing);
    return m_faults;
  }

 private:
  void report(const Element& element, const XYZ& place, const std::string& fault) {
    m_faults += element.getRuntimeClass_()->getClassName() + std::string(" ") +
                std::to_string(element.getId().asInteger64()) + " at " + show(place) + ": " + fault + "\n";
  }

  void inspect(const BaseRailing& railing) {
    const std::vector<ShownBody> bodies = collectShownBodies(m_view, railing);
    const ElementIdSet elsewhere = findFamiliesThatStandElsewhere(railing);
    for (const ShownBody& body : bodies)
      if (body.category == FamilySymbol::balusterCategory && !elsewhere.contains(body.symbolId))
        inspectFoot(railing, body);
  }

  // A type may hang a baluster on a rail, or set it above the host. Null patterns are those of older types.
  static ElementIdSet findFamiliesThatStandElsewhere(const BaseRailing& railing) {
    ElementIdSet families;
    const BaseRailingAttr* type = railing.getBaseRailingAttr();
    const auto note = [&](const BalusterInfo* info) {
      if (info && (info->getBaseReferenceId() != BalusterInfo::getReferenceIdForHost() || info->getBaseOffset() != 0))
        families.insert(info->getBalusterFamilyId());
    };
    if (const BalusterPattern* pattern = type ? type->getBalusterPattern() : nullptr)
      for (int i = 0; i < pattern->getBalusterCount(); ++i) note(pattern->getBaluster(i));
    if (const PostPattern* posts = type ? type->getPostPattern() : nullptr)
      for (const BalusterInfo* post : {posts->getStartPost(), posts->getCornerPost(), posts->getEndPost()}) note(post);
    return families;
  }

  // The top of what lies at most so far under the point.
  std::optional<ShownBody::Hit> findGround(const XYZ& point, double reach) const {
    std::optional<ShownBody::Hit> highest;
    for (const ShownBody& body : m_ground)
      if (const auto hit = body.findBelow(point);
          hit && hit->normal.z > 0 && hit->z > point.z - reach && (!highest || hit->z > highest->z))
        highest = hit;
    return highest;
  }
  bool isCovered(const XYZ& point) const {
    constexpr double headroom = 4;
    return std::ranges::any_of(m_ground, [&](const ShownBody& body) {
      const auto hit = body.findAbove(point);
      return hit && hit->z < point.z + headroom;
    });
  }
  bool isOnLevel(double z) const {
    return std::ranges::any_of(m_document.all<Level>(),
                               [&](const Level* level) { return std::abs(level->getElevation() - z) < tolerance; });
  }

  void inspectFoot(const BaseRailing& railing, const ShownBody& baluster) {
    constexpr double above = 0.05, edge = 1. / 12;
    const XYZ middle = (baluster.box.getMin() + baluster.box.getMax()) / 2;
    const auto foot = baluster.findAbove(atHeight(middle, baluster.box.getMin().z - 1));
    if (!foot) return report(railing, middle, "a baluster has no foot");
    const XYZ place = atHeight(middle, foot->z);

    const auto ground = findGround(place + zAxis * above, 1e9);
    if (ground && std::abs(ground->z - place.z) < tolerance) {
      if (const double angle = vecAngle(ground->normal, -foot->normal); angle > steepestGap)
        report(railing, place,
               "the foot of a baluster is " + std::to_string(angle) + " off the slope that it stands on");
      return;
    }
    // On the line of a riser, or where the outline of the stairs bends, the middle may lie an inch beyond the edge. The
    // last riser reaches as far again under the floor to which the stairs leads.
    const auto findBeside = [&](double angle, double distance) {
      return findGround(place + XYZ(std::cos(angle), std::sin(angle), 0) * distance + zAxis * above, 2);
    };
    bool isAtEnd = false;
    for (double angle = 0; angle < 2 * pi; angle += pi / 4) {
      const auto beside = findBeside(angle, edge);
      if (beside && std::abs(beside->z - place.z) < tolerance) return;
      isAtEnd |= !findBeside(angle, 2 * edge);
    }
    if (isAtEnd && isOnLevel(place.z) && !isCovered(place)) return;
    report(railing, place,
           ground ? "a baluster hangs " + std::to_string(place.z - ground->z) + " above what it stands on"
                  : "a baluster stands on nothing");
  }

  const ADocument& m_document;
  const DBView3d m_view;
  std::vector<ShownBody> m_ground;
  std::string m_faults;
};

}  // namespace

std::string findRailingFaults(const ADocument& document) { return RailingInspection(document).run(); }
