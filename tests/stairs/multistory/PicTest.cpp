#include <fstream>
#include <chrono>
#include "Lumora/SvgDrawing.h"
#include "Tower.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "fixtures/Drawings.h"
TEST(Pic, Draw) {
  Tower tower({20, 30}, {.turns = {FlightPlan::BackOnTheLeft}, .getsRailings = true});
  auto& d = tower.document;
  auto& a = addPlan(d, tower.at(10)); auto& b = addPlan(d, tower.at(30));
  tower.connect({42});
  ElementId s; tower.edit([&]{ s = d.addElement(makeOwner<DBViewSection>(&d, XYZ(0,0,0), XYZ(0,1,0))); });
  int i=0;
  for (DBView* v : {(DBView*)&a,(DBView*)&b,d.get<DBView>(s)}) std::ofstream("/tmp/mst/p"+std::to_string(i++)+".svg") << drawSvg(*v->draw(), {v->getLookingDirection()});
}
TEST(Pic, Time) {
 for (int n : {2,100}) {
  Tower tower({}, {.turns = {FlightPlan::BackOnTheLeft}, .getsRailings = true});
  tower.edit([&]{ ElementIdSet l; for (int i=2;i<=n;++i) l.insert(tower.document.addElement(makeOwner<Level>(&tower.document, 10.*i))); tower.multistory().connectLevels(l); });
  auto t=std::clock();
  tower.edit([&]{ tower.multistory().setActualTreadDepth(1.1); });
  std::cout << n << " storeys " << (std::clock()-t)/1000 << " ms\n";
 }
}
