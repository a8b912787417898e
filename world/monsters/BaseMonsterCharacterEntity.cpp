#include "world/monsters/BaseMonsterCharacterEntity.h"

#include <algorithm>
#include <utility>

#include "character/stats/CharacterDataCache.h"
#include "core/actors/MonsterCharacter.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/IItem.h"
#include "core/items/WeaponType.h"
#include "core/language/LanguageManager.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "world/drops/ItemDropEntity.h"
#include "world/monsters/MonsterAttackComponent.h"
#include "world/monsters/MonsterSkillComponent.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/spawning/MonsterSpawnArea.h"

namespace Talvaro
{

namespace
{

constexpr float SpawnGroundDistance = 512.0f; // metres

// A summon's damage and kills count as its summoner's.
BaseCharacterEntity *CreditedCharacter(IGameEntity *attacker)
{
	BaseCharacterEntity *character = AsCharacter(attacker);
	const auto *monster = character ? character->Type().Cast<BaseMonsterCharacterEntity>(character) : nullptr;
	return monster && monster->IsSummoned() ? monster->Summoner() : character;
}

void PaySurvivalCost(BaseCharacterEntity &attacker, int damage)
{
	const int effort = static_cast<int>(damage * 0.05);
	attacker.SetCurrentMp(std::max(SaturatingAdd(attacker.CurrentMp(), -effort), 0));
	attacker.SetCurrentFood(std::max(SaturatingAdd(attacker.CurrentFood(), -effort), 0));
	attacker.SetCurrentWater(std::max(SaturatingAdd(attacker.CurrentWater(), -static_cast<int>(damage * 0.01)), 0));
	attacker.SetCurrentPirodo(std::min(SaturatingAdd(attacker.CurrentPirodo(), effort), attacker.MaxPirodo()));
}

}

void WeaponEffectiveness::Describe(ClassInfo<WeaponEffectiveness> &c)
{
	c.Field("weaponType", &WeaponEffectiveness::weaponType);
	c.Field("damageEffectiveness", &WeaponEffectiveness::damageEffectiveness);
}

void BaseMonsterCharacterEntity::Describe(ClassInfo<BaseMonsterCharacterEntity> &c)
{
	c.Base<BaseCharacterEntity>();
	c.Field("monsterCharacter", &BaseMonsterCharacterEntity::monsterCharacter);
	c.Field("characterTitle", &BaseMonsterCharacterEntity::characterTitle);
	c.Field("characterTitles", &BaseMonsterCharacterEntity::characterTitles);
	c.Field("destroyDelay", &BaseMonsterCharacterEntity::destroyDelay);
	c.Field("destroyRespawnDelay", &BaseMonsterCharacterEntity::destroyRespawnDelay);
	c.Field("weaponEffectivenesses", &BaseMonsterCharacterEntity::weaponEffectivenesses);
	c.Event("onMonsterDestroy", &BaseMonsterCharacterEntity::onMonsterDestroy);
}

void MonsterCharacterEntity::Describe(ClassInfo<MonsterCharacterEntity> &c)
{
	c.Base<BaseMonsterCharacterEntity>();
}

std::string BaseMonsterCharacterEntity::Title() const
{
	std::string title = CharacterTitle();
	if (title.empty() && monsterCharacter)
		title = monsterCharacter->Title();
	return title.empty() ? LanguageManager::GetUnknowTitle() : title;
}

std::string BaseMonsterCharacterEntity::CharacterTitle() const
{
	return Language::GetText(characterTitles, characterTitle);
}

std::int32_t BaseMonsterCharacterEntity::DataId() const
{
	return monsterCharacter ? monsterCharacter->DataId() : 0;
}

float BaseMonsterCharacterEntity::GetMoveSpeed() const
{
	return isWandering && monsterCharacter ? monsterCharacter->wanderMoveSpeed : BaseCharacterEntity::GetMoveSpeed();
}

BaseCharacterEntity *BaseMonsterCharacterEntity::Summoner() const
{
	if (!summoner && summonerObjectId.Value() && Manager())
		summoner = Manager()->Find<BaseCharacterEntity>(summonerObjectId);
	return summoner;
}

// --- Server

void BaseMonsterCharacterEntity::SetSpawnArea(MonsterSpawnArea &area, Vector3 position)
{
	spawnArea = &area;
	spawnPosition = FindGroundedPosition(position, SpawnGroundDistance);
}

void BaseMonsterCharacterEntity::InitStats()
{
	if (!IsServer())
		return;
	if (Level() <= 0 && monsterCharacter)
		SetLevel(monsterCharacter->defaultLevel);
	const CharacterDataCache &cache = Caches();
	SetCurrentHp(cache.MaxHp);
	SetCurrentMp(cache.MaxMp);
	SetCurrentPirodo(cache.MaxPirodo);
	SetCurrentFood(cache.MaxFood);
	SetCurrentWater(cache.MaxWater);
	isDeathHandled = isWaitingForLooters = false;
}

void BaseMonsterCharacterEntity::SetAttackTarget(IDamageableEntity *target)
{
	if (!target || target->Entity() == this || target->IsDead() || !target->CanReceiveDamageFrom(this))
		return;
	if (const auto *current = TryGetTargetEntity<DamageableEntity>(); !current || current->IsDead())
		SetTargetEntity(target->Entity());
}

void BaseMonsterCharacterEntity::Summon(ICharacterEntity &newSummoner, SummonType type, std::int16_t summonLevel)
{
	summoner = AsCharacter(&newSummoner);
	summonerObjectId = newSummoner.GetObjectId();
	summonType = type;
	SetLevel(summonLevel);
	InitStats();
}

void BaseMonsterCharacterEntity::UnSummon()
{
	NetworkDestroy();
}

void BaseMonsterCharacterEntity::NotifyEnemySpottedToAllies(BaseCharacterEntity *enemy)
{
	BaseCharacterEntity::NotifyEnemySpottedToAllies(enemy);
	if (!enemy || !monsterCharacter || monsterCharacter->characteristic != MonsterCharacteristic::Assist)
		return;
	for (BaseCharacterEntity *other : FindCharacters<BaseCharacterEntity>(monsterCharacter->visualRange))
		if (IsCharacterWhichLookingFor(other, {.findForAlive = true, .findForAlly = true}))
			other->NotifyEnemySpotted(this, enemy);
}

void BaseMonsterCharacterEntity::NotifyEnemySpotted(BaseCharacterEntity *ally, BaseCharacterEntity *enemy)
{
	const bool assists = monsterCharacter && monsterCharacter->characteristic == MonsterCharacteristic::Assist;
	if (assists || (ally && ally == Summoner()))
		SetAttackTarget(enemy);
}

void BaseMonsterCharacterEntity::ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage)
{
	if (BaseCharacterEntity *character = CreditedCharacter(attacker))
	{
		RecordDamage(receivedDamageRecords, *character, damage, App().clock.UnscaledTime());
		PaySurvivalCost(*character, damage);
	}
	BaseCharacterEntity::ReceivedDamage(attacker, type, damage);
}

