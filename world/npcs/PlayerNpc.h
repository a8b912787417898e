#pragma once

#include <cstdint>
#include <optional>

#include "world/player/PlayerComponent.h"

namespace Talvaro
{

class BaseItem;
class BaseNpcDialog;

// A player's conversations, purchases and quests. The server holds the current dialog and walks its graph; the client
// only sends menu indices.
class PlayerNpc : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerNpc> &c);

	BaseNpcDialog *currentNpcDialog = nullptr; // server: the dialog that the player has open

	// --- Owning client. Each returns whether it sent the request.
	bool RequestNpcActivate(ObjectId objectId);
	bool RequestSelectNpcDialogMenu(std::uint8_t menuIndex)
	{
		return CallIfAlive(&PlayerNpc::NetFuncSelectNpcDialogMenu, menuIndex);
	}
	bool RequestBuyNpcItem(std::int16_t itemIndex, std::int16_t amount)
	{
		return CallIfAlive(&PlayerNpc::NetFuncBuyNpcItem, itemIndex, amount);
	}
	// Forgets the NPC last activated if it has despawned, and returns whether it did.
	bool ForgetVanishedNpc();

	// --- Server: notices to the owning client, where they raise the entity's events.
	bool RequestShowNpcDialog(std::int32_t dataId) { return CallIfAlive(&PlayerNpc::NetFuncShowNpcDialog, dataId); }
	bool RequestShowNpcDialog2(std::int32_t dataId) { return CallIfAlive(&PlayerNpc::NetFuncShowNpcDialog2, dataId); }
	bool RequestHideNpcDialog(std::int32_t dataId = 0) { return RequestShowNpcDialog2(dataId); }
	bool RequestShowNpcRefineItem() { return CallIfAlive(&PlayerNpc::NetFuncShowNpcRefineItem); }
	bool RequestShowNpcDismantleItem() { return CallIfAlive(&PlayerNpc::NetFuncShowNpcDismantleItem); }

	// --- Server: called by dialogs. Each returns whether it changed the player's quests.
	bool AcceptQuest(std::int32_t questDataId);
	bool AbandonQuest(std::int32_t questDataId);
	// Pays the reward. Gathered items stay in the inventory.
	bool CompleteQuest(std::int32_t questDataId);

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncShowNpcDialog(std::int32_t dataId);
	void NetFuncShowNpcDialog2(std::int32_t dataId);
	void NetFuncShowNpcRefineItem();
	void NetFuncShowNpcDismantleItem();
	void NetFuncNpcActivate(ObjectId objectId);
	void NetFuncSelectNpcDialogMenu(std::uint8_t menuIndex);
	void NetFuncBuyNpcItem(std::int16_t itemIndex, std::int16_t amount);

private:
	void GiveItem(const BaseItem &item, std::int16_t amount);

	std::optional<ObjectId> activatedNpc; // owner only
};

}
