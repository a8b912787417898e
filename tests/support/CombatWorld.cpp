/*
 * Sets up a small, repeatable combat world for tests from JSON game data held in memory. The
 * constructor passes its settings through a helper that registers the classes, adds the default
 * files and supplies a function that builds a peer's game instance and session. The methods then
 * put heroes, monsters, items, skills and damage into the host's world. Several of them go through
 * singletons, so the constructor, Join and Leave each end by making the host's application
 * current. Messages received by a session pile up there until the test takes them.
 */
#include "tests/support/CombatWorld.h"

#include <algorithm>
#include <utility>

#include "apps/all_classes/AllClasses.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "core/rules/DefaultGameplayRule.h"
#include "core/util/GenericUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/physics/navigation/Navigation.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/PlayerRegistry.h"

namespace Talvaro
{

namespace
{

// Takes chance and the passing of time out of the numbers.
class CertainHitsRule : public DefaultGameplayRule
{
public:
	// The described name is what Rule.json gives as its "class", and GameInstance.json in turn
	// points to that file as its gameplay rule.
	static void Describe(ClassInfo<CertainHitsRule> &c) { c.Base<DefaultGameplayRule>(); }

	float GetHitChance(ICharacterEntity &, ICharacterEntity &) override { return 1.0f; }
	// Negative rather than zero, so that even a roll of exactly 0 stays above the chance,
	// whichever way the comparison treats equality.
	float GetCriticalChance(ICharacterEntity &, ICharacterEntity &) override { return -1.0f; }
	float GetBlockChance(ICharacterEntity &, ICharacterEntity &) override { return -1.0f; }
	// An interval far longer than a test steps through, so periodic recovery does not disturb the
	// amounts a test checks.
	float GetRecoveryUpdateDuration() override { return 1e9f; }
};

// A session without saves or joining rules: the test spawns the characters.
class ArenaSession : public BaseGameNetworkManager
{
public:
	static void Describe(ClassInfo<ArenaSession> &c) { c.Base<BaseGameNetworkManager>(); }

	// Does nothing, so a character stays where it is even when game code asks for a warp. The
	// other warp and the save below are dropped in the same way.
	void WarpCharacterToInstance(BasePlayerCharacterEntity &, const std::string &, Vector3) override {}
	bool IsInstanceMap() const override { return false; }
	void SaveCharacters(const std::vector<BasePlayerCharacterEntity *> &) override {}

