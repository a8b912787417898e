/*
 * Puts one character model on show and lets named choices decide what it wears, rides and does.
 * OnStart offers the choices, which also sets their defaults, then builds the figure and applies
 * everything. Later, Choose stores an option and applies all of them again, rebuilding the figure
 * only when that was the choice. Movement and direction take another path: OnUpdate reads them
 * from the choices in each update. The action runs in a coroutine that ApplyChoices stops and
 * starts anew, so any choice restarts it.
 */
#include "ui/game/stage/ModelStage.h"

#include "character/records/CharacterBuff.h"
#include "core/actors/VehicleType.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemAs.h"
#include "core/items/WeaponType.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/Buff.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/ui/widgets/Dropdown.h"
#include "model/base/BaseCharacterModel.h"
#include "model/base/CharacterModelManager.h"

namespace Talvaro
{

namespace
{

using StageOptions = std::vector<std::string>;

// "None", followed by the names of the assets that match.
template <class T, class F> StageOptions NamesOf(const Content &content, F &&matches)
{
	StageOptions names{"None"};
	for (T *asset : content.All<T>())
		if (matches(asset))
			names.push_back(asset->Name());
	return names;
}

StageOptions ArmorAt(const Content &content, std::initializer_list<std::string_view> positions)
{
	return NamesOf<BaseItem>(content,
							 [&](BaseItem *item)
							 {
								 // Items that aren't armor give null here and are left out.
								 const auto *armor = ItemAs<IArmorItem>(item);
								 return armor &&
										std::ranges::find(positions, armor->EquipPosition()) != positions.end();
							 });
}

MovementState DirectionFlags(const std::string &direction)
{
	MovementState flags = MovementState::None;
	// An option can name two directions: "Forward Right" contains both words and gives both flags,
	// while "None" gives no flag. This relies on the options being spelled like the names of the
	// flags.
	for (const MovementState flag :
		 {MovementState::Forward, MovementState::Backward, MovementState::Left, MovementState::Right})
		if (direction.find(NameOf(flag)) != std::string::npos)
			flags |= flag;
	return flags;
}

}

void StageSeat::Describe(ClassInfo<StageSeat> &c)
{
	c.Fields<&StageSeat::vehicleType, &StageSeat::model, &StageSeat::offset>();
}

void ModelStage::Describe(ClassInfo<ModelStage> &c)
{
	c.Base<Component>();
	c.Fields<&ModelStage::figures, &ModelStage::seats, &ModelStage::panel, &ModelStage::camera, &ModelStage::choices>();
}

void ModelStage::Choose(const std::string &choice, const std::string &option)
{
	choices[choice] = option;
	// A new figure comes with a new manager that has no equipment, buffs or seat yet, so
	// ApplyChoices has to follow.
	if (choice == "Figure")
		ShowFigure();
	ApplyChoices();
}

void ModelStage::OnStart()
{
	const Content &content = App().content;
	// Empty references are removed first, because the loops below and the searches in ShowFigure
	// and ApplyChoices use each entry without a test.
	std::erase(figures, nullptr);
	std::erase_if(seats, [](const StageSeat &seat) { return !seat.vehicleType || !seat.model; });
	StageOptions figureNames, seatNames{"None"}, levels,
		actions{"None", "Attack 1", "Attack 2", "Left attack", "Reload", "Hurt", "Jump"};
	for (const SceneObject *figure : figures)
		figureNames.push_back(figure->Name());
	for (const StageSeat &seat : seats)
		seatNames.push_back(seat.vehicleType->Name());
	for (int level = 1; level <= 11; ++level)
		levels.push_back(std::to_string(level));
	for (const BaseSkill *skill : content.All<BaseSkill>())
		actions.push_back(skill->Name());

	// Offer stores the default of each choice, so these calls have to come before ShowFigure and
	// ApplyChoices, which read them.
	Offer("Figure", figureNames);
	Offer("Movement", {"Upright", "Sprint", "Crouch", "Crawl", "Swim", "Fall", "Dead"});
	Offer("Direction", {"None", "Forward", "Forward Right", "Right", "Backward Right", "Backward", "Backward Left",
						"Left", "Forward Left"});
	Offer("Action", actions);
	Offer("Weapon", NamesOf<BaseItem>(content, [](BaseItem *item) { return ItemAs<IWeaponItem>(item); }));
	Offer("OffHand", NamesOf<BaseItem>(content,
									   [](BaseItem *item)
									   {
										   const auto *weapon = ItemAs<IWeaponItem>(item);
										   return ItemAs<IShieldItem>(item) ||
												  (weapon && !weapon->OffHandEquipmentModels().empty());
									   }));
	Offer("Armor", ArmorAt(content, {"Body", "Legs", "Feet", "Hands", "Head", "RingFinger"}));
	Offer("Hair", ArmorAt(content, {"Hair"}));
	Offer("Face", ArmorAt(content, {"Face"}));
	Offer("Colors", ArmorAt(content, {"HairColor", "BodyColor", "EyeColor"}));
	Offer("Level", levels);
	Offer("Buff",
		  NamesOf<BaseSkill>(content, [](BaseSkill *skill)
							 { return !skill->GetBuff().effects.empty() || !skill->GetDebuff().effects.empty(); }));
	Offer("Seat", seatNames);
	Offer("View", {"Third person", "First person", "Hidden"});
	// The first option is the default, which is why 150 stands before the rest: the figure starts
	// at that angle unless a Turn was already set.
	Offer("Turn", {"150", "180", "90", "0", "270"});
	ShowFigure();
	ApplyChoices();
}

void ModelStage::OnUpdate()
{
	const std::string &movement = choices["Movement"];
	// Only swimming and falling take away the grounded flag. All other movements keep it, "Dead"
	// included.
	const MovementState medium = movement == "Swim"   ? MovementState::IsUnderWater
								 : movement == "Fall" ? MovementState::None
													  : MovementState::IsGrounded;
	const ExtraMovementState posture = movement == "Sprint"   ? ExtraMovementState::IsSprinting
									   : movement == "Crouch" ? ExtraMovementState::IsCrouching
									   : movement == "Crawl"  ? ExtraMovementState::IsCrawling
															  : ExtraMovementState::None;
	for (BaseCharacterModel *model : Models())
	{
		// The state is set in each update, so a figure that has just been built takes it up
		// without further calls.
		model->SetIsDead(movement == "Dead");
		model->SetMovementState(medium | DirectionFlags(choices["Direction"]), posture, {});
	}
}

void ModelStage::Offer(const std::string &choice, const std::vector<std::string> &options)
{
	// An empty list, such as that of a stage without figures, has no first option to use as the
	// default. The choice then stays unset.
	if (options.empty())
		return;
	// An option that is already set, for example by the content file, is kept. Only a missing one
	// becomes the first.
	const std::string &chosen = choices.try_emplace(choice, options.front()).first->second;
	const SceneObject *object = panel ? panel->FindDescendant(choice) : nullptr;
	auto *dropdown = object ? object->Get<Dropdown>() : nullptr;
	// Without a dropdown the choice still has its value and can be changed through Choose.
	if (!dropdown)
		return;
	std::vector<Dropdown::Option> entries;
	for (const std::string &option : options)
		entries.push_back({option});
	dropdown->SetOptions(std::move(entries));
	dropdown->SetSilently(static_cast<int>(std::ranges::find(options, chosen) - options.begin()));
	// The handler is added after the initial selection, so that selection can't reach Choose while
	// OnStart is still building the stage. It holds copies of the name and the options, because
	// the caller's temporaries are gone when the player picks something.
	dropdown->onValueChanged.Add(this, [this, choice, options](int index) { Choose(choice, options.at(index)); });
}

void ModelStage::ShowFigure()
{
	// The first-person model is carried by the camera, not by the manager's object, so it is
	// destroyed separately, and first, while the manager can still be asked for it.
	if (manager && manager->FpsModel())
		manager->FpsModel()->Self().Destroy();
	if (manager)
		manager->Self().Destroy();
	const auto figure =
		std::ranges::find(figures, choices["Figure"], [](const SceneObject *object) { return object->Name(); });
	// If no figure has the chosen name, the old one is already gone and the stage stays empty.
	if (figure == figures.end())
		return;
	manager = &SceneObject::Make(App(), "Character", &Self()).Add<CharacterModelManager>();
	// The stage shows a copy, so the template is still unchanged when the figure is chosen again.
	Instantiate(**figure, {.parent = &manager->Self()});
	if (camera)
		manager->InstantiateFpsModel(*camera);
}

void ModelStage::ApplyChoices()
{
	if (!manager)
		return;
	int level = 1;
	double turn = 0.0;
	ParseNumber(choices["Level"], level);
	ParseNumber(choices["Turn"], turn);
	Self().SetEulerAngles({0.0f, static_cast<float>(turn), 0.0f});

	// The old vehicle is removed even if the seat is unchanged, because a chosen seat makes a new
	// copy below.
	if (vehicle)
		vehicle->Destroy();
	const auto seat =
		std::ranges::find(seats, choices["Seat"], [](const StageSeat &entry) { return entry.vehicleType->Name(); });
	const bool isSeated = seat != seats.end();
	if (isSeated)
		vehicle = &Instantiate(*seat->model, {.parent = &Self()});
	// Without a seat the position goes back to zero, which undoes the offset of an earlier one.
	manager->Self().SetLocalPosition(isSeated ? seat->offset : Zero);
	manager->UpdatePassengingVehicle(isSeated ? seat->vehicleType : nullptr, 0);
	manager->SetIsFps(choices["View"] == "First person");
	manager->SetIsHide(CharacterModelManager::HideSetterController, choices["View"] == "Hidden");

	const auto create = [&](const char *choice)
	{
		// An option that names no item, such as "None", becomes a blank item, so that the
		// following slots keep their places in the lists below.
		const BaseItem *item = ChosenItem(choice);
		return item ? CharacterItem::Create(*item, static_cast<std::int16_t>(level))
					: std::make_shared<CharacterItem>();
	};
	std::vector<Shared<CharacterBuff>> buffs;
	// The Buff list offers skills that have effects in their buff or in their debuff, so both
	// kinds are created here.
	if (const auto *skill = App().content.Find<BaseSkill>(choices["Buff"]))
		for (const BuffType type : {BuffType::SkillBuff, BuffType::SkillDebuff})
			buffs.push_back(CharacterBuff::Create(type, skill->DataId(), 1));
	for (BaseCharacterModel *model : Models())
	{
		model->SetEquipWeapons({create("Weapon"), create("OffHand")});
		model->SetEquipItems({create("Armor"), create("Hair"), create("Face"), create("Colors")});
		model->SetBuffs(buffs);
		model->StopActionAnimation();
		model->StopSkillCastAnimation();
	}
	// The running loop is stopped before its successor is created, so that two of them never drive
	// the models at once.
	repetition.Stop();
	repetition = RepeatAction(choices["Action"]);
}

std::vector<BaseCharacterModel *> ModelStage::Models() const
{
	if (!manager)
		return {};
	// Either model may be missing; without a camera, for instance, ShowFigure makes no
	// first-person one.
	std::vector<BaseCharacterModel *> models{manager->ActiveModel(), manager->FpsModel()};
	std::erase(models, nullptr);
	return models;
}

BaseItem *ModelStage::ChosenItem(const std::string &choice)
{
	return App().content.Find<BaseItem>(choices[choice]);
}

// The action is taken by value because the coroutine goes on after the call returns, when a
// reference into the choices could already show another option. The skill and weapon are looked up
// once, which is enough since ApplyChoices starts a new routine after each choice.
Routine ModelStage::RepeatAction(std::string action)
{
	const BaseSkill *skill = App().content.Find<BaseSkill>(action);
	const auto *weapon = ItemAs<IWeaponItem>(ChosenItem("Weapon"));
	// The id of a skill goes before that of the weapon's type, and 0 stands for neither.
	const int dataId = skill ? skill->DataId() : weapon ? weapon->GetWeaponType()->DataId() : 0;
	// "Attack 1" and "Attack 2" share a type and differ by the index below, 0 or 1. "Left attack"
	// doesn't begin with "Attack", so it reaches its own case. "Hurt" and "Jump" end up as None.
	const AnimActionType type = skill                          ? AnimActionType::SkillRightHand
								: action.starts_with("Attack") ? AnimActionType::AttackRightHand
								: action == "Left attack"      ? AnimActionType::AttackLeftHand
								: action == "Reload"           ? AnimActionType::ReloadRightHand
															   : AnimActionType::None;
	// The manager is tested in each round, since it may have been destroyed during a wait.
	while (manager && action != "None")
	{
		if (const float castTime = skill ? skill->GetCastDuration(1) : 0.0f; castTime > 0.0f)
		{
			manager->ActiveModel()->InstantiateEffect(skill->skillCastEffects);
			for (BaseCharacterModel *model : Models())
				model->PlaySkillCastClip(dataId, castTime);
			// The action itself starts only after the full cast time. Skills without one skip this
			// block.
			co_await RealSeconds{castTime};
		}
		const int index = action == "Attack 2" ? 1 : 0;
		for (BaseCharacterModel *model : Models())
		{
			if (action == "Hurt")
				model->PlayHitAnimation();
			else if (action == "Jump")
				model->PlayJumpAnimation();
			model->PlayActionAnimation(type, dataId, index);
		}
		std::vector<float> triggers;
		float total = 0.0f;
		if (type == AnimActionType::AttackRightHand && manager &&
			manager->ActiveModel()->GetRightHandAttackAnimation(dataId, index, triggers, total))
			for (const float trigger : triggers)
			{
				// Each wait begins when the previous one ends, so triggers of 0.2 and 0.3 launch
				// effects after 0.2 and 0.5 seconds.
				co_await RealSeconds{trigger};
				for (const BaseCharacterModel *model : Models())
					model->PlayWeaponLaunchEffect(type);
			}
		// This pause separates the rounds. It is also the only wait in a round without a cast or
		// triggers, where the loop would otherwise never give back control.
		co_await RealSeconds{2.0};
	}
}

}
