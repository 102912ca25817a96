// What railing types that were stored with an older version of their class need while they are read.
#include "frame/Warn.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/FloorRailingAttr.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/PostPattern.h"
#include "railing/type/StairsRailingAttr.h"

void BaseRailingAttr::upgrade_1_() {
  setAttrVersion(0);
  setRails({getRailingHeight()}, {0.0}, {invalidElementId}, {invalidElementId}, {"1"});
}

void BaseRailingAttr::upgrade_2_() {
  addParamElementId(ElementId(RailingTypeParameter::balusterFamily), invalidElementId);
}

void BaseRailingAttr::upgrade_4_() {
  addParamInt(ElementId(RailingTypeParameter::heightAdjustmentType), 0);
  addParamInt(ElementId(RailingTypeParameter::tangentSmoothing), Smooth);
  addParamInt(ElementId(RailingTypeParameter::angledSmoothing), FlatVertical);
  addParamInt(ElementId(RailingTypeParameter::railsConnection), RailConnectionOption::Trim);
  addParamDouble(ElementId(RailingTypeParameter::heightShift), 0);
}

void BaseRailingAttr::upgrade_m_use40Type_(const bool& uses, const ClassUpgradeContext&) { setAttrVersion(uses); }

void BaseRailingAttr::upgrade_m_pBalusterPattern_(const Owner<BalusterPattern>& stored, const ClassUpgradeContext&) {
  BalusterPattern* pattern = getBalusterPattern();
  if (!pattern || !stored) return warn("Where is the Baluster Pattern?");
  const double spacing = stored->getExcessLengthFillSpacing();
  // The stored pattern lives for this call alone, and a copy would refuse the spacing.
  if (!(spacing >= 0 && spacing <= largestLength)) const_cast<BalusterPattern&>(*stored).setExcessLengthFillSpacing(0);
  *pattern = *stored;
}

void BaseRailingAttr::upgrade_m_pCornerBalusterData_(const Owner<BalusterPattern>& stored, const ClassUpgradeContext&) {
  if (!stored || stored->getBalusterCount() != 3) return warn("Corner baluster data corrupted!");
  PostPattern* posts = getPostPattern();
  if (!posts) return warn("Where is the Post Pattern?");
  const auto post = [&](int index) {
    Owner<BalusterInfo> copy = stored->getBaluster(index)->copy();
    copy->setIsPost(true);
    return copy;
  };
  posts->acquireStartPost(post(0));
  posts->acquireCornerPost(post(1));
  posts->acquireEndPost(post(2));
}

// The rails may still wait in their arrays.
void BaseRailingAttr::upgradeOffsets(double railOffset, double balusterOffset) {
  if (Arr<double>& waiting = m_pRailStructure->getOlderRails().offsets; !waiting.empty())
    waiting[0] = railOffset;
  else
    setRailOffset(0, railOffset);
  setBalusterOffset(balusterOffset);
}

void StairsRailingAttr::upgrade_1_() {
  if (getRailShape() < 0) setRailShape(Rectangle);
}

void StairsRailingAttr::upgrade_2_() {
  for (ElementId id : {ElementId(-1008607), ElementId(-1008606)})
    if (const ParameterValue* value = getParamStore().get(id); value && value->isDouble()) removeParam(id);
}

void StairsRailingAttr::upgrade_3_() {
  using namespace RailingTypeParameter;
  constexpr double eighthOfAnInch = 1.0 / 96;
  for (std::int64_t size : {railingHeight, railingWidth, railingThickness, balusterWidth, balusterLength})
    if (std::abs(getKept<double>(size)) <= almostZero) setKept(size, eighthOfAnInch);
}

// A justification of the rail becomes offsets.
void StairsRailingAttr::upgrade_4_() {
  constexpr std::int64_t justificationId = -1008601, offsetId = -1008613;
  const int justification = getKept<int>(justificationId);
  const double offset = getKept<double>(offsetId), width = getRailingWidth();
  removeParam(ElementId(justificationId));
  removeParam(ElementId(offsetId));
  if (justification == 3)
    upgradeOffsets(offset, offset + width);
  else
    upgradeOffsets(0, justification == 2 ? -width : 0);
}

void FloorRailingAttr::upgrade_1_() { upgradeOffsets(0, 0); }