	// Kept in order of arrival. The callback set in ArenaSettings appends to it and TakeMessages
	// empties it.
	std::vector<GameMessage> messages;

protected:
	void WarpToMap(BasePlayerCharacterEntity &, const std::string &, Vector3) override {}
	// Undoes the registration made in AddHero. The character leaves the registry before the base
	// class does its own disconnect work, so that work no longer finds it there.
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		PlayerCharacters().UnregisterPlayerCharacter(connection);
		BaseGameNetworkManager::OnPeerDisconnected(connection, info);
	}
};

// Pairs of file name and JSON text. Entries refer to each other by file name without the
// extension, so a rename must be followed through every reference. Damage, experience and gold
// have equal minimum and maximum, which leaves nothing to roll: a wolf is set to 40 experience and
// 10 gold. The ground box is centred at y -1 and 2 high, so its top is at y 0; the capsules are
// centred at 0.9 and 1.8 high, so a character placed at y 0 stands exactly on it.
const TestPeer::Files arenaGame = {
	{"GameInstance.json", R"({"GameInstance": {"gameplayRule": "Rule", "defaultDamageElement": "Blunt",
		"expTree": [100, 100, 100], "itemDropEntityPrefab": "ItemDrop", "defaultControllerPrefab": "NoController",
		"characterLayer": 8, "itemDropLayer": 9, "buildingLayer": 10, "harvestableLayer": 11}})"},
	{"Rule.json", R"({"class": "CertainHitsRule"})"},
	{"NoController.json", "{}"},
	{"ArenaMap.json", R"({"class": "MapInfo", "scene": "Arena", "pvpMode": "Pvp", "deadY": -50})"},
	{"scenes/Arena.json",
	 R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}}}})"},
	{"Blunt.json", R"({"class": "DamageElement", "maxResistanceAmount": 1})"},
	{"Fire.json", R"({"class": "DamageElement", "maxResistanceAmount": 1})"},

	// Weapons deal 10, the greatsword 20.
	{"Blades.json", R"({"class": "WeaponType", "damageInfo": {"hitDistance": 2, "hitFov": 90}})"},
	{"Rifles.json", R"({"class": "WeaponType", "requireAmmoType": "Bullets",
		"damageInfo": {"damageType": "Raycast", "missileDistance": 30, "missileSpeed": 100}})"},
	{"Bullets.json", R"({"class": "AmmoType"})"},
	{"Sword.json", R"({"class": "WeaponItem", "weaponType": "Blades",
		"damageAmount": {"amount": {"baseAmount": {"min": 10, "max": 10}}}})"},
	{"Dagger.json", R"({"class": "WeaponItem", "weaponType": "Blades", "equipType": "OneHandCanDual",
		"damageAmount": {"amount": {"baseAmount": {"min": 10, "max": 10}}}})"},
	{"Greatsword.json", R"({"class": "WeaponItem", "weaponType": "Blades", "equipType": "TwoHand",
		"damageAmount": {"amount": {"baseAmount": {"min": 20, "max": 20}}}})"},
	{"Rifle.json", R"({"class": "WeaponItem", "weaponType": "Rifles", "equipType": "TwoHand", "ammoCapacity": 5,
		"damageAmount": {"amount": {"baseAmount": {"min": 10, "max": 10}}}})"},
	{"Bullet.json", R"({"class": "AmmoItem", "ammoType": "Bullets", "maxStack": 20})"},
	{"Shield.json", R"({"class": "ShieldItem"})"},
	{"Head.json", R"({"class": "ArmorType", "equippableSlots": 1})"},
	{"Finger.json", R"({"class": "ArmorType", "equippableSlots": 2})"},
	{"Helmet.json", R"({"class": "ArmorItem", "armorType": "Head", "armorAmount": {"amount": 100}})"}, // halves damage
	{"Ring.json", R"({"class": "ArmorItem", "armorType": "Finger"})"},
	{"Potion.json", R"({"class": "PotionItem", "maxStack": 20, "buff": {"recoveryHp": 50}})"},
	{"Fang.json", R"({"class": "JunkItem", "maxStack": 20, "weight": 1})"},
	{"Whistle.json", R"({"class": "PetItem", "petEntity": "WolfEntity"})"},

	{"Heal.json", R"({"class": "Skill", "consumeMp": 10, "coolDownDuration": 2, "castDuration": 1,
		"canBeInterruptedWhileCasting": true, "skillBuffType": "BuffToUser", "buff": {"duration": 10, "recoveryHp": 100}})"},
	{"Poison.json", R"({"class": "Skill", "consumeMp": 5, "coolDownDuration": 2, "skillAttackType": "Normal",
		"useAmmoAmount": 0, "damageInfo": {"hitDistance": 2, "hitFov": 90}, "isDebuff": true,
		"damageAmount": {"amount": {"baseAmount": {"min": 5, "max": 5}}},
		"debuff": {"duration": 4, "damageOverTimes": [{"amount": {"baseAmount": {"min": 20, "max": 20}}}]}})"},
	{"CallWolf.json", R"({"class": "Skill", "coolDownDuration": 2,
		"summon": {"monsterEntity": "WolfEntity", "duration": 10, "amountEachTime": 1, "maxStack": 1, "level": 1}})"},
	{"CallHorse.json", R"({"class": "Skill", "mount": {"mountEntity": "HorseEntity"}})"},

	{"Hero.json", R"({"class": "PlayerCharacter", "startMap": "ArenaMap",
		"stats": {"baseStats": {"hp": 100, "mp": 50, "pirodo": 100, "food": 100, "water": 100, "moveSpeed": 5,
			"atkSpeed": 1, "criDmgRate": 2, "blockDmgRate": 0.5, "weightLimit": 100, "slotLimit": 10}}})"},
	{"Dummy.json", R"({"class": "MonsterCharacter", "stats": {"baseStats": {"hp": 1000, "atkSpeed": 1}}})"},
	{"Wolf.json", R"({"class": "MonsterCharacter", "allyId": 1, "visualRange": 10, "wanderMoveSpeed": 1,
		"stats": {"baseStats": {"hp": 50, "moveSpeed": 5, "atkSpeed": 1}},
		"damageInfo": {"hitDistance": 2, "hitFov": 90}, "damageAmount": {"amount": {"baseAmount": {"min": 5, "max": 5}}},
		"randomExpMin": 40, "randomExpMax": 40, "randomGoldMin": 10, "randomGoldMax": 10,
		"randomItems": [{"item": "Fang", "amount": 2, "dropRate": 1}]})"},

	{"TimedModel.json", R"({"AnimatorCharacterModel": {"defaultAnimations": {
		"rightHandAttackAnimations": [{"durationType": "ByFixValue", "fixDurationValue": 1, "triggerDurationRate": 0.4}],
		"leftHandAttackAnimations": [{"durationType": "ByFixValue", "fixDurationValue": 1, "triggerDurationRate": 0.4}],
		"rightHandReloadAnimation": {"durationType": "ByFixValue", "fixDurationValue": 1, "triggerDurationRate": 0.7},
		"leftHandReloadAnimation": {"durationType": "ByFixValue", "fixDurationValue": 1, "triggerDurationRate": 0.7},
		"skillActivateAnimation": {"durationType": "ByFixValue", "fixDurationValue": 1, "triggerDurationRate": 0.3}}}})"},
	{"HeroEntity.json", R"({"CapsuleCollider": {"center": [0, 0.9, 0], "radius": 0.3, "height": 1.8}, "RigidBody": {},
		"PlayerCharacterEntity": {"playerCharacters": ["Hero"], "movementSecure": "ServerAuthoritative",
			"meleeDamageTransform": "Chest", "opponentAimTransform": "Chest"},
		"RigidBodyEntityMovement": {}, "children": {"Model": "TimedModel", "Chest": {"position": [0, 1, 0]}}})"},
	{"DummyEntity.json", R"({"CapsuleCollider": {"center": [0, 0.9, 0], "radius": 0.3, "height": 1.8}, "RigidBody": {},
		"MonsterCharacterEntity": {"monsterCharacter": "Dummy", "destroyDelay": 10,
			"meleeDamageTransform": "Chest", "opponentAimTransform": "Chest"},
		"RigidBodyEntityMovement": {}, "children": {"Model": "TimedModel", "Chest": {"position": [0, 1, 0]}}})"},
	{"WolfEntity.json", R"({"from": "DummyEntity", "MonsterCharacterEntity": {"monsterCharacter": "Wolf"},
		"MonsterActivityComponent": {"randomWanderDistance": 0}})"},
	{"HorseEntity.json", R"({"SphereCollider": {"center": [0, 0.5, 0], "radius": 0.5}, "RigidBody": {},
		"MountEntity": {"seats": [{"passengingTransform": "Saddle"}]}, "RigidBodyEntityMovement": {},
		"children": {"Saddle": {"position": [0, 1, 0]}}})"},
	{"ItemDrop.json", R"({"ItemDropEntity": {}})"},
};

