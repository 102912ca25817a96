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
#include "Tarvek/DllStatics.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamDef.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/DBView.h"
#include "Velkin/LeaderStyle.h"
#include "frame/ModuleEntry.h"
#include "frame/TypeKind.h"

constexpr double metre = 1 / metresPerFoot;  // documents measure in feet

// The host tells the module when it is loaded and when it goes.
struct LoadedModule {
  LoadedModule() { DllMain(nullptr, DllStatics::ProcessAttach, nullptr); }
  ~LoadedModule() { DllMain(nullptr, DllStatics::ProcessDetach, nullptr); }
};

// Whatever changes a document stands in a transaction. Its commit regenerates, and refuses when there is an error.
template <class Work>
void edit(ADocument& document, const char* name, const Work& work) {
  document.reportedFailures().clear();
  Transaction transaction(&document, name);
  work();
  if (transaction.commit() != TransactionStatus::Committed) std::printf("%s: refused\n", name);
  for (const auto& failure : document.reportedFailures())
    std::printf("    %s\n", failure->getDescriptionText().c_str());
  // Warnings are kept for as long as their cause lasts.
  if (const ADocWarnings* warnings = ADocWarnings::get(&document))
    for (const auto& warning : warnings->getKept().getAll())
      if (const Owner<FailureMessage> message = warning->createBasicFailureMessage(&document, false))
        std::printf("    %s\n", message->getDescriptionText().c_str());
}

template <class T, class... Arguments>
T& add(ADocument& document, const Arguments&... arguments) {
  return *document.get<T>(document.addElement(makeOwner<T>(&document, arguments...)));
}

inline Owner<CurveLoop> circle(double radius) {
  auto loop = makeOwner<CurveLoop>();
  for (const double start : {0.0, pi})
    loop->append(makeOwner<GArc>(XYZ(), radius, XYZ(1, 0, 0), XYZ(0, 1, 0), start, start + pi));
  loop->setIsOpen(false);
  return loop;
}

// A round rail, a round baluster, an arrowhead and small letters. The default types of the module take them.
inline void addProjectStandards(ADocument& document) {
  add<FamilySymbol>(document, FamilySymbol::profileCategory, int(ParamDefProfileFamily::Rail))
      .addProfileLoop(circle(0.02 * metre));
  add<FamilySymbol>(document, TypeKinds::baluster.category).setBody(circle(0.008 * metre), 0, 0.9 * metre);
  auto& arrow = add<LeaderStyle>(document);
  arrow.setParameterValue(LeaderStyle::tickSizeParameter, DoubleParameterValue(0.002 * metre));
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(LeaderStyle::typeGroup, arrow.getId());
  add<LeaderStyle>(document).setTickType(TickType::dot);
  document.all<LeaderStyle>().back()->setParameterValue(LeaderStyle::tickSizeParameter,
                                                        DoubleParameterValue(0.001 * metre));
  auto& letters = add<TextElementAttributes>(document);
  letters.postDocAdd();
  letters.setParameterValue(LineAndTextAttr::sizeParameter, DoubleParameterValue(0.0015 * metre));
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TextElementAttributes::typeGroup, letters.getId());
}

// An architect's pens: what is cut is heavy and filled; what lies overhead, and the risers under the treads, is dashed.
inline SvgPen penOf(ElementId style) {
  constexpr std::int64_t overhead[] = {-2000124, -2000931, -2000933, -2000935, -2000937,
                                       -2000939, -2000132, -2000950, -2000951};
  constexpr std::int64_t riserLines = -2000936;
  const ElementId category = CategoryTable::getCategoryId(style);
  if (style == CategoryTable().getGStyleId(category, GStyleKind::Cut)) return {.weight = 3, .fill = "#bbb"};
  if (std::ranges::count(overhead, category.asInteger64()) || category == ElementId(riserLines))
    return {.isDashed = true, .colour = "#888"};
  return {};
}

inline void draw(const DBView& view, const std::filesystem::path& file) {
  std::filesystem::create_directories(file.parent_path());
  std::ofstream(file) << drawSvg(
      *view.draw(), {.lookingAlong = view.getLookingDirection(), .penOf = penOf, .thinLine = 0.008 * metre});
  std::printf("drew %s\n", file.c_str());
}
