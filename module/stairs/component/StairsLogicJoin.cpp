#include "stairs/component/StairsLogicJoin.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "frame/Warn.h"

using EndTypes = StairsComponentLogicJoinEndType;

RUNTIME_CLASS_IMPL(StairsLogicJoin, 2, makeADDEntry("m_thisElementId", &Self::m_thisElementId),
                   makeADDEntry("m_thisJoinEndType", &Self::m_thisJoinEndType),
                   makeADDEntry("m_peerElementId", &Self::m_peerElementId),
                   makeADDEntry("m_peerJoinEndType", &Self::m_peerJoinEndType),
                   makeADDEntry("m_joinLineRef", &Self::m_joinLineRef))
RUNTIME_CLASS_IMPL(StairsLogicJoinInfo, 1, makeADDEntry("m_logiciJoins", &Self::m_logiciJoins))

StairsLogicJoin::StairsLogicJoin(ElementId thisId, EndType thisEnd, ElementId peerId, EndType peerEnd)
    : m_thisElementId(thisId), m_thisJoinEndType(thisEnd), m_peerElementId(peerId), m_peerJoinEndType(peerEnd) {
  checks(FUNCTION_ID).inEnum<EndTypes>(thisEnd, "thisJoinEndType").inEnum<EndTypes>(peerEnd, "peerJoinEndType");
}

void StairsLogicJoin::setThisJoinEndType(EndType end) {
  checks(FUNCTION_ID).inEnum<EndTypes>(end, "thisJoinEndType");
  m_thisJoinEndType = end;
}

void StairsLogicJoin::setPeerJoinEndType(EndType end) {
  checks(FUNCTION_ID).inEnum<EndTypes>(end, "peerJoinEndType");
  m_peerJoinEndType = end;
}

bool StairsLogicJoin::leadsUp() const {
  return m_thisJoinEndType == EndTypes::ET_RunEnd ||
         (m_thisJoinEndType == EndTypes::ET_Landing && m_peerJoinEndType == EndTypes::ET_RunStart);
}

bool StairsLogicJoin::equals_(const StairsLogicJoin& other) const {
  return m_thisElementId == other.m_thisElementId && m_thisJoinEndType == other.m_thisJoinEndType &&
         m_peerElementId == other.m_peerElementId && m_peerJoinEndType == other.m_peerJoinEndType;
}

Err StairsLogicJoinInfo::appendOneJoin(const StairsLogicJoin& join) {
  if (std::ranges::find(m_logiciJoins, join) == m_logiciJoins.end()) m_logiciJoins.append(join);
  return ErrCode::ok;
}

void StairsLogicJoinInfo::removeOneJoin(const StairsLogicJoin& join) {
  const auto at = std::ranges::find(m_logiciJoins, join);
  if (at != m_logiciJoins.end()) m_logiciJoins.erase(at);
}

const StairsLogicJoin* StairsLogicJoinInfo::findPeer(ElementId peerId) const {
  const auto at = std::ranges::find(m_logiciJoins, peerId, &StairsLogicJoin::getPeerElementId);
  return at == m_logiciJoins.end() ? nullptr : &*at;
}

const StairsLogicJoin* StairsLogicJoinInfo::findAtEnd(StairsLogicJoin::EndType end) const {
  const auto at = std::ranges::find(m_logiciJoins, end, &StairsLogicJoin::getThisJoinEndType);
  return at == m_logiciJoins.end() ? nullptr : &*at;
}

StairsLogicJoin::EndType StairsLogicJoinInfo::getPeerJoinEndType(ElementId peerId) const {
  if (!peerId.isValid()) return warnAnd("Bad argument", EndTypes::ET_Invalid);
  const StairsLogicJoin* join = findPeer(peerId);
  return join ? join->getPeerJoinEndType() : EndTypes::ET_Invalid;
}

void StairsLogicJoinInfo::reverseJoinEnds(ElementId onlyPeer) {
  const auto reversed = [](StairsLogicJoin::EndType end) {
    return end == EndTypes::ET_RunStart ? EndTypes::ET_RunEnd
           : end == EndTypes::ET_RunEnd ? EndTypes::ET_RunStart
                                        : end;
  };
  for (StairsLogicJoin& join : m_logiciJoins) {
    if (onlyPeer.isValid() && join.getPeerElementId() != onlyPeer) continue;
    const auto own = join.getThisJoinEndType(), peer = join.getPeerJoinEndType();
    if (peer == EndTypes::ET_Landing) join.setThisJoinEndType(reversed(own));
    if (own == EndTypes::ET_Landing) join.setPeerJoinEndType(reversed(peer));
  }
}