// Turns the test's settings into those of the base world. They are taken by value because the
// default files are appended to the list before it is moved on.
TestWorld::Settings ArenaSettings(CombatWorld::Settings settings)
{
	// The JSON picks classes by name, so these must be registered before a peer loads its content.
	RegisterAllClasses();
	RegisterClasses<CertainHitsRule, ArenaSession>();
	// A file from the test replaces the default of the same name as a whole, with no merging of
	// fields. If the test supplies Wolf.json, the default wolf is skipped and the other defaults
	// are still added.
	for (const auto &file : arenaGame)
		if (std::ranges::find(settings.files, file.first, &TestPeer::Files::value_type::first) == settings.files.end())
			settings.files.push_back(file);

	// Captures the inventory system by value, because the function runs after this one has
	// returned and its settings are gone.
	const auto makeManager = [inventorySystem = settings.inventorySystem](SceneObject &object) -> NetworkGameManager &
	{
		Application &app = object.App();
		// The result is dereferenced unchecked, so a test that replaces GameInstance.json must
		// keep a GameInstance component in it.
		auto &game = *Instantiate(*app.content.Template("GameInstance")).Get<GameInstance>();
		game.inventorySystem = inventorySystem;
		// An empty callback, so the end of loading starts nothing else and the steps below carry
		// on the setup.
		game.SetOnGameDataLoadedCallback([] {});
		// Has to come before SetMapInfo, which names a map from that data. The zero step adds no
		// game time.
		app.Frame(0.0); // registers the game data
		auto &session = object.Add<ArenaSession>();
		// The lambda holds the session by reference, which is sound because the session itself
		// owns the event that stores it.
		session.onClientReceiveGameMessage.Add(&session, [&session](GameMessage m) { session.messages.push_back(m); });
		session.SetMapInfo("ArenaMap");
		return session;
	};
	// The scene name must match both scenes/Arena.json and the "scene" field of ArenaMap.json.
	return {.scene = "Arena",
			.files = std::move(settings.files),
			.hasGameContent = false,
			.makeManager = makeManager,
			.link = settings.link,
			.isServerOnly = settings.isServerOnly};
}

}

CombatWorld::CombatWorld() : CombatWorld(Settings{}) {}

