#pragma once
#include <cstdint>

#include "Tarvek/AObject.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/Outline.h"

struct Trf;

// How a node is shown: one number in bits 5 to 8 of its flag word.
enum class VisibleType { Shown = 0, WhileHighlighted = 1, ReferenceOnly = 5, Hidden = 7 };

// Base of everything that is drawn. The tag identifies the node in picks and references; -1 is none.
class GNode : public AObject {
  RUNTIME_CLASS(GNode, AObject)
 public:
  // Kind numbers by which visitors choose their action.
  virtual int kindNumber() const { return 0; }
  Owner<GNode> copyObject() const;

  // The nodes that this one owns.
  virtual int numSubNodes() const { return 0; }
  virtual const GNode* getSubNode(int) const { return nullptr; }
  GNode* getSubNode(int i) { return const_cast<GNode*>(std::as_const(*this).getSubNode(i)); }

  // With all sub-nodes.
  virtual Err transform(const Trf&) { return ErrCode::ok; }
  // Exact, of what the node itself shows at that place, without its sub-nodes.
  virtual Outline computeOwnOutline(const Trf&) const { return {}; }

  int getTag() const { return m_tag; }
  void setTag(int tag) { m_tag = tag; }
  ElementId getGStyleId() const { return m_styleId; }
  void setGStyleId(ElementId id) { m_styleId = id; }
  ElementId getElementId() const { return m_elementId; }
  void setElementId(ElementId id, int = 1) { m_elementId = id; }

  std::uint32_t getFlags() const { return m_flags; }
  void setFlags(std::uint32_t flags) { m_flags = flags; }
  void setFlag(std::uint32_t mask, bool on) { m_flags = on ? m_flags | mask : m_flags & ~mask; }
  VisibleType getVisibleType() const { return static_cast<VisibleType>(m_flags >> 5 & 15); }
  void setVisibleType(VisibleType type) { m_flags = (m_flags & ~0x1E0u) | static_cast<std::uint32_t>(type) << 5; }

  // Takes over style, flags and tag.
  void assignGInfo(const GNode& other);

  // One-to-one and back: the id itself below 2^30, else the next free number of one table of the process.
  static int uniqueTagFromElementId(ElementId id);
  static ElementId elementIdFromUniqueTag(int tag);

 private:
  int m_tag = -1;
  std::uint32_t m_flags = 0;
  ElementId m_styleId, m_elementId;
};
