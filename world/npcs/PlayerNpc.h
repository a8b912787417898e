#pragma once

#include <cstdint>

#include "world/player/PlayerComponent.h"

namespace Talvaro
{

class BaseNpcDialog;

// A player's conversations and trade with NPCs.
class PlayerNpc : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerNpc> &c);

	BaseNpcDialog *currentNpcDialog = nullptr; // server: the dialog that the player has open

	// --- Owning client. Each returns whether it sent the request.
	bool RequestNpcActivate(ObjectId objectId);
	bool RequestSelectNpcDialogMenu(std::uint8_t menuIndex);
	bool RequestBuyNpcItem(std::int16_t itemIndex, std::int16_t amount);

	// --- Server: notices to the owning client, where they raise the entity's events.
	bool RequestShowNpcDialog(std::int32_t dataId);
	bool RequestShowNpcDialog2(std::int32_t dataId);
	bool RequestHideNpcDialog(std::int32_t dataId = 0) { return RequestShowNpcDialog2(dataId); }
	bool RequestShowNpcRefineItem();
	bool RequestShowNpcDismantleItem();

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncShowNpcDialog(std::int32_t dataId);
	void NetFuncShowNpcDialog2(std::int32_t dataId);
	void NetFuncShowNpcRefineItem();
	void NetFuncShowNpcDismantleItem();
	// TODO: these server handlers are not implemented yet.
	void NetFuncNpcActivate(ObjectId objectId) {}
	void NetFuncSelectNpcDialogMenu(std::uint8_t menuIndex) {}
	void NetFuncBuyNpcItem(std::int16_t itemIndex, std::int16_t amount) {}
};

}
