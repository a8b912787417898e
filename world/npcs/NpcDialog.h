#pragma once

#include <cstdint>
#include <vector>

#include "core/contracts/BaseNpcDialog.h"
#include "core/items/ItemCraft.h"
#include "core/maps/WarpPortalDatabase.h"
#include "core/rules/BaseGameplayRule.h"
#include "world/npcs/NpcDialogCondition.h"

namespace Talvaro
{

class BaseMapInfo;
class BasePlayerCharacterEntity;
class NpcDialog;

enum class NpcDialogType : std::uint8_t
{
	Normal = 0, // a menu
	Quest = 1,
	Shop = 2,
	CraftItem = 3,
	SaveRespawnPoint = 4,
	Warp = 5,
	RefineItem = 6,
	PlayerStorage = 7,
	GuildStorage = 8,
	DismantleItem = 9,
};

// One answer of a Normal dialog.
struct NpcDialogMenu
{
	std::string title;
	std::vector<LanguageData> titles;
	std::vector<NpcDialogCondition> showConditions;
	bool isCloseMenu = false;
	NpcDialog *dialog = nullptr;

	static void Describe(ClassInfo<NpcDialogMenu> &c);

	std::string Title() const { return Language::GetText(titles, title); }
	// Also false if it leads to a quest that is missing, or that the character has completed.
	bool IsPassConditions(IPlayerCharacterData &character) const;
};

// One step of a conversation. Each type reads only its own fields; a link that is not set ends the conversation.
class NpcDialog : public BaseNpcDialog
{
public:
	static void Describe(ClassInfo<NpcDialog> &c);

	// Menu indices of a Quest dialog, and of the types that ask for a confirmation. Part of the wire format.
	static constexpr std::uint8_t QUEST_ACCEPT_MENU_INDEX = 0, QUEST_DECLINE_MENU_INDEX = 1,
								  QUEST_ABANDON_MENU_INDEX = 2, QUEST_COMPLETE_MENU_INDEX = 3,
								  QUEST_BACK_MENU_INDEX = 4;
	static constexpr std::uint8_t CONFIRM_MENU_INDEX = 0, CANCEL_MENU_INDEX = 1;

	NpcDialogType type = NpcDialogType::Normal;
	std::vector<NpcDialogMenu> menus;

	Quest *quest = nullptr;
	NpcDialog *questAcceptedDialog = nullptr, *questDeclinedDialog = nullptr, *questAbandonedDialog = nullptr,
			  *questCompletedDialog = nullptr;
	NpcDialog *questBackDialog = nullptr; // never followed: "Back" leads to the declined dialog

	std::vector<NpcSellItem> sellItems;

	ItemCraft itemCraft;
	NpcDialog *craftDoneDialog = nullptr, *craftItemWillOverwhelmingDialog = nullptr,
			  *craftNotMeetRequirementsDialog = nullptr, *craftCancelDialog = nullptr;

	// The map must be set, but what is saved is where the player stands, and both answers end the conversation.
	BaseMapInfo *saveRespawnMap = nullptr;
	Vector3 saveRespawnPosition = Zero;
	NpcDialog *saveRespawnConfirmDialog = nullptr, *saveRespawnCancelDialog = nullptr;

	WarpPortalType warpPortalType = WarpPortalType::Default;
	BaseMapInfo *warpMap = nullptr;
	Vector3 warpPosition = Zero;
	NpcDialog *warpCancelDialog = nullptr;

	NpcDialog *refineItemCancelDialog = nullptr, *dismantleItemCancelDialog = nullptr, *storageCancelDialog = nullptr;

	void PrepareRelatesData() override;
	bool IsShop() const override { return type == NpcDialogType::Shop; }
	// Describes the required field that its type lacks; empty if there is none.
	std::string_view MissingData() const;
	// Logs a warning and returns false if data is missing.
	virtual bool ValidateDialog(IPlayerCharacterData &character) const;

	// Server: carries out the player's choice and returns the dialog that follows, or null. Any index is safe.
	virtual NpcDialog *GetNextDialog(BasePlayerCharacterEntity &character, std::uint8_t menuIndex);

	// The quests that can be reached from a dialog, depth first. With a character, only through the menus it is shown.
	static std::vector<Quest *> FindQuestFromDialog(const BaseNpcDialog *dialog,
													IPlayerCharacterData *character = nullptr);

protected:
	// The ports are "menus 0", "menus 1" and so on, and the names of the link fields.
	bool SetDialogByPort(const NodePort &from, const NodePort &to) override;

private:
	NpcDialog *SelectMenu(BasePlayerCharacterEntity &character, std::uint8_t menuIndex) const;
	NpcDialog *SelectQuestMenu(BasePlayerCharacterEntity &character, std::uint8_t menuIndex);
	NpcDialog *Confirm(BasePlayerCharacterEntity &character) const;
	NpcDialog *Cancel(BasePlayerCharacterEntity &character) const;
};

}
