/*
 * Covers the screen with a progress bar during local scene loads, network scene loads and the wait
 * for a character. The overlays rest on a load counter: BeginLoad hands out a new number, and
 * ShowProgress and Close ignore a number that is no longer the newest, so a late finish cannot
 * close the overlay of a newer load. UISceneLoading runs its load itself in a routine.
 * UINetworkSceneLoading instead reacts to the events of the managers it follows, and checks in
 * each update whether a client still lacks its character.
 */
#include "ui/framework/dialogs/UISceneLoading.h"

#include <algorithm>
#include <utility>

#include "core/contracts/UiServices.h"
#include "core/language/TipsData.h"
#include "core/scene/PersistentSingleton.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "session/manager/WorldSpawner.h"

namespace Talvaro
{

namespace
{

// A host's world is populated once its scene has loaded. The scene fills this part of the bar, the spawn the rest.
constexpr float sceneShare = 0.5f;

bool IsHosting(bool isOnline)
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	return isOnline && session && session->IsServer();
}

}

void UILoadingOverlay::Describe(ClassInfo<UILoadingOverlay> &c)
{
	c.Base<Component>();
	c.Fields<&UILoadingOverlay::rootObject, &UILoadingOverlay::uiTextProgress, &UILoadingOverlay::imageGage>();
}

unsigned UILoadingOverlay::BeginLoad()
{
	// The counter has to rise before ShowProgress compares it; from here on the numbers of earlier
	// loads have no effect.
	ShowProgress(++newestLoad, 0.0f);
	if (rootObject)
		rootObject->SetActive(true);
	return newestLoad;
}

void UILoadingOverlay::ShowProgress(unsigned load, float progress) const
{
	if (load != newestLoad)
		return;
	uiTextProgress.SetText(FormatNumber(progress * 100.0f, 2) + '%');
	if (imageGage)
		imageGage->SetFill(progress);
}

// If another load begins during the wait, the Close at the end does nothing. A host relies on
// this: the first spawn report within the wait keeps the overlay open, and without one it closes
// by itself.
Routine UILoadingOverlay::FinishLoad(unsigned load, float progress, double seconds)
{
	ShowProgress(load, progress);
	co_await RealSeconds{seconds};
	Close(load);
}

void UILoadingOverlay::Close(unsigned load) const
{
	if (load == newestLoad && rootObject)
		rootObject->SetActive(false);
}

void UISceneLoading::Describe(ClassInfo<UISceneLoading> &c)
{
	c.Base<UILoadingOverlay>();
}

UISceneLoading *UISceneLoading::Singleton()
{
	return PersistentSingleton<UISceneLoading>::Get();
}

Routine UISceneLoading::LoadScene(std::string sceneName)
{
	LogInfo("UISceneLoading - LoadSceneRoutine");
	const unsigned number = BeginLoad();
	// Lets a frame pass with the overlay active before the load starts.
	co_await NextFrame{};
	const SceneLoad load = App().scenes.Load(sceneName);
	while (!load.IsDone())
	{
		ShowProgress(number, load.Progress());
		co_await NextFrame{};
	}
	if (load.HasFailed())
	{
		LogWarning("[UISceneLoading] Scene \"{}\" was not loaded: it is missing, or a later load replaced it",
				   sceneName);
		// Closes by number, so if a later load replaced this one and has its own number, the
		// overlay stays open for it.
		Close(number);
		co_return;
	}
	co_await NextFrame{};
	co_await FinishLoad(number);
}

void UISceneLoading::OnCreate()
{
	LogInfo("UISceneLoading - Awake");
	if (!PersistentSingleton<UISceneLoading>::Claim(*this))
		return;
	// Passing the newest number makes Close take effect, so the overlay starts hidden.
	Close(NewestLoad());
	// The service may outlive this overlay; the scene is then still loaded, without a progress
	// bar, and the caller gets an empty routine.
	App().Get<UiServices>().loadScene = [self = Ref<UISceneLoading>(this)](std::string sceneName)
	{
		if (self)
			return self->LoadScene(std::move(sceneName));
		Application::Current().scenes.Load(std::move(sceneName));
		return Routine();
	};
}

void UINetworkSceneLoading::Describe(ClassInfo<UINetworkSceneLoading> &c)
{
	c.Base<UILoadingOverlay>();
	c.Fields<&UINetworkSceneLoading::tipText, &UINetworkSceneLoading::tipsData, &UINetworkSceneLoading::leaveObject>();
	c.Methods<&UINetworkSceneLoading::OnClickLeave>();
}

UINetworkSceneLoading *UINetworkSceneLoading::Singleton()
{
	return PersistentSingleton<UINetworkSceneLoading>::Get();
}

