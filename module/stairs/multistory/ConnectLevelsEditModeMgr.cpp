/*
 * Keeps the set of connected levels for an edit mode and decides which elements can be picked in
 * it. The three methods that change the set return early where they see nothing to do, and
 * otherwise call preTouchAppInfo before the first change, an order that new ones must keep.
 */
#include "stairs/multistory/ConnectLevelsEditModeMgr.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(ConnectLevelsEditModeMgr, 1, makeADDEntry("m_connectedLevels", &Self::m_connectedLevels))
RUNTIME_CLASS_INIT_FLAG(ConnectLevelsEditModeMgr)

void ConnectLevelsEditModeMgr::addConnectedLevels(const ElementIdSet& levels) {
  if (levels.empty()) return;
  preTouchAppInfo();
  for (ElementId level : levels) m_connectedLevels.insert(level);
}

void ConnectLevelsEditModeMgr::removeConnectedLevels(const ElementIdSet& levels) {
  const auto isConnected = [this](ElementId level) { return m_connectedLevels.contains(level); };
  // One connected level among those given is enough to go on; erasing the others changes nothing.
  if (std::none_of(levels.begin(), levels.end(), isConnected)) return;
  preTouchAppInfo();
  for (ElementId level : levels) m_connectedLevels.erase(level);
}

void ConnectLevelsEditModeMgr::setConnectedLevels(const ElementIdSet& levels) {
  if (levels == m_connectedLevels) return;
  preTouchAppInfo();
  m_connectedLevels = levels;
}

bool ConnectLevelsEditModeMgr::isOutOfModeElement(const Element& element) const {
  switch (s_editorType) {
    case AddLevels:
      return !canAddConnectedLevel(&element);
    case RemoveLevels:
      return !canRemoveConnectedLevel(&element);
    case NoPicking:
      // Without picking, every element is out of the mode.
      break;
  }
  return true;
}
