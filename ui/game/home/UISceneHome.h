#pragma once

#include <string>

#include "ui/game/home/UIHistory.h"

namespace Talvaro
{

class UICharacterList;
class UILanConnection;
enum class GameStartType;

// The home menu. It chooses how the game will start; the character list starts it.
// The fourth child of its first child is the label that shows the version.
class UISceneHome : public UIHistory
{
public:
	static void Describe(ClassInfo<UISceneHome> &c);

	Ref<UILanConnection> uiLanConnection;
	Ref<UICharacterList> uiCharacterList;

	void OnClickSinglePlayer();
	void OnClickHost();
	void OnClickMultiplayer();
	void OnClickJoin();          // the typed address
	void OnClickJoinDiscovery(); // the selected host, at the configured port
	void OnClickExit();

protected:
	void OnStart() override;

private:
	void ChooseCharacter(GameStartType startType);
	void Join(const std::string &address);
};

}
