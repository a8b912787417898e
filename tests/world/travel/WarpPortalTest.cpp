/*
 * Tests travel through portals and the use of vehicles in sessions of a host and a guest, and
 * checks the portals listed in the content. The session tests move a player through the host's
 * copy, let time run so that the peers agree, and then compare what each of them sees. Requests
 * and key movement go through the player's own peer instead, as they would in play.
 */
#include <gtest/gtest.h>

#include "core/maps/MapInfo.h"
#include "core/maps/WarpPortalDatabase.h"
#include "entity/vehicles/VehicleEntity.h"
#include "tests/support/TestSession.h"
#include "world/travel/WarpPortalEntity.h"

using namespace Talvaro;

namespace
{

class Portals : public testing::Test
{
protected:
	using Peer = TestSession::Peer;

	static void Walk(Peer &peer, Vector3 direction)
	{
		peer.Do([&] { peer.Player()->KeyMovement(direction, MovementState::Forward); });
	}
	// The host's copy is moved because the host decides positions. The half second that follows
	// lets the guest learn of it and lets portals notice who has come or gone.
	void Place(Peer &peer, Vector3 position)
	{
		host.Do([&] { host.Copy(peer)->Teleport(position); });
		session.Run(0.5f, 1.0f / 30.0f);
	}

	// North of the start, an immediate portal to the island. East, two touching portals on request, within the map.
	TestSession session{{.files = {{"scenes/FieldScene.json", R"({"children": {
		"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}},
		"Gate": {"from": "Portal", "position": [0, 0, 6], "WarpPortalEntity": {"mapInfo": "Island", "position": [7, 0, 7]}},
		"Near": {"from": "RequestPortal", "position": [20, 0, 0], "WarpPortalEntity": {"position": [-30, 0, 0]}},
		"Far": {"from": "RequestPortal", "position": [22, 0, 0], "WarpPortalEntity": {"position": [-50, 0, 0]}}}})"}}}};
	// Both refer into session, so they must be declared after it: members are initialised in order
	// of declaration.
	Peer &host = session.Host(), &guest = session.Join();
};

}

TEST_F(Portals, LeavingOneOfTwoKeepsTheOther)
{
	const auto request = [&] { return guest.Do([&] { return guest.Player()->RequestEnterWarp(); }); };
	const auto isSignalShown = [](Peer &peer, const char *portal)
	{ return peer.Find<WarpPortalEntity>(portal)->warpSignals.at(0)->IsActive(); };
	EXPECT_FALSE(request());
	// At 19 only Near is reached, at 21 both are. Going back leaves Far, which was entered last,
	// and must not forget Near.
	for (const float x : {19.0f, 21.0f, 19.0f})
		Place(guest, {x, 0, 0});
	EXPECT_TRUE(isSignalShown(guest, "Near"));
	EXPECT_FALSE(isSignalShown(guest, "Far"));
	EXPECT_FALSE(isSignalShown(host, "Near"));

	EXPECT_TRUE(request());
	session.Run(0.5f);
	// Far would have led to -50, so the position tells which portal answered.
	EXPECT_NEAR(guest.Player()->Position().x, -30.0f, 0.1f);
	EXPECT_FALSE(isSignalShown(guest, "Near"));
	EXPECT_FALSE(host.Copy(guest)->WarpingPortal());
}

TEST_F(Portals, TheHostRidesThroughAndEverybodyArrivesMounted)
{
	std::vector<GameMessage> notices;
	guest.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage code) { notices.push_back(code); });
	// The guest stands in the gate alone. The map must stay, and they must be told why exactly
	// once.
	Place(guest, {0, 0, 6});
	EXPECT_EQ(host->scenes.ActiveName(), "FieldScene");
	EXPECT_EQ(notices, std::vector{GameMessage::OnlyHostChangesMap});
	Place(guest, {-9, 0, 0});
	// Both mounts are made on the host, which also owns the guest's copy.
	for (Peer *peer : {&host, &guest})
		host.Do([&] { host.Copy(*peer)->Mount(host->content.Template<VehicleEntity>("HorseMount")); });
	session.Run(0.3f);
	Walk(host, Forward);
	// The guest has no player for a while during the change of map, so that is tested first.
	ASSERT_TRUE(session.RunUntil([&] { return guest.Player() && guest->scenes.ActiveName() == "IslandScene"; }));
	session.Run(0.5f);
	EXPECT_TRUE(guest.Manager().isTakenAlong);

	EXPECT_EQ(host->scenes.All<VehicleEntity>().size(), 2u);
	for (Peer *peer : {&host, &guest})
	{
		ASSERT_TRUE(peer->Do([&] { return peer->Player()->PassengingVehicleEntity(); }));
		EXPECT_LT(Distance(peer->Player()->Position(), {7, 0, 7}), 2.5f);
	}
	Walk(guest, Forward);
	session.Run(1.5f);
	EXPECT_GT(host.Copy(guest)->Position().z, 12.0f) << "the guest drives their mount";

	session.Remove(guest);
	session.Run(0.3f);
	// A mount leaves with its rider, unlike the cart in the next test.
	EXPECT_EQ(host->scenes.All<VehicleEntity>().size(), 1u);
}

