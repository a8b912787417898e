#pragma once

#include "core/contracts/BaseGMCommands.h"

namespace Talvaro
{

// The standard GM commands, for players whose user level is not 0:
//
//   /level LEVEL         /gold AMOUNT             /add_item ITEM AMOUNT
//   /statpoint POINTS    /give_gold NAME AMOUNT   /give_item NAME ITEM AMOUNT
//   /skillpoint POINTS
//
// Parts are separated by single spaces, and numbers are 16-bit. An unknown item and a number that is out of range are
// answered in the chat; a command with too few or too many parts, or for a character who is not on this server, does
// nothing. Items are given at most a stack at a time, whatever the character's weight and slot limits.
class DefaultGMCommands : public BaseGMCommands
{
public:
	static void Describe(ClassInfo<DefaultGMCommands> &c);

	bool IsGMCommand(const std::string &chatMessage, std::string &command) const override;
	bool CanUseGMCommand(IPlayerCharacterEntity *character, const std::string &command) const override;
	void HandleGMCommand(IPlayerCharacterEntity &sender, const std::string &chatMessage) override;
	// `dataLength` counts the command and its arguments.
	virtual bool IsDataLengthValid(const std::string &command, int dataLength) const;
};

}
