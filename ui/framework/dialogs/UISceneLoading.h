#pragma once

#include <optional>
#include <string>

#include "engine/core/async/Routine.h"
#include "engine/ui/widgets/Image.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class NetworkGameManager;
class TipsData;

// Base of the overlays that cover the screen while a scene loads. They persist across scene loads and start hidden.
class UILoadingOverlay : public Component
{
public:
	static void Describe(ClassInfo<UILoadingOverlay> &c);

	Ref<SceneObject> rootObject; // a child: the component itself must keep running
	TextRef uiTextProgress;
	Ref<Image> imageGage;

protected:
	// Shows the overlay at 0% and returns the number of this load. Only the newest load updates and hides it.
	unsigned BeginLoad();
	unsigned NewestLoad() const { return newestLoad; }
	void ShowProgress(unsigned load, float progress) const;
	// Shows this progress for a moment, then hides the overlay.
	Routine FinishLoad(unsigned load, float progress = 1.0f, double seconds = 0.25);
	void Close(unsigned load) const;

private:
	unsigned newestLoad = 0;
};

// Loads a scene behind the overlay. Lower libraries reach it through UiServices.
class UISceneLoading : public UILoadingOverlay
{
public:
	static void Describe(ClassInfo<UISceneLoading> &c);
	static UISceneLoading *Singleton();

	// Completes when the overlay has closed, or at once when the load fails or a later one supersedes it.
	Routine LoadScene(std::string sceneName);

protected:
	void OnCreate() override;
};

// Covers the scene changes of a network manager and shows a random tip. On a client it stays until the player's own
// character is there, and offers the way back if that takes long. It follows the managers that exist at its start or
// after a scene change.
class UINetworkSceneLoading : public UILoadingOverlay
{
public:
	static void Describe(ClassInfo<UINetworkSceneLoading> &c);
	static UINetworkSceneLoading *Singleton();

	TextRef tipText;
	TipsData *tipsData = nullptr;
	Ref<SceneObject> leaveObject; // asks whether to leave the world

	void Follow(NetworkGameManager &manager);
	void OnLoadSceneStart(const std::string &sceneName, bool isOnline, float progress);
	void OnLoadSceneProgress(const std::string &sceneName, bool isOnline, float progress);
	void OnLoadSceneFinish(const std::string &sceneName, bool isOnline, float progress);
	void OnClickLeave();

protected:
	void OnCreate() override;
	void OnStart() override;
	void OnUpdate() override;

private:
	void FollowAll();
	bool IsWithoutCharacter() const;

	float spawnProgress = 0.0f;
	bool isInWorld = false;             // the scene of a session has been loaded
	std::optional<double> waitingSince; // unscaled
};

}
