/*
 * Joins a player's character to its feature components, its session and its owner's screen.
 * InitialRequiredComponents must come first, as the networking setup hands those components to the
 * remote functions. Requests start on the owning client, which checks them early to spare useless
 * calls; the server function of the same name checks again and makes the change. Replicated fields
 * then bring the result back and raise the entity's events. Ownership decides which map objects,
 * UI and controller a client creates, and a change of ownership swaps them.
 */
#include "world/player/BasePlayerCharacterEntity.h"

#include <algorithm>
#include <utility>

#include "character/records/CharacterLookups.h"
#include "character/social/GuildData.h"
#include "core/actors/PlayerCharacter.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/IPlayerController.h"
#include "core/game/GameInstance.h"
#include "core/rules/BaseGameplayRule.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/UpdateScheduler.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkTransform.h"
#include "entity/combat/CharacterAttackComponent.h"
#include "entity/vehicles/VehicleEntity.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "session/shop/CashShop.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "world/buildings/LineOfSight.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/dealing/PlayerDealing.h"
#include "world/harvesting/Fishing_Main.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/PlayerItems.h"
#include "world/player/PlayerProgression.h"
#include "world/player/PlayerStorage.h"
#include "world/social/PlayerSocial.h"
#include "world/survival/PlayerSurvival.h"
#include "world/travel/WarpPortalEntity.h"

namespace Talvaro
{

namespace
{

// Widened to 64 bits before the multiplication, so a high price times a high level cannot overflow
// an int. A base of 50 at level 20 costs 1000. RequestRespawn and NetFuncRespawn both use it, so
// the client and the server work from the same formula.
std::int64_t RespawnCost(const BasePlayerCharacterEntity &player)
{
	return std::int64_t{GameInstance::Singleton()->respawnCost} * player.Level();
}

// Client: the maximum hp in the summary that the members of a party or guild get of each other. 0 for a stranger.
int SummarizedMaxHp(const std::string &characterId)
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// Gives 0 for a missing group and for one without this member. The larger of the two results
	// is taken, so being together in either the party or the guild is enough.
	const auto maxHpIn = [&](const SocialGroupData *group)
	{
		if (group)
			for (const SocialCharacterData &member : group->GetMembers())
				if (member.id == characterId)
					return member.maxHp;
		return 0;
	};
	return session ? std::max(maxHpIn(session->Parties().ClientParty()), maxHpIn(session->Guilds().ClientGuild())) : 0;
}
}

void BasePlayerCharacterEntity::Describe(ClassInfo<BasePlayerCharacterEntity> &c)
{
	c.Base<BaseCharacterEntity>();
	c.Fields<&BasePlayerCharacterEntity::characterTitle, &BasePlayerCharacterEntity::characterTitles,
			 &BasePlayerCharacterEntity::playerCharacters, &BasePlayerCharacterEntity::controllerPrefab>();
}

// A dead character offers what the base class offers. A living one offers trade and invitations to
// others within conversation distance, and nothing to itself.
std::optional<Usage> BasePlayerCharacterEntity::TryGetUsage(const BasePlayerCharacterEntity &player) const
{
	if (IsDead())
		return BaseCharacterEntity::TryGetUsage(player);
	if (&player == this)
		return std::nullopt;
	return Usage{.action = "UI_HUD_TRADE_OR_INVITE",
				 .reach = player.CurrentGameInstance()->conversationDistance,
				 .isPartner = true};
}

void BasePlayerCharacterEntity::Use(BasePlayerCharacterEntity &player)
{
	// The same split as in TryGetUsage. For a living character the event is raised on the user's
	// entity, with this one as its argument, because the menu belongs to the one who asks.
	if (IsDead())
		BaseCharacterEntity::Use(player);
	else
		player.onShowPlayerMenu(this);
}

const std::string &BasePlayerCharacterEntity::AllowanceId() const
{
	return BaseGameNetworkManager::Singleton()->PlayerCharacters().AllowanceOf(userId);
}

std::string BasePlayerCharacterEntity::CharacterTitle() const
{
	return Language::GetText(characterTitles, characterTitle);
}

// --- Character data

void BasePlayerCharacterEntity::SetDataId(std::int32_t value)
{
	InvalidateStats(); // the change handler is not attached before the spawn
	dataId = value;
}

