#pragma once

#include "server/mmo/client/MmoNetworkSetting.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro::MMO
{

class UIMmoServerEntry : public UISelectionEntry<MmoNetworkSetting *>
{
public:
	static void Describe(ClassInfo<UIMmoServerEntry> &c);

	TextRef textTitle;

protected:
	void UpdateData() override;
};

class UIMmoServerEntrySelectionManager : public UISelectionManagerOf<UIMmoServerEntry>
{
};

// The central servers of the session's `networkSettings`, with the first one selected.
class UIMmoServerList : public UIBase
{
public:
	static void Describe(ClassInfo<UIMmoServerList> &c);

	Ref<UIMmoServerEntry> uiServerEntryPrefab;
	Ref<SceneObject> uiServerEntryContainer;
	TextRef uiTextConnecting; // active while the central link connects

	void OnClickConnect();

protected:
	void OnShowing() override;
	void OnUpdate() override;

private:
	UISelectionList<UIMmoServerEntry> servers{*this, uiServerEntryPrefab, uiServerEntryContainer,
											  UISelectionMode::Toggle};
};

}
