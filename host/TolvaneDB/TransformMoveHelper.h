#pragma once
#include <functional>

#include "TolvaneDB/MoveHelper.h"

// For an element that moves by one operation, which takes the transform and perhaps the selection. The move depends on
// its atom of that kind.
template <class Moved, int atomKind, auto transform = &Moved::transform>
class TransformMoveHelper : public WholeElementMoveHelper<Moved> {
 public:
  using WholeElementMoveHelper<Moved>::WholeElementMoveHelper;

 private:
  Atom getMovedAtom(const Moved& element) const override { return Atom(atomKind, element.getId()); }
  Err transformWhole(Moved& element, const Trf& trf, const MovePickPredicate& moved) override {
    if constexpr (std::invocable<decltype(transform), Moved&, Trf, MovePickPredicate>) {
      return std::invoke(transform, element, trf, moved);
    } else if constexpr (std::is_void_v<std::invoke_result_t<decltype(transform), Moved&, Trf>>) {
      std::invoke(transform, element, trf);
      return ErrCode::ok;
    } else {
      return std::invoke(transform, element, trf);
    }
  }
};
