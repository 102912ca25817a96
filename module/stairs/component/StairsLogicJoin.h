#pragma once
#include "Lumora/GCurve.h"
#include "frame/StairsEnumerations.h"

// One end of a run or landing meets one end of another. Each of the two keeps such a record, with itself as "this".
class StairsLogicJoin : public AObject {
  RUNTIME_CLASS(StairsLogicJoin, AObject)
 public:
  using EndType = StairsComponentLogicJoinEndType::Enum;

  StairsLogicJoin() = default;
  StairsLogicJoin(ElementId thisId, EndType thisEnd, ElementId peerId, EndType peerEnd);
  Owner<StairsLogicJoin> __cloneForAPIOnly() const { return makeOwner<StairsLogicJoin>(*this); }

  ElementId getThisElementId() const { return m_thisElementId; }
  void setThisElementId(ElementId id) { m_thisElementId = id; }
  ElementId getPeerElementId() const { return m_peerElementId; }
  void setPeerElementId(ElementId id) { m_peerElementId = id; }
  EndType getThisJoinEndType() const { return m_thisJoinEndType; }
  void setThisJoinEndType(EndType end);
  EndType getPeerJoinEndType() const { return m_peerJoinEndType; }
  void setPeerJoinEndType(EndType end);

  // A line that moves with the component: from the lines on both sides follows how the two moved against each other.
  const GLine& getJoinLineRef() const { return m_joinLineRef; }
  GLine& getJoinLineRefFW() { return m_joinLineRef; }
  void resetJoinLineRef() { m_joinLineRef.setEnds(XYZ(), XYZ(1, 0, 0)); }

  // The record that the peer keeps.
  StairsLogicJoin mirrored() const { return {m_peerElementId, m_peerJoinEndType, m_thisElementId, m_thisJoinEndType}; }
  // Whether it leads from a component to the one above it. A join of two landings does not tell.
  bool leadsUp() const;

  // The join lines do not count.
  bool equals_(const StairsLogicJoin& other) const;
  bool operator==(const StairsLogicJoin& other) const { return equals_(other); }

 private:
  ElementId m_thisElementId;
  EndType m_thisJoinEndType = StairsComponentLogicJoinEndType::ET_Invalid;
  ElementId m_peerElementId;
  EndType m_peerJoinEndType = StairsComponentLogicJoinEndType::ET_Invalid;
  GLine m_joinLineRef;
};
using StairsLogicJoinArray = Arr<StairsLogicJoin>;

// The joins of one run or landing, in the order in which they were made; no two are equal.
class StairsLogicJoinInfo {
  RUNTIME_RECORD(StairsLogicJoinInfo, NoBase)
 public:
  const StairsLogicJoinArray& getAllJoins() const { return m_logiciJoins; }
  StairsLogicJoinArray& getAllJoinsFW() { return m_logiciJoins; }
  int getNumOfJoins() const { return m_logiciJoins.count(); }

  // A join that is there already is not added again.
  Err appendOneJoin(const StairsLogicJoin& join);
  void removeOneJoin(const StairsLogicJoin& join);
  // Of the first join with that peer, else null.
  const StairsLogicJoin* findPeer(ElementId peerId) const;
  StairsLogicJoin* findPeer(ElementId peerId) {
    return const_cast<StairsLogicJoin*>(std::as_const(*this).findPeer(peerId));
  }
  // Of the first join at that end of the component, else null.
  const StairsLogicJoin* findAtEnd(StairsLogicJoin::EndType end) const;
  StairsLogicJoin::EndType getPeerJoinEndType(ElementId peerId) const;
  // The run was flipped: its start is now its end, seen from both sides. Without a peer: in all joins.
  void reverseJoinEnds(ElementId onlyPeer = invalidElementId);

 private:
  StairsLogicJoinArray m_logiciJoins;
};
