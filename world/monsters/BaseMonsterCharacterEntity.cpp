/*
 * Runs a monster's life on the server: stats, targets, damage records, death with rewards and
 * loot, and the corpse countdown that leads to a replacement. Damage is recorded per attacker in
 * ReceivedDamage and paid out by Killed, which then starts the corpse; EntityUpdate advances it
 * until the monster despawns. The same update keeps summons near their owner, ends wave monsters
 * at daybreak and puts unobserved monsters to sleep by disabling them. Code that gives a sleeping
 * monster something to do must therefore call WakeUp. Clients receive the summoner's id and the
 * summon type, and create the nameplate and map markers.
 */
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
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/UpdateScheduler.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "engine/physics/navigation/Navigation.h"
#include "entity/movement/NavMeshEntityMovement.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/BuildingRegistry.h"
#include "session/storage/StorageService.h"
#include "world/buildings/StorageEntity.h"
#include "world/drops/ItemDropEntity.h"
#include "world/monsters/MonsterAttackComponent.h"
#include "world/monsters/MonsterSkillComponent.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/spawning/MonsterSpawnArea.h"
#include "world/spawning/WaveSpawnArea.h"
#include "world/survival/SunEntity.h"
#include "world/survival/SurvivalCosts.h"

namespace Talvaro
{

namespace
{

// Serves both as the search radius on the navmesh and as the range of the ground search that
// follows.
constexpr float nearGroundDistance = 2.0f; // metres
constexpr float sleepDelay = 1.0f;         // seconds

// A summon's damage and kills count as its summoner's.
BaseCharacterEntity *CreditedCharacter(IGameEntity *attacker)
{
	// The result is null for an attacker that is no character and for a summon whose summoner is
	// gone, so callers have to check it. Only one step is taken: the summon of a summon counts for
	// the monster that summoned it.
	BaseCharacterEntity *character = AsCharacter(attacker);
	const auto *monster = character ? character->Type().Cast<BaseMonsterCharacterEntity>(character) : nullptr;
	return monster && monster->IsSummoned() ? monster->Summoner() : character;
}
}

void WeaponEffectiveness::Describe(ClassInfo<WeaponEffectiveness> &c)
{
	c.Fields<&WeaponEffectiveness::weaponType, &WeaponEffectiveness::damageEffectiveness>();
}

void BaseMonsterCharacterEntity::Describe(ClassInfo<BaseMonsterCharacterEntity> &c)
{
	c.Base<BaseCharacterEntity>();
	c.Fields<&BaseMonsterCharacterEntity::monsterCharacter, &BaseMonsterCharacterEntity::characterTitle,
			 &BaseMonsterCharacterEntity::characterTitles, &BaseMonsterCharacterEntity::destroyDelay,
			 &BaseMonsterCharacterEntity::destroyRespawnDelay, &BaseMonsterCharacterEntity::weaponEffectivenesses,
			 &BaseMonsterCharacterEntity::onMonsterDestroy>();
}

void MonsterCharacterEntity::Describe(ClassInfo<MonsterCharacterEntity> &c)
{
	c.Base<BaseMonsterCharacterEntity>();
}

void MonsterCharacterEntity2D::Describe(ClassInfo<MonsterCharacterEntity2D> &c)
{
	c.Base<BaseMonsterCharacterEntity>();
}

std::string BaseMonsterCharacterEntity::Title() const
{
	// The entity's own title wins over the asset's, and a placeholder stands in when both are
	// empty.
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

bool BaseMonsterCharacterEntity::IsFish() const
{
	return monsterCharacter && monsterCharacter->isfish;
}

bool BaseMonsterCharacterEntity::IsWaveMonster() const
{
	return monsterCharacter && monsterCharacter->iswaveMonster;
}

float BaseMonsterCharacterEntity::GetMoveSpeed() const
{
	return isWandering && monsterCharacter ? monsterCharacter->wanderMoveSpeed : BaseCharacterEntity::GetMoveSpeed();
}

BaseCharacterEntity *BaseMonsterCharacterEntity::Summoner() const
{
	// Clients know the summoner by its synced id alone, and it may not have been found yet. A
	// failed search stores nothing lasting, so the next call tries again.
	if (!summoner && summonerObjectId.Value() && Manager())
		summoner = Manager()->Find<BaseCharacterEntity>(summonerObjectId);
	return summoner;
}

// --- Server

void BaseMonsterCharacterEntity::SetSpawnArea(MonsterSpawnArea &area, Vector3 position)
{
	spawnArea = &area;
	SetSpawnPosition(position);
}

void BaseMonsterCharacterEntity::SetSpawnArea2(WaveSpawnArea &area, Vector3 position)
{
	waveSpawnArea = &area;
	SetSpawnPosition(position);
}

void BaseMonsterCharacterEntity::SetSpawnPosition(Vector3 position)
{
	// The wide search visits the whole navmesh, and is rarely needed.
	const bool isOnNavMesh =
		Get<NavMeshEntityMovement>() && App().Get<Navigation>().NearestPoint(position, nearGroundDistance);
	spawnPosition =
		FindGroundedPosition(position, isOnNavMesh ? nearGroundDistance : GameArea::GROUND_DETECTION_DISTANCE);
}

MonsterSpawnArea *BaseMonsterCharacterEntity::SpawnArea() const
{
	return spawnArea;
}

WaveSpawnArea *BaseMonsterCharacterEntity::WaveArea() const
{
	return waveSpawnArea;
}

void BaseMonsterCharacterEntity::InitStats()
{
	if (!IsServer())
		return;
	// A level that was set before, by Summon for example, is kept. It has to be settled before the
	// caches are read, since the maxima go with the level.
	if (Level() <= 0 && monsterCharacter)
		SetLevel(monsterCharacter->defaultLevel);
	const CharacterDataCache &cache = Caches();
	SetCurrentHp(cache.MaxHp);
	SetCurrentMp(cache.MaxMp);
	SetCurrentPirodo(cache.MaxPirodo);
	SetCurrentFood(cache.MaxFood);
	SetCurrentWater(cache.MaxWater);
	// Without this, Killed would take the next death for one already handled and give nothing for
	// it.
	isDeathHandled = false;
}

void BaseMonsterCharacterEntity::SetAttackTarget(IDamageableEntity *target)
{
	if (!target || target->Entity() == this || target->IsDead() || !target->CanReceiveDamageFrom(this))
		return;
	// A living target is kept, so a monster under attack from two sides stays with the first
	// attacker until that one dies or is dropped.
	if (const auto *current = TryGetTargetEntity<DamageableEntity>(); !current || current->IsDead())
		SetTargetEntity(target->Entity());
}

void BaseMonsterCharacterEntity::Summon(ICharacterEntity &newSummoner, SummonType type, std::int16_t summonLevel)
{
	summoner = AsCharacter(&newSummoner);
	summonerObjectId = newSummoner.GetObjectId();
	summonType = type;
	// What a wave monster summons joins the same wave, and so goes for the same character's
	// buildings.
	if (const auto *monster = dynamic_cast<BaseMonsterCharacterEntity *>(Summoner()))
		waveTargetId = monster->waveTargetId;
	// The level precedes InitStats, which would otherwise apply the asset's default level to a
	// fresh summon and fill its stats accordingly.
	SetLevel(summonLevel);
	WakeUp();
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
	// Each ally within visual range is told once and decides for itself in NotifyEnemySpotted,
	// which doesn't pass the news on.
	for (BaseCharacterEntity *other : FindCharacters<BaseCharacterEntity>(monsterCharacter->visualRange))
		if (IsCharacterWhichLookingFor(other, {.findForAlive = true, .findForAlly = true}))
			other->NotifyEnemySpotted(this, enemy);
}

void BaseMonsterCharacterEntity::NotifyEnemySpotted(BaseCharacterEntity *ally, BaseCharacterEntity *enemy)
{
	// A monster that doesn't assist still helps its own summoner. For a wild one Summoner() is
	// null, hence the check of ally: two nulls would count as a match.
	const bool assists = monsterCharacter && monsterCharacter->characteristic == MonsterCharacteristic::Assist;
	if (assists || (ally && ally == Summoner()))
		SetAttackTarget(enemy);
}

bool BaseMonsterCharacterEntity::CanReceiveDamageFrom(IGameEntity *attacker)
{
	if (!BaseCharacterEntity::CanReceiveDamageFrom(attacker))
		return false;
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// Only creatures with an owning building are restricted further. Wild ones are settled by the
	// base class.
	if (ownerBuildingID.empty() || !session)
		return true;
	// A player's summon is judged by the player's access to the pen. Other monsters, and attackers
	// that resolve to no character, are refused.
	const auto *player = dynamic_cast<BasePlayerCharacterEntity *>(CreditedCharacter(attacker));
	return player && session->Storages().CanAccessStorage(*player, {StorageType::Building, ownerBuildingID});
}

void BaseMonsterCharacterEntity::ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage)
{
	// The hit is recorded before the base class runs, so that a reward paid out for this blow
	// includes it. The base class still gets the real attacker, not the credited one, so the
	// monster can turn on the summon that hit it.
	if (BaseCharacterEntity *character = CreditedCharacter(attacker))
	{
		RecordDamage(receivedDamageRecords, *character, damage, App().clock.UnscaledTime());
		PayFightingCost(*character, damage);
	}
	BaseCharacterEntity::ReceivedDamage(attacker, type, damage);
}

void BaseMonsterCharacterEntity::Killed(IGameEntity *lastAttacker)
{
	BaseCharacterEntity::Killed(lastAttacker);
	SetTargetEntity(nullptr);
	// The exchange comes last, so the flag is set only for deaths that go on to pay out. A second
	// call in the same life finds it set and returns, as does one after VanishAtDaybreak.
	if (IsSummoned() || !monsterCharacter || std::exchange(isDeathHandled, true))
		return;

	const Reward reward = CurrentGameplayRule()->MakeMonsterReward(*monsterCharacter);
	// Moving the records out leaves an empty list, so damage from this life can't earn a share of
	// the next. DistributeReward returns those who may pick up the drops.
	DropLoot(DistributeReward(std::exchange(receivedDamageRecords, {}), reward, MaxHp()));
	if (auto *killer = dynamic_cast<BasePlayerCharacterEntity *>(CreditedCharacter(lastAttacker)))
		killer->OnKillMonster(*this);
	if (ownerBuildingID.empty())
		return DestroyAndRespawn();
	// A penned creature bypasses DestroyAndRespawn: its corpse stays for a fixed time and no
	// replacement is ordered. The building is told of the loss instead.
	corpse.Begin(PennedDestroyDelay, useLootBag);
	ReportDeathToPen();
}

void BaseMonsterCharacterEntity::Respawn()
{
	if (!IsServer() || !IsDead())
		return;
	BaseCharacterEntity::Respawn();
	isDeathHandled = false;
	// A countdown left running would despawn the revived monster.
	corpse.Cancel();
	ClearLootBag();
	StopMove();
	Teleport(spawnPosition);
}

void BaseMonsterCharacterEntity::DestroyAndRespawn()
{
	if (!IsServer() || corpse.Exists())
		return;
	// The corpse counts down in EntityUpdate, which a sleeping monster doesn't get.
	WakeUp();
	// Loot is taken into account only for a real death; this can also be called for a living
	// monster, and a tower never keeps its corpse for a bag.
	corpse.Begin(destroyDelay, IsDead() && useLootBag && !isTower);
	const float delay = destroyDelay + destroyRespawnDelay;
	// The area takes precedence over the scene. A monster with neither gets no replacement, and a
	// wave area isn't asked, so wave monsters don't come back this way. With delays of 2 and 5
	// seconds the replacement is due 7 seconds after death.
	if (spawnArea && Self().Template())
		corpse.SetReplacement(spawnArea->Spawn(Self().Template()->Get<IMonsterCharacterEntity>(), delay));
	else if (GetNetworkIdentity().IsSceneObject())
		corpse.SetReplacement(RespawnSceneObject(this, delay, spawnPosition, [this] { InitStats(); }));
}

void BaseMonsterCharacterEntity::DropLoot(const std::vector<ObjectId> &looters)
{
	std::vector<Shared<CharacterItem>> bag;
	// Killed has already made sure that there is an asset.
	for (const ItemDrop &drop : monsterCharacter->GetRandomItems())
	{
		if (useLootBag)
			bag.push_back(CharacterItem::Create(*drop.item, 1, drop.amount));
		else
			OnRandomDropItem(*drop.item, drop.amount, looters);
	}
	// Also runs when the drops went to the ground; the bag is then set to an empty list.
	SetLootBag(std::move(bag));
}

// A drop is a single stack: what exceeds it is lost.
void BaseMonsterCharacterEntity::OnRandomDropItem(BaseItem &item, std::int16_t amount,
												  const std::vector<ObjectId> &looters)
{
	ItemDropEntity::DropItem(*this, CharacterItem::Create(item, 1, std::min(amount, item.MaxStack())), looters);
}

void BaseMonsterCharacterEntity::ReportDeathToPen()
{
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (auto *pen = session ? session->Buildings().TryGetBuildingEntity<StorageEntity>(ownerBuildingID) : nullptr)
		pen->OnKeptCreatureDied();
}

float BaseMonsterCharacterEntity::GetDamageEffectiveness(BaseCharacterEntity *attacker, const CharacterItem *weapon)
{
	// Monsters and other attackers that aren't players do full damage whatever the table says.
	if (weaponEffectivenesses.empty() || !dynamic_cast<IPlayerCharacterEntity *>(attacker))
		return 1.0f;
	// A hit without a weapon counts as a type without an entry. Of two entries for a type, the later one holds.
	const IWeaponItem *weaponItem = weapon ? weapon->GetWeaponItem() : nullptr;
	bool hasEntries = false;
	float factor = 0.0f;
	for (const WeaponEffectiveness &entry : weaponEffectivenesses)
	{
		// An entry without a type or with a factor of 0 or less is ignored, so a table of nothing
		// but such entries acts like an empty one and gives 1. With one entry of 1.5 for a type,
		// that type deals 1.5 times the damage and the others deal 0.
		if (!entry.weaponType || entry.damageEffectiveness <= 0.0f)
			continue;
		hasEntries = true;
		if (weaponItem && weaponItem->GetWeaponType() == entry.weaponType)
			factor = entry.damageEffectiveness;
	}
	return hasEntries ? factor : 1.0f;
}

void BaseMonsterCharacterEntity::OnAttacked(BaseCharacterEntity &attacker)
{
	// A tower guards against wild monsters. A player's stray blow doesn't turn it on them.
	if (!isTower || IsEnemy(attacker))
		SetAttackTarget(&attacker);
}

// --- Lifecycle

void BaseMonsterCharacterEntity::OnLoaded(const Json &json, Loader &loader)
{
	if (!monsterCharacter)
		loader.ReportProblem(json, "no monsterCharacter: it has no hit points and lies dead");
}

void BaseMonsterCharacterEntity::InitialRequiredComponents()
{
	// Before the base class, which would add the plain ones.
	GetOrAdd<MonsterAttackComponent>();
	// Added ahead of the base call for the same reason as the attack component.
	GetOrAdd<MonsterSkillComponent>();
	BaseCharacterEntity::InitialRequiredComponents();
	movementSecure = MovementSecure::ServerAuthoritative;
	// A tower stands still, so it may lack a movement component.
	if (!Movement() && !isTower)
		LogError("[{}] Did not setup entity movement component to this entity.", Self().Name());
}

void BaseMonsterCharacterEntity::EntityAwake()
{
	BaseCharacterEntity::EntityAwake();
	// A sleeping monster is disabled and would neither react to the hit nor let the buff run out,
	// so both events wake it.
	onCurrentHpChange.Add(this, [this](int) { WakeUp(); });
	onApplyBuff.Add(this, [this](int, BuffType, std::int16_t) { WakeUp(); });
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
	// On clients Summoner() searches by this id, and IsSummoned() reads the type synced below.
	net.Field(summonerObjectId, {.channel = Channel::Reliable});
	net.Field(summonType, {.channel = Channel::Reliable});
	net.Field(isInWoori, {.channel = Channel::Reliable});
}

void BaseMonsterCharacterEntity::SetupNetwork(NetworkSetup &net)
{
	BaseCharacterEntity::SetupNetwork(net);
	net.EveryoneFunction("NetFuncOnMonsterDestroy", &BaseMonsterCharacterEntity::NetFuncOnMonsterDestroy);
	// Only here, not again at the first frame, which would heal a pet whose saved hp were restored in between.
	InitStats();
	// Areas pass their position along with themselves; one placed by other means respawns where it
	// stands now.
	if (!spawnArea && !waveSpawnArea)
		spawnPosition = Position();
	if (WorkingSets *sets = App().GetUpdateScheduler().FindWorkingSets(*this))
		sets->update.Add(monsterCharacter, summonType.Value(), hasMarkers, waveSpawnArea, corpse, unobservedTime);
}

void BaseMonsterCharacterEntity::EntityUpdate()
{
	BaseCharacterEntity::EntityUpdate();
	// A host is server and client at once, and skips the markers of monsters that nobody observes
	// yet. Being checked on each update, they are made as soon as an observer appears.
	if (!hasMarkers && IsClient() && (!IsServer() || GetNetworkIdentity().ObserverCount() > 0))
		CreateMarkers();
	if (IsServer())
		UpdateOnServer();
}

void BaseMonsterCharacterEntity::UpdateOnServer()
{
	if (IsSummoned())
		StayNearSummoner();
	// The check for death keeps this from starting over: the first daybreak sets the hit points to
	// 0.
	if (IsWaveMonster() && !IsDead())
		VanishAtDaybreak();
	if (corpse.Update(*this))
		CallEveryone(&BaseMonsterCharacterEntity::NetFuncOnMonsterDestroy);

	// Comes last, so the summoner, the sun and the corpse have been dealt with before the monster
	// may be disabled.
	if (GetNetworkIdentity().ObserverCount() > 0)
		unobservedTime = 0.0f;
	else if ((unobservedTime += UnscaledDeltaTime()) >= sleepDelay)
	{
		// A restless monster is asked again only after another full second without observers,
		// which spares it the checks of IsAtRest on most updates.
		unobservedTime = 0.0f;
		if (!IsAtRest())
			return;
		// Sleep ends any pursuit, so on waking the monster doesn't resume an outdated chase.
		SetTargetEntity(nullptr);
		SetEnabled(false);
	}
}

// Not a kill: no rewards, no drops and no replacement.
void BaseMonsterCharacterEntity::VanishAtDaybreak()
{
	const SunEntity *sun = SunEntity::Find(App());
	if (!sun || !sun->isDay)
		return;
	// Set before the hit points drop, so that a call of Killed caused by that finds the death
	// handled and pays nothing.
	isDeathHandled = true;
	SetCurrentHp(0);
	SetTargetEntity(nullptr);
	corpse.Begin(destroyDelay, false);
}

// Whether updates would change nothing about it.
bool BaseMonsterCharacterEntity::IsAtRest()
{
	// A summon has to keep following its owner and a wave monster has to notice the daybreak, so
	// neither may sleep. A corpse needs updates to disappear, and running buffs, skills and
	// summons need them to go on.
	if (!GetNetworkIdentity().IsSpawned() || !CanDoActions() || corpse.Exists() || IsSummoned() || IsWaveMonster() ||
		IsRecaching() || !Buffs().IsEmpty() || !SkillUsages().IsEmpty() || !Summons().IsEmpty())
		return false;
	// One caught in mid-air or in another such state would be frozen there.
	if (Movement() && Is3D() && GetMovementState() != MovementState::IsGrounded)
		return false;
	BaseGameplayRule &rule = *CurrentGameplayRule();
	// Missing points count only if the rule restores some of them: a hurt monster with a recovery
	// rate of 0 may sleep, since waiting wouldn't heal it.
	const bool isRecovering = (CurrentHp() < MaxHp() && rule.GetRecoveryHpPerSeconds(*this) > 0.0f) ||
							  (CurrentMp() < MaxMp() && rule.GetRecoveryMpPerSeconds(*this) > 0.0f);
	// A tower may sleep even while it is recovering; its recovery then pauses until it wakes.
	return isTower || !isRecovering;
}

void BaseMonsterCharacterEntity::WakeUp()
{
	// Gives the monster a full second awake before the next check for rest.
	unobservedTime = 0.0f;
	SetEnabled(true);
}

void BaseMonsterCharacterEntity::OnObserved()
{
	WakeUp();
}

// The nameplate and the minimap markers. A dedicated server needs neither.
void BaseMonsterCharacterEntity::CreateMarkers()
{
	// Makes this happen once per entity, as EntityUpdate asks for it as long as the flag is unset.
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
	// A summon doesn't outlive its owner's presence in the world. A dead owner still counts as
	// present: the summon stays, but isn't teleported until both are alive.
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
