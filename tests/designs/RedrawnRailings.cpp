#include "designs/RedrawnRailings.h"

#include "Orbisk/CurveLoop.h"
#include "Velkin/SplitHelper.h"
#include "designs/Building.h"
#include "designs/RailingLaw.h"
#include "fixtures/Loops.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"

namespace {

void drawFromTheOtherEnd(BaseRailing& railing, double) {
  CurveLoop path;
  for (const Owner<GCurve>& curve : railing.getPath()) path.appendCopy(*curve);
  path.flip();
  railing.setPath(&path);
  railing.flip();
}

// At that share of the length of its top rail. Close to a joint of the path the pick is refused.
void split(BaseRailing& railing, double share) {
  constexpr double shortestPiece = 0.5;
  auto* rail = railing.getOther<ContinuousRail>(railing.getTopRail());
  const OwnerArr<GCurve> path = rail ? rail->getPath() : OwnerArr<GCurve>();
  double length = 0;
  for (const Owner<GCurve>& curve : path) length += curve->exactLengthSlowlyComputed();
  if (length < 4 * shortestPiece) return;
  double distance = std::lerp(shortestPiece, length - shortestPiece, share);
  for (const Owner<GCurve>& curve : path) {
    const double own = curve->exactLengthSlowlyComputed();
    if (distance > own) {
      distance -= own;
      continue;
    }
    const XYZ pick = curve->evaluate(distance / own, true);
    if (const Err err = splitElement(*rail, {pick}); err && err != ErrCode::badArgument)
      throw RefusedDesign("no split at " + show(pick));
    return;
  }
}

}  // namespace

std::string findFaultsOfRedrawnRailings(const Design& design, const ADocument& document) {
  if (document.all<BaseRailing>().empty() || !findRailingFaults(document).empty()) return "";
  std::string faults;
  const std::pair<const char*, void (*)(BaseRailing&, double)> edits[] = {{"split", split},
                                                                          {"from the other end", drawFromTheOtherEnd}};
  for (const auto& [name, change] : edits) {
    const std::unique_ptr<ADocument> edited = ADocument::fromBytes(document.toBytes());
    double share = std::fmod(design.height * 7, 1);  // any number
    try {
      edit(*edited, name, [&] {
        for (BaseRailing* railing : edited->all<BaseRailing>()) {
          change(*railing, share);
          share = std::fmod(share + 0.37, 1);
        }
      });
      if (const std::string found = findRailingFaults(*edited); !found.empty())
        faults += std::string(name) + ":\n" + found;
    } catch (const RefusedDesign& refusal) {
      faults += refusal.what();
    }
  }
  return faults;
}
