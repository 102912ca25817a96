/*
 * Keeps one dump context, built on the first call and shared.
 */
#include "Tarvek/DebugOut.h"

ADumpContext& dbgOut() {
  static ADumpContext context;
  return context;
}
