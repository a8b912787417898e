/*
 * Extends the content of a CombatWorld with JSON templates for weapons, ammo, missiles, areas,
 * skills and obstacles. The base class takes its settings at construction, so WithContent has to
 * complete the file list before the base exists. From then on a template goes by its file name
 * without the extension, in the tests as well as among the templates: Bolt names Shot as its
 * missile, and Fence is derived from Wall. The helpers look templates up in the host's content,
 * place them, or read a result from a character or a single peer.
 */
#pragma once

#include <string>
#include <vector>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "core/scene/PoolDescriptor.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "tests/support/CombatWorld.h"

namespace Talvaro
{

// The arena with missiles, areas, hit boxes and obstacles, and heroes who don't run out of mp. Everything deals 10
// damage; an arrow adds 3. Each skill has a cast of 1 s that can be interrupted.
class ShootingRange : public CombatWorld
{
public:
	explicit ShootingRange(Settings settings = {}, float attackSpeed = 1.0f)
		: CombatWorld(WithContent(std::move(settings), attackSpeed))
	{
	}

	// Adds a template that is not replicated to the host's scene.
	SceneObject &Place(const std::string &name, Vector3 position)
	{
		// The template is dereferenced unchecked, so the name must belong to a file in the
		// settings.
		return Instantiate(*Host().App().content.Template(name), position);
	}
	PoolDescriptor *Pooled(const std::string &name)
	{
		// This is the descriptor on the template itself, not on an instance in the scene.
		return Host().App().content.Template(name)->Get<PoolDescriptor>();
	}

	// Healing lowers the result again: 100 max hp and 87 left give 13, which is one arrow from the
	// Bow.
	static int Lost(const BaseCharacterEntity &character) { return character.MaxHp() - character.CurrentHp(); }
	template <class T> static int CountActive(Peer &peer)
	{
		// Counts in the scenes of this one peer, so host and guest can give different numbers.
		return static_cast<int>(peer.App().scenes.All<T>().size());
	}