const std::string &BasePlayerCharacterEntity::CurrentMapName() const
{
	// Without a session there is no current map to ask for, so the respawn map stands in.
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	return session ? session->GetCurrentMapId(*this) : RespawnMapName();
}

Vector3 BasePlayerCharacterEntity::CurrentPosition() const
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	return session ? session->GetCurrentPosition(*this) : Position();
}

void BasePlayerCharacterEntity::SetCurrentPosition(Vector3 value)
{
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// Before the spawn the transform is set directly. Afterwards the session has to do it, as the
	// counterpart of CurrentPosition, which reads the position through the session.
	if (session && GetNetworkIdentity().IsSpawned())
		session->SetCurrentPosition(*this, value);
	else
		SetPosition(value);
}

std::int32_t BasePlayerCharacterEntity::MountDataId() const
{
	IVehicleEntity *vehicle = PassengingVehicleEntity();
	// Only the rider in seat 0 has the mount recorded. A passenger gets 0, which means no mount,
	// so one vehicle is not recorded for two characters.
	if (!vehicle || GetPassengingVehicle().seatIndex != 0)
		return 0;
	// A stable's horse stays with its stable: saved as a mount too, it would come back twice.
	if (const auto *kept = dynamic_cast<VehicleEntity *>(vehicle->Entity()); kept && kept->isInWoori)
		return 0;
	const NetworkIdentity &mount = vehicle->Entity()->GetNetworkIdentity();
	// A mount that belongs to the scene is not recorded either; for the others the template id
	// tells which kind it was.
	return mount.IsSceneObject() ? 0 : static_cast<std::int32_t>(mount.TemplateId());
}

GuildData *BasePlayerCharacterEntity::Guild() const
{
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// Ids of 0 and below mean no guild. Callers have to expect null, also when there is no
	// session.
	return session && GuildId() > 0 ? session->TryGetGuild(GuildId()) : nullptr;
}

int BasePlayerCharacterEntity::MaxHp() const
{
	// The server and the owner work from the character's own stats. Other clients prefer the
	// summary, and fall back to the base class when it yields 0, as for a stranger.
	const int summarized = IsServer() || IsOwnerClient() ? 0 : SummarizedMaxHp(Id());
	return summarized > 0 ? summarized : BaseCharacterEntity::MaxHp();
}

bool BasePlayerCharacterEntity::CanDoActions() const
{
	// An open deal blocks actions, and with them portals and talking to NPCs. The null check
	// covers calls made before InitialRequiredComponents has set the component.
	return BaseCharacterEntity::CanDoActions() && (!dealing || !dealing->IsDealing());
}

bool BasePlayerCharacterEntity::IsExhausted() const
{
	// Either limit is enough: with a maximum of 100, a value of 90 already counts, and so does
	// having no mp left, whatever the first value is.
	return CurrentPirodo() >= 0.9 * MaxPirodo() || CurrentMp() <= 0;
}

// --- Portals

WarpPortalEntity *BasePlayerCharacterEntity::WarpingPortal() const
{
	// Searches from the newest entry back. Where two portals overlap, the one entered last wins;
	// after leaving it, the earlier one counts again. Entries whose portal is gone are passed
	// over.
	for (auto portal = enteredPortals.rbegin(); portal != enteredPortals.rend(); ++portal)
		if (*portal)
			return *portal;
	return nullptr;
}

void BasePlayerCharacterEntity::EnterPortal(WarpPortalEntity &portal)
{
	// Removing the portal first keeps it in the list once, and moves it to the end when it is
	// entered again, which makes it the newest for WarpingPortal.
	ExitPortal(portal);
	enteredPortals.emplace_back(&portal);
}

void BasePlayerCharacterEntity::ExitPortal(WarpPortalEntity &portal)
{
	// Also clears out entries whose portal no longer exists, so the list does not collect them.
	std::erase_if(enteredPortals, [&](const WarpPortalEntity *entered) { return !entered || entered == &portal; });
}

bool BasePlayerCharacterEntity::RequestEnterWarp()
{
	if (!CanDoActions() || !WarpingPortal())
		return false;
	// Reset on this side here, and on the server's side in NetFuncEnterWarp.
	survival->isitemChecked = false;
	CallServer(&BasePlayerCharacterEntity::NetFuncEnterWarp);
	return true;
}

