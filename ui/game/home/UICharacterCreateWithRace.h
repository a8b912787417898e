#pragma once

#include <vector>

#include "ui/game/home/UICharacterCreateExtension.h"

namespace Talvaro
{

class CharacterGender;
class CharacterRace;
class Toggle;

struct CharacterRaceTogglePair
{
	CharacterRace *race = nullptr;
	Ref<Toggle> toggle;
	static void Describe(ClassInfo<CharacterRaceTogglePair> &c);
};

struct CharacterGenderTogglePair
{
	CharacterGender *gender = nullptr;
	Ref<Toggle> toggle;
	static void Describe(ClassInfo<CharacterGenderTogglePair> &c);
};

// Character creation in which toggles for race and gender choose the template. The nth race selects the nth faction.
class UICharacterCreateWithRace : public UICharacterCreateExtension
{
public:
	static void Describe(ClassInfo<UICharacterCreateWithRace> &c);

	std::vector<CharacterRaceTogglePair> raceToggles;
	std::vector<CharacterGenderTogglePair> genderToggles;

	// Until both a race and a gender are chosen, the first pairs of both lists count.
	std::vector<BasePlayerCharacterEntity *> GetCreatableCharacters() override;
	void OnRaceToggleUpdate(CharacterRace *race, bool isOn);
	void OnGenderToggleUpdate(CharacterGender *gender, bool isOn);

protected:
	virtual Faction *FactionOf(const CharacterRace &race); // may be null
	void OnShowing() override;

private:
	void SelectFactionOfRace();

	CharacterRace *selectedRace = nullptr;
	CharacterGender *selectedGender = nullptr;
};

}
