#pragma once
// What the examples share: the things that a project of the application has before its first stairs, and drawing.
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "Lumora/GRep.h"
#include "Lumora/SvgDrawing.h"
#include "Orbisk/CurveLoop.h"
#include "Pintal/TextElementAttributes.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/DllStatics.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamDef.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/LeaderStyle.h"
#include "frame/BuiltInParameters.h"
#include "frame/ModuleEntry.h"
#include "frame/TypeKind.h"
#include "railing/element/BaseRailing.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

constexpr double metre = 1 / metresPerFoot;  // documents measure in feet

// The host tells the module when it is loaded and when it goes. What the module noted in the debug log meanwhile with
// the severity 8 is a mistake of this program, or a fault of the module; the rest tells of its caches.
struct LoadedModule {
  LoadedModule() { DllMain(nullptr, DllStatics::ProcessAttach, nullptr); }
  ~LoadedModule() {
    for (const DebugWarning& warning : debugWarnings())
      if (warning.severity >= 8) std::printf("debug warning: %s\n", warning.message.c_str());
    DllMain(nullptr, DllStatics::ProcessDetach, nullptr);
  }
};

inline void showFailures(const ADocument& document) {
  for (const auto& failure : document.reportedFailures())
    std::printf("    %s\n", failure->getDescriptionText().c_str());
  // Warnings are kept for as long as their cause lasts.
  if (const ADocWarnings* warnings = ADocWarnings::get(&document))
    for (const auto& warning : warnings->getKept().getAll())
      if (const Owner<FailureMessage> message = warning->createBasicFailureMessage(&document, false))
        std::printf("    %s\n", message->getDescriptionText().c_str());
}

// Whatever changes a document stands in a transaction. Its commit regenerates, and refuses when there is an error.
template <class Work>
void edit(ADocument& document, const char* name, const Work& work) {
  document.reportedFailures().clear();
  Transaction transaction(&document, name);
  work();
  if (transaction.commit() != TransactionStatus::Committed) std::printf("%s: refused\n", name);
  showFailures(document);
}

// False when the stairs is refused. Its scope, which is still open then, takes everything back when it goes.
inline bool finish(ADocument& document, StairsEditScope& scope) {
  document.reportedFailures().clear();
  const bool isDone = scope.commit() == ErrCode::ok;
  if (!isDone) std::printf("%s: refused\n", scope.getTransactionName().c_str());
  showFailures(document);
  return isDone;
}

template <class T, class... Arguments>
T& add(ADocument& document, const Arguments&... arguments) {
  return *document.get<T>(document.addElement(makeOwner<T>(&document, arguments...)));
}

inline Owner<CurveLoop> circle(double radius, const XYZ& centre = {}) {
  auto loop = makeOwner<CurveLoop>();
  for (const double start : {0.0, pi})
    loop->append(makeOwner<GArc>(centre, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), start, start + pi));
  loop->setIsOpen(false);
  return loop;
}

// A round rail that hangs from its line, a round baluster, an arrowhead and small letters. The default types of the
// module take them.
inline void addProjectStandards(ADocument& document) {
  add<FamilySymbol>(document, FamilySymbol::profileCategory, int(ParamDefProfileFamily::Rail))
      .addProfileLoop(circle(0.02 * metre, {0, -0.022 * metre, 0}));
  add<FamilySymbol>(document, TypeKinds::baluster.category).setBody(circle(0.008 * metre), 0, 0.9 * metre);
  auto& arrow = add<LeaderStyle>(document);
  arrow.setParameterValue(LeaderStyle::tickSizeParameter, DoubleParameterValue(0.002 * metre));
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(LeaderStyle::typeGroup, arrow.getId());
  add<LeaderStyle>(document).setTickType(TickType::dot);
  document.all<LeaderStyle>().back()->setParameterValue(LeaderStyle::tickSizeParameter,
                                                        DoubleParameterValue(0.001 * metre));
  auto& letters = add<TextElementAttributes>(document);
  letters.postDocAdd();
  letters.setParameterValue(LineAndTextAttr::sizeParameter, DoubleParameterValue(0.002 * metre));
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TextElementAttributes::typeGroup, letters.getId());
}

// Of the model, in feet.
inline double millimetresOnPaper(double length, const DBView& view) {
  return length / 1000 * metre / view.getViewScale_();
}

// UP and DOWN start on the first riser of their way. Drags them before it, as a user would.
inline void dragTextsOffTheWay(ADocument& document) {
  for (StairsPathElement* path : document.all<StairsPathElement>()) {
    const auto& view = *document.get<DBView>(path->getOwnerDBViewId());
    const auto before = [&](const XYZ& ahead, double width) {
      return ahead * millimetresOnPaper(-2.5 - std::abs(ahead.x) * width / 2, view) -
             XYZ(millimetresOnPaper(width / 2, view), 0, 0);
    };
    const auto* stairs = document.get<StairsElement>(path->getStairsHostElementId());
    std::vector<const StairsRun*> runs;
    for (const ElementId id : stairs->getStairsRuns()) runs.push_back(document.get<StairsRun>(id));
    std::ranges::sort(runs, {}, &StairsRun::getBottomElevation);
    path->setUpTextOffset(before(runs.front()->getStairsPath()->first()->unitTangent(0, true), 2.4));
    if (path->isAutomaticUpOrDownDirection())
      path->setDownTextOffset(before(-runs.back()->getStairsPath()->last()->unitTangent(1, true), 6.4));
  }
}

// What a draughtsman does before the drawings go out. Ways point down where one looks down on the stairs, railings get
// clear of its edge, and plans do without the lines of the risers, which lie under the nosings.
inline void tidyUp(ADocument& document) {
  for (const StairsPathType* type : document.all<StairsPathType>())
    if (type->isAutomaticUpOrDownDirection())
      for (StairsPathElement* path : document.all<StairsPathElement>()) path->changeTypeId(type->getId());
  dragTextsOffTheWay(document);
  for (BaseRailing* railing : document.all<BaseRailing>())
    if (railing->getHostingStairsElement())
      railing->setParameterValue(ElementId(RailingParameter::placementOffset), DoubleParameterValue(0.06 * metre));
  for (DBViewPlan* plan : document.all<DBViewPlan>())
    for (const ElementId category : {StairsCategory::riserLines.below, StairsCategory::riserLines.above})
      plan->setCategoryHidden(category, true);
}

// An architect's pens: what is cut is heavy and filled, what lies overhead dashed, balusters light.
inline SvgPen penOf(ElementId style) {
  constexpr ElementId overhead[] = {
      StairsCategory::supports.above,   StairsCategory::cutMarks.above,  StairsCategory::nosingLines.above,
      StairsCategory::riserLines.above, StairsCategory::outlines.above,  StairsCategory::paths.above,
      RailingCategory::rails.above,     RailingCategory::topRails.above, RailingCategory::handRails.above};
  const ElementId category = CategoryTable::getCategoryId(style);
  if (style == CategoryTable().getGStyleId(category, GStyleKind::Cut)) return {.weight = 2.5, .fill = "#bbb"};
  if (category == TypeKinds::baluster.category) return {.weight = 0.4};
  if (std::ranges::count(overhead, category)) return {.isDashed = true, .colour = "#888"};
  return {};
}

inline void draw(const DBView& view, const std::filesystem::path& file) {
  std::filesystem::create_directories(file.parent_path());
  std::ofstream(file) << drawSvg(
      *view.draw(),
      {.lookingAlong = view.getLookingDirection(), .penOf = penOf, .thinLine = millimetresOnPaper(0.13, view)});
  std::printf("drew %s\n", file.c_str());
}
