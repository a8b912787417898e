#include "server/mmo/client/UIMmoCharacterList.h"

#include "character/records/PlayerCharacterData.h"
#include "server/mmo/client/CentralResponses.h"

namespace Talvaro::MMO
{

void UIMmoCharacterList::LoadCharacters()
{
	eventOnNotAbleToCreateCharacter();
	if (MMOClientInstance *client = MMOClientInstance::Singleton(); client && client->IsConnectedToCentralServer())
		client->RequestCharacters(RespondTo(*this, &UIMmoCharacterList::OnRequestedCharacters));
}

void UIMmoCharacterList::OnRequestedCharacters(AckResponseCode code, const ResponseCharactersMessage &response)
{
	using enum ResponseCharactersMessage::Error;
	std::vector<PlayerCharacterData> received;
	if (!ShowFailure(code, response.error, {{NotLoggedin, UITextKeys::UI_ERROR_NOT_LOGGED_IN}}))
		for (const Shared<PlayerCharacterData> &character : response.characters)
			received.push_back(*character);
	ShowCharacters(received);
}

void UIMmoCharacterList::OnClickStart()
{
	const PlayerCharacterData *selected = RequireSelectionToStart();
	if (MMOClientInstance *client = IdleCentralSession(); client && selected)
		client->RequestSelectCharacter(selected->id, RespondTo(*this, &UIMmoCharacterList::OnRequestedSelectCharacter));
}

void UIMmoCharacterList::OnRequestedSelectCharacter(AckResponseCode code,
													const ResponseSelectCharacterMessage &response)
{
	using enum ResponseSelectCharacterMessage::Error;
	if (!ShowFailure(code, response.error,
					 {{NotLoggedin, UITextKeys::UI_ERROR_NOT_LOGGED_IN},
					  {AlreadySelectCharacter, UITextKeys::UI_ERROR_ALREADY_SELECT_CHARACTER},
					  {InvalidCharacterData, UITextKeys::UI_ERROR_INVALID_CHARACTER_DATA},
					  {MapNotReady, UITextKeys::UI_ERROR_MAP_SERVER_NOT_READY}}))
		MMOClientInstance::Singleton()->StartMapClient(response.sceneName, response.networkAddress,
													   response.networkPort);
	else if (response.error == InvalidCharacterData) // deleted since, perhaps by a request that had timed out
		LoadCharacters();
}

void UIMmoCharacterList::DeleteCharacter(const std::string &id)
{
	if (MMOClientInstance *client = IdleCentralSession())
		client->RequestDeleteCharacter(id, RespondTo(*this, &UIMmoCharacterList::OnRequestedDeleteCharacter));
}

void UIMmoCharacterList::OnRequestedDeleteCharacter(AckResponseCode code,
													const ResponseDeleteCharacterMessage &response)
{
	using enum ResponseDeleteCharacterMessage::Error;
	if (!ShowFailure(code, response.error,
					 {{NotLoggedin, UITextKeys::UI_ERROR_NOT_LOGGED_IN},
					  {InvalidCharacterData, UITextKeys::UI_ERROR_INVALID_CHARACTER_DATA}}) ||
		response.error == InvalidCharacterData)
		LoadCharacters();
}

}
