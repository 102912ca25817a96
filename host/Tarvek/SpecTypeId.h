#pragma once

// What a number measures.
enum class AnvexTypeId { Number, Length, SheetLength, Angle };

namespace SpecTypeId {
inline constexpr AnvexTypeId Number = AnvexTypeId::Number;
inline constexpr AnvexTypeId Length = AnvexTypeId::Length;            // feet in the model
inline constexpr AnvexTypeId SheetLength = AnvexTypeId::SheetLength;  // feet on paper
inline constexpr AnvexTypeId Angle = AnvexTypeId::Angle;              // radians
}  // namespace SpecTypeId
