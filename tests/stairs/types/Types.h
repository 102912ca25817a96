/*
 * Gives the tests of the types a document to work on and a way to compare refusals as text.
 * Building a TypesDocument opens a transaction and creates the default types, which are then found
 * by name and changed in place. thrownBy runs a call and turns what it throws into one line.
 */
#pragma once
#include <gtest/gtest.h>

#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ParamDef.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/Transaction.h"
#include "fixtures/Loops.h"
#include "frame/TypeKind.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupportType.h"

// A document with the default types of stairs and an open transaction.
struct TypesDocument {
  explicit TypesDocument(DisplayUnitSystem units = DisplayUnitSystem::Imperial)
      : document(units), transaction(&document, "Test") {
    StairsUtils::ensureStairsRelatedTypesExist(&document);
  }

  template <class T>
  T& named(const char* name) {
    for (T* type : document.all<T>())
      if (type->getName() == name) return *type;
    throw std::runtime_error(std::string("no type ") + name);
  }

  ElementId addProfile(int usage, std::vector<XYZ> corners = {{0, 0, 0}, {0.25, 0, 0}, {0.25, 0.9, 0}, {0, 0.9, 0}}) {
    auto symbol = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory, usage);
    symbol->addProfileLoop(owned(closedPolyline(std::move(corners))));
    return document.addSymbol(std::move(symbol));
  }

  // Declared before the transaction, which is built with its address and has to be destroyed
  // first.
  ADocument document;
  Transaction transaction;
};

// What a call throws, as "Kind argument: message"; empty when it returns.
template <class Call>
std::string thrownBy(const Call& call) {
  const auto text = [](const char* kind, const ArgumentException& e) {
    return std::string(kind) + " " + e.getArgument().utf8() + ": " + e.getMessage().utf8();
  };
  try {
    call();
    return "";
  } catch (const ArgumentNullException& e) {
    return "Null " + e.getArgument().utf8();
  } catch (const ArgumentOutOfRangeException& e) {
    // This exception is an ArgumentException as well, so its handler must stand before that one or
    // the text would begin with "Argument". Exceptions of other kinds pass through to the test.
    return text("Range", e);
  } catch (const ArgumentException& e) {
    return text("Argument", e);
  } catch (const InvalidOperationException& e) {
    return "State: " + e.getMessage().utf8();
  }
}
