#include "railing/type/StairsRailingAttr.h"

#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterPattern.h"

RUNTIME_CLASS_IMPL(StairsRailingAttr, 5, step(1, &Self::upgrade_1_), step(2, &Self::upgrade_2_),
                   step(3, &Self::upgrade_3_), step(4, &Self::upgrade_4_))

namespace {

const SymbolIdMgrTableInit railingTypesForStairs(0, "RailingsTypeIdForStairs", {"IDS_STAIRS_RAILING", 38613},
                                                 StairsRailingAttr::s_GetARunTimeClass());
const SymbolIdMgrTableInit railingTypesForRamps(1, "RailingsTypeIdForRamps", {"IDS_STAIRS_RAILING", 38613},
                                                StairsRailingAttr::s_GetARunTimeClass());

RailingPlacementPosition::Enum defaultPlacementPosition = RailingPlacementPosition::Treads;

// Of what the symbol's railing stands on; none when that has no treads.
std::optional<double> findTreadDepthOfHost(const BaseRailingSym* symbol) {
  auto host = RailingHostHelper::create(symbol ? symbol->getBaseRailing() : nullptr);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  return stairs && stairs->hasTreads() ? std::optional(stairs->getTreadDepth()) : std::nullopt;
}

}  // namespace

RailingPlacementPosition::Enum RailingPlacement::getDefaultPlacementPos() { return defaultPlacementPosition; }
void RailingPlacement::setDefaultPlacementPos(RailingPlacementPosition::Enum position) {
  defaultPlacementPosition = position;
}

// -- Creation

StairsRailingAttr::StairsRailingAttr(const ControlledDocAccess& access, double railingHeight, int balusterSpacingType,
                                     double balusterSpacing, int balustersPerTread, double balusterOffset,
                                     bool isRailingSystem)
    : BaseRailingAttr(access, railingHeight, balusterSpacing, balusterOffset, isRailingSystem) {
  setBalustersPerTread(balustersPerTread);
  setBalusterSpacingType(balusterSpacingType);
}

void StairsRailingAttr::addDefaultNewRailingSystemType(ADocument* document) {
  if (!document) return warn("Null parameter.");
  if (!trackTypes(document, TypeKinds::railing)) return warn("Cannot tracking the baluster type");
  if (findFirstType<BaseRailingAttr>(document, TypeKinds::railing, std::mem_fn(&BaseRailingAttr::isNew2013RailingType))
          .isValid())
    return;
  trackTypes(document, TypeKinds::baluster);
  const AUnits& units = document->getAUnits_();
  createType<StairsRailingAttr>(document, {"String_Ascendra_NewDefaultRailingSystemType", 6149},
                                units.getUniversalUnits_(3.0, 0.9), BySpacing, units.getUniversalUnits_(5.5 / 12, 0.14),
                                1, 0.0, true);
}

// -- Balusters per tread

bool StairsRailingAttr::useBalusterPerTread(const BaseRailingSym* symbol) const {
  return asksForBalustersPerTread() && findTreadDepthOfHost(symbol);
}

Owner<BalusterPattern> StairsRailingAttr::getBalusterPatternCopy(const BaseRailingSym* symbol) const {
  return getBalusterPatternForTreads(asksForBalustersPerTread() ? findTreadDepthOfHost(symbol) : std::nullopt);
}

// One pattern is one tread, with each baluster in the middle of its share.
Owner<BalusterPattern> StairsRailingAttr::getBalusterPatternForTreads(std::optional<double> treadDepth) const {
  Owner<BalusterPattern> pattern = getBalusterPattern()->copy();
  if (!treadDepth || !asksForBalustersPerTread()) return pattern;
  const int count = std::min(getBalustersPerTread(), maxBalustersPerTread);
  const double share = *treadDepth / count;
  const AString name = AString::formatRes({"String_Ascendra_RegularBaluster", 6041});
  pattern->setEndSpace(share / 2);
  pattern->removeAllBalusters();
  for (int i = 0; i < count; ++i)
    pattern->addBaluster(makeBalusterToTop(getBalusterFamilySymbolId(), name, i == 0 ? share / 2 : share));
  return pattern;
}

// -- What the host asks

bool StairsRailingAttr::isParameterModifiableImpl(ElementId id) const {
  if (id == ElementId(RailingTypeParameter::balustersPerTread) && getBalusterSpacingType() == BySpacing) return false;
  if (id == ElementId(RailingTypeParameter::balusterSpacing) && getBalusterSpacingType() == PerTread) return false;
  return BaseRailingAttr::isParameterModifiableImpl(id);
}

void StairsRailingAttr::getAllAtoms(Arr<Atom>& atoms) const {
  appendParameterAtoms(atoms, {RailingTypeParameter::balusterSpacingType, RailingTypeParameter::balustersPerTread});
  BaseRailingAttr::getAllAtoms(atoms);
}

int StairsRailingAttr::getCreateInstanceCommand(const ADocument*, Owner<InstancePreparer>& preparer) const {
  preparer = makeOwner<InstancePreparer>(TypeKinds::railing.group, getId());
  return 34969;
}
