#include "Drumvel/Floor.h"
#include "Drumvel/VWall.h"
#include "Terbin/SiteSurface.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "frame/TypeWithProperties.h"
#include "hard/Edits.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/PostPattern.h"
#include "stairs/element/StairsUtils.h"

namespace {

void addSlab(User& user) {
  user.needsFewerThan<HostObj>(2);
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{-9, -9, 0}, {9, -9, 0}, {9, user.between(2, 9), 0}, {-9, 9, 0}})));
  const ElementId level = user.some<Level>().getId();
  refuseUnless(user.oneIn(2) ? CeilingAndFloor::create<Floor>(&user.document, level, outline, 1) != nullptr
                             : CeilingAndFloor::create<RoofBase>(&user.document, level, outline, 1) != nullptr);
}

void addWall(User& user) {
  user.needsFewerThan<HostObj>(2);
  const ElementId level = user.some<Level>().getId();
  user.document.addElement(makeOwner<VWall>(&user.document, level, GLine({-9, 0, 0}, {9, user.step(), 0}), 3., 4.));
}

void shapeGround(User& user) {
  const Arr<XYZ> hill{
      {-12, -12, 0}, {12, -12, 0}, {12, 12, 0}, {-12, 12, 0}, {user.step(), user.step(), 3 * user.step()}};
  if (const Arr<SiteSurface*> ground = user.document.all<SiteSurface>(); !ground.empty())
    ground.front()->setPoints(hill);
  else
    user.document.addElement(makeOwner<SiteSurface>(&user.document, hill));
}

void moveLevel(User& user) {
  Level& level = user.some<Level>();
  level.setElevation(user.noted(level.getElevation() + user.step()));
}

// Not a family, nor the symbol of an instance.
ElementType& someSystemType(User& user) {
  return user.some<ElementType>([](const ElementType& type) { return dynamic_cast<const TypeWithProperties*>(&type); });
}

void duplicateType(User& user) {
  const ElementType& original = user.oneIn(2) ? user.some<BaseRailingAttr>() : someSystemType(user);
  Owner<ElementType> copy = original.createIdenticalSymbol();
  const ElementId id = user.document.addSymbol(std::move(copy));
  user.document.get<ElementType>(id)->setName(AString::format("type %d", static_cast<int>(id.asInteger64())));
}

// Not one of the variants that a family makes for its instances.
void deleteFamily(User& user) {
  deleteElement(user, user.some<FamilySymbol>(
                          [](const FamilySymbol& each) { return each.getPrimarySymbolId() == each.getId(); }));
}

void addFamilies(ADocument& document) {
  using Usage = ParamDefProfileFamily;
  addMaterialNamed(document, "oak");
  addRailProfile(document, "rail", 0.2);
  for (const int usage : {Usage::Nosing, Usage::Stringer}) addRailProfile(document, "edge", 0.1, usage);
}

void addBalusters(User& user) {
  const ElementId bar = addBarSymbol(user.document, FamilySymbol::balusterCategory, "bar");
  if (user.oneIn(2)) return;
  auto& type = *user.document.get<BaseRailingAttr>(defaultRailingType(user.document));
  const auto make = [&](double space, bool isPost) {
    return makeOwner<BalusterInfo>(bar, "", BalusterInfo::getReferenceIdForHost(),
                                   BalusterInfo::getReferenceIdForTopRail(), Arr<double>{space}, 0, 0, 0, isPost);
  };
  type.getBalusterPattern()->removeAllBalusters();
  type.getBalusterPattern()->appendBaluster(make(2, false));
  type.getPostPattern()->acquireStartPost(make(0, true));
  type.getPostPattern()->acquireCornerPost(make(0, true));
}

void addHandRail(User& user) {
  const HandRailType::Supports brackets{
      .typeId = addBarSymbol(user.document, FamilySymbol::railSupportCategory, "bracket"),
      .number = 2,
      .spacing = 4,
      .layout = user.choice<RailSupportsLayout>()};
  const HandRailType::Values values{.startExtensionLength = 1, .endExtensionLength = 1};
  const ElementId rail = HandRailType::create(&user.document, values, 2.5, brackets)->getId();
  if (user.oneIn(2)) return;
  auto& railingType = *user.document.get<BaseRailingAttr>(defaultRailingType(user.document));
  railingType.setPrimaryHandRailTypeId(rail);
  railingType.setPrimaryHandRailPosition(user.choice<HandRailPosition>());
}

}  // namespace

void furnish(User& user) {
  ADocument& document = user.document;
  StairsUtils::ensureStairsRelatedTypesExist(&document);
  defaultRailingType(document);
  addFamilies(document);
  addBalusters(user);
  addHandRail(user);
  if (user.oneIn(2)) setRailingsTypeForStairs(&document, RailingsTypeChoice::none, false);

  double elevation = user.between(-20, 20);
  const double storey = user.between(4, 9);
  for (int i = 0; i < 5; ++i) {
    const ElementId level = document.addElement(makeOwner<Level>(&document, elevation));
    if (i < 3) document.addElement(makeOwner<DBViewPlan>(&document, level));
    elevation += storey + (user.oneIn(4) ? user.step() : 0);
  }
  document.addElement(makeOwner<DBViewSection>(&document, XYZ(), user.direction()));
  document.addElement(makeOwner<DBView3d>(&document));
}

Edits buildingEdits() {
  using enum Edit::Place;
  static const Edit edits[] = {
      {"move level", 6, Anywhere, moveLevel},
      {"delete level", 1, Outside, toSome<Level, deleteElement>},
      {"slab", 2, Outside, addSlab},
      {"wall", 1, Outside, addWall},
      {"ground", 1, Outside, shapeGround},
      {"slope", 2, Outside,
       [](User& user) {
         user.some<CeilingAndFloor>().setSlope({user.step() / 3, 0, 0}, {});
       }},
      {"move host", 2, Outside, toSome<HostObj, moveElement>},
      {"delete host", 1, Outside, toSome<HostObj, deleteElement>},
      {"duplicate type", 2, Outside, duplicateType},
      {"delete type", 1, Outside, [](User& user) { deleteElement(user, someSystemType(user)); }},
      {"delete family", 1, Outside, deleteFamily},
  };
  return edits;
}
