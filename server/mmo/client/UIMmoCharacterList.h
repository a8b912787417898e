#pragma once

#include "server/mmo/client/MMOClientInstance.h"
#include "ui/game/home/UICharacterList.h"

namespace Talvaro::MMO
{

// The account's characters, from the central server. Starting one connects to the server of its map.
class UIMmoCharacterList : public UICharacterList
{
public:
	static void Describe(ClassInfo<UIMmoCharacterList> &c) { c.Base<UICharacterList>(); }

	void LoadCharacters() override;
	void OnRequestedCharacters(AckResponseCode code, const ResponseCharactersMessage &response);
	void OnClickStart() override;
	void OnRequestedSelectCharacter(AckResponseCode code, const ResponseSelectCharacterMessage &response);
	void OnRequestedDeleteCharacter(AckResponseCode code, const ResponseDeleteCharacterMessage &response);

protected:
	void DeleteCharacter(const std::string &id) override;
	// The cash belongs to the account. Only the servers know who leads a guild or a party.
	TextKey DeletionQuestion(const std::string &) const override { return "UI_CHARACTERS_DELETE_ONLINE"; }
};

}
