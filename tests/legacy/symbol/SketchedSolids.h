#pragma once
#include <cstring>

#include "Orbisk/Geometry.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/ADDTable.h"
#include "fixtures/Loops.h"
#include "fixtures/OlderStairs.h"
#include "frame/StairsRailsWarningsTable.h"

// Treads of 0.25 that reach 0.1 over risers of 0.05; closed stringers of 0.2 by 1.25 with 0.5 below the steps.
class SketchedSolids : public OlderStairsTest {
 protected:
  SketchedSolids() {
    type().setNosingLength(0.1);
    type().setRiserThickness(0.05);
    type().setStringerThickness(0.2);
    type().setLandingCarriage(0.75);
  }

  void setStringers(int left, int right, int middle) const {
    type().setLeftSideStringerType(left);
    type().setRightSideStringerType(right);
    type().setNumMidStringers(middle);
  }
  // A square nose of 0.05.
  void addNosing() {
    auto profile = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory);
    profile->addProfileLoop(owned(closedPolyline({{-0.05, 0, 0}, {0, 0, 0}, {0, -0.05, 0}, {-0.05, -0.05, 0}})));
    type().setTreadFrontProfileId(document.addSymbol(std::move(profile)));
  }

  // As a document of an old release holds it.
  void setStoredVersion(int version) const { setStoredField("m_version", version); }
  template <class T>
  void setStoredField(const char* name, T value) const {
    for (const ADDEntry& field : Stairs_Legacy::fieldTable().getEntries())
      if (field.name.text() == name)
        std::memcpy(reinterpret_cast<char*>(&stairs()) + field.offset, &value, sizeof value);
  }

  Outline box() const { return *symbol().getGeometry()->computeBBox(); }
  // The numbers of the flags that the last generation set.
  std::vector<int> flags() {
    std::vector<int> set;
    const StairsRailsWarningsTable& table = *document.get<StairsSym_Legacy>(symbol().getId())->getWarningsTable();
    for (int i = 0; i < table.numWarnings; ++i)
      if (table.getWarning(i)) set.push_back(i);
    return set;
  }
};
