// Parameters, styles and materials of an older stairs.
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"

namespace {

namespace Shared = StairsParameter;
namespace Own = LegacyStairsParameter;

const ParamTableInit legacyStairsParameters([](ParamTable& table) {
  table.add<ParamDefLevel>(Shared::baseLevel);
  for (std::int64_t id : {Shared::topLevel, Shared::multistoryUpToLevel}) {
    auto level = makeOwner<ParamDefLevel>(ElementId(id));
    level->setNoneChoice({"IDS_NONE", 10420});
    table.addParam(std::move(level));
  }
  for (std::int64_t id : {Own::width, Shared::actualTreadDepth})
    table.add<ParamDefValue>(id, SpecTypeId::Length, AllowedValues::Positive);
  for (std::int64_t id : {Shared::baseLevelOffset, Shared::topLevelOffset})
    table.add<ParamDefValue>(id, SpecTypeId::Length, AllowedValues::Any);
  using Whole = std::numeric_limits<int>;
  table.add<ParamDefInt>(Own::desiredNumberOfRisers, Whole::min(), Whole::max());
  table.addReadOnly<ParamDefInt>(Shared::actualNumberOfRisers, Whole::min(), Whole::max());
  table.addReadOnly<ParamDefValue>(Shared::actualRiserHeight, SpecTypeId::Length, AllowedValues::Positive);
  for (std::int64_t id : {Own::showUpLabel, Own::showUpArrow, Own::showDownLabel, Own::showDownArrow, Own::alwaysUseUp})
    table.add<ParamDefYesNo>(id);
  for (std::int64_t id : {Own::upText, Own::downText}) table.add<ParamDefString>(id);
});

AString getUsualLabelText(std::int64_t parameter) {
  return AString::formatRes(parameter == Own::upText ? ResourceId{"String_Ascendra_StairsUp", 6005}
                                                     : ResourceId{"String_Ascendra_StairsDown", 6006});
}

// 0 when they cannot be counted.
int countFlightsOf(const Stairs_Legacy& stairs) {
  int count = 0;
  return stairs.getStairsSym_Legacy() && stairs.getNumFlights(&count) == ErrCode::ok ? std::max(count, 0) : 0;
}

}  // namespace

void Stairs_Legacy::listParams(Arr<ElementId>& ids) const {
  Arr<ElementId> listed{ElementId(Own::width)};
  const auto add = [&](std::initializer_list<std::int64_t> parameters, bool shown = true) {
    for (std::int64_t parameter : parameters)
      if (shown) listed.append(ElementId(parameter));
  };
  HeightHelper::createHelper(const_cast<Stairs_Legacy*>(this))->listParams(listed);
  add({Shared::multistoryUpToLevel});
  add({Own::desiredNumberOfRisers, Shared::actualNumberOfRisers, Shared::actualRiserHeight, Shared::actualTreadDepth},
      !isARamp());
  add({Own::upText, Own::downText, Own::showUpLabel});
  add({Own::showUpArrow}, !isARamp());
  add({Own::showDownLabel});
  add({Own::showDownArrow}, !isARamp());
  add({Own::alwaysUseUp});

  Arr<ElementId> others;
  Element::listParams(others);
  for (std::int64_t hidden : {StairsAttributes::TreadThickness, Own::showUpArrow, Own::showDownArrow})
    std::erase(others, ElementId(hidden));
  for (ElementId id : others) add({id.asInteger64()}, !std::ranges::count(listed, id));
  ids.insert(ids.end(), listed.begin(), listed.end());
}

Owner<ParameterValue> Stairs_Legacy::getParameterValueImpl(ElementId id) const {
  switch (id.asInteger64()) {
    case Own::desiredNumberOfRisers:
      return makeOwner<IntegerParameterValue>(std::max(getNumDesiredRisers(-1) - countEndTreads() - 1, 0));
    case Shared::actualNumberOfRisers:
      return makeOwner<IntegerParameterValue>(isARamp() ? getNumDesiredRisers(-1)
                                                        : getLastRiserLine() + 1 - countEndTreads());
    case Shared::actualRiserHeight:
      return makeOwner<DoubleParameterValue>(m_riserHeight);
    case Shared::actualTreadDepth:
      return makeOwner<DoubleParameterValue>(getTreadDepth());
    case Shared::baseLevel:
      return makeOwner<ElementIdParameterValue>(m_bottomId);
    case Shared::topLevel:
      return makeOwner<ElementIdParameterValue>(m_topId);
    case Shared::multistoryUpToLevel:
      return makeOwner<ElementIdParameterValue>(m_multistoryTopId);
  }
  return Element::getParameterValueImpl(id);
}

