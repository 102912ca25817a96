#pragma once

class DBView;
class Element;

// While a view is drawn: takes lines out of the graphics that it has made of joined elements.

// The edges in which faces of the element go on in those of the same material of its clean-pair partners, but for
// those of the cut.
void cleanViewSpecific(const DBView& view, const Element& element);
// The same for the faces in which the view cuts the two.
void resolveJoin(const DBView& view, const Element& a, const Element& b);