// The base world is fully built before the body runs. By then the settings have been moved from,
// so the body must not read them.
CombatWorld::CombatWorld(Settings settings) : TestWorld(ArenaSettings(std::move(settings)))
{
	Host().App().MakeCurrent();
	// A fixed seed gives the host the same random sequence on each run. Seeding after the base is
	// built keeps draws made during setup from shifting it.
	Host().App().random.Seed(1);
}

// The host is made current again whichever application the join ran last, so that later helper
// calls do not reach the guest's singletons.
TestWorld::Peer &CombatWorld::Join()
{
	Peer &guest = TestWorld::Join();
	Host().App().MakeCurrent();
	return guest;
}

void CombatWorld::Leave(Peer &guest)
{
	TestWorld::Leave(guest);
	Host().App().MakeCurrent();
}

// Creates a hero with full vitals and spawns it for the given peer. The state is filled in before
// the spawn, so the entity is complete when it enters the network.
BasePlayerCharacterEntity &CombatWorld::AddHero(Peer &owner, Vector3 position, const std::string &entity)
{
	auto &hero = *Instantiate(*Host().App().content.Template(entity), position).Get<BasePlayerCharacterEntity>();
	hero.SetId(GenericUtils::GetUniqueId());
	hero.SetCharacterName(hero.Id());
	// The data id and level come before the vitals, because the maximums read below depend on
	// them; with Hero.json they start from 100 hp and 50 mp.
	hero.SetDataId(IdOf("Hero"));
	hero.SetLevel(1);
	hero.SetRespawnMapName("ArenaMap");
	hero.SetRespawnPosition(position);
	hero.SetCurrentHp(hero.MaxHp());
	hero.SetCurrentMp(hero.MaxMp());
	hero.SetCurrentFood(hero.MaxFood());
	hero.SetCurrentWater(hero.MaxWater());
	FillEmptySlots(hero, true);
	Host().Manager().Spawn(hero.Self(), owner.Connection());
	// Follows the spawn, which ties the hero to its connection; the session later unregisters by
	// that connection. The singleton is the host's session only while the host is current.
	BaseGameNetworkManager::Singleton()->PlayerCharacters().RegisterPlayerCharacter(hero);
	return hero;
}

// Unlike a hero, a monster is spawned without an owning connection. The named template must
// contain a monster component, as the result is dereferenced unchecked.
BaseMonsterCharacterEntity &CombatWorld::AddMonster(const std::string &entity, Vector3 position)
{
	return *Host().Spawn(entity, position).Get<BaseMonsterCharacterEntity>();
}

std::int16_t CombatWorld::Give(BaseCharacterEntity &character, std::string_view item, int amount)
{
	return static_cast<std::int16_t>(AddOrSetNonEquipItems(character, Item(item, amount)));
}

// Changes one hand and keeps the other. The equip type is not checked here, so a sensible pairing,
// such as no shield beside a greatsword, is up to the test.
void CombatWorld::Wield(BaseCharacterEntity &character, std::string_view item, bool isLeftHand)
{
	const Shared<EquipWeapons> hands = character.GetEquipWeapons();
	(isLeftHand ? hands->leftHand : hands->rightHand) = Item(item);
	// Handing the set back through the setter is what tells the character about the change.
	character.SetEquipWeapons(hands);
}

// Adds a new record without looking for an existing one, so a second call for the same skill does
// not raise its level.
void CombatWorld::Teach(BaseCharacterEntity &character, std::string_view skill, int level)
{
	const auto record = std::make_shared<CharacterSkill>();
	record->dataId = IdOf(skill);
	record->level = static_cast<std::int16_t>(level);
	character.Skills().Add(record);
}

// Deals damage of the default element, Blunt in the default data, without a weapon or skill behind
// it. Minimum and maximum are equal, so a damage of 30 enters as exactly 30.
void CombatWorld::Hit(BaseCharacterEntity &target, IGameEntity *attacker, float damage)
{
	DamageAmounts amounts;
	amounts[GameInstance::Singleton()->DefaultDamageElement()] = {damage, damage};
	target.ReceiveDamageFunction(attacker, nullptr, amounts, nullptr, 0);
}

// The constructor does not do this, so a test that needs pathfinding calls it once its scene is in
// place. Only the host's navigation is built.
void CombatWorld::BakeNavigation()
{
	Host().App().Get<Navigation>().Build();
}

// Returns the messages and leaves the list empty, so each is handed out once and a second call
// shows only what came since. The cast holds because makeManager creates an ArenaSession as the
// manager.
std::vector<GameMessage> CombatWorld::TakeMessages(Peer &peer)
{
	return std::exchange(static_cast<ArenaSession &>(peer.Manager()).messages, {});
}

}
