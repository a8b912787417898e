/*
 * Checks that character models show exactly the weapons, clothes, effects and colours that their
 * data names. Data goes in through the setters of a model, and the tests then look at the scene
 * objects in the equipment sockets, at materials and at pooled effects. The longest test makes
 * random changes and compares the scene with its own record after each one. The rest cover single
 * rules with small models of their own, such as pre-placed weapons, dyes and the reuse of effects.
 */
#include "core/actors/VehicleType.h"
#include "core/scene/PoolSystem.h"
#include "engine/visual/scene/ParticleSource.h"
#include "engine/visual/shapes/ShapeRenderer.h"
#include "model/effects/GameEffect.h"
#include "model/effects/ProjectileEffect.h"
#include "model/equipment/BaseEquipmentEntity.h"
#include "tests/model/support/ModelPeer.h"

namespace Talvaro
{

namespace
{

// The name of the equipment object in a socket, or "". Default models don't count.
std::string ShownAt(const BaseCharacterModel &model, const char *socket)
{
	// Names are joined, so two models shown at once give a text like "SwordModelBowModel" that
	// matches no expected name. Destroyed children may still be in the list and are skipped.
	std::string names;
	for (const SceneObject *child : model.FindEquipmentContainer(socket)->transform->Children())
		if (!child->IsDestroyed() && child->IsActiveSelf() && child->Name().ends_with("Model"))
			names += child->Name();
	return names;
}

std::string ModelOf(const std::string &item)
{
	return item.empty() ? "" : item + "Model";
}

std::size_t SubtreeSize(const SceneObject &root)
{
	// Counts inactive objects too, so hidden leftovers are noticed.
	std::size_t count = 1;
	for (const SceneObject *child : root.Children())
		count += SubtreeSize(*child);
	return count;
}

}

TEST(CharacterModelManager, ShowsWhatTheDataSaysAfterRandomChanges)
{
	ModelPeer peer;
	peer->Get<AnimationSystem>().computesPoses = false;
	CharacterModelManager &manager = peer.MakeCharacter("HumanMaleModel");
	SceneObject &camera = SceneObject::Make(*peer, "Camera");
	BaseCharacterModel &main = *manager.MainModel(), &arms = *manager.InstantiateFpsModel(camera);
	// Covers the body and the arms under the camera. The count at the start is compared with the
	// one after all equipment is taken off again.
	const auto objectCount = [&] { return SubtreeSize(manager.Self()) + SubtreeSize(camera); };
	const std::size_t objectsAtStart = objectCount();
	const SceneObject &figure = *main.Self().Child("Figure"), &ownHair = *figure.FindDescendant("OwnHair");
	Animator &animator = *figure.Get<Animator>();

	const auto pick = [&](std::initializer_list<const char *> names) -> std::string
	{ return names.begin()[peer->random.Range(0, static_cast<int>(names.size()))]; };
	const std::map<std::string, std::string> stances = {{"", "Idle"},
														{"Sword", "Guard"},
														{"Greatsword", "GreatswordStance"},
														{"Bow", "BowStance"},
														{"Rifle", "RifleStance"}};
	// The test's own record of what was last set. Each check below derives its expectation from
	// these values and not from the manager.
	std::string right, left, body, hair, seat;
	int level = 1;
	bool isBurning = false, isHidden = false, isFps = false;
	// Sends weapons for 0, armour for 1 and buffs for 2. They go to the active model, which may be
	// the one for a seat, while the checks read the sockets of the main model; so both must lead
	// to the same equipment. Burning sends two equal buffs, though only one looping effect may
	// result.
	const auto push = [&](int what)
	{
		for (BaseCharacterModel *model : {manager.ActiveModel(), &arms})
			if (what == 0)
				model->SetEquipWeapons({peer.Item(right, level), peer.Item(left)});
			else if (what == 1)
				model->SetEquipItems({peer.Item(body), peer.Item(hair)});
			else
				model->SetBuffs(std::vector(isBurning ? 2 : 0, peer.Buff("FireBolt", BuffType::SkillDebuff)));
	};
	const LogListener listener([](LogLevel severity, const std::string &line)
							   { EXPECT_NE(severity, LogLevel::Error) << line; });
	for (int change = 0; change < 10000; ++change)
	{
		// Kept from before the change, to see below whether an unchanged weapon is still the same
		// object.
		const std::string previousRight = right;
		const BaseEquipmentEntity *previousWeapon = manager.ActiveModel()->GetRightHandEquipmentEntity();
		// The upper bound is not included, as pick relies on too, so this gives 0 to 7 and the
		// default stands for 7. Levels likewise run from 1 to 11.
		switch (peer->random.Range(0, 8))
		{
		case 0:
			right = pick({"", "Sword", "Greatsword", "Bow", "Rifle"});
			push(0);
			break;
		case 1:
			left = pick({"", "Shield", "Dagger"});
			push(0);
			break;
		case 2:
			level = peer->random.Range(1, 12);
			push(0);
			break;
		case 3:
			body = pick({"", "Coat", "LeatherTunic"});
			hair = pick({"", "HairKnot", "HairTail"});
			push(1);
			break;
		case 4:
			isBurning = !isBurning;
			push(2);
			break;
		case 5:
			seat = pick({"", "Horse", "Cart"});
			manager.UpdatePassengingVehicle(peer->content.Find<VehicleType>(seat),
											static_cast<std::uint8_t>(seat == "Cart" ? change % 2 : 0));
			break;
		case 6:
			manager.SetIsHide(CharacterModelManager::HideSetterEntity, isHidden = !isHidden);
			break;
		default:
			manager.SetIsFps(isFps = !isFps);
		}
		// Only every fourth change is followed by a frame. After the others the sockets must
		// already be right, without waiting for an update.
		if (change % 4 == 0)
			peer.Frame(0.3);

		SCOPED_TRACE(change);
		const BaseCharacterModel &active = *manager.ActiveModel();
		ASSERT_EQ(active.Self().Name(), seat.empty()      ? "HumanMaleModel"
										: seat == "Horse" ? "RiderModel"
														  : "PassengerModel");
		for (const BaseCharacterModel *model : {&main, &arms})
		{
			// A weapon for the right hand hangs either there or in the Bow socket. Joining both
			// demands that it is shown exactly once; the left hand and the Shield socket work the
			// same way.
			ASSERT_EQ(ShownAt(*model, "RightHand") + ShownAt(*model, "Bow"), ModelOf(right));
			ASSERT_EQ(ShownAt(*model, "LeftHand") + ShownAt(*model, "Shield"), ModelOf(left));
			for (const char *socket : {"RightHand", "Bow", "LeftHand", "Shield"})
				for (const auto *renderer :
					 model->FindEquipmentContainer(socket)->transform->GetAllInChildren<Renderer>())
					ASSERT_EQ(renderer->CastsShadows(), model == &main) << "arms without a body cast none either";
		}
		// A new level, a new seat or another view must not build a new entity, or whoever holds
		// the old one would lose it.
		if (right == previousRight)
			ASSERT_EQ(active.GetRightHandEquipmentEntity(), previousWeapon) << "also at another level";
		ASSERT_EQ(ShownAt(main, "Torso") + ShownAt(main, "All_01_Hair"), ModelOf(body) + ModelOf(hair));
		ASSERT_EQ(ownHair.IsActiveSelf(), hair.empty());
		ASSERT_EQ(active.GetRightHandMissileDamageTransform() != nullptr, right == "Bow" || right == "Rifle");
		// Hiding and the first-person view each hide the body, and one ending must not undo the
		// other. The arms follow the view alone, even while the entity is hidden.
		ASSERT_EQ(figure.IsActive(), !isHidden && !isFps);
		ASSERT_EQ(arms.Self().IsActive(), isFps);
		ASSERT_EQ(animator.GetController()->GetClip("__Idle")->name, stances.at(right));
		if (right == "Sword" || right == "Greatsword")
		{
			// The equipped model is the last child of its socket, behind whatever was there from
			// the start.
			const SceneObject &weapon = *main.FindEquipmentContainer("RightHand")->transform->Children().back();
			const auto &materials = weapon.Get<ShapeRenderer>()->Materials();
			// Tiers begin at levels 3, 6 and 9: level 5 is BluedSteel, level 8 GildedSteel, and
			// levels 1 and 2 add no material.
			const std::string tier = level >= 9   ? "EmberSteel"
									 : level >= 6 ? "GildedSteel"
									 : level >= 3 ? "BluedSteel"
												  : "";
			// Only levels 4 to 10 glow. Level 5 shares Glow4, level 7 has Glow7, and level 11 has
			// none. The Sword is checked for its tier and the Greatsword for its glow.
			const std::string glow = level < 4 || level > 10 ? "" : "Glow" + std::to_string(level == 5 ? 4 : level);
			ASSERT_EQ(materials.empty() ? "" : materials.back()->Name(), right == "Sword" ? tier : glow);
			if (right == "Greatsword")
				ASSERT_EQ(std::ranges::count_if(weapon.Children(), [](const SceneObject *child)
												{ return child->IsActiveSelf() && child->Get<ParticleSource>(); }),
						  level >= 6 && level <= 10 ? 1 : 0);
		}
		// Checked only after a frame, since an effect that ends needs time to stop.
		if (change % 4 == 0)
			ASSERT_EQ(std::ranges::count_if(peer->scenes.All<GameEffect>(), [](GameEffect *effect)
											{ return effect->isLoop && effect->Get<ParticleSource>()->IsLooping(); }),
					  isBurning ? 1 : 0);
	}

	right = left = body = hair = "";
	isBurning = false;
	for (const int what : {0, 1, 2})
		push(what);
	// 1.8 seconds let effects run out and removed objects go. Seat, hiding and view stay as chance
	// left them, so the count must be right in any of these states.
	peer.Frames(6, 0.3);
	EXPECT_EQ(objectCount(), objectsAtStart);
	EXPECT_THAT(peer->scenes.All<GameEffect>(), testing::IsEmpty());
}

TEST(BaseCharacterModel, PrePlacedWeaponsAreSwitchedAndShortGlowListsSkipped)
{
	// The Pistol brings no model of its own but points to entry 1 of the socket's objects, the
	// Gun. The Club is entry 0 and must stay hidden, and the Fist is shown only while no weapon is
	// held.
	ModelPeer peer(
		{{"Pistol.json", R"({"class": "WeaponItem", "equipmentModels": [
			{"equipSocket": "RightHand", "useInstantiatedObject": true, "instantiatedObjectIndex": 1}]})"},
		 {"Gunner.json", R"({"AnimatorCharacterModel": {"weaponEffects": ["Glow4"]}, "children": {"RightHand": {
			"EquipmentContainerSetter": {"defaultModel": "Fist", "instantiatedObjects": ["Club", "Gun"]},
			"children": {"Fist": {}, "Club": {}, "Gun": {"active": false, "EquipmentEntity": {}}}}}})"}});
	auto &model = peer.Make<BaseCharacterModel>("Gunner");
	const auto isShown = [&](const char *name) { return model.Self().FindDescendant(name)->IsActive(); };
	model.SetEquipWeapons({peer.Item("Pistol", 3), peer.Item("")});
	EXPECT_TRUE(isShown("Gun") && !isShown("Club") && !isShown("Fist"));
	EXPECT_EQ(model.GetRightHandEquipmentEntity()->Level(), 3);
	model.SetEquipWeapons({});
	EXPECT_TRUE(!isShown("Gun") && isShown("Fist"));
	EXPECT_EQ(model.GetRightHandEquipmentEntity(), nullptr);

	// The model lists a single glow, Glow4. Level 9 would need an entry beyond the end of that
	// list and so gets no extra material, while level 4 finds its entry.
	model.SetEquipWeapons({peer.Item("Rifle", 9), peer.Item("")});
	EXPECT_TRUE(model.GetInChildren<ShapeRenderer>()->Materials().empty());
	model.SetEquipWeapons({peer.Item("Rifle", 4), peer.Item("")});
	EXPECT_EQ(model.GetInChildren<ShapeRenderer>()->Materials().size(), 2u) << "an entity without tiers keeps the glow";
}

