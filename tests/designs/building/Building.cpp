#include "designs/building/Building.h"

#include <fstream>

#include "Lumora/GRep.h"
#include "Lumora/SvgDrawing.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "railing/element/BaseRailing.h"

void edit(ADocument& document, const char* name, const std::function<void()>& work) {
  document.reportedFailures().clear();
  std::string refusal;
  Transaction transaction(&document, name);
  try {
    work();
  } catch (const std::exception& exception) {
    refusal = exception.what();
  }
  if (refusal.empty() && transaction.commit() == TransactionStatus::Committed) return;
  for (const auto& failure : document.reportedFailures())
    if (failure->isError()) refusal += " " + failure->getDescriptionText().utf8();
  throw RefusedDesign(std::string(name) + " refused: " + refusal + "\n");
}

namespace {
void deleteRightRailing(ADocument& document, const Design& design) {
  const Flight& first = design.flights.front();
  const XYZ toRight(std::sin(first.heading), -std::cos(first.heading), 0);
  const XYZ foot = design.place.trf().transformPoint(first.start + toRight * (first.width / 2));
  const Arr<BaseRailing*> railings = document.all<BaseRailing>();
  const BaseRailing& right = **std::ranges::min_element(railings, {}, [&](const BaseRailing* railing) {
    const auto path = railing->getPath();
    return std::min(vecDist(atHeight(path.front()->getEnd(0), foot.z), foot),
                    vecDist(atHeight(path.back()->getEnd(1), foot.z), foot));
  });
  edit(document, "one railing", [&] { document.deleteElementAndChildren(right.getId()); });
}
}  // namespace

std::unique_ptr<ADocument> build(const Design& design) {
  auto owned = std::make_unique<ADocument>(design.isMetric ? DisplayUnitSystem::Metric : DisplayUnitSystem::Imperial);
  ADocument& document = *owned;
  Storey storey;
  edit(document, "house", [&] {
    addRailingTypes(document, design);
    setStairsTypes(document, design);
    const double elevation = design.place.origin.z;
    storey = {document.addElement(makeOwner<Level>(&document, elevation)),
              document.addElement(makeOwner<Level>(&document, elevation + design.height))};
  });
  if (!design.flights.empty())
    (design.element == Design::Stairs ? addStairs : addOlderStairs)(document, design, storey);
  for (const DrawnRailing& railing : design.drawnRailings) addRailing(document, railing, design.place, storey);
  if (design.railing.isSingle) deleteRightRailing(document, design);
  return owned;
}

void drawPictures(ADocument& document, const std::string& stem) {
  ElementId view;
  edit(document, "view", [&] { view = document.addElement(makeOwner<DBView3d>(&document)); });
  const Owner<GRep> graphics = document.get<DBView>(view)->draw();
  const std::pair<const char*, XYZ> directions[] = {
      {"above", {0, 0, -1}}, {"aslant", {-1, 1, -1}}, {"below", {-1, 1, 0.7}}};
  for (const auto& [name, direction] : directions)
    std::ofstream(stem + "-" + name + ".svg") << drawSvg(*graphics, {.lookingAlong = direction});
}
