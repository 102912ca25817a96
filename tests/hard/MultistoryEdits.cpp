/*
 * Random edits of multistory stairs: creating them, connecting and disconnecting levels, pinning
 * storeys and toggling level landings. The edits draw their targets from the User and mostly ask
 * the multistory stairs itself which levels fit, with a few arbitrary levels mixed in to try
 * refusals. The table at the end pairs them with weights and adds the general commands; its
 * entries run outside the stairs mode.
 */
#include "Tarvek/DebugModes.h"
#include "Velkin/Level.h"
#include "hard/Edits.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

MultistoryStairs& someMultistory(User& user) { return user.some<MultistoryStairs>(); }

// Draws one to three levels: a pick of 2 runs the loop for i = 2, 1 and 0. The set merges repeated
// draws, so it can hold fewer. About one draw in 15 ignores the predicate.
ElementIdSet someLevels(User& user, const std::function<bool(ElementId)>& fits) {
  ElementIdSet levels;
  for (int i = user.pick(3); i >= 0; --i)
    levels.insert(user.oneIn(15) ? user.idOf<Level>()
                                 : user.some<Level>([&](const Level& level) { return fits(level.getId()); }).getId());
  return levels;
}

void connectLevels(User& user, MultistoryStairs& multistory) {
  multistory.connectLevels(someLevels(user, [&](ElementId level) { return multistory.canConnectLevel(level); }));
}

void addMultistory(User& user) {
  // One multistory stairs at a time can come from here; the paste edit allows a second.
  user.needsFewerThan<MultistoryStairs>(1);
  StairsElement& stairs = user.some<StairsElement>();
  user.command([&] {
    MultistoryStairs* multistory = MultistoryStairs::create(&stairs);
    // Must precede the connection, which dereferences the pointer.
    refuseUnless(multistory);
    // Connecting in the same command tests creation and connection as one step; about one time in
    // five the new element stays as created.
    if (!user.oneIn(5)) connectLevels(user, *multistory);
    return ErrCode::ok;
  });
}

// Mostly one that has a stairs.
ElementId someStorey(User& user, const MultistoryStairs& multistory) {
  // An arbitrary level may have no stairs, which tries the operation on a storey it doesn't fit.
  if (user.oneIn(10)) return user.idOf<Level>();
  return user.some<Level>([&](const Level& level) { return multistory.findStairsOnLevel(level.getId()); }).getId();
}

// The operation is a template argument, so pin and unpin share this body and still fit the plain
// function pointer in Edit. The stairs they return is ignored.
template <StairsElement* (MultistoryStairs::*operation)(ElementId)>
void toSomeStorey(User& user) {
  MultistoryStairs& multistory = someMultistory(user);
  (multistory.*operation)(someStorey(user, multistory));
}

void disconnectLevels(User& user) {
  MultistoryStairs& multistory = someMultistory(user);
  multistory.disconnectLevels(someLevels(user, [&](ElementId level) { return multistory.canDisconnectLevel(level); }));
}

void toggleLevelLanding(User& user) {
  // The mode has to stay on through the queries and the change below, so the scope lasts until the
  // function returns.
  const DebugModes::DebugModeScope allowed("AllowLevelLandingCreation");
  MultistoryStairs& multistory = someMultistory(user);
  const ElementId member = user.oneOf(multistory.getAllStairsIds());
  // Removal is tried first, so choosing the same member again can undo an earlier landing. A
  // member that allows neither change ends the edit with NothingToEdit.
  if (multistory.canRemoveLevelLanding(member)) return multistory.removeLevelLanding(member);
  if (!multistory.canAddLevelLanding(member)) throw NothingToEdit();
  multistory.addLevelLanding(member);
}

}  // namespace

Edits multistoryEdits() {
  using enum Edit::Place;
  static const Edit edits[] = {
      {"multistory stairs", 6, Outside, addMultistory},
      {"connect levels", 6, Outside, [](User& user) { connectLevels(user, someMultistory(user)); }},
      {"disconnect levels", 4, Outside, disconnectLevels},
      {"pin storey", 5, Outside, toSomeStorey<&MultistoryStairs::pin>},
      {"unpin storey", 6, Outside, toSomeStorey<&MultistoryStairs::unpin>},
      {"level landing", 4, Outside, toggleLevelLanding},
      {"multistory parameter", 3, Outside, toSome<MultistoryStairs, enterParameter>},
      {"move multistory stairs", 2, Outside, toSome<MultistoryStairs, moveElement>},
      {"paste multistory stairs", 1, Outside, pasteSome<MultistoryStairs, 2>},
      {"delete multistory stairs", 1, Outside, toSome<MultistoryStairs, deleteElement>},
  };
  return edits;
}