void BasePlayerCharacterEntity::NetFuncEnterWarp()
{
	Survival().isitemChecked = false;
	// Asked again with the server's own list of portals: between the request and its arrival the
	// player may have left the portal, died or begun a deal.
	if (WarpPortalEntity *portal = WarpingPortal(); portal && CanDoActions())
		portal->EnterWarp(*this);
}

// --- Death and respawn

void BasePlayerCharacterEntity::Killed(IGameEntity *lastAttacker)
{
	if (!IsServer())
		return;
	// Works in percent of the experience needed for the next level. A rule of 10 % with a guild
	// bonus of 20 gives 10 * 0.8 = 8 %; at 5000 for the next level, that costs 400. A bonus above
	// 100 makes the loss 0 and never a gain.
	float percentage = CurrentGameplayRule()->GetExpLostPercentageWhenDeath(this);
	if (const GuildData *guild = Guild())
		percentage *= std::max(1.0f - guild->DecreaseExpLostPercentage / 100.0f, 0.0f);
	const float loss = std::max(percentage, 0.0f) * static_cast<float>(GetNextLevelExp(*this)) / 100.0f;
	// The comparison is made in float, before the cast: a loss too large for an int32 would make
	// the cast undefined. If the loss reaches the present experience, 0 is left; the level is not
	// touched here.
	SetExp(loss < static_cast<float>(Exp()) ? std::max(Exp() - static_cast<std::int32_t>(loss), 0) : 0);

	BaseCharacterEntity::Killed(lastAttacker);
	// Otherwise a conversation begun before the death could go on after the respawn, when the
	// checks for a dead player pass again.
	npc->currentNpcDialog = nullptr;
}

