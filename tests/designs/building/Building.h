#pragma once
#include <memory>
#include <stdexcept>

#include "TolvaneDB/ADocument.h"
#include "designs/building/Design.h"

// An operation or commit was refused; the text says why.
struct RefusedDesign : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// A document with two levels and the design between them, made by public operations only.
std::unique_ptr<ADocument> build(const Design& design);

// What it looks like from above, aslant and aslant from below: stem-above.svg and so on.
void drawPictures(ADocument& document, const std::string& stem);

// -- The parts of the building

// In one transaction, or refused as a whole.
void edit(ADocument& document, const char* name, const std::function<void()>& work);

struct Storey {
  ElementId ground, upper;
};
// New stairs or ramps take the type that has the sizes of the design; it is made when there is none.
void setStairsTypes(ADocument& document, const Design& design);
void setOlderTypes(ADocument& document, const Design& design);
void addRailingTypes(ADocument& document, const Design& design);
void addStairs(ADocument& document, const Design& design, const Storey& storey);
void addOlderStairs(ADocument& document, const Design& design, const Storey& storey);  // or a ramp
void repeatOnStoreys(ADocument& document, const Design& design);  // on two more, the last one higher, each its own
void addRailing(ADocument& document, const DrawnRailing& railing, const Place& place, const Storey& storey);
