/*
 * Registers the classes in three groups: the session with its server settings, home and loading
 * windows, then the server list, login and registration, and last the character list and the
 * variants of character creation.
 */
#include "server/mmo/client/RegisterOnline.h"

#include "server/mmo/client/UIMmoCentralAckLoading.h"
#include "server/mmo/client/UIMmoCharacterCreate.h"
#include "server/mmo/client/UIMmoCharacterList.h"
#include "server/mmo/client/UIMmoRegister.h"
#include "server/mmo/client/UIMmoSceneHome.h"
#include "server/mmo/client/UIMmoServerList.h"

namespace Talvaro::MMO
{

void RegisterOnline()
{
	RegisterClasses<MmoNetworkSetting, MMOClientInstance, UIMmoSceneHome, UIMmoCentralAckLoading>();
	RegisterClasses<UIMmoServerList, UIMmoServerEntry, UIMmoServerEntrySelectionManager, UIMmoLogin, UIMmoRegister>();
	RegisterClasses<UIMmoCharacterList, UIMmoCharacterCreate, UIMmoCharacterCreateExtension,
					UIMmoCharacterCreateWithRace>();
}
}