void BaseMonsterCharacterEntity::Killed(IGameEntity *lastAttacker)
{
	BaseCharacterEntity::Killed(lastAttacker);
	if (IsSummoned() || !monsterCharacter || std::exchange(isDeathHandled, true))
		return;

	const Reward reward = CurrentGameplayRule()->MakeMonsterReward(*monsterCharacter);
	DropLoot(DistributeReward(std::exchange(receivedDamageRecords, {}), reward, MaxHp()));
	if (auto *killer = dynamic_cast<BasePlayerCharacterEntity *>(CreditedCharacter(lastAttacker)))
		killer->OnKillMonster(*this);
	isWaitingForLooters = useLootBag && !isTower;
	DestroyAndRespawn();
}

void BaseMonsterCharacterEntity::Respawn()
{
	if (!IsServer() || !IsDead())
		return;
	BaseCharacterEntity::Respawn();
	isDeathHandled = isWaitingForLooters = false;
	StopMove();
	Teleport(spawnPosition);
}

void BaseMonsterCharacterEntity::DestroyAndRespawn()
{
	if (!IsServer())
		return;
	const float delay = destroyDelay + destroyRespawnDelay;
	if (spawnArea && Self().Template())
		spawnArea->Spawn(Self().Template()->Get<IMonsterCharacterEntity>(), delay);
	else if (GetNetworkIdentity().IsSceneObject())
		RespawnSceneObject(this, delay);
	NetworkDestroy(destroyDelay);
}

// Static, so that the peer owns it: the monster's own routines end when it despawns.
Routine BaseMonsterCharacterEntity::RespawnSceneObject(Ref<BaseMonsterCharacterEntity> monster, double delay)
{
	co_await RealSeconds{delay};
	// The despawn runs on game time, which may be slower.
	while (monster && monster->GetNetworkIdentity().IsSpawned())
		co_await NextFrame{};
	if (!monster || !monster->IsServer())
		co_return;

	monster->ClearLootBag();
	monster->InitStats();
	const float yaw = monster->Is3D() ? static_cast<float>(monster->App().random.Range(0, 360)) : 0.0f;
	monster->Manager()->SpawnSceneObject(monster->GetObjectId(), monster->spawnPosition, FromEuler({0.0f, yaw, 0.0f}));
}

