#pragma once

#include "server/mmo/client/MMOClientInstance.h"
#include "ui/game/home/UICharacterCreateWithRace.h"

namespace Talvaro::MMO
{

// One of the local creation windows, sending the character to the central server, which checks the name.
template <class LocalWindow> class UIMmoCreation : public LocalWindow
{
public:
	void OnClickCreate() override;
	void OnRequestedCreateCharacter(AckResponseCode code, const ResponseCreateCharacterMessage &response);
};

extern template class UIMmoCreation<UICharacterCreate>;
extern template class UIMmoCreation<UICharacterCreateExtension>;
extern template class UIMmoCreation<UICharacterCreateWithRace>;

class UIMmoCharacterCreate : public UIMmoCreation<UICharacterCreate>
{
public:
	static void Describe(ClassInfo<UIMmoCharacterCreate> &c) { c.Base<UICharacterCreate>(); }
};

class UIMmoCharacterCreateExtension : public UIMmoCreation<UICharacterCreateExtension>
{
public:
	static void Describe(ClassInfo<UIMmoCharacterCreateExtension> &c) { c.Base<UICharacterCreateExtension>(); }
};

// The race named "Human" selects the first faction, every other race the second.
class UIMmoCharacterCreateWithRace : public UIMmoCreation<UICharacterCreateWithRace>
{
public:
	static void Describe(ClassInfo<UIMmoCharacterCreateWithRace> &c) { c.Base<UICharacterCreateWithRace>(); }

protected:
	Faction *FactionOf(const CharacterRace &race) override;
};

}