TEST(SessionVehicles, ACartStaysUsableWhenItsDriverIsLost)
{
	TestSession session({.files = {{"scenes/FieldScene.json", R"({"children": {
		"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}},
		"Cart": {"from": "ValeCart", "position": [2.5, 0, 0]}}})"}}});
	auto &host = session.Host();
	const VehicleEntity &cart = *host.Find<VehicleEntity>("Cart");
	// Seats the driver beside and then in the cart, and returns how far it moved in one second as
	// the host sees it. The pauses let the guest's copy arrive before the request, and the seat
	// before the keys.
	const auto drive = [&](TestSession::Peer &driver)
	{
		host.Do([&] { host.Copy(driver)->Teleport(cart.Position() + Right * 2.0f); });
		session.Run(0.3f);
		driver.Do([&] { driver.Player()->RequestEnterVehicle(cart.GetObjectId()); });
		session.Run(0.3f);
		const Vector3 start = cart.Position();
		driver.Do([&] { driver.Player()->KeyMovement(Forward, MovementState::Forward); });
		session.Run(1.0f);
		return Distance(start, cart.Position());
	};

	auto &guest = session.Join();
	EXPECT_GT(drive(guest), 3.0f);
	session.Remove(guest);
	session.Run(0.5f);
	// The reference to the cart is still used here, so the cart must outlive the guest who drove
	// it.
	EXPECT_FALSE(cart.HasDriver());
	EXPECT_GT(drive(host), 3.0f);
}

// Otherwise a session would travel back and forth for ever.
TEST(PortalContent, NobodyArrivesInsideAPortal)
{
	TestSession session({.startsHost = false});
	const PeerScope scope(session.Add("Author").App());
	// A map can be reached at many points, hence the multimap. Each point is filed under the map
	// it lies on, which for respawns and portals is the target and not the map being visited.
	std::multimap<std::string, Vector3> arrivals;
	for (const auto &[id, map] : GameInstance::MapInfos())
	{
		arrivals.emplace(id, map->StartPosition());
		for (const OverrideRespawnPoint &point : dynamic_cast<MapInfo &>(*map).overrideRespawnPoints)
			arrivals.emplace(point.respawnMapInfo->Id(), point.respawnPosition);
		for (const WarpPortal &portal : GameInstance::MapWarpPortals().Find(id))
			arrivals.emplace(portal.warpToMapInfo->Id(), portal.warpToPosition);
	}
	// Without any portals the loops below would check nothing and still pass.
	ASSERT_FALSE(GameInstance::MapWarpPortals().IsEmpty());
	for (const auto &[map, position] : arrivals)
		for (const WarpPortal &portal : GameInstance::MapWarpPortals().Find(map))
			EXPECT_GT(Distance(position, portal.position), 4.0f) << map;
}
