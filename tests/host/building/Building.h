#pragma once
#include <gtest/gtest.h>

#include "Drumvel/Floor.h"
#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"
#include "fixtures/Loops.h"

// A document with levels at 0 and 10 ft.
class Building : public testing::Test {
 protected:
  Building() {
    edit([&] {
      ground = add<Level>(0.);
      upper = add<Level>(10.);
    });
  }
  void TearDown() override { EXPECT_TRUE(document.regeneration().findStaleElements().empty()); }

  // One transaction, which must commit.
  void edit(const std::function<void()>& change);
  template <class T, class... Arguments>
  T* add(Arguments&&... arguments) {
    return document.get<T>(document.addElement(makeOwner<T>(&document, std::forward<Arguments>(arguments)...)));
  }
  ElementId paste(const Element& element, const Trf& trf);
  std::unique_ptr<ADocument> reloaded() const { return ADocument::fromBytes(document.toBytes()); }

  // 20 by 10 ft from the origin and 1 ft thick, with an opening from (4, 2) to (8, 6).
  Floor* addFloor(const Level& level);
  // 0.2 ft square about its axis and 3 ft high.
  FamilySymbol* addBalusterFamily();
  FamilyInstance* addInstance(const FamilySymbol& symbol, const XYZ& origin);

  ADocument document;
  Level *ground = nullptr, *upper = nullptr;
};

CurveLoop rectangle(const XYZ& from, const XYZ& to);
Trf shiftBy(const XYZ& vector);
Trf quarterTurnAbout(const XYZ& point);

// Of all bodies of a tree, those of instances too.
double volumeIn(const GNode* tree);
// "(0,0,0) (1,2,3)", or "none".
std::string boxIn(const GNode* tree);
inline std::string boxOf(const Element* element) { return boxIn(element ? element->getGRep() : nullptr); }
