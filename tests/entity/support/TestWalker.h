#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/object/Describe.h"
#include "entity/base/BaseGameEntity.h"
#include "tests/support/TestWorld.h"

namespace Talvaro
{

// An entity with a fixed speed and no character data.
class TestWalker : public BaseGameEntity
{
public:
	static void Describe(ClassInfo<TestWalker> &c)
	{
		c.Base<BaseGameEntity>();
		c.Fields<&TestWalker::moveSpeed>();
	}

	float moveSpeed = 3.2f;
	std::vector<float> falls; // server: the height of each

	float GetMoveSpeed() const override { return moveSpeed; }
	bool CanMove() const override { return true; }
	bool CanSprint() const override { return true; }
	bool CanCrouch() const override { return true; }
	bool CanCrawl() const override { return true; }

protected:
	void EntityUpdate() override
	{
		if (const auto height = TrackFall())
			falls.push_back(*height);
		BaseGameEntity::EntityUpdate();
	}
};

// Spawns a template at the origin for every player.
class WalkerSession : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<WalkerSession> &c) { c.Base<NetworkGameManager>(); }

	std::string playerTemplate;

protected:
	void DeserializeClientReadyExtra(ConnectionId connection, NetReader &) override
	{
		Spawn(Instantiate(*App().content.Template(playerTemplate)), connection);
	}
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		BaseGameEntity::ExitVehiclesOnDisconnect(*this, connection);
		NetworkGameManager::OnPeerDisconnected(connection, info);
	}
};

inline void RegisterTestWalker()
{
	RegisterAllClasses();
	RegisterClasses<TestWalker>();
}

inline TestWorld::Settings WalkerWorld(const std::string &scene, const TestPeer::Files &files,
									   const std::string &playerTemplate)
{
	RegisterTestWalker();
	TestWorld::Settings settings;
	settings.scene = scene;
	settings.files = files;
	settings.hasGameContent = false;
	settings.makeManager = [playerTemplate](SceneObject &object) -> NetworkGameManager &
	{
		auto &session = object.Add<WalkerSession>();
		session.playerTemplate = playerTemplate;
		return session;
	};
	return settings;
}

// The walker that a peer's player owns, on that peer.
inline TestWalker &Own(TestWorld::Peer &peer)
{
	for (TestWalker *entity : peer.App().scenes.All<TestWalker>())
		if (entity->IsOwnerClient())
			return *entity;
	throw std::runtime_error("the peer owns no entity");
}

}
