#include "designs/Building.h"

#include <fstream>

#include "Lumora/GRep.h"
#include "Lumora/SvgDrawing.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/DBView3d.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "frame/TypeKind.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/support/StairsSupportType.h"

namespace {

template <class Work>
void edit(ADocument& document, const char* name, const Work& work) {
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
  throw RefusedDesign(std::string(name) + " refused: " + refusal);
}

StairsSupportStyle::Enum styleOf(Construction::Support support) {
  return static_cast<StairsSupportStyle::Enum>(support);  // none, stringer, carriage
}

// The default type of that method, with the sizes of the design.
ElementId makeType(ADocument& document, const Design& design) {
  const Construction& with = design.construction;
  const auto method = with.method == Construction::Assembled ? StairsConstructionMethod::Assembled
                      : with.method == Construction::Precast ? StairsConstructionMethod::Precast
                                                             : StairsConstructionMethod::CastInPlace;
  const auto types = document.all<StairsType>();
  StairsType& type = **std::ranges::find(types, method, &StairsType::getConstructionMethod);
  type.setMaxRiserHeight(design.height / design.numRisers * (1 + 1e-9));
  type.setMinTreadDepth(design.treadDepth);
  type.setMinRunWidth(design.flights.front().width);

  auto& run = *document.get<StairsRunType>(type.getRunTypeId());
  run.setHasTread(with.treadThickness > 0);
  if (with.treadThickness > 0) run.setTreadThickness(with.treadThickness);
  run.setHasRiser(with.riserThickness > 0);
  if (with.riserThickness > 0) run.setRiserThickness(with.riserThickness);
  run.setRiserIsSlanted(with.risersSlant);
  run.setNosingLength(with.nosing);
  run.setNosingPlacement(with.hasSideNosings ? StairsNosingPlacement::FrontLeftAndRight
                                             : StairsNosingPlacement::FrontOnly);
  run.setStructuralDepth(with.depth);
  run.setUndersideSurfaceType(with.method == Construction::CastStepped ? StairsUndersideSurfaceType::Stepped
                                                                       : StairsUndersideSurfaceType::Smooth);
  auto& landing = *document.get<StairsLandingType>(type.getLandingTypeId());
  if (landing.getHasMonolithicSupport()) landing.setThickness(with.depth);

  const bool isMirrored = design.place.isMirrored;
  type.setLeftSupportStyle(styleOf(isMirrored ? with.right : with.left));
  type.setRightSupportStyle(styleOf(isMirrored ? with.left : with.right));
  if (type.isLeftSupportCarriage_()) type.setLeftSupportLateralOffset(with.carriageInset);
  if (type.isRightSupportCarriage_()) type.setRightSupportLateralOffset(with.carriageInset);
  type.setHasIntermediateSupport(with.numMiddleSupports > 0);
  if (with.numMiddleSupports > 0) type.setNumberOfIntermediateSupports(with.numMiddleSupports);
  for (StairsSupportType* support : document.all<StairsSupportType>()) {
    support->setWidth(with.supportWidth);
    support->setTotalDepth(with.supportDepth);
  }
  return type.getId();
}

class FlightBuilder {
 public:
  FlightBuilder(const Design& design, const StairsElement& stairs)
      : m_place(design.place.trf()), m_isMirrored(design.place.isMirrored), m_stairs(stairs) {}

  StairsRun& build(const Flight& flight, double elevation) const {
    ADocument* document = m_stairs.getDocument();
    const XYZ start = atHeight(m_place.transformPoint(flight.start), elevation);
    const XYZ ahead = m_place.transformVector({std::cos(flight.heading), std::sin(flight.heading), 0});
    const bool turnsLeft = flight.turnsLeft != m_isMirrored;
    const double length = flight.numTreads() * m_stairs.getActualTreadDepth();
    const auto centred = StairsRunLocationPathJustification::Center;
    StairsRun* run = nullptr;
    if (flight.kind == Flight::Straight) {
      const GLine path(start, start + ahead * length);
      run = StairsRun::createStraightRun(document, m_stairs.getId(), &path, centred);
    } else if (flight.kind == Flight::Spiral) {
      const XYZ outwards = vecCross(zAxis, ahead) * (turnsLeft ? -1 : 1);
      run = StairsRun::createSpiralRun(document, m_stairs.getId(), start - outwards * flight.radius, flight.radius,
                                       putInRange(std::atan2(outwards.y, outwards.x), pi, twoPi),
                                       length / flight.radius, !turnsLeft, centred);
    } else {
      run = buildWinder(flight, start, ahead, turnsLeft);
    }
    if (!run) throw RefusedDesign("no run");
    return *run;
  }

