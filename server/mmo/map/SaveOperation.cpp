/*
 * GetPlayer turns null once the player has left, so hasRequester records whether there ever was
 * one.
 */
#include "server/mmo/map/SaveOperation.h"

#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

SaveOperation::SaveOperation(Player *player) : requester(player), hasRequester(player != nullptr) {}

SaveOperation::~SaveOperation() = default;

SaveOperation::Player *SaveOperation::GetPlayer() const
{
	return requester;
}

}
