#pragma once
#include "hard/User.h"

// One thing that a user does within a transaction. When it throws, the document must be as it was.
struct Edit {
  enum Place { Outside = 1, InStairs = 2, Anywhere = Outside | InStairs, InRailPath = 4 };  // which mode is open

  const char* name;
  int weight;  // how often it is chosen; what costs much is rare
  Place place;
  void (*apply)(User&);
};
using Edits = std::span<const Edit>;

Edits newRunEdits();  // also the first edit of a new stairs
Edits stairsEdits();
Edits railingEdits();
Edits multistoryEdits();
Edits annotationEdits();
Edits olderStairsEdits();
Edits buildingEdits();

// Levels, views, families and types, for an empty document.
void furnish(User& user);

// -- What the host's commands do to any element

void enterParameter(User& user, Element& element);
void enterTypeParameter(User& user, Element& element);
void changeType(User& user, Element& element);
void moveElement(User& user, Element& element);
void pasteElement(User& user, Element& element);
void deleteElement(User& user, Element& element);
void togglePin(User& user, Element& element);
void editSubelement(User& user, Element& element);

template <class T, void (*command)(User&, Element&)>
void toSome(User& user) {
  command(user, user.some<T>());
}

// The same while there are few of them.
template <class T, int limit>
void pasteSome(User& user) {
  user.needsFewerThan<T>(limit);
  pasteElement(user, user.some<T>());
}
