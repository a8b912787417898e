#include "ui/game/home/UICharacterCreateWithRace.h"

#include "core/actors/CharacterGender.h"
#include "core/actors/CharacterRace.h"
#include "engine/ui/widgets/Toggle.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void CharacterRaceTogglePair::Describe(ClassInfo<CharacterRaceTogglePair> &c)
{
	c.Fields<&CharacterRaceTogglePair::race, &CharacterRaceTogglePair::toggle>();
}

void CharacterGenderTogglePair::Describe(ClassInfo<CharacterGenderTogglePair> &c)
{
	c.Fields<&CharacterGenderTogglePair::gender, &CharacterGenderTogglePair::toggle>();
}

void UICharacterCreateWithRace::Describe(ClassInfo<UICharacterCreateWithRace> &c)
{
	c.Base<UICharacterCreateExtension>();
	c.Fields<&UICharacterCreateWithRace::raceToggles, &UICharacterCreateWithRace::genderToggles>();
}

std::vector<BasePlayerCharacterEntity *> UICharacterCreateWithRace::GetCreatableCharacters()
{
	const CharacterRace *race = selectedRace;
	const CharacterGender *gender = selectedGender;
	if (!race || !gender)
	{
		race = raceToggles.empty() ? nullptr : raceToggles.front().race;
		gender = genderToggles.empty() ? nullptr : genderToggles.front().gender;
	}
	std::vector<BasePlayerCharacterEntity *> templates = UICharacterCreateExtension::GetCreatableCharacters();
	std::erase_if(templates, [&](const BasePlayerCharacterEntity *entity)
				  { return entity->race != race || entity->gender != gender; });
	return templates;
}

void UICharacterCreateWithRace::OnRaceToggleUpdate(CharacterRace *race, bool isOn)
{
	if (!isOn)
		return;
	selectedRace = race;
	LoadCharacters(); // each race proposes a class of its own
	SelectFactionOfRace();
}

void UICharacterCreateWithRace::OnGenderToggleUpdate(CharacterGender *gender, bool isOn)
{
	if (!isOn)
		return;
	selectedGender = gender;
	ReloadCharacters();
}

Faction *UICharacterCreateWithRace::FactionOf(const CharacterRace &race)
{
	const std::vector<Faction *> factions = GetSelectableFactions();
	Faction *faction = nullptr;
	for (std::size_t i = 0; i < std::min(raceToggles.size(), factions.size()); ++i)
		if (raceToggles[i].race == &race)
			faction = factions[i];
	return faction;
}

void UICharacterCreateWithRace::OnShowing()
{
	for (const CharacterRaceTogglePair &pair : raceToggles)
	{
		Listen(pair.toggle, &Talvaro::Toggle::onValueChanged,
			   [this, race = pair.race](bool isOn) { OnRaceToggleUpdate(race, isOn); });
		if (pair.toggle && pair.toggle->IsOn())
			selectedRace = pair.race;
	}
	for (const CharacterGenderTogglePair &pair : genderToggles)
	{
		Listen(pair.toggle, &Talvaro::Toggle::onValueChanged,
			   [this, gender = pair.gender](bool isOn) { OnGenderToggleUpdate(gender, isOn); });
		if (pair.toggle && pair.toggle->IsOn())
			selectedGender = pair.gender;
	}
	UICharacterCreateExtension::OnShowing();
	SelectFactionOfRace();
}

void UICharacterCreateWithRace::SelectFactionOfRace()
{
	if (Faction *faction = selectedRace ? FactionOf(*selectedRace) : nullptr)
		SelectFaction(*faction);
}

}
