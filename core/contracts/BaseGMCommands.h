#pragma once

#include <string>

#include "engine/core/content/Content.h"

namespace Talvaro
{

class IPlayerCharacterEntity;

// Commands that privileged players type into the local chat. Server only.
class BaseGMCommands : public Asset
{
public:
	static void Describe(ClassInfo<BaseGMCommands> &c);
	virtual bool IsGMCommand(const std::string &chatMessage, std::string &command) const = 0;
	virtual bool CanUseGMCommand(IPlayerCharacterEntity *character, const std::string &command) const = 0;
	virtual void HandleGMCommand(IPlayerCharacterEntity &sender, const std::string &chatMessage) = 0;
};

}
