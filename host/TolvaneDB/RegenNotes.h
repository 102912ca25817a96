#pragma once

// An element or cell that notes something for the next regeneration, which no document stores. Notes are recorded for
// undo with the fields, and come back with them: what a regeneration that fails has used up waits for the next one.
class RegenNotes {
 public:
  virtual void takeNotes(const RegenNotes& from) = 0;

 protected:
  ~RegenNotes() = default;
};
