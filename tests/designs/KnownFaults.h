#pragma once
#include <algorithm>
#include <initializer_list>
#include <string_view>

// What the short stretch of every build leaves out, because it fails today. Whoever mends a fault takes its row out.
struct KnownFault {
  std::string_view shape, law, fault;
};
inline constexpr std::initializer_list<KnownFault> knownFaults{
    {"L", "whole", "the inner carriages do not meet across a short landing edge"},
    {"turn", "whole",
     "so do stringers and middle supports at slight bends, and concrete is missing at the inner corner"},
    {"U winder", "whole", "supports overlap at the corners, or are in pieces"},
};

inline bool isKnownToFail(std::string_view shape, std::string_view law) {
  return std::ranges::any_of(knownFaults,
                             [&](const KnownFault& known) { return known.shape == shape && known.law == law; });
}
