#pragma once
#include <random>
#include <span>
#include <string>

#include "Tarvek/Trf.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "fixtures/Inspector.h"

class CurveLoop;
class StairsElement;

// Thrown by an edit before it has changed anything: the document has nothing to which it applies.
struct NothingToEdit {};
// Thrown by an edit whose operation answered with an error.
struct Refused {};

// Somebody who works on a document without a plan, and now and then enters nonsense. What he does follows from his seed
// and the document alone. Lengths are in feet.
class User {
 public:
  User(ADocument& document, std::seed_seq&& seed, bool drawsCurves)
      : document(document), drawsCurves(drawsCurves), m_random(seed) {}

  ADocument& document;
  const bool drawsCurves;  // their solids take a hundred times as long

  // -- Dice. Half of the numbers are round, so that things meet exactly.
  int pick(int count) { return static_cast<int>(m_random() % static_cast<unsigned>(count)); }
  bool oneIn(int count) { return pick(count) == 0; }
  double between(double low, double high);
  double step() { return between(-1, 1); }
  XYZ somewhere(double z = 0) { return {between(-20, 20), between(-20, 20), z}; }
  XYZ direction();  // in plan
  Trf shift() { return {.origin = {2 * step(), 2 * step(), 0}}; }
  Trf motion();              // a shift, a turn or a mirror
  CurveLoop path(double z);  // an open one of lines and arcs, or a closed one of lines
  CurveLoop outline(const XYZ& corner);
  template <class Range>
  auto oneOf(const Range& choices) {
    if (std::empty(choices)) throw NothingToEdit();
    return *std::next(std::begin(choices), pick(static_cast<int>(std::size(choices))));
  }

  // -- Arguments for operations that check them: sometimes they are wrong.
  double number(double low, double high);
  int whole(int low, int high);
  template <class E>
  typename E::Enum choice() {
    return static_cast<typename E::Enum>(noted(oneOf(E::members).value));
  }
  template <class T>
  ElementId idOf() {
    return oneIn(25) ? wrongId() : some<T>().getId();
  }

  // -- Elements. While a stairs is edited, the other stairs and their components are out of reach.
  template <class T>
  T& some(const std::function<bool(const T&)>& fits = nullptr) {
    Arr<T*> all = document.all<T>();
    std::erase_if(all, [&](const T* each) { return !isInReach(*each) || (fits && !fits(*each)); });
    T& chosen = *oneOf(all);
    note(chosen);
    return chosen;
  }
  // Keeps the document small.
  template <class T>
  void needsFewerThan(int count) const {
    if (document.all<T>().count() >= count) throw NothingToEdit();
  }

  // An edit of several operations, done whole or not at all.
  void command(const std::function<Err()>& work);

  // -- What he chose, for the report
  template <class Number>
  Number noted(Number value) {
    note(static_cast<double>(value));
    return value;
  }
  void note(double value);
  void note(const Element& element);
  const std::string& notes() const { return m_notes; }
  void forgetNotes() { m_notes.clear(); }

 private:
  bool isInReach(const Element& element) const;
  ElementId wrongId();

  std::mt19937 m_random;
  std::string m_notes;
};

inline void refuseOn(Err err) {
  if (err != ErrCode::ok) throw Refused();
}
inline void refuseUnless(bool done) {
  if (!done) throw Refused();
}