void UINetworkSceneLoading::Follow(NetworkGameManager &manager)
{
	// FollowAll runs again after scene changes, so the same manager may come by twice. Without the
	// removal its events would be handled twice.
	for (auto *event : {&manager.onLoadSceneStart, &manager.onLoadSceneProgress, &manager.onLoadSceneFinish})
		event->RemoveAll(this);
	manager.onLoadSceneStart.Add(this, &UINetworkSceneLoading::OnLoadSceneStart);
	manager.onLoadSceneProgress.Add(this, &UINetworkSceneLoading::OnLoadSceneProgress);
	manager.onLoadSceneFinish.Add(this, &UINetworkSceneLoading::OnLoadSceneFinish);

	// A host stays behind the overlay until its world is populated.
	auto *session = dynamic_cast<BaseGameNetworkManager *>(&manager);
	// A manager of another type reports no spawn, so the scene events are enough.
	if (!session)
		return;
	for (auto *event :
		 {&session->onSpawnEntitiesStart, &session->onSpawnEntitiesProgress, &session->onSpawnEntitiesFinish})
		event->RemoveAll(this);
	// Each report counts as a new load, because the scene's own "finish" comes after the spawn has begun.
	const auto keepOpen = [this](const std::string &, bool, float progress)
	{
		// The report that ends a group may be lower than those within it.
		spawnProgress = progress > 0.0f ? std::max(spawnProgress, progress) : 0.0f;
		// Maps the spawn onto the rest of the bar: a spawn progress of 0.5 gives 0.5 + 0.5 * 0.5 =
		// 0.75. A report of 0 puts the bar back to one half.
		ShowProgress(BeginLoad(), sceneShare + spawnProgress * (1.0f - sceneShare));
	};
	session->onSpawnEntitiesStart.Add(this, keepOpen);
	session->onSpawnEntitiesProgress.Add(this, keepOpen);
	session->onSpawnEntitiesFinish.Add(this, [this](const std::string &, bool, float) { FinishLoad(NewestLoad()); });
}

void UINetworkSceneLoading::OnLoadSceneStart(const std::string &sceneName, bool isOnline, float progress)
{
	// Keeps OnUpdate from taking the load for a wait for the character; OnLoadSceneFinish sets it
	// again if the scene is online.
	isInWorld = false;
	// Cleared here because OnUpdate would otherwise see the wait as ended and close the newest
	// load, which is the one begun on the next line.
	waitingSince.reset();
	BeginLoad();
	const std::string &language = LanguageManager::CurrentLanguageKey();
	// ENG and CAT share the English tips; for languages other than these three the tip text stays
	// as it is.
	if (!tipsData || (language != "ENG" && language != "CAT" && language != "KOR"))
		return;
	const std::vector<std::string> &tips = language == "KOR" ? tipsData->tipKor : tipsData->tipEng;
	if (!tips.empty())
		tipText.SetText(tips[static_cast<std::size_t>(App().random.Range(0, static_cast<int>(tips.size())))]);
}

void UINetworkSceneLoading::OnLoadSceneProgress(const std::string &sceneName, bool isOnline, float progress)
{
	// For a host, a scene progress of 0.6 fills 0.3 of the bar, leaving the second half to the
	// spawn.
	ShowProgress(NewestLoad(), IsHosting(isOnline) ? progress * sceneShare : progress);
}

void UINetworkSceneLoading::OnLoadSceneFinish(const std::string &sceneName, bool isOnline, float progress)
{
	isInWorld = isOnline;
	if (!IsHosting(isOnline))
		FinishLoad(NewestLoad());
	else // unless the load has failed, the spawn begins within this time
		FinishLoad(NewestLoad(), sceneShare, 2.0 * WorldSpawner::INSTANTIATES_OBJECTS_DELAY);
}

void UINetworkSceneLoading::OnClickLeave()
{
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->Leave();
}

void UINetworkSceneLoading::OnCreate()
{
	if (PersistentSingleton<UINetworkSceneLoading>::Claim(*this))
		Close(NewestLoad());
}

void UINetworkSceneLoading::OnStart()
{
	// Reaches the managers that exist already; the event below brings in those of later scenes.
	FollowAll();
	App().scenes.onChanged.Add(this, &UINetworkSceneLoading::FollowAll);
}

// A character leaves one map and enters the next only when it has been saved or read, which may take long.
void UINetworkSceneLoading::OnUpdate()
{
	constexpr double patience = 3.0; // seconds
	const double now = App().clock.UnscaledTime();
	if (IsWithoutCharacter())
	{
		// The empty `waitingSince` marks the first frame of a wait, so the load is begun once and
		// not again in each frame.
		if (!waitingSince)
		{
			waitingSince = now;
			ShowProgress(BeginLoad(), 1.0f);
		}
	}
	else if (std::exchange(waitingSince, std::nullopt))
		Close(NewestLoad());
	// A wait that began at 10.0 shows the leave object after 13.0. When the wait ends,
	// `waitingSince` is empty and the object is hidden in the same frame.
	SetActive(leaveObject, waitingSince && now > *waitingSince + patience);
}

bool UINetworkSceneLoading::IsWithoutCharacter() const
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// A host is left out by the IsServer test, so this wait concerns pure clients.
	return isInWorld && session && session->Client() && !session->IsServer() &&
		   !session->PlayerCharacters().owningCharacter;
}

void UINetworkSceneLoading::FollowAll()
{
	for (NetworkGameManager *manager : App().scenes.All<NetworkGameManager>())
		Follow(*manager);
}

}