void BaseMonsterCharacterEntity::DropLoot(const std::vector<ObjectId> &looters)
{
	std::vector<Shared<CharacterItem>> bag;
	for (const ItemDrop &drop : monsterCharacter->GetRandomItems())
	{
		if (useLootBag)
			bag.push_back(CharacterItem::Create(*drop.item, 1, drop.amount));
		else
			ItemDropEntity::DropItem(
				*this, CharacterItem::Create(*drop.item, 1, std::min(drop.amount, drop.item->MaxStack())), looters);
	}
	SetLootBag(std::move(bag));
}

int BaseMonsterCharacterEntity::GetDamageEffectiveness(BaseCharacterEntity *attacker, const CharacterItem *weapon)
{
	if (weaponEffectivenesses.empty() || !dynamic_cast<IPlayerCharacterEntity *>(attacker))
		return 1;
	// A hit without a weapon counts as a type without an entry. Of two entries for a type, the later one holds.
	const IWeaponItem *weaponItem = weapon ? weapon->GetWeaponItem() : nullptr;
	bool hasEntries = false;
	int factor = 0;
	for (const WeaponEffectiveness &entry : weaponEffectivenesses)
	{
		if (!entry.weaponType || entry.damageEffectiveness <= 0.0f)
			continue;
		hasEntries = true;
		if (weaponItem && weaponItem->GetWeaponType() == entry.weaponType)
			factor = static_cast<int>(entry.damageEffectiveness);
	}
	return hasEntries ? factor : 1;
}

void BaseMonsterCharacterEntity::OnAttacked(BaseCharacterEntity &attacker)
{
	if (!isInWoori || !attacker.isTower)
		SetAttackTarget(&attacker);
}

// --- Lifecycle

void BaseMonsterCharacterEntity::InitialRequiredComponents()
{
	// Before the base class, which would add the plain ones.
	GetOrAdd<MonsterAttackComponent>();
	GetOrAdd<MonsterSkillComponent>();
	BaseCharacterEntity::InitialRequiredComponents();
	movementSecure = MovementSecure::ServerAuthoritative;
	if (!Movement() && !isTower)
		LogError("[{}] Did not setup entity movement component to this entity.", Self().Name());
}

void BaseMonsterCharacterEntity::EntityAwake()
{
	BaseCharacterEntity::EntityAwake();
	if (const GameInstance *game = CurrentGameInstance())
	{
		Self().SetTag(game->monsterTag);
		// A monster that is placed in a scene may be the only reference to its asset.
		GameInstance::AddCharacters({monsterCharacter});
	}
}

void BaseMonsterCharacterEntity::SetupNetElements(NetworkSetup &net)
{
	BaseCharacterEntity::SetupNetElements(net);
	net.Field(summonerObjectId, {.channel = Channel::Reliable});
	net.Field(summonType, {.channel = Channel::Reliable});
}

void BaseMonsterCharacterEntity::SetupNetwork(NetworkSetup &net)
{
	BaseCharacterEntity::SetupNetwork(net);
	net.EveryoneFunction("NetFuncOnMonsterDestroy", &BaseMonsterCharacterEntity::NetFuncOnMonsterDestroy);
	// Only here, not again at the first frame, which would heal a pet whose saved hp were restored in between.
	InitStats();
	if (!spawnArea)
		spawnPosition = Position();
}

void BaseMonsterCharacterEntity::EntityUpdate()
{
	BaseCharacterEntity::EntityUpdate();
	if (!hasMarkers && IsClient())
		CreateMarkers();
	if (IsSummoned() && IsServer())
		StayNearSummoner();
	if (isWaitingForLooters && LootBag().IsEmpty())
	{
		isWaitingForLooters = false;
		CallEveryone(&BaseMonsterCharacterEntity::NetFuncOnMonsterDestroy);
		NetworkDestroy(EmptyLootBagDestroyDelay);
	}
}

// The nameplate and the minimap markers. A dedicated server needs neither.
void BaseMonsterCharacterEntity::CreateMarkers()
{
	hasMarkers = true;
	const GameInstance &game = *CurrentGameInstance();
	SceneObject &anchor = MiniMapUITransform();
	for (SceneObject *prefab : game.monsterCharacterMiniMapObjects)
		if (prefab)
			Instantiate(*prefab, {.parent = &anchor, .position = anchor.Position(), .rotation = anchor.Rotation()});
	InstantiateUI(game.monsterCharacterUI);
}

void BaseMonsterCharacterEntity::StayNearSummoner()
{
	const BaseCharacterEntity *owner = Summoner();
	if (!owner)
		UnSummon();
	else if (!owner->IsDead() && !IsDead() &&
			 Distance(Position(), owner->Position()) > CurrentGameInstance()->maxFollowSummonerDistance)
		Teleport(owner->GetSummonPosition());
}

void BaseMonsterCharacterEntity::NetFuncOnMonsterDestroy()
{
	onMonsterDestroy();
}

}
