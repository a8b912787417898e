#include "server/mmo/client/UIMmoSceneHome.h"

#include "engine/core/scene/Application.h"
#include "ui/framework/dialogs/UISceneGlobal.h"

namespace Talvaro::MMO
{

void UIMmoSceneHome::Describe(ClassInfo<UIMmoSceneHome> &c)
{
	c.Base<UIHistory>();
	c.Fields<&UIMmoSceneHome::uiLogin, &UIMmoSceneHome::onValidateAccessTokenSuccess>();
	c.Methods<&UIMmoSceneHome::OnClickLogout, &UIMmoSceneHome::OnClickDisconnect, &UIMmoSceneHome::OnClickExit>();
}

void UIMmoSceneHome::OnCentralServerConnected()
{
	ShowLogin();
	MMOClientInstance *client = MMOClientInstance::Singleton();
	if (!client || client->UserId().empty() || client->AccessToken().empty())
		return;
	client->RequestValidateAccessToken(
		client->UserId(), client->AccessToken(),
		[self = Ref<UIMmoSceneHome>(this)](AckResponseCode code, const ResponseValidateAccessTokenMessage &)
		{
			if (self)
				self->OnValidateAccessToken(code);
		});
}

void UIMmoSceneHome::OnCentralServerDisconnected(const DisconnectInfo &info)
{
	UISceneGlobal::ShowDisconnectDialog(info);
	ClearHistory();
}

void UIMmoSceneHome::OnValidateAccessToken(AckResponseCode code)
{
	if (code == AckResponseCode::Success)
		onValidateAccessTokenSuccess();
}

void UIMmoSceneHome::OnClickLogout()
{
	if (MMOClientInstance *client = MMOClientInstance::Singleton(); client && client->IsConnectedToCentralServer())
		client->RequestUserLogout(
			[self = Ref<UIMmoSceneHome>(this)](AckResponseCode, const EmptyMessage &)
			{
				if (self)
					self->OnUserLogout();
			});
}

void UIMmoSceneHome::OnUserLogout()
{
	// The end of the link times the request out; the server list is up by then.
	if (const MMOClientInstance *client = MMOClientInstance::Singleton();
		client && client->IsConnectedToCentralServer())
		ShowLogin();
}

void UIMmoSceneHome::OnClickDisconnect()
{
	if (MMOClientInstance *client = MMOClientInstance::Singleton())
	{
		client->ClearClientData();
		client->StopCentralClient();
	}
	ClearHistory();
}

void UIMmoSceneHome::OnClickExit()
{
	App().Quit();
}

void UIMmoSceneHome::OnEnable()
{
	MMOClientInstance *client = MMOClientInstance::Singleton();
	if (!client)
		return;
	client->onCentralClientConnected.Add(this, &UIMmoSceneHome::OnCentralServerConnected);
	client->onCentralClientDisconnected.Add(this, &UIMmoSceneHome::OnCentralServerDisconnected);
	if (client->IsConnectedToCentralServer())
		OnCentralServerConnected();
	else if (!client->SelectedCentralAddress().empty() && client->SelectedCentralPort() > 0)
		client->StartCentralClient(client->SelectedCentralAddress(), client->SelectedCentralPort());
}

void UIMmoSceneHome::OnDisable()
{
	if (MMOClientInstance *client = MMOClientInstance::Singleton())
	{
		client->onCentralClientConnected.RemoveAll(this);
		client->onCentralClientDisconnected.RemoveAll(this);
	}
}

void UIMmoSceneHome::ShowLogin()
{
	ClearHistory();
	Next(uiLogin);
}

}
