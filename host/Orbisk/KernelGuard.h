#pragma once
#include <Standard_Failure.hxx>
#include <type_traits>

// For the source files of this folder: no exception of the solid kernel leaves them. What the work answers, or the
// empty value of its type when the kernel throws.
template <class Work>
std::invoke_result_t<Work> guarded(const Work& work) {
  try {
    return work();
  } catch (const Standard_Failure&) {
    return {};
  }
}
