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
	void OnClickDelete() override; // asks no question
	void OnRequestedDeleteCharacter(AckResponseCode code, const ResponseDeleteCharacterMessage &response);
};

}
