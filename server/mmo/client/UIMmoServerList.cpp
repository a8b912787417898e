#include "server/mmo/client/UIMmoServerList.h"

#include "server/mmo/client/MMOClientInstance.h"

namespace Talvaro::MMO
{

void UIMmoServerEntry::Describe(ClassInfo<UIMmoServerEntry> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIMmoServerEntry::textTitle>();
}

void UIMmoServerEntry::UpdateData()
{
	if (const MmoNetworkSetting *setting = Data())
		textTitle.SetText(LanguageManager::GetText(setting->title, setting->title));
}

void UIMmoServerList::Describe(ClassInfo<UIMmoServerList> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIMmoServerList::uiServerEntryPrefab, &UIMmoServerList::uiServerEntryContainer,
			 &UIMmoServerList::uiTextConnecting>();
	c.Methods<&UIMmoServerList::OnClickConnect>();
}

void UIMmoServerList::OnClickConnect()
{
	MMOClientInstance *client = MMOClientInstance::Singleton();
	if (const UIMmoServerEntry *entry = servers.Selected(); entry && client)
		client->StartCentralClient(entry->Data()->networkAddress, entry->Data()->networkPort);
}

void UIMmoServerList::OnShowing()
{
	servers.Clear();
	if (const MMOClientInstance *client = MMOClientInstance::Singleton())
		servers.Fill(client->networkSettings,
					 {.filter = [](MmoNetworkSetting *setting) { return setting != nullptr; }});
	OnUpdate();
}

void UIMmoServerList::OnUpdate()
{
	const MMOClientInstance *client = MMOClientInstance::Singleton();
	const bool isConnecting = client && client->centralNetworkManager->IsClient();
	uiTextConnecting.SetActive(isConnecting);
	if (isConnecting)
		uiTextConnecting.Format("UI_CHARACTERS_CONNECTING", EscapeTags(client->SelectedCentralAddress()));
}

}