 private:
  // The tool lays the legs out along +Y; here they are turned.
  StairsRun* buildWinder(const Flight& flight, const XYZ& start, const XYZ& ahead, bool turnsLeft) const {
    const auto style = flight.isSinglePoint ? StairsWinderStyle::SinglePoint : StairsWinderStyle::Balanced;
    StairsRun* run = createWinder(m_stairs, start, flight.numRisers, flight.kind == Flight::LWinder ? 2 : 3, turnsLeft,
                                  style, StairsRunLocationPathJustification::Center);
    if (!run) return nullptr;
    const Trf turn{.x = vecCross(ahead, zAxis), .y = ahead};
    OwnerArr<GCurve> legs;
    for (const Owner<GCurve>& leg : run->getWinderRunCell()->getLocationPath()) {
      legs.append(leg->copy());
      legs.back()->transform(Trf{.origin = start * -1});
      legs.back()->transform(turn);
      legs.back()->transform(Trf{.origin = start});
    }
    if (run->resetWinderLocationPath(legs) != ErrCode::ok) return nullptr;
    StairsWinderPattern& pattern = *run->getWinderRunCellFW()->getWinderPatternForWrite();
    // The middle leg of a U may be too short for two fillets.
    const bool hasRoom = flight.kind == Flight::LWinder || pattern.isValidFilletRadius(run, flight.innerFillet);
    if (flight.innerFillet > 0 && hasRoom) {
      pattern.setHasFilletAtInnerCorner(run, true);
      pattern.setFilletRadiusAtInnerCorner(run, flight.innerFillet);
    }
    return run;
  }

  Trf m_place;
  bool m_isMirrored;
  const StairsElement& m_stairs;
};

}  // namespace

std::unique_ptr<ADocument> build(const Design& design) {
  auto owned = std::make_unique<ADocument>(design.isMetric ? DisplayUnitSystem::Metric : DisplayUnitSystem::Imperial);
  ADocument& document = *owned;
  ElementId ground, upper;
  edit(document, "house", [&] {
    StairsUtils::ensureStairsRelatedTypesExist(&document);
    getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TypeKinds::stairs.group, makeType(document, design));
    setRailingsTypeForStairs(&document, RailingsTypeChoice::none, false);
    ground = document.addElement(makeOwner<Level>(&document, design.place.origin.z));
    upper = document.addElement(makeOwner<Level>(&document, design.place.origin.z + design.height));
  });
  StairsEditScope scope(&document, "stairs");
  const StairsElement& stairs = *document.get<StairsElement>(scope.start(ground, upper));
  const FlightBuilder builder(design, stairs);
  double elevation = design.place.origin.z;
  ElementId below;
  for (const Flight& flight : design.flights) {
    ElementId id;
    edit(document, "flight", [&] { id = builder.build(flight, elevation).getId(); });
    auto& run = *document.get<StairsRun>(id);
    edit(document, "end risers", [&] {
      if (!flight.beginsWithRiser) run.setBeginWithRiser(false);
      if (!flight.endsWithRiser) run.setEndWithRiser(false);
    });
    if (below.isValid())
      edit(document, "landing", [&] { StairsLanding::createAutomaticLanding(&document, below, id); });
    below = id;
    elevation = run.getTopElevation();
  }
  if (scope.commit() != ErrCode::ok) throw RefusedDesign("the stairs cannot be finished");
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
