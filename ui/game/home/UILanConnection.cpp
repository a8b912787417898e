#include "ui/game/home/UILanConnection.h"

#include "core/game/GameInstance.h"
#include "core/game/NetworkSetting.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/InputField.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "ui/framework/dialogs/UISceneGlobal.h"

namespace Talvaro
{

namespace
{

// Anybody can answer with invented worlds. A join leads to the configured port, whose world is listed in any case.
constexpr std::size_t maxListedHosts = 200;
constexpr int maxHostsOfAddress = 4;

// Per peer, because the home scene is loaded anew after a game.
struct KeptAddress
{
	std::optional<std::string> text;
};

}

void UILanConnection::Describe(ClassInfo<UILanConnection> &c)
{
	c.Base<UIBase>();
	c.Fields<&UILanConnection::inputNetworkAddress, &UILanConnection::discoveryEntryPrefab,
			 &UILanConnection::discoveryEntryContainer, &UILanConnection::searchingObject,
			 &UILanConnection::buttonJoinDiscovery>();
}

std::string UILanConnection::DefaultNetworkAddress()
{
	const GameInstance *game = GameInstance::Singleton();
	return game ? game->GetNetworkSetting()->networkAddress : std::string();
}

int UILanConnection::DefaultNetworkPort()
{
	const GameInstance *game = GameInstance::Singleton();
	return game ? game->GetNetworkSetting()->networkPort : 0;
}

std::string UILanConnection::NetworkAddress() const
{
	return inputNetworkAddress ? std::string(Trim(inputNetworkAddress->GetText())) : DefaultNetworkAddress();
}

void UILanConnection::KeepNetworkAddress() const
{
	App().Get<KeptAddress>().text = NetworkAddress();
}

std::optional<RemoteEndPoint> UILanConnection::GetSelectedRemoteEndPoint()
{
	const UIDiscoveryEntry *selected = hosts.Selected();
	return selected ? std::optional(remoteEndPoints[selected]) : std::nullopt;
}

LanDiscovery *UILanConnection::CacheDiscovery()
{
	if (const auto *session = cacheDiscovery ? nullptr : LanRpgNetworkManager::Singleton())
		cacheDiscovery = &session->CacheDiscovery();
	if (!cacheDiscovery)
		LogWarning("[UIDiscoveryConnection] networkManager or its discovery is empty");
	return cacheDiscovery;
}

void UILanConnection::OnReceivedBroadcast(const RemoteEndPoint &remoteEndPoint, const std::string &data)
{
	const std::optional<DiscoveryData> host = DiscoveryData::FromJson(data);
	if (!host || host->id.empty())
		return;
	if (const auto known = std::ranges::find(discoveries, remoteEndPoint, &Discovery::endPoint);
		known != discoveries.end())
		known->host = *host;
	else if (discoveries.size() < maxListedHosts &&
			 (remoteEndPoint.port == DefaultNetworkPort() ||
			  std::ranges::count(discoveries, remoteEndPoint.address,
								 [](const Discovery &other) { return other.endPoint.address; }) < maxHostsOfAddress))
		discoveries.push_back({remoteEndPoint, *host});
	else
		return;
	const bool isFirstHost = hosts.IsEmpty();
	UpdateList();
	// The button was disabled when the window took the focus.
	if (Ui &ui = App().Get<Ui>();
		isFirstHost && buttonJoinDiscovery && !ui.IsTyping() && !UISceneGlobal::IsAnyDialogVisible())
		ui.Select(&buttonJoinDiscovery->Self());
}

void UILanConnection::UpdateList()
{
	const auto key = [](const Discovery &known)
	{ return known.endPoint.address + ':' + std::to_string(known.endPoint.port); };
	const auto bind = [&](UIDiscoveryEntry &entry, const Discovery &known, int)
	{
		entry.SetData(known.host);
		remoteEndPoints[&entry] = known.endPoint;
	};
	hosts.Fill(discoveries, {.key = key, .bind = bind});
	SetActive(searchingObject, hosts.IsEmpty());
	if (buttonJoinDiscovery)
		buttonJoinDiscovery->SetInteractable(!hosts.IsEmpty());
}

void UILanConnection::OnShowing()
{
	Listen(CacheDiscovery(), &LanDiscovery::onReceivedBroadcast, &UILanConnection::OnReceivedBroadcast);
	if (inputNetworkAddress)
		inputNetworkAddress->SetText(App().Get<KeptAddress>().text.value_or(DefaultNetworkAddress()));
	UpdateList();
}

void UILanConnection::OnEnable()
{
	if (cacheDiscovery)
		cacheDiscovery->StartClient();
}

void UILanConnection::OnDisable()
{
	if (cacheDiscovery)
		cacheDiscovery->StopClient();
}

}
