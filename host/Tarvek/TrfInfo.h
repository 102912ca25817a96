#pragma once
#include <optional>

#include "Tarvek/Trf.h"

// The transform of a command, when it has one.
class TrfInfo {
 public:
  TrfInfo() = default;
  explicit TrfInfo(const Trf& trf) : m_trf(trf) {}
  const Trf* getTrf() const { return m_trf ? &*m_trf : nullptr; }

 private:
  std::optional<Trf> m_trf;
};