Err Stairs_Legacy::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const GivenValue together(*this);  // a new width or depth moves lines from where earlier changes put them
  // The regeneration goes back to the sketched number of risers, also when the new height suits the old riser height.
  const auto followHeight = [this, before = getHeight()](double wantedRiserHeight) {
    if (isARamp()) return;
    setActualRiserHeightAndTreadDepth(wantedRiserHeight, true);
    if (!doublesAlmostEqual(getHeight(), before)) markAtomTouched(AtomKind::parameter, Shared::actualRiserHeight);
  };
  switch (const std::int64_t parameter = id.asInteger64()) {
    case Own::desiredNumberOfRisers:
      if (value.asInteger() < 1) return ErrCode::badArgument;
      if (value.isEqual(*getParameterValue(id))) return ErrCode::ok;
      {
        const double before = m_riserHeight;
        setParameterValue(ElementId(Shared::actualRiserHeight), DoubleParameterValue(getHeight() / value.asInteger()));
        m_skipNextHeightUpdate |= m_riserHeight != before;  // else no step would take the mark away
      }
      return ErrCode::ok;
    case Shared::actualRiserHeight:
      if (value.asDouble() > getMaxRiserHeight() + almostZero)
        warn("Actual stair riser height is bigger than allowed max");
      setActualRiserHeightAndTreadDepth(value.asDouble(), false);
      return ErrCode::ok;
    case Own::width:
      setTreadWidth(value.asDouble());
      return ErrCode::ok;
    case Shared::actualTreadDepth:
      setTreadDepth(value.asDouble());
      return ErrCode::ok;
    case Shared::baseLevelOffset:
    case Shared::topLevelOffset:
      if (const Err err = Element::setParameterValueImpl(id, value)) return err;
      // The oldest stairs have no step that does so.
      followHeight(m_version < 4 && !isSketchBeingEdited() ? getHeightOfSketchedRisers() : m_riserHeight);
      return ErrCode::ok;
    case Shared::baseLevel:
    case Shared::topLevel:
      parameter == Shared::baseLevel ? setBottomId(value.asElementId()) : setTopId(value.asElementId());
      followHeight(getMaxRiserHeight());
      return ErrCode::ok;
    case Shared::multistoryUpToLevel:
      setMultistoryTopId(value.asElementId());
      return ErrCode::ok;
  }
  return Element::setParameterValueImpl(id, value);
}

bool Stairs_Legacy::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                              Owner<FailureMessage>* failure) const {
  if (id != ElementId(Own::desiredNumberOfRisers)) return Element::isValidParameterValueImpl(id, value, failure);
  if (value.asInteger() >= std::max(std::ceil(getHeight() / (getMaxRiserHeight() + almostZero)), 1.)) return true;
  if (failure) *failure = makeOwner<FailureMessage>(AscendraFailures::StairsIllegalDesiredNumRisers, getId());
  return false;
}

bool Stairs_Legacy::isParameterModifiableImpl(ElementId id) const {
  const std::int64_t parameter = id.asInteger64();
  const bool isOfDownLabel =
      parameter == Own::showDownLabel || parameter == Own::downText || parameter == Own::showDownArrow;
  return !(isOfDownLabel && alwaysUseUp()) && Element::isParameterModifiableImpl(id);
}

Err Stairs_Legacy::getParameterValueAtoms_(ElementId id, Arr<Atom>& atoms) const {
  const std::int64_t parameter = id.asInteger64();
  if (parameter != Own::width && parameter != Shared::actualRiserHeight && parameter != Shared::actualTreadDepth)
    return Element::getParameterValueAtoms_(id, atoms);
  atoms.append(Atom(AtomKind::parameter, getId(), id));
  return ErrCode::ok;
}

// -- Labels

void Stairs_Legacy::addStairsUpDownParams(bool withArrows) {
  for (std::int64_t id : {Own::showDownLabel, Own::showUpLabel}) addParamInt(ElementId(id), 1);
  if (withArrows)
    for (std::int64_t id : {Own::showDownArrow, Own::showUpArrow}) addParamInt(ElementId(id), 1);
  for (std::int64_t id : {Own::upText, Own::downText}) addParamAString(ElementId(id), getUsualLabelText(id));
}

bool Stairs_Legacy::isOn(std::int64_t parameter) const {
  const ParameterValue* value = getParamStore().get(ElementId(parameter));
  return value && value->isInteger() && value->asInteger() != 0;
}

AString Stairs_Legacy::getText(std::int64_t parameter) const {
  const ParameterValue* value = getParamStore().get(ElementId(parameter));
  return value && value->isString() ? value->asString() : getUsualLabelText(parameter);
}

// -- Styles and materials

ElementId Stairs_Legacy::getCategoryId() const { return TypeKinds::legacyStairs.category; }

ElementId Stairs_Legacy::getStyleIdByCategoryId(ElementId categoryId) const {
  const CategoryTable& categories = getDocAccess().getDocument()->getStyleSettings().getCategoryTable();
  return categories.getGStyleId(convertCategoryId(categoryId), GStyleKind::Projection);
}

ElementId Stairs_Legacy::getTextFontId() const { return findType() ? findType()->getFontId() : invalidElementId; }

ElementId Stairs_Legacy::getTreadMaterialId() const {
  return findType() ? findType()->getTreadMaterialId() : invalidElementId;
}

ElementId Stairs_Legacy::getFillerMaterialId() const {
  return findType() ? findType()->getBodyMaterialId() : invalidElementId;
}

void Stairs_Legacy::getMaterials_(ElementIdSet& materials, bool painted) const {
  if (const StairsSym_Legacy* symbol = getStairsSym_Legacy()) symbol->getMaterials_(materials, painted);
}

double Stairs_Legacy::getMaterialArea_(ElementId material, bool painted) const {
  const int flights = countFlightsOf(*this);
  return flights ? flights * getStairsSym_Legacy()->getMaterialArea_(material, painted) : 0;
}

double Stairs_Legacy::getMaterialVolume_(ElementId material) const {
  const int flights = countFlightsOf(*this);
  return flights ? flights * getStairsSym_Legacy()->getMaterialVolume_(material) : 0;
}
