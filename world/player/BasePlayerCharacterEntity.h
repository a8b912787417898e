#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "character/records/PlayerCharacterFields.h"
#include "core/language/Language.h"
#include "entity/character/BaseCharacterEntity.h"

namespace Talvaro
{

class BuildingEntity;
class DealingCharacterItems;
class GuildData;
class PlayerBuilding;
class PlayerDealing;
class PlayerItems;
class PlayerNpc;
class PlayerProgression;
class PlayerSocial;
class PlayerStorage;
class PlayerSurvival;
class WarpPortalEntity;
class WorkbenchEntity;
enum class DealingState : std::uint8_t;
enum class StorageType : std::uint8_t;

// A player's character. The server writes all of its data except the aim, the pitch and the target, which the owning
// client writes. On the owning client it creates the player controller.
//
// Requests live in components, by subject, and callers go to them directly: player.Items().RequestUseItem(3).
class BasePlayerCharacterEntity : public BaseCharacterEntity,
								  public IPlayerCharacterEntity,
								  public PlayerCharacterFields<EventField>
{
public:
	static void Describe(ClassInfo<BasePlayerCharacterEntity> &c);

	// Template values.
	std::string characterTitle; // shown at character creation
	std::vector<LanguageData> characterTitles;
	std::vector<PlayerCharacter *> playerCharacters; // the classes on offer; the first is the default
	Ref<SceneObject> controllerPrefab;               // default: the game instance's

	// Server; not replicated.
	std::string userId;
	std::uint8_t userLevel = 0; // above 0: may use GM commands and the system channel
	bool respawnHere = false;   // respawn where the character died; set by the UI, so it only works for a host

	// Raised on the owning client, by the server's notices.
	Event<std::int32_t> onShowNpcDialog, onShowNpcDialog2; // the dialog's data id; 0 closes the window
	Event<> onShowNpcRefineItem, onShowNpcDismantleItem;
	Event<BasePlayerCharacterEntity &> onShowDealingRequestDialog, onShowDealingDialog; // the partner
	Event<DealingState> onUpdateDealingState, onUpdateAnotherDealingState;
	Event<std::int32_t> onUpdateDealingGold, onUpdateAnotherDealingGold;
	Event<const DealingCharacterItems &> onUpdateDealingItems, onUpdateAnotherDealingItems;
	Event<BasePlayerCharacterEntity &> onShowPartyInvitationDialog, onShowGuildInvitationDialog; // the inviter
	Event<StorageType, ObjectId, std::int16_t, std::int16_t> onShowStorage; // ..., weight limit, slot limit
	// Raised on the owning client, by the things that the player uses.
	Event<BasePlayerCharacterEntity *> onShowPlayerMenu;
	Event<WorkbenchEntity *> onShowWorkbench;
	Event<DamageableEntity *> onShowLootBag;
	// ..., and the request that needs the code.
	Event<BuildingEntity &, void (*)(BasePlayerCharacterEntity &, ObjectId, const std::string &)> onAskForLockCode;
	Event<const std::string &> onRefusal; // told to the player, where no server message does
	// Raised with the new value, on every peer that receives it.
	Event<std::int32_t> onDataIdChange, onFactionIdChange;
	Event<std::int16_t> onStatPointChange, onSkillPointChange;
	Event<std::int32_t> onGoldChange, onUserGoldChange, onUserCashChange, onPartyIdChange, onGuildIdChange;
	Event<bool> onIsWarpingChange;
	Event<ListOperation, int> onHotkeysOperation, onQuestsOperation, onStorageItemsOperation;

	// --- Components. They are added on creation.
	PlayerItems &Items() const { return *items; }
	PlayerProgression &Progression() const { return *progression; }
	PlayerNpc &Npc() const { return *npc; }
	PlayerBuilding &Building() const { return *building; }
	PlayerStorage &Storage() const { return *storage; }
	PlayerDealing &Dealing() const { return *dealing; }
	PlayerSocial &Social() const { return *social; }
	PlayerSurvival &Survival() const { return *survival; }

	// Another living player can be traded with or invited.
	std::optional<Usage> TryGetUsage(const BasePlayerCharacterEntity &player) const override;
	void Use(BasePlayerCharacterEntity &player) override;

	std::string CharacterTitle() const; // in the current language
	const std::vector<PlayerCharacter *> &PlayerCharacters() const final { return playerCharacters; }

	// --- Character data. The rest is in PlayerCharacterFields.
	std::int32_t DataId() const final { return dataId; }
	void SetDataId(std::int32_t value) final;
	// The session decides under which map and position the character is saved.
	const std::string &CurrentMapName() const final;
	void SetCurrentMapName(std::string) final {}
	Vector3 CurrentPosition() const final;
	void SetCurrentPosition(Vector3 value) final;
	std::int32_t MountDataId() const final; // the template id of the spawned vehicle that it drives, or 0
	void SetMountDataId(std::int32_t) final {}
	Records<CharacterHotkey> &Hotkeys() final { return hotkeys; }
	Records<CharacterQuest> &Quests() final { return quests; }
	Records<CharacterItem> &StorageItems() { return storageItems; } // of the open storage

	// Server: by which the session's limits know the player; see PlayerRegistry::AllowanceOf.
	const std::string &AllowanceId() const;

	bool IsWarping() const { return isWarping; } // being handed over to another server
	void SetIsWarping(bool value) { isWarping = value; }
	bool HasAimPosition() const final { return syncHasAimPosition; }
	void SetHasAimPosition(bool value) final { syncHasAimPosition = value; }
	Vector3 AimPosition() const final { return syncAimPosition; }
	void SetAimPosition(Vector3 value) final { syncAimPosition = value; }
	GuildData *Guild() const; // server; null without one

	// A client doesn't know the skills of other players, which may raise it. The server sends the maximum of the
	// members of its player's party and guild; a stranger's may be higher than this.
	int MaxHp() const override;
	bool CanDoActions() const override; // also false during a trade
	bool IsExhausted() const override;  // from 90% fatigue, and without mp
	Vector3 RequestPosition() const override;
	void NotifyEnemySpotted(BaseCharacterEntity *, BaseCharacterEntity *) override {}

	// --- Portals that warp on request. They report who stands in them, on every peer.
	WarpPortalEntity *WarpingPortal() const; // the one entered last, or null
	void EnterPortal(WarpPortalEntity &portal);
	void ExitPortal(WarpPortalEntity &portal);

	// --- Owning client. Each returns whether it sent the request.
	bool RequestRespawn();
	bool RequestEnterWarp();

	// --- Server.
	void Killed(IGameEntity *lastAttacker) override; // costs experience
	void Respawn() override;                         // also moves the character to its respawn point
	void ReturnToLife() final;
	void OnKillMonster(const ICharacterData &monster); // counts the kill for quests
	void SendGameMessage(GameMessage message) final { SendServerGameMessage(message); }
	void StartFishing(const CharacterItem *weapon, bool isLeftHand, Vector3 position) override;

	// --- Remote functions.
	void NetFuncRespawn();
	void NetFuncEnterWarp();
	void NetFuncSetRequestPosition(Vector3 position) { requestPosition = position; }

protected:
	void InitialRequiredComponents() override;
	void EntityAwake() override;
	void EntityUpdate() override;
	void EntityOnSetOwnerClient() override;
	void EntityOnDestroy() override;
	void SetupNetElements(NetworkSetup &net) override;
	void SetupNetwork(NetworkSetup &net) override;
	void OnBeforeRequest() override;

private:
	void AddPlayerChangeHandlers();
	void RegisterPlayerFunctions(NetworkSetup &net);
	void CreateController();
	void Attach(const std::vector<Ref<SceneObject>> &prefabs, SceneObject &parent);

	// Replicated to all observers.
	EventField<std::int32_t> dataId;
	// Replicated to the owner.
	EventField<bool> isWarping;
	SyncListCharacterHotkey hotkeys;
	SyncListCharacterQuest quests;
	SyncListCharacterItem storageItems;
	// Written by the owner and relayed to all observers.
	SyncField<bool> syncHasAimPosition;
	SyncField<Vector3> syncAimPosition;

	// On the same object, so they share its lifetime.
	PlayerItems *items = nullptr;
	PlayerProgression *progression = nullptr;
	PlayerNpc *npc = nullptr;
	PlayerBuilding *building = nullptr;
	PlayerStorage *storage = nullptr;
	PlayerDealing *dealing = nullptr;
	PlayerSocial *social = nullptr;
	PlayerSurvival *survival = nullptr;

	std::vector<Ref<WarpPortalEntity>> enteredPortals; // oldest first

	// The position that the owning client sent last, before the call that it was made for.
	std::optional<Vector3> requestPosition;

	// Client: whether it was last set up as the local player's, and what was instantiated for that.
	std::optional<bool> isLocalPlayer;
	std::vector<Ref<SceneObject>> attachedObjects;
};

}
