#pragma once

#include <functional>
#include <string>
#include <vector>

#include "server/mmo/central/CentralNetworkManager.h"

namespace Talvaro::MMO
{

class MapNetworkManager;
class MmoNetworkSetting;

// The client's online session: the link to the central server, then the link to a map server, and who is logged in.
// There is one per peer; it persists across scenes, and a duplicate destroys itself. It never reconnects by itself.
class MMOClientInstance : public Component
{
public:
	static void Describe(ClassInfo<MMOClientInstance> &c);
	static MMOClientInstance *Singleton();

	// Template values.
	Ref<CentralNetworkManager> centralNetworkManager;
	Ref<MapNetworkManager> mapNetworkManager;
	// For both links. With TLS the server's certificate must be trusted by the system or lie in the trusted file.
	bool useWebSocket = false, webSocketSecure = false;
	std::string webSocketTrustedFile;
	std::vector<MmoNetworkSetting *> networkSettings;

	// Stopping a link oneself raises no event.
	Event<> onCentralClientConnected, onMapClientConnected;
	Event<const DisconnectInfo &> onCentralClientDisconnected, onMapClientDisconnected;

	// The central server that was last connected to.
	const std::string &SelectedCentralAddress() const { return selectedCentralAddress; }
	int SelectedCentralPort() const { return selectedCentralPort; }
	// Empty until a login or a selection has succeeded.
	const std::string &UserId() const { return userId; }
	const std::string &AccessToken() const { return accessToken; }
	const std::string &SelectCharacterId() const { return selectCharacterId; }
	void ClearClientData(); // all five

	void StartCentralClient(); // to the address that is set on the link
	// Another server than the last one must not be shown the access token, so the identity is cleared for it.
	void StartCentralClient(const std::string &address, int port);
	void StopCentralClient();
	bool IsConnectedToCentralServer() const;
	// `sceneName` may also be a map id, as in the response to a selection. Once connected, the central link is stopped.
	void StartMapClient(const std::string &sceneName, const std::string &address, int port);
	void StopMapClient();

	// Requests to the central server. The optional callback runs before the identity is updated from the response.
	void RequestUserLogin(const std::string &username, const std::string &password,
						  ResponseCallback<ResponseUserLoginMessage> callback = {});
	void RequestUserRegister(const std::string &username, const std::string &password,
							 ResponseCallback<ResponseUserRegisterMessage> callback = {});
	void RequestUserLogout(ResponseCallback<EmptyMessage> callback = {});
	void RequestValidateAccessToken(const std::string &user, const std::string &token,
									ResponseCallback<ResponseValidateAccessTokenMessage> callback = {});
	void RequestCharacters(ResponseCallback<ResponseCharactersMessage> callback);
	void RequestCreateCharacter(PlayerCharacterData &character,
								ResponseCallback<ResponseCreateCharacterMessage> callback = {});
	void RequestDeleteCharacter(const std::string &characterId,
								ResponseCallback<ResponseDeleteCharacterMessage> callback = {});
	void RequestSelectCharacter(const std::string &characterId,
								ResponseCallback<ResponseSelectCharacterMessage> callback = {});

protected:
	void OnCreate() override;
	void OnEnable() override;
	void OnDisable() override;

private:
	void SetIdentity(std::string user, std::string token, std::string characterId);
	void OnMapServerConnected();

	std::string selectedCentralAddress;
	int selectedCentralPort = 0;
	std::string userId, accessToken, selectCharacterId;
};

}