TEST(BaseCharacterModel, ColorItemsDyeOnlyTheirWearer)
{
	ModelPeer peer(
		{{"Wig.json", R"({"class": "ArmorItem", "equipPosition": "Hair",
			"equipmentModels": [{"equipSocket": "All_01_Hair", "model": "WigModel"}]})"},
		 {"WigModel.json", R"({"children": {"Mesh": {"SkinnedRenderer": {"rig": "Human", "pieces": ["Bun"]}}}})"}});
	auto &model = peer.Make<BaseCharacterModel>("HumanMaleModel"),
		 &other = peer.Make<BaseCharacterModel>("HumanMaleModel");
	const auto dye = [](const BaseCharacterModel &owner, const char *object, Dye slot)
	{
		// Each slot takes two places in dyes, and this reads the second: place 1 for slot 0, place
		// 3 for slot 1.
		return owner.Self()
			.FindDescendant(object)
			->GetInChildren<SkinnedRenderer>()
			->ResolveAppearance()
			.dyes[static_cast<int>(slot) * 2 + 1];
	};
	other.SetEquipItems({peer.Item("WalnutOil"), peer.Item("Wig")});
	EXPECT_EQ(dye(other, "All_01_Hair", Dye::Hair), dye(model, "All_01_Hair", Dye::Hair))
		<< "an unset colour changes nothing";
	// Both models wear WalnutOil, so their skin must match. Only this one has the Eyebright and
	// the CopperDye, so eyes and hair must differ.
	model.SetEquipItems({peer.Item("Eyebright"), peer.Item("WalnutOil"), peer.Item("CopperDye")});
	const Vector4 copper = dye(model, "All_01_Hair", Dye::Hair);
	EXPECT_NE(copper, dye(other, "All_01_Hair", Dye::Hair));
	EXPECT_EQ(dye(model, "Figure", Dye::Skin), dye(other, "Figure", Dye::Skin));
	EXPECT_NE(dye(model, "Figure", Dye::Eyes), dye(other, "Figure", Dye::Eyes));
	for (const char *hair : {"HairTail", "Wig"}) // pre-placed and copied
	{
		// The new list no longer holds the CopperDye, yet the hair put on now must still come out
		// in copper.
		model.SetEquipItems({peer.Item(hair)});
		EXPECT_EQ(dye(model, "All_01_Hair", Dye::Hair), copper) << hair;
	}
}

