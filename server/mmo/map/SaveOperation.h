#pragma once

#include <optional>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;
class IPlayerCharacterData;

}

namespace Talvaro::MMO
{

class BaseDatabase;

enum class SaveResult
{
	Applied,   // stored, together with the character
	Refused,   // Write returned false
	Failed,    // a database error; nothing of it is stored
	Cancelled, // never begun: the player has left, Begin returned false or the server is stopping
};

// An exchange between a character and rows that this server keeps no copy of, such as a bank balance. It is written in
// the same transaction as the character, so it is stored on both sides or on neither. See MapSaver.
//
// All steps but Write run on the main loop. The player stays in the world from Begin to Finish.
class SaveOperation
{
public:
	using Player = BasePlayerCharacterEntity;

	explicit SaveOperation(Player *player); // null: no character takes part
	virtual ~SaveOperation();

	Player *GetPlayer() const; // null once they have left
	const std::optional<SaveResult> &Result() const { return result; }

protected:
	// In the step that takes the save's copy: checks again, then takes deposits and prices from the player. Returns
	// false, with nothing taken, to cancel.
	virtual bool Begin() { return true; }
	// Adds what comes out of the database. Called for the save's copy right after Begin, and for the player once the
	// operation is applied.
	virtual void PayOut(IPlayerCharacterData &character) {}
	// On a worker thread, in a savepoint of the save's transaction. It may run more than once and must not use game
	// data. If it returns false or throws, its rows are rolled back and the character is stored as before Begin.
	virtual bool Write(BaseDatabase &database) = 0;
	// Gives back what Begin took, after Refused or Failed.
	virtual void Refund(Player &player) {}
	// Called exactly once: after PayOut or Refund, and before the next copy is taken.
	virtual void Finish(SaveResult result) {}

private:
	friend class MapSaver;
	friend struct SaveBatch;

	Ref<Player> requester;
	const bool hasRequester;
	std::optional<SaveResult> result;
};

}
