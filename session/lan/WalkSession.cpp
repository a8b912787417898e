#include "session/lan/WalkSession.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/net/transport/LanDiscovery.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

void WalkSession::Describe(ClassInfo<WalkSession> &c)
{
	c.Base<NetworkGameManager>();
	c.Field("playerTemplate", &WalkSession::playerTemplate);
	c.Field("startTag", &WalkSession::startTag);
	c.Field("worldName", &WalkSession::worldName);
	c.Field("deadY", &WalkSession::deadY);
	c.Field("startsAlone", &WalkSession::startsAlone);
}

WalkSession &WalkSession::Of(Application &app)
{
	if (auto *session = app.scenes.First<WalkSession>())
		return *session;
	SceneObject &object = Instantiate(*app.content.Template("WalkSession"));
	app.scenes.MakePersistent(object);
	return *object.Get<WalkSession>();
}

bool WalkSession::OpenWorld(bool hasPlayer)
{
	if (!(hasPlayer ? StartHost() : StartServer()))
		return false;
	Self().GetOrAdd<LanDiscovery>().StartServer(worldName, Port());
	return true;
}

WalkSession::SpawnPoint WalkSession::GetSpawnPoint(ConnectionId connection) const
{
	const auto starts = App().scenes.FindByTag(startTag);
	if (starts.empty())
		return {};
	const SceneObject &start = *starts[static_cast<std::size_t>(connection) % starts.size()];
	return {start.Position(), start.Rotation()};
}

void WalkSession::SetPlayerReady(ConnectionId connection, NetReader &message)
{
	const NetworkPlayer *player = FindPlayer(connection);
	const bool wasReady = player && player->isReady;
	NetworkGameManager::SetPlayerReady(connection, message);
	player = FindPlayer(connection);
	SceneObject *original = App().content.Template(playerTemplate);
	if (wasReady || !player || !player->isReady || !original)
		return;
	const SpawnPoint start = GetSpawnPoint(connection);
	SceneObject &entity = Instantiate(*original, start.position, start.rotation);
	Spawn(entity, connection);
	playerEntities[connection] = entity.Get<BaseGameEntity>();
}

void WalkSession::OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info)
{
	BaseGameEntity::ExitVehiclesOnDisconnect(*this, connection);
	playerEntities.erase(connection);
	NetworkGameManager::OnPeerDisconnected(connection, info);
}

void WalkSession::OnClientDisconnected(const DisconnectInfo &info)
{
	switch (info.reason)
	{
	case DisconnectReason::ConnectionFailed:
	case DisconnectReason::HostUnreachable:
		disconnectMessage = "Nobody answers there.";
		break;
	case DisconnectReason::Timeout:
		disconnectMessage = "The connection was lost.";
		break;
	case DisconnectReason::ConnectionRejected:
		disconnectMessage = "This world is full.";
		break;
	case DisconnectReason::InvalidProtocol:
		disconnectMessage = "That world runs another version of the game.";
		break;
	default:
		disconnectMessage = "The world was closed.";
		break;
	}
	NetworkGameManager::OnClientDisconnected(info);
}

void WalkSession::OnStopServer()
{
	// Stop advertising the closed world.
	if (auto *discovery = Get<LanDiscovery>())
		discovery->StopServer();
	playerEntities.clear();
	NetworkGameManager::OnStopServer();
}

void WalkSession::OnStart()
{
	if (startsAlone)
		StartHost(true);
}

void WalkSession::OnLateUpdate()
{
	if (!IsServer())
		return;
	for (const auto &[connection, entity] : playerEntities)
		if (entity && entity->Position().y < deadY)
			entity->Teleport(GetSpawnPoint(connection).position);
}

}
