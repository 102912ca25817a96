#pragma once

// Maybe: the caller asks its base class.
struct TrueFalseMaybe {
  enum Enum { Maybe = -1, False = 0, True = 1 };
};
