/*
 * Starts networked sessions and checks how filling a map with entities shows up on the host and on
 * a guest. The first test supplies databases and a scene as JSON texts, records the host's spawn
 * events and then compares what a joined guest sees. The second makes the world fail to load for
 * two causes and expects both peers to end up at home. Neither lets the session start its host,
 * because listeners must be attached, or files damaged, before that start.
 */
#include <gmock/gmock.h>

#include "core/language/LanguageManager.h"
#include "core/maps/WarpPortalDatabase.h"
#include "engine/platform/DataFolder.h"
#include "session/manager/WorldSpawner.h"
#include "tests/support/TestSession.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/travel/WarpPortalEntity.h"

using namespace Talvaro;
using namespace testing;

TEST(WorldSpawner, FillsTheWorldBeforeAnybodyEnters)
{
	TestSession session(
		{.files = {{"Gates.json", R"({"class": "WarpPortalDatabase", "maps": [{"mapInfo": "Field", "warpPortals": [
			{"position": [30, 0, 0], "warpToMapInfo": "Island"}, {"entityPrefab": "RequestPortal", "position": [40, 0, 0]}]}]})"},
				   {"People.json", R"({"class": "NpcDatabase", "maps": [{"mapInfo": "Field", "npcs": [
			{"entityPrefab": "Elder", "title": "Maren", "position": [0, 0, 9]}]}]})"},
				   {"Stump.json", R"({"HarvestableEntity": {}})"},
				   {"scenes/FieldScene.json", R"({"children": {
			"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}},
			"Wood": {"position": [-20, 7, 0], "HarvestableSpawnArea": {"harvestableEntities": ["Stump"], "amount": 3}}}})"}},
		 .gameOverrides = R"("GameInstance.warpPortalDatabase": "Gates", "GameInstance.npcDatabase": "People")",
		 .startsHost = false});
	auto &host = session.Add("Host");
	std::vector<float> progress;
	double loadedTime = 0.0, startTime = 0.0;
	// One listener serves all three spawn events, so progress holds their values in order of
	// arrival. The first call alone sets startTime.
	const auto record = [&](const std::string &scene, bool, float value)
	{
		EXPECT_EQ(scene, "FieldScene");
		EXPECT_FALSE(host.Player());
		startTime = progress.empty() ? host->clock.UnscaledTime() : startTime;
		progress.push_back(value);
	};
	LanRpgNetworkManager &manager = host.Manager();
	manager.onLoadSceneFinish.Add(nullptr,
								  [&](const std::string &, bool, float) { loadedTime = host->clock.UnscaledTime(); });
	for (auto *event :
		 {&manager.onSpawnEntitiesStart, &manager.onSpawnEntitiesProgress, &manager.onSpawnEntitiesFinish})
		event->Add(nullptr, record);
	session.Enter(host, GameStartType::Host);

	EXPECT_GE(startTime - loadedTime, 0.5);
	// The values need not rise: .25 is followed by .2.
	EXPECT_THAT(progress, Pointwise(FloatEq(), {0.f, 0.f, .05f, .1f, .25f, .2f, .5f, .6f, .95f, .98f, 1.f}));
	auto &guest = session.Join();
	session.Run(0.5f);
	std::vector<std::string> destinations;
	guest.Do(
		[&]
		{
			for (const WarpPortalEntity *portal : guest->scenes.All<WarpPortalEntity>())
				destinations.push_back(portal->Destination() ? portal->Destination()->Id() : "");
		});
	// The portal without a warpToMapInfo has no destination and counts as "".
	EXPECT_THAT(destinations, UnorderedElementsAre("Island", ""));
	EXPECT_EQ(guest.Find<NpcEntity>()->Title(), "Maren");
	const auto stumps = guest->scenes.All<HarvestableEntity>();
	EXPECT_EQ(stumps.size(), 3u);
	// The spawn area hangs at height 7, but the ground's top is at -1 + 2 / 2 = 0. A stump left at
	// the area's height would be at least 7 away from this point, so the limit also proves that it
	// was put on the ground.
	for (const HarvestableEntity *stump : stumps)
		EXPECT_LE(Distance(stump->Position(), {-20, 0, 0}), 5.01f);
}

TEST(WorldSpawner, AWorldThatCannotBeLoadedEndsTheSession)
{
	TestSession session({.startsHost = false});
	auto &host = session.Add("Host"), &guest = session.Add("Guest");
	const auto expectFailure = [&](const std::string &reason)
	{
		host.Start(GameStartType::Host);
		guest.Start(GameStartType::Client);
		ASSERT_TRUE(session.RunUntil([&] { return !guest.dialogs.empty() && host.IsAtHome() && guest.IsAtHome(); }));
		// Exactly one dialog may have appeared. The exchange empties the list for the next call.
		EXPECT_THAT(std::exchange(host.dialogs, {}), ElementsAre(HasSubstr(reason)));
		guest.dialogs.clear();
	};

	const std::string worldFile = host.Character().id + "_world_Field.sav";
	ASSERT_TRUE(host->Get<DataFolder>().Write(worldFile, "damaged"));
	expectFailure(worldFile);
	EXPECT_EQ(host->Get<DataFolder>().Read(worldFile), "damaged");

	// The damaged file is still in place, yet the one dialog must name the missing map, so that
	// check has to come before the save is read.
	host->content.Find<BaseMapInfo>("Field")->scene.sceneName = "Nowhere";
	expectFailure(LanguageManager::GetText("UI_ERROR_MAP_NOT_FOUND"));
}
