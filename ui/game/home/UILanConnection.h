#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/transport/LanDiscovery.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/game/home/UIDiscoveryEntry.h"

namespace Talvaro
{

class InputField;

// The player picks a host found on the local network, or types an address. It searches while it is open. Hosts stay
// listed, in the order in which they were first heard.
class UILanConnection : public UIBase
{
public:
	static void Describe(ClassInfo<UILanConnection> &c);

	Ref<InputField> inputNetworkAddress;
	Ref<UIDiscoveryEntry> discoveryEntryPrefab;
	Ref<SceneObject> discoveryEntryContainer;
	Ref<SceneObject> searchingObject; // active while no host is listed
	Ref<Button> buttonJoinDiscovery;  // usable while one is

	static std::string DefaultNetworkAddress();
	static int DefaultNetworkPort();
	std::string NetworkAddress() const;
	// From now on the window opens with the present address instead of the default, also after a failed join.
	void KeepNetworkAddress() const;
	std::optional<RemoteEndPoint> GetSelectedRemoteEndPoint();
	LanDiscovery *CacheDiscovery();

	// `data` comes from anybody on the network.
	void OnReceivedBroadcast(const RemoteEndPoint &remoteEndPoint, const std::string &data);
	void UpdateList();

protected:
	void OnShowing() override;
	void OnEnable() override;
	void OnDisable() override;

private:
	UISelectionList<UIDiscoveryEntry> hosts{*this, discoveryEntryPrefab, discoveryEntryContainer,
											UISelectionMode::Toggle};
	struct Discovery
	{
		RemoteEndPoint endPoint;
		DiscoveryData host;
	};
	// One for each end point. Ids are no secret, so another address can't take over the entry of a host.
	std::vector<Discovery> discoveries;
	std::map<const UIDiscoveryEntry *, RemoteEndPoint> remoteEndPoints;
	Ref<LanDiscovery> cacheDiscovery;
};

}
