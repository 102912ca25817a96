#pragma once
#include "Lumora/GRep.h"
#include "Tarvek/Trf.h"

class ADocument;

// What an instance draws, and where.
struct InstanceInfo {
  ADocument* document = nullptr;
  Trf trf;
  ElementId symbolId, elementId = invalidElementId;
};

// Draws the representation of another element at a place of its own. The symbol is looked up at each use; a missing one
// draws nothing.
class GInstance : public GNode {
  RUNTIME_CLASS(GInstance, GNode)
 public:
  struct SymbolGRepId {
    ElementId symbolId;
    ElementId getSymbolId() const { return symbolId; }
  };

  GInstance() = default;
  explicit GInstance(const InstanceInfo& info);
  int kindNumber() const override { return 9; }
  Owner<GInstance> copy() const;

  const Trf& getTrf() const { return m_trf; }
  Err transform(const Trf& trf) override;
  SymbolGRepId getGSymbolGRepId() const { return {m_symbolId}; }
  // Drawn in place of the symbol's own representation.
  void embedViewSpecificSymbolGRep(Owner<GRep> representation) { m_viewSpecific = std::move(representation); }
  const GRep* getSymbolGRep() const;

 private:
  ADocument* m_document = nullptr;
  Trf m_trf;
  ElementId m_symbolId;
  Owner<GRep> m_viewSpecific;
};

// The symbols that a walk is inside of. An element may draw itself by mistake; such a symbol is not entered again.
class EnteredSymbols {
 public:
  EnteredSymbols() = default;
  EnteredSymbols(const EnteredSymbols& outer, const GRep& symbol) : m_outer(&outer), m_symbol(&symbol) {}
  bool contains(const GRep& symbol) const { return m_symbol == &symbol || (m_outer && m_outer->contains(symbol)); }

 private:
  const EnteredSymbols* m_outer = nullptr;
  const GRep* m_symbol = nullptr;
};
