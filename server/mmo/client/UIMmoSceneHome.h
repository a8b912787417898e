#pragma once

#include "server/mmo/client/UIMmoLogin.h"
#include "ui/game/home/UIHistory.h"

namespace Talvaro::MMO
{

// The home menu of online play. It follows the central link: `firstUI` without one, the login window with one. A player
// who returns from a map is reconnected and logged in again by their access token.
class UIMmoSceneHome : public UIHistory
{
public:
	static void Describe(ClassInfo<UIMmoSceneHome> &c);

	Ref<UIMmoLogin> uiLogin;
	Event<> onValidateAccessTokenSuccess;

	void OnCentralServerConnected();
	void OnCentralServerDisconnected(const DisconnectInfo &info);
	void OnValidateAccessToken(AckResponseCode code);
	void OnClickLogout();
	void OnUserLogout();
	void OnClickDisconnect();
	void OnClickExit();

protected:
	void OnEnable() override;
	void OnDisable() override;

private:
	void ShowLogin();
};

}
