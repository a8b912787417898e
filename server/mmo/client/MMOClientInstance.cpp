/*
 * Takes the player from login to a map server over two links. Requests go out on the central link,
 * and those that affect who is logged in wrap their callback in ThenUpdate, which then rewrites
 * the identity. SetIdentity is the one place that changes it, and it keeps the map link's copy
 * equal. When the map link opens, OnMapServerConnected stops the central one. The links' events
 * reach this class between OnEnable and OnDisable.
 */
#include "server/mmo/client/MMOClientInstance.h"

#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "core/scene/PersistentSingleton.h"
#include "server/mmo/client/MmoNetworkSetting.h"
#include "server/mmo/map/MapNetworkManager.h"

namespace Talvaro::MMO
{

namespace
{

// Runs the caller's callback, if any, and then `update` with the response, or with null unless it succeeded.
template <class Response, class Update>
ResponseCallback<Response> ThenUpdate(MMOClientInstance &client, ResponseCallback<Response> callback, Update update)
{
	// The callback may destroy the session, and `update` holds a plain pointer to it, so the Ref
	// is tested after the callback has run.
	return [self = Ref<MMOClientInstance>(&client), callback = std::move(callback), update](AckResponseCode code,
																							const Response &response)
	{
		if (callback)
			callback(code, response);
		if (self)
			update(code == AckResponseCode::Success ? &response : nullptr);
	};
}
}

void MMOClientInstance::Describe(ClassInfo<MMOClientInstance> &c)
{
	c.Base<Component>();
	c.Fields<&MMOClientInstance::centralNetworkManager, &MMOClientInstance::mapNetworkManager,
			 &MMOClientInstance::useWebSocket, &MMOClientInstance::webSocketSecure,
			 &MMOClientInstance::webSocketTrustedFile, &MMOClientInstance::networkSettings>();
}

MMOClientInstance *MMOClientInstance::Singleton()
{
	return PersistentSingleton<MMOClientInstance>::Get();
}

void MMOClientInstance::ClearClientData()
{
	selectedCentralAddress.clear();
	selectedCentralPort = 0;
	SetIdentity({}, {}, {});
}

// --- Links

void MMOClientInstance::StartCentralClient()
{
	centralNetworkManager->StartClient();
}

void MMOClientInstance::StartCentralClient(const std::string &address, int port)
{
	// Compared before the new values are stored. Going from port 6000 to 6001 at the same address
	// clears the identity; connecting again to 6000 keeps it, so the token can still be validated.
	if (address != selectedCentralAddress || port != selectedCentralPort)
		SetIdentity({}, {}, {});
	centralNetworkManager->networkAddress = selectedCentralAddress = address;
	centralNetworkManager->networkPort = selectedCentralPort = port;
	StartCentralClient();
}

void MMOClientInstance::StopCentralClient()
{
	centralNetworkManager->StopClient();
}

bool MMOClientInstance::IsConnectedToCentralServer() const
{
	return centralNetworkManager && centralNetworkManager->IsClientConnected();
}

void MMOClientInstance::StartMapClient(const std::string &sceneName, const std::string &address, int port)
{
	// A map id leads to its map's scene; a name that MapInfos doesn't know is taken as the scene
	// itself.
	const BaseMapInfo *map = GameInstance::MapInfos().Find(sceneName);
	mapNetworkManager->onlineScene = map ? map->Scene().SceneName() : sceneName;
	mapNetworkManager->networkAddress = address;
	mapNetworkManager->networkPort = port;
	mapNetworkManager->StartClient(address, port);
}

void MMOClientInstance::StopMapClient()
{
	mapNetworkManager->StopClient();
}

// --- Requests

void MMOClientInstance::RequestUserLogin(const std::string &username, const std::string &password,
										 ResponseCallback<ResponseUserLoginMessage> callback)
{
	// A failed login also clears an earlier identity, and a successful one starts without a
	// selected character.
	const auto update = [this](const ResponseUserLoginMessage *login)
	{ SetIdentity(login ? login->userId : "", login ? login->accessToken : "", {}); };
	centralNetworkManager->RequestUserLogin(username, password, ThenUpdate(*this, std::move(callback), update));
}

void MMOClientInstance::RequestUserRegister(const std::string &username, const std::string &password,
											ResponseCallback<ResponseUserRegisterMessage> callback)
{
	// Registering doesn't log in, so the identity is left alone and the callback is passed on
	// directly.
	centralNetworkManager->RequestUserRegister(username, password, std::move(callback));
}

void MMOClientInstance::RequestUserLogout(ResponseCallback<EmptyMessage> callback)
{
	// The response is ignored: the identity is cleared even if the request fails or times out.
	const auto update = [this](const EmptyMessage *) { SetIdentity({}, {}, {}); };
	centralNetworkManager->RequestUserLogout(ThenUpdate(*this, std::move(callback), update));
}

void MMOClientInstance::RequestValidateAccessToken(const std::string &user, const std::string &token,
												   ResponseCallback<ResponseValidateAccessTokenMessage> callback)
{
	// User and token are replaced by those in the response, or cleared on failure; the selected
	// character is kept either way.
	const auto update = [this](const ResponseValidateAccessTokenMessage *valid)
	{ SetIdentity(valid ? valid->userId : "", valid ? valid->accessToken : "", selectCharacterId); };
	centralNetworkManager->RequestValidateAccessToken(user, token, ThenUpdate(*this, std::move(callback), update));
}

void MMOClientInstance::RequestCharacters(ResponseCallback<ResponseCharactersMessage> callback)
{
	centralNetworkManager->RequestCharacters(std::move(callback));
}

void MMOClientInstance::RequestCreateCharacter(PlayerCharacterData &character,
											   ResponseCallback<ResponseCreateCharacterMessage> callback)
{
	centralNetworkManager->RequestCreateCharacter(character, std::move(callback));
}

void MMOClientInstance::RequestDeleteCharacter(const std::string &characterId,
											   ResponseCallback<ResponseDeleteCharacterMessage> callback)
{
	centralNetworkManager->RequestDeleteCharacter(characterId, std::move(callback));
}

void MMOClientInstance::RequestSelectCharacter(const std::string &characterId,
											   ResponseCallback<ResponseSelectCharacterMessage> callback)
{
	// The id is captured by value, as the caller's string may be gone when the response comes. A
	// failed selection clears the previous one but keeps the login.
	const auto update = [this, characterId](const ResponseSelectCharacterMessage *selected)
	{ SetIdentity(userId, accessToken, selected ? characterId : ""); };
	centralNetworkManager->RequestSelectCharacter(characterId, ThenUpdate(*this, std::move(callback), update));
}

// --- Life cycle

void MMOClientInstance::OnCreate()
{
	// A duplicate stops here and leaves the links' settings untouched.
	if (!PersistentSingleton<MMOClientInstance>::Claim(*this))
		return;
	// The list names its type because the two members differ; both convert to their common base. A
	// link that isn't set is skipped.
	for (NetworkManager *link : std::initializer_list<NetworkManager *>{centralNetworkManager, mapNetworkManager})
		if (link)
		{
			link->useWebSocket = useWebSocket;
			link->webSocket.isSecure = webSocketSecure;
			link->webSocket.trustedFile = webSocketTrustedFile;
		}
}

void MMOClientInstance::OnEnable()
{
	if (CentralNetworkManager *central = centralNetworkManager)
	{
		// `this` is the key under which OnDisable removes the handler.
		central->onClientConnected.Add(this, [this] { onCentralClientConnected(); });
		central->onClientDisconnected.Add(this,
										  [this](const DisconnectInfo &info) { onCentralClientDisconnected(info); });
	}
	if (MapNetworkManager *map = mapNetworkManager)
	{
		// Not just forwarded like the other events, since the central link must be stopped as
		// well.
		map->onClientConnected.Add(this, &MMOClientInstance::OnMapServerConnected);
		map->onClientDisconnected.Add(this, [this](const DisconnectInfo &info) { onMapClientDisconnected(info); });
	}
}

void MMOClientInstance::OnDisable()
{
	// Without the removal the links would go on calling a disabled or destroyed session.
	if (CentralNetworkManager *central = centralNetworkManager)
	{
		central->onClientConnected.RemoveAll(this);
		central->onClientDisconnected.RemoveAll(this);
	}
	if (MapNetworkManager *map = mapNetworkManager)
	{
		map->onClientConnected.RemoveAll(this);
		map->onClientDisconnected.RemoveAll(this);
	}
}

// The map link sends its copy with every ready message, also after a warp.
void MMOClientInstance::SetIdentity(std::string user, std::string token, std::string characterId)
{
	// Needs the map link to be set. The parameters are copies, so callers can pass the current
	// fields to keep them; each is moved into the member first and copied to the link from there.
	mapNetworkManager->clientUserId = userId = std::move(user);
	mapNetworkManager->clientAccessToken = accessToken = std::move(token);
	mapNetworkManager->clientCharacterId = selectCharacterId = std::move(characterId);
}

void MMOClientInstance::OnMapServerConnected()
{
	// Raised first, so listeners run before the central link is stopped.
	onMapClientConnected();
	StopCentralClient();
}

}
