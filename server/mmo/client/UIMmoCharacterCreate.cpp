#include "server/mmo/client/UIMmoCharacterCreate.h"

#include "character/records/PlayerCharacterData.h"
#include "core/actors/CharacterRace.h"
#include "core/util/Names.h"
#include "server/mmo/client/CentralResponses.h"

namespace Talvaro::MMO
{

template <class LocalWindow> void UIMmoCreation<LocalWindow>::OnClickCreate()
{
	MMOClientInstance *client = IdleCentralSession();
	if (!client)
		return;
	if (!this->SelectedPlayerCharacter())
		return UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_INVALID_DATA);
	PlayerCharacterData character = this->MakeCharacter(this->TrimmedName());
	if (!IsPlainName(character.characterName))
		return UISceneGlobal::ShowErrorDialog("AmbiguousName");
	client->RequestCreateCharacter(character, RespondTo(*this, &UIMmoCreation::OnRequestedCreateCharacter));
}

template <class LocalWindow>
void UIMmoCreation<LocalWindow>::OnRequestedCreateCharacter(AckResponseCode code,
															const ResponseCreateCharacterMessage &response)
{
	using Error = ResponseCreateCharacterMessage::Error;
	if (!ShowFailure(code, response.error,
					 {{Error::NotLoggedin, UITextKeys::UI_ERROR_NOT_LOGGED_IN},
					  {Error::InvalidData, UITextKeys::UI_ERROR_INVALID_DATA},
					  {Error::TooShortCharacterName, UITextKeys::UI_ERROR_CHARACTER_NAME_TOO_SHORT},
					  {Error::TooLongCharacterName, UITextKeys::UI_ERROR_CHARACTER_NAME_TOO_LONG},
					  {Error::CharacterNameAlreadyExisted, UITextKeys::UI_ERROR_CHARACTER_NAME_EXISTED},
					  {Error::TooManyNewcomers, "UI_ERROR_TOO_MANY_NEWCOMERS"}}))
		this->eventOnCreateCharacter();
}

template class UIMmoCreation<UICharacterCreate>;
template class UIMmoCreation<UICharacterCreateExtension>;
template class UIMmoCreation<UICharacterCreateWithRace>;

Faction *UIMmoCharacterCreateWithRace::FactionOf(const CharacterRace &race)
{
	const std::vector<Faction *> factions = GetSelectableFactions();
	return factions.size() < 2 ? nullptr : factions[race.Name() == "Human" ? 0 : 1];
}

}
