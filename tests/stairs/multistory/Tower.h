#pragma once
#include <gtest/gtest.h>

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Tarvek/DebugLog.h"
#include "Velkin/Level.h"
#include "fixtures/House.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRun.h"

// Each member with what its components span and its number of risers, then its instances: "0-10/18 +10 +20". One
// that is not pinned has an asterisk.
inline std::string showMembers(const MultistoryStairs& multistory) {
  std::map<double, std::string> texts;
  for (const StairsElement* member : multistory.getAllStairs()) {
    double top = 0, bottom = 0;
    member->getTopAndBottomComponents(nullptr, nullptr, &top, &bottom);
    std::ostringstream text;
    text << bottom << "-" << top << "/" << member->getActualNumberOfRisers() << (member->getIsPinned() ? "" : "*");
    for (ElementId id : member->getSortedLevelsOfInstances(false))
      text << " +" << member->getOther<Level>(id)->getElevation();
    texts[bottom] += text.str();
  }
  std::string all;
  for (const auto& [bottom, text] : texts) all += (all.empty() ? "" : ", ") + text;
  return all;
}

// A U-shaped stairs from 0 to 10 that is connected to further levels. Levels are named by their elevation.
class Tower : public House {
 public:
  explicit Tower(std::initializer_list<double> elevations, FlightPlan plan = {.turns = {FlightPlan::BackOnTheLeft}})
      : House(plan) {
    scope->commit();
    change([&] { multistoryId = MultistoryStairs::create(&stairs())->getId(); });
    connect(elevations);
  }

  MultistoryStairs& multistory() const { return *document.get<MultistoryStairs>(multistoryId); }
  StairsElement& on(double elevation) const { return *multistory().getStairsOnLevel(at(elevation)); }
  ElementId at(double elevation) const {
    for (const Level* each : document.all<Level>())
      if (each->getElevation() == elevation) return each->getId();
    return invalidElementId;
  }

  template <class Work>
  void change(const Work& work) {
    EXPECT_EQ(edit(work), TransactionStatus::Committed);
    EXPECT_EQ(findFaults(document), "");
  }

  void connect(std::initializer_list<double> elevations) {
    change([&] {
      ElementIdSet levels;
      for (double z : elevations)
        levels.insert(at(z).isValid() ? at(z) : document.addElement(makeOwner<Level>(&document, z)));
      multistory().connectLevels(levels);
    });
  }

  std::string members() const { return showMembers(multistory()); }

  ElementId multistoryId;
};