bool BasePlayerCharacterEntity::RequestRespawn()
{
	if (!IsDead())
		return false;
	// The full price is added before the call goes out, though the server takes less from a player
	// who has less.
	if (const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->Shop().agreedCash += RespawnCost(*this);
	CallServer(&BasePlayerCharacterEntity::NetFuncRespawn);
	return true;
}

// Two independent parts: the server settles bait and ammo, and the owning client starts the
// fishing itself. On a host that owns the character both run, so neither may exclude the other.
void BasePlayerCharacterEntity::StartFishing(const CharacterItem *weapon, bool isLeftHand, Vector3 position)
{
	auto *fishing = GetInChildren<Fishing_Main>();
	if (IsServer())
	{
		// Has to be asked before ReduceAmmo2, while the ammo that the throw uses up is still
		// counted.
		if (fishing && ValidateAmmo(weapon, 1))
			fishing->OnBaitSpent();
		AttackComponent().ReduceAmmo2(weapon, isLeftHand, 0);
	}
	if (fishing && IsOwnerClient())
	{
		fishing->startFishing = true;
		fishing->position = position;
	}
}

void BasePlayerCharacterEntity::NetFuncRespawn()
{
	// A second request that arrives after the respawn ends here, so the price is not taken twice.
	if (!IsDead())
		return;
	// Nobody stays dead for want of cash: whoever has less than the price pays what they have.
	const std::int64_t cost = std::clamp<std::int64_t>(RespawnCost(*this), 0, std::max(UserCash(), 0));
	// At a price of 1000, a balance of 1500 leaves 500 and one of 300 leaves 0. The inner max
	// keeps the upper bound of the clamp from falling below its lower bound, which would be
	// undefined; the result never exceeds a positive balance, so the cast back to 32 bits loses
	// nothing.
	SetUserCash(static_cast<std::int32_t>(UserCash() - cost));
	Respawn();
}

// Charges nothing itself: the price is taken in NetFuncRespawn, so server code that calls this
// directly revives the player for free. The session's part comes last, once the base class has
// done its own.
void BasePlayerCharacterEntity::Respawn()
{
	if (!IsServer() || !IsDead())
		return;
	survival->CatchUpWithSun();
	BaseCharacterEntity::Respawn();
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->RespawnCharacter(*this);
}

// Unlike Respawn, this does not go through the session's RespawnCharacter.
void BasePlayerCharacterEntity::ReturnToLife()
{
	StopMove();
	RequestOnRespawn();
}

void BasePlayerCharacterEntity::OnKillMonster(const ICharacterData &monster)
{
	if (!IsServer())
		return;
	// AddKillMonster changes a quest in place, which the list cannot notice. Marking only the
	// quests that counted the kill spares sending the others.
	for (int i = 0; i < quests.Count(); ++i)
		if (quests[i]->AddKillMonster(monster, 1))
			quests.Dirty(i);
}

// --- The position of requests

void BasePlayerCharacterEntity::OnBeforeRequest()
{
	// Tells the server where the client saw itself, ahead of the request that depends on it. The
	// call is left out while the position is unchanged. An empty requestPosition differs from
	// every position, so the first one is always sent.
	const Vector3 position = RequestPosition();
	if (std::exchange(requestPosition, position) != position)
		CallServer(&BasePlayerCharacterEntity::NetFuncSetRequestPosition, position);
}

Vector3 BasePlayerCharacterEntity::RequestPosition() const
{
	if (!IsServer())
		return MovementTransform().Position();
	// Later positions may have overtaken the call. A modified client can claim any place.
	constexpr float maxDelay = 1.5f; // seconds, of a call that was lost twice
	// Without a claim the latest position stands in for it, which makes the distance 0.
	const Vector3 latest = LatestPosition(), claimed = requestPosition.value_or(latest);
	// The claim may be as far away as the character, or what carries it, can move within the
	// delay: at 6 m/s that is 9 m. The way must be free too, so that nobody acts from behind a
	// wall. A claim that fails does not cancel the request; it is then judged from the latest
	// position.
	const bool isCredible =
		Distance(latest, claimed) <= RootEntity().MaxMoveSpeed() * maxDelay && IsWayFree(latest, claimed);
	return isCredible ? claimed : latest;
}

// --- Lifecycle

void BasePlayerCharacterEntity::InitialRequiredComponents()
{
	BaseCharacterEntity::InitialRequiredComponents();
	items = &GetOrAdd<PlayerItems>();
	progression = &GetOrAdd<PlayerProgression>();
	npc = &GetOrAdd<PlayerNpc>();
	building = &GetOrAdd<PlayerBuilding>();
	storage = &GetOrAdd<PlayerStorage>();
	dealing = &GetOrAdd<PlayerDealing>();
	social = &GetOrAdd<PlayerSocial>();
	survival = &GetOrAdd<PlayerSurvival>();
	// Only reported: unlike the components above, no default is added for a missing movement.
	if (!Movement())
		LogError("[{}] Did not setup entity movement component to this entity.", Self().Name());
}

void BasePlayerCharacterEntity::EntityAwake()
{
	BaseCharacterEntity::EntityAwake();
	// The tag can be set only if there is a game instance to name it.
	if (const GameInstance *game = CurrentGameInstance())
		Self().SetTag(game->playerTag);
}

void BasePlayerCharacterEntity::EntityUpdate()
{
	BaseCharacterEntity::EntityUpdate();
	if (IsOwnerClient())
		survival->ShowPlaceAndDay();
	survival->Update();
	// Repeated in every update and not just at the moment of death, so that a movement or target
	// set afterwards does not last. Other clients leave this to the server and the owner.
	if (IsDead() && (IsServer() || IsOwnerClient()))
	{
		survival->isitemChecked = false;
		StopMove();
		SetTargetEntity(nullptr);
	}
}

void BasePlayerCharacterEntity::EntityOnSetOwnerClient()
{
	BaseCharacterEntity::EntityOnSetOwnerClient();
	const GameInstance *game = CurrentGameInstance();
	// isLocalPlayer is empty at first and so differs from both true and false: the first call
	// always sets up, and later ones only when ownership has changed. The exchange stands last in
	// the condition, so a call without a game instance or client leaves the value alone and a
	// later call can still do the work.
	if (!game || !IsClient() || std::exchange(isLocalPlayer, IsOwnerClient()) == IsOwnerClient())
		return;
	// Clears out what the former role had attached. The list is emptied before the first object is
	// destroyed, and Attach then fills it anew.
	for (SceneObject *object : std::exchange(attachedObjects, {}))
		if (object)
			object->Destroy();

	if (!IsOwnerClient())
	{
		Attach(game->nonOwningCharacterMiniMapObjects, MiniMapUITransform());
		InstantiateUI(game->nonOwningCharacterUI);
		return;
	}
	// Set before the controller and the UI are created, so that they can already find the local
	// character through the session.
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->PlayerCharacters().owningCharacter = this;
	if (!IPlayerController::Current())
		CreateController();
	Attach(game->owningCharacterObjects, Self());
	Attach(game->owningCharacterMiniMapObjects, MiniMapUITransform());
	InstantiateUI(game->owningCharacterUI);
	// Comes after the UI has been instantiated, as its objects do not exist earlier.
	survival->FindHudObjects();
}

void BasePlayerCharacterEntity::CreateController()
{
	// The character's own prefab goes before the game's default; with neither, the character stays
	// without a controller and a warning is logged.
	const SceneObject *prefab = controllerPrefab ? controllerPrefab : CurrentGameInstance()->defaultControllerPrefab;
	if (!prefab)
		LogWarning("[{}] `Controller Prefab` is empty so it cannot be instantiated", Self().Name());
	else if (auto *controller = Instantiate(*prefab).Get<IPlayerController>())
		controller->SetOwningCharacter(*this);
}

void BasePlayerCharacterEntity::Attach(const std::vector<Ref<SceneObject>> &prefabs, SceneObject &parent)
{
	// Empty entries are skipped. Each copy starts at its parent's place and is remembered, so that
	// a change of ownership can remove it.
	for (const SceneObject *prefab : prefabs)
		if (prefab)
			attachedObjects.emplace_back(&Instantiate(
				*prefab, {.parent = &parent, .position = parent.Position(), .rotation = parent.Rotation()}));
}

void BasePlayerCharacterEntity::EntityOnDestroy()
{
	BaseCharacterEntity::EntityOnDestroy();
	// Only the local player's character takes the controller with it; another player who leaves
	// must not end the control of this one. An empty value, as on a server without a client,
	// counts as not local.
	if (!isLocalPlayer.value_or(false))
		return;
	// The interface itself cannot be destroyed, so the cast looks for the component behind it. It
	// yields null when there is no controller.
	if (const auto *controller = dynamic_cast<Component *>(IPlayerController::Current()))
		controller->Self().Destroy();
}

// --- Networking

void BasePlayerCharacterEntity::SetupNetElements(NetworkSetup &net)
{
	BaseCharacterEntity::SetupNetElements(net);
	constexpr FieldOptions toAll{.channel = Channel::Reliable};
	// Sent in the same frame as the inventory, so that a guest never saves a purchase without its payment.
	constexpr FieldOptions toOwner{.channel = Channel::Reliable, .to = Receivers::Owner, .interval = 0.0f};
	constexpr FieldOptions fromOwner{.channel = Channel::Reliable, .isOwnerWritten = true};
	// For a moving aim only the newest position counts, so a lost one may be dropped. The flag
	// beside it changes rarely, and a lost change would stay wrong, which is why it goes over the
	// reliable channel.
	constexpr FieldOptions fromOwnerSequenced{.channel = Channel::Sequenced, .isOwnerWritten = true};
	net.Field(dataId, toAll);
	net.Field(factionId, toAll);
	net.Field(statPoint, toOwner);
	net.Field(skillPoint, toOwner);
	net.Field(gold, toOwner);
	net.Field(userGold, toOwner);
	net.Field(userCash, toOwner);
	net.Field(partyId, toAll);
	net.Field(guildId, toAll);
	net.Field(respawnMapName, toAll);
	net.Field(respawnPosition, toAll);
	net.Field(isWarping, toOwner);
	net.Field(syncHasAimPosition, fromOwner);
	net.Field(syncAimPosition, fromOwnerSequenced);
	net.List(hotkeys, {.to = Receivers::Owner});
	net.List(quests, {.to = Receivers::Owner});
	net.List(storageItems, {.to = Receivers::Owner});
}

// The base class goes first, so its elements and functions come before those of the player. The
// components must exist by now, as their functions are registered with pointers to them.
void BasePlayerCharacterEntity::SetupNetwork(NetworkSetup &net)
{
	BaseCharacterEntity::SetupNetwork(net);
	AddPlayerChangeHandlers();
	RegisterPlayerFunctions(net);
	if (WorkingSets *sets = App().GetUpdateScheduler().FindWorkingSets(*this))
		sets->update.Add(survival, *survival);
}

void BasePlayerCharacterEntity::AddPlayerChangeHandlers()
{
	// The handler keeps a reference to the event, not a copy, so the event must live as long as
	// the list. Here both are members of the same entity.
	const auto forwardList = [this](auto &list, Event<ListOperation, int> &event)
	{ list.onOperation.Add(this, [&event](ListOperation operation, int index) { event(operation, index); }); };

	// Added ahead of the forwarding, so that the stats are marked as outdated before the event's
	// own listeners ask for them.
	dataId.onChange.Add(this, [this](bool, const std::int32_t &) { InvalidateStats(); });
	dataId.ForwardTo(onDataIdChange);
	factionId.ForwardTo(onFactionIdChange);
	statPoint.ForwardTo(onStatPointChange);
	skillPoint.ForwardTo(onSkillPointChange);
	gold.ForwardTo(onGoldChange);
	userGold.ForwardTo(onUserGoldChange);
	userCash.ForwardTo(onUserCashChange);
	partyId.ForwardTo(onPartyIdChange);
	// Passes each change of party on to the network transform, as this entity's `group` bond.
	onPartyIdChange.Add(this,
						[this](std::int32_t value) { NetworkTransform::SetBond(*this, &PoseBonds::group, value); });
	guildId.ForwardTo(onGuildIdChange);
	isWarping.ForwardTo(onIsWarpingChange);
	forwardList(hotkeys, onHotkeysOperation);
	forwardList(quests, onQuestsOperation);
	forwardList(storageItems, onStorageItemsOperation);
}

// The order numbers the functions on the wire: append only.
void BasePlayerCharacterEntity::RegisterPlayerFunctions(NetworkSetup &net)
{
	// The target is the component that holds the function, which need not be this entity. Server
	// functions carry the owner's requests, owner functions the server's answers.
	const auto onServer = [&](Component *target, const char *name, auto function)
	{ net.Function(*target, RunsOn::Server, name, function); };
	const auto onOwner = [&](Component *target, const char *name, auto function)
	{ net.Function(*target, RunsOn::Owner, name, function); };

	onServer(items, "NetFuncUseItem", &PlayerItems::NetFuncUseItem);
	onServer(items, "NetFuncUseSkillItem", &PlayerItems::NetFuncUseSkillItem);
	onServer(items, "NetFuncUseSkillItemWithAimPosition", &PlayerItems::NetFuncUseSkillItemWithAimPosition);
	onServer(items, "NetFuncSwapOrMergeItem", &PlayerItems::NetFuncSwapOrMergeItem);
	onServer(progression, "NetFuncAddAttribute", &PlayerProgression::NetFuncAddAttribute);
	onServer(progression, "NetFuncAddSkill", &PlayerProgression::NetFuncAddSkill);
	onServer(progression, "NetFuncAddGuildSkill", &PlayerProgression::NetFuncAddGuildSkill);
	onServer(progression, "NetFuncUseGuildSkill", &PlayerProgression::NetFuncUseGuildSkill);
	onServer(this, "NetFuncRespawn", &BasePlayerCharacterEntity::NetFuncRespawn);
	onServer(progression, "NetFuncAssignHotkey", &PlayerProgression::NetFuncAssignHotkey);
	onServer(npc, "NetFuncNpcActivate", &PlayerNpc::NetFuncNpcActivate);
	// The server raises these four through the RequestShow methods of PlayerNpc; the client does
	// not call them itself.
	onOwner(npc, "NetFuncShowNpcDialog", &PlayerNpc::NetFuncShowNpcDialog);
	onOwner(npc, "NetFuncShowNpcDialog2", &PlayerNpc::NetFuncShowNpcDialog2);
	onOwner(npc, "NetFuncShowNpcRefineItem", &PlayerNpc::NetFuncShowNpcRefineItem);
	onOwner(npc, "NetFuncShowNpcDismantleItem", &PlayerNpc::NetFuncShowNpcDismantleItem);
	onServer(npc, "NetFuncSelectNpcDialogMenu", &PlayerNpc::NetFuncSelectNpcDialogMenu);
	onServer(npc, "NetFuncBuyNpcItem", &PlayerNpc::NetFuncBuyNpcItem);
	onServer(this, "NetFuncEnterWarp", &BasePlayerCharacterEntity::NetFuncEnterWarp);
	onServer(building, "NetFuncBuild", &PlayerBuilding::NetFuncBuild);
	onServer(building, "NetFuncDestroyBuilding", &PlayerBuilding::NetFuncDestroyBuilding);
	onServer(items, "NetFuncSellItem", &PlayerItems::NetFuncSellItem);
	onServer(items, "NetFuncDismantleItem", &PlayerItems::NetFuncDismantleItem);
	onServer(items, "NetFuncRefineItem", &PlayerItems::NetFuncRefineItem);
	onServer(items, "NetFuncEnhanceSocketItem", &PlayerItems::NetFuncEnhanceSocketItem);
	onServer(items, "NetFuncRepairItem", &PlayerItems::NetFuncRepairItem);
	onServer(dealing, "NetFuncSendDealingRequest", &PlayerDealing::NetFuncSendDealingRequest);
	onOwner(dealing, "NetFuncReceiveDealingRequest", &PlayerDealing::NetFuncReceiveDealingRequest);
	onServer(dealing, "NetFuncAcceptDealingRequest", &PlayerDealing::NetFuncAcceptDealingRequest);
	onServer(dealing, "NetFuncDeclineDealingRequest", &PlayerDealing::NetFuncDeclineDealingRequest);
	onOwner(dealing, "NetFuncAcceptedDealingRequest", &PlayerDealing::NetFuncAcceptedDealingRequest);
	onServer(dealing, "NetFuncSetDealingItem", &PlayerDealing::NetFuncSetDealingItem);
	onServer(dealing, "NetFuncSetDealingGold", &PlayerDealing::NetFuncSetDealingGold);
	onServer(dealing, "NetFuncLockDealing", &PlayerDealing::NetFuncLockDealing);
	onServer(dealing, "NetFuncConfirmDealing", &PlayerDealing::NetFuncConfirmDealing);
	onServer(dealing, "NetFuncCancelDealing", &PlayerDealing::NetFuncCancelDealing);
	onOwner(dealing, "NetFuncUpdateDealingState", &PlayerDealing::NetFuncUpdateDealingState);
	onOwner(dealing, "NetFuncUpdateAnotherDealingState", &PlayerDealing::NetFuncUpdateAnotherDealingState);
	onOwner(dealing, "NetFuncUpdateDealingGold", &PlayerDealing::NetFuncUpdateDealingGold);
	onOwner(dealing, "NetFuncUpdateAnotherDealingGold", &PlayerDealing::NetFuncUpdateAnotherDealingGold);
	onOwner(dealing, "NetFuncUpdateDealingItems", &PlayerDealing::NetFuncUpdateDealingItems);
	onOwner(dealing, "NetFuncUpdateAnotherDealingItems", &PlayerDealing::NetFuncUpdateAnotherDealingItems);
	onServer(social, "NetFuncCreateParty", &PlayerSocial::NetFuncCreateParty);
	onServer(social, "NetFuncChangePartyLeader", &PlayerSocial::NetFuncChangePartyLeader);
	onServer(social, "NetFuncPartySetting", &PlayerSocial::NetFuncPartySetting);
	onServer(social, "NetFuncSendPartyInvitation", &PlayerSocial::NetFuncSendPartyInvitation);
	onOwner(social, "NetFuncReceivePartyInvitation", &PlayerSocial::NetFuncReceivePartyInvitation);
	onServer(social, "NetFuncAcceptPartyInvitation", &PlayerSocial::NetFuncAcceptPartyInvitation);
	onServer(social, "NetFuncDeclinePartyInvitation", &PlayerSocial::NetFuncDeclinePartyInvitation);
	onServer(social, "NetFuncKickFromParty", &PlayerSocial::NetFuncKickFromParty);
	onServer(social, "NetFuncLeaveParty", &PlayerSocial::NetFuncLeaveParty);
	onServer(social, "NetFuncCreateGuild", &PlayerSocial::NetFuncCreateGuild);
	onServer(social, "NetFuncChangeGuildLeader", &PlayerSocial::NetFuncChangeGuildLeader);
	onServer(social, "NetFuncSetGuildMessage", &PlayerSocial::NetFuncSetGuildMessage);
	onServer(social, "NetFuncSetGuildRole", &PlayerSocial::NetFuncSetGuildRole);
	onServer(social, "NetFuncSetGuildMemberRole", &PlayerSocial::NetFuncSetGuildMemberRole);
	onServer(social, "NetFuncSendGuildInvitation", &PlayerSocial::NetFuncSendGuildInvitation);
	onOwner(social, "NetFuncReceiveGuildInvitation", &PlayerSocial::NetFuncReceiveGuildInvitation);
	onServer(social, "NetFuncAcceptGuildInvitation", &PlayerSocial::NetFuncAcceptGuildInvitation);
	onServer(social, "NetFuncDeclineGuildInvitation", &PlayerSocial::NetFuncDeclineGuildInvitation);
	onServer(social, "NetFuncKickFromGuild", &PlayerSocial::NetFuncKickFromGuild);
	onServer(social, "NetFuncLeaveGuild", &PlayerSocial::NetFuncLeaveGuild);
	onOwner(storage, "NetFuncShowStorage", &PlayerStorage::NetFuncShowStorage);
	onServer(storage, "NetFuncMoveItemToStorage", &PlayerStorage::NetFuncMoveItemToStorage);
	onServer(storage, "NetFuncMoveItemFromStorage", &PlayerStorage::NetFuncMoveItemFromStorage);
	onServer(storage, "NetFuncSwapOrMergeStorageItem", &PlayerStorage::NetFuncSwapOrMergeStorageItem);
	onServer(storage, "NetFuncDepositGold", &PlayerStorage::NetFuncDepositGold);
	onServer(storage, "NetFuncWithdrawGold", &PlayerStorage::NetFuncWithdrawGold);
	onServer(storage, "NetFuncDepositGuildGold", &PlayerStorage::NetFuncDepositGuildGold);
	onServer(storage, "NetFuncWithdrawGuildGold", &PlayerStorage::NetFuncWithdrawGuildGold);
	onServer(storage, "NetFuncOpenStorage", &PlayerStorage::NetFuncOpenStorage);
	onServer(storage, "NetFuncCloseStorage", &PlayerStorage::NetFuncCloseStorage);
	// Stands apart from the earlier building functions because of the numbering: moving it up
	// beside NetFuncDestroyBuilding would shift every function in between, and peers with the old
	// order would call the wrong ones.
	onServer(building, "NetFuncOpenDoor", &PlayerBuilding::NetFuncOpenDoor);
	onServer(building, "NetFuncCloseDoor", &PlayerBuilding::NetFuncCloseDoor);
	onServer(building, "NetFuncTurnOnCampFire", &PlayerBuilding::NetFuncTurnOnCampFire);
	onServer(building, "NetFuncTurnOffCampFire", &PlayerBuilding::NetFuncTurnOffCampFire);
	onServer(building, "NetFuncCraftItemByWorkbench", &PlayerBuilding::NetFuncCraftItemByWorkbench);
	onServer(social, "NetFuncFindCharacters", &PlayerSocial::NetFuncFindCharacters);
	onServer(social, "NetFuncAddFriend", &PlayerSocial::NetFuncAddFriend);
	onServer(social, "NetFuncRemoveFriend", &PlayerSocial::NetFuncRemoveFriend);
	onServer(social, "NetFuncGetFriends", &PlayerSocial::NetFuncGetFriends);
	onServer(building, "NetFuncSetBuildingPassword", &PlayerBuilding::NetFuncSetBuildingPassword);
	onServer(building, "NetFuncLockBuilding", &PlayerBuilding::NetFuncLockBuilding);
	onServer(building, "NetFuncUnlockBuilding", &PlayerBuilding::NetFuncUnlockBuilding);
	// Uses the fishing component among the children, or adds one if there is none. Leaving the
	// registration out instead would give NetFuncSetRequestPosition another number on such a
	// character, so both peers must always get through this line with one function registered.
	auto *fishing = GetInChildren<Fishing_Main>(true);
	onServer(fishing ? fishing : &Self().Add<Fishing_Main>(), "NetFuncLandFish", &Fishing_Main::NetFuncLandFish);
	onServer(this, "NetFuncSetRequestPosition", &BasePlayerCharacterEntity::NetFuncSetRequestPosition);
}

}