TEST(GameEffect, APooledInstanceStartsAfreshAndBelongsToItsNewUser)
{
	ModelPeer peer(
		{{"effects/WarCryAura.json", R"({"GameEffect": {"poolSize": 1, "effectSocket": "Body", "lifeTime": 0.5}})"}});
	auto &model = peer.Make<BaseCharacterModel>("WolfModel");
	model.SetBuffs({peer.Buff("WarCry")});
	const GameEffect *first = peer->scenes.First<GameEffect>(false);
	// Longer than the life time of 0.5, so the only instance is back in the pool and the next
	// request has to return the same object.
	peer.Run(0.6f);
	const auto *second =
		PoolSystem::GetInstance<GameEffect>(peer->content.Template<GameEffect>("WarCryAura"), {9.0f, 0.0f, 0.0f});
	ASSERT_EQ(first, second);
	// Now 0.4 of the new life time of 0.5 have passed. The old buff ends while the instance
	// belongs to someone else, so it must neither move it nor end it; 0.2 seconds later it ends by
	// itself.
	peer.Run(0.4f);
	model.SetBuffs(std::vector<Shared<CharacterBuff>>{});
	EXPECT_EQ(second->Position().x, 9.0f) << "it must not follow the old socket";
	peer.Run(0.2f);
	EXPECT_FALSE(second->Self().IsActive()) << "the buff's end must not touch its life time";

	const GameEffect *flames = model.InstantiateEffect(peer->content.Template<GameEffect>("Burning")).at(0);
	// The effect is pooled and must go back when its model is destroyed, not stay behind burning.
	model.Self().Destroy();
	peer.Frame();
	EXPECT_FALSE(flames->Self().IsActive());
}

TEST(ProjectileEffect, FliesItsDistanceOrReturnsAtOnce)
{
	ModelPeer peer;
	auto *prefab = peer->content.Template<ProjectileEffect>("Tracer");
	auto *shot = PoolSystem::GetInstance<ProjectileEffect>(prefab),
		 *dud = PoolSystem::GetInstance<ProjectileEffect>(prefab);
	// 12 units at 24 a second take half a second, so the shot is back in the pool after 0.6. With
	// a speed of 0 the dud would never arrive, so it returns within Setup.
	shot->Setup(12.0f, 24.0f);
	dud->Setup(12.0f, 0.0f);
	EXPECT_FALSE(dud->Self().IsActive());
	peer.Run(0.6f);
	EXPECT_FALSE(shot->Self().IsActive());
	EXPECT_NEAR(shot->Position().z, 12.0f, 0.5f);
}

}