	// A model whose attacks and skills take 2 s and trigger after these waits, given as fractions. Without any it has
	// no animations.
	static TestPeer::Files::value_type ModelWithTriggers(const std::string &rates)
	{
		// The rates are pasted into the JSON array as they are, so several need commas between
		// them. "0.25" stands for a wait of 0.25 * 2 s = 0.5 s.
		const std::string action =
			R"({"durationType": "ByFixValue", "fixDurationValue": 2, "multiHitTriggerDurationRates": [)" + rates + "]}";
		// Attacks take a list of actions and skills a single one, hence the brackets around the
		// first use only.
		const std::string animations =
			R"("rightHandAttackAnimations": [)" + action + R"(], "skillActivateAnimation": )" + action;
		// With empty rates the braces still match and defaultAnimations is an empty object.
		return {"TimedModel.json",
				R"({"AnimatorCharacterModel": {"defaultAnimations": {)" + (rates.empty() ? "" : animations) + "}}}"};
	}

private:
	static Settings WithContent(Settings settings, float attackSpeed)
	{
		// Equal min and max leave no spread, so tests can compare damage exactly. This and the
		// next two strings are bare members without outer braces, to be spliced into larger
		// objects.
		const std::string ten = R"("damageAmount": {"amount": {"baseAmount": {"min": 10, "max": 10}}})";
		const std::string cast = R"("castDuration": 1, "canBeInterruptedWhileCasting": true, "consumeMp": 10)";
		const std::string area = R"("castDistance": 8, "areaDuration": 3.5, "applyDuration": 1)";
		// Bolt and Blast differ only in the missile they name. At speed 10 the full distance of 20
		// takes 2 s, twice as long as a shot from the Bow.
		const auto missileSkill = [&](const std::string &missile)
		{
			return R"({"class": "Skill", "skillAttackType": "Normal", "useAmmoAmount": 0, )" + cast + ", " + ten +
				   R"(, "damageInfo": {"damageType": "Missile", "missileDistance": 20, "missileSpeed": 10,
					"missileDamageEntity": ")" +
				   missile + "\"}}";
		};
		// The hero's 1000 mp pay for 100 casts at 10 each.
		const TestPeer::Files files = {
			{"Hero.json", R"({"class": "PlayerCharacter", "startMap": "ArenaMap", "stats": {"baseStats": {"hp": 100,
				"mp": 1000, "pirodo": 1000, "food": 1000, "water": 1000, "weightLimit": 100, "slotLimit": 10,
				"atkSpeed": )" +
							  std::to_string(attackSpeed) + "}}}"},
			{"Shot.json", R"({"MissileDamageEntity": {"poolSize": 1}})"},
			{"Bomb.json", R"({"MissileDamageEntity": {"poolSize": 1, "explodeDistance": 2}})"},
			{"Flames.json",
			 R"({"AreaDamageEntity": {"poolSize": 1}, "SphereCollider": {"isTrigger": true, "radius": 3}})"},
			{"Glow.json", R"({"AreaBuffEntity": {"poolSize": 1}, "SphereCollider": {"isTrigger": true, "radius": 3}})"},
			{"Arrows.json", R"({"class": "AmmoType"})"},
			{"Arrow.json", R"({"class": "AmmoItem", "ammoType": "Arrows", "maxStack": 20,
				"increaseDamages": [{"amount": {"baseAmount": {"min": 3, "max": 3}}}]})"},
			{"Bows.json",
			 R"({"class": "WeaponType", "requireAmmoType": "Arrows", "damageInfo": {"damageType": "Missile",
				"missileDistance": 20, "missileSpeed": 20, "missileDamageEntity": "Shot"}})"},
			{"Bow.json", R"({"class": "WeaponItem", "weaponType": "Bows", )" + ten + "}"},
			{"Shotgun.json", R"({"class": "WeaponItem", "weaponType": "Rifles", "fireSpread": 4, )" + ten + "}"},
			{"Volley.json", R"({"class": "Skill", "skillAttackType": "BasedOnWeapon"})"},
			{"Bolt.json", missileSkill("Shot")},
			{"Blast.json", missileSkill("Bomb")},
			{"Rain.json", R"({"class": "SimpleAreaAttackSkill", "areaDamageEntity": "Flames", )" + cast + ", " + area +
							  ", " + ten + "}"},
			{"Circle.json", R"({"class": "SimpleAreaBuffSkill", "areaBuffEntity": "Glow", "buff": {"duration": 60}, )" +
								cast + ", " + area + "}"},
			{"Revive.json",
			 R"({"class": "SimpleResurrectionSkill", "buffDistance": 5, "resurrectHpRate": 0.5, )" + cast + "}"},
			{"Fishing.json", R"({"class": "SimpleAreaFishingSkill", "castDistance": 10})"},
			{"FisherEntity.json", R"({"from": "HeroEntity", "Fishing_Main": {}})"},
			{"LongEntity.json",
			 R"({"from": "DummyEntity", "BoxCollider": {"isTrigger": true, "center": [0, 1, 0], "size": [0.5, 1, 2]}})"},
			// Its own collider encloses the hit boxes, so every attack meets that first.
			{"BoxedEntity.json", R"({"from": "DummyEntity", "children": {
				"Body": {"layer": 8, "position": [0, 1, 0], "SphereCollider": {"isTrigger": true, "radius": 0.2},
					"CharacterHitBox": {"damageRate": 3}},
				"Head": {"layer": 8, "position": [0, 1.5, 0], "SphereCollider": {"isTrigger": true, "radius": 0.2},
					"CharacterHitBox": {"damageRate": 2}}}})"},
			{"Wall.json", R"({"BoxCollider": {"size": [4, 6, 0.05]}})"},
			{"Fence.json", R"({"from": "Wall", "UnHittable": {}})"},
			{"Waterfall.json", R"({"layer": 4, "BoxCollider": {"isTrigger": true, "size": [4, 6, 0.05]}})"},
		};
		// The files are added behind those of the caller, which stay in the list.
		settings.files.insert(settings.files.end(), files.begin(), files.end());
		return settings;
	}
};

}
