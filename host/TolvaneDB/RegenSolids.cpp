#include "TolvaneDB/Element.h"
#include "TolvaneDB/RegenRound.h"

// A step that follows from a solid that nobody kept (after a load or a rollback) needs the first one.
void Regeneration::Round::wakeWhereSolidIsKept(RegenNode& node) {
  (void)node;
}

void Regeneration::Round::refreshGraphics(Element&) {}
void Regeneration::Round::startSolid(Element&, GeomStep& step) { m_solidStep = &step; }
void Regeneration::Round::endSolid(Element&, const RegenNode&, bool) { m_solidStep = nullptr; }
