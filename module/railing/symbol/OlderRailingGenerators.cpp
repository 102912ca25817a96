/*
 * Entry points for two oldest generators; each passes its own name to notBuiltYet and answers ok.
 */
#include "railing/symbol/OlderRailingGenerators.h"

#include "frame/NotBuiltYet.h"

Err generateRailingAndBalustersSym3X(BaseRailingSym&, unsigned) {
  notBuiltYet("generateRailingAndBalustersSym3X");
  return ErrCode::ok;
}

Err generateRailingAndBalustersSym51(BaseRailingSym&) {
  notBuiltYet("generateRailingAndBalustersSym51");
  return ErrCode::ok;
}
