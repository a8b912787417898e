#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "character/records/Shared.h"
#include "character/social/SocialCharacterData.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "server/mmo/protocol/MMOMessageTypes.h"

namespace Talvaro
{
class PlayerCharacterData;
}

// The records of the cluster's messages. Requests and responses are their fields after the BaseAckMessage, which the
// endpoint writes and a handler reads first. Enum values go over the wire: add at the end only.
namespace Talvaro::MMO
{

// After a timeout the response is empty, so its error is None: test the code first.
template <class Response> using ResponseCallback = std::function<void(AckResponseCode, const Response &)>;

template <class Response> AckResponseCode ResponseCodeOf(const Response &response)
{
	return response.error == Response::Error::None ? AckResponseCode::Success : AckResponseCode::Error;
}

// Responds with the code that belongs to the response's error.
template <class Response>
void Answer(Endpoint &server, ConnectionId to, std::uint16_t messageId, std::uint32_t ackId, const Response &response)
{
	server.Respond(to, messageId, ackId, ResponseCodeOf(response), response);
}
template <class Response>
void Answer(ClientEndpoint &link, std::uint16_t messageId, std::uint32_t ackId, const Response &response)
{
	link.Respond(messageId, ackId, ResponseCodeOf(response), response);
}

// The body of a request or response that has no fields.
struct EmptyMessage
{
};

template <class Stream> void Serialize(Stream &, EmptyMessage &) {}

// --- Servers.

enum class CentralServerPeerType : std::uint8_t
{
	MapSpawnServer,
	MapServer,
	InstanceMapServer,
	Chat,
};

// A server that is registered with the central server.
struct CentralServerPeerInfo
{
	ConnectionId connectionId = 0; // on the central server; not serialized
	CentralServerPeerType peerType = CentralServerPeerType::MapSpawnServer;
	std::string networkAddress = {};
	std::int32_t networkPort = 0;
	std::string extra = {}; // the map id of a map server, the instance id of an instance map server
};

template <class Stream> void Serialize(Stream &stream, CentralServerPeerInfo &record)
{
	stream.Value(record.peerType);
	stream.Value(record.networkAddress);
	stream.Value(record.networkPort);
	stream.Value(record.extra);
}

// A server's registration with the central server, and a map server's proof to the chat server. See ServerProof.h.
struct RequestAppServerRegisterMessage
{
	CentralServerPeerInfo peerInfo = {};
	std::int32_t time = 0;
	std::string hash = {};
};

template <class Stream> void Serialize(Stream &stream, RequestAppServerRegisterMessage &message)
{
	stream.Value(message.peerInfo);
	stream.Value(message.time);
	stream.Value(message.hash);
}

struct ResponseAppServerRegisterMessage
{
	enum class Error : std::uint8_t
	{
		None,
		InvalidHash,
		MapAlreadyExisted,
		EventAlreadyExisted, // the instance id is taken
	};

	Error error = Error::None;
};

template <class Stream> void Serialize(Stream &stream, ResponseAppServerRegisterMessage &message)
{
	stream.Value(message.error);
}

struct RequestAppServerAddressMessage
{
	CentralServerPeerType peerType = CentralServerPeerType::MapSpawnServer;
	std::string extra = {};
};

template <class Stream> void Serialize(Stream &stream, RequestAppServerAddressMessage &message)
{
	stream.Value(message.peerType);
	stream.Value(message.extra);
}

// Also sent unasked, with ack id 0, to tell map servers of other servers: ServerNotFound, of a map server that has left.
struct ResponseAppServerAddressMessage
{
	enum class Error : std::uint8_t
	{
		None,
		ServerNotFound,
	};

	Error error = Error::None;
	CentralServerPeerInfo peerInfo = {};
};

template <class Stream> void Serialize(Stream &stream, ResponseAppServerAddressMessage &message)
{
	stream.Value(message.error);
	stream.Value(message.peerInfo);
}

struct RequestSpawnMapMessage
{
	std::string mapId = {};
	std::string instanceId = {};
};

template <class Stream> void Serialize(Stream &stream, RequestSpawnMapMessage &message)
{
	stream.Value(message.mapId);
	stream.Value(message.instanceId);
}

struct ResponseSpawnMapMessage
{
	enum class Error : std::uint8_t
	{
		None,
		NotReady,
		Unauthorized,
		EmptySceneName,
		CannotExecute,
		Unknow,
	};

	Error error = Error::None;
	std::string instanceId = {};
};

template <class Stream> void Serialize(Stream &stream, ResponseSpawnMapMessage &message)
{
	stream.Value(message.error);
	stream.Value(message.instanceId);
}

// An instance id ends up in a command line and a file name: it has 1 to 64 ASCII letters and digits.
bool IsValidInstanceId(std::string_view instanceId);

// --- Accounts.

// A user who is logged in at the central server.
struct CentralUserPeerInfo
{
	ConnectionId connectionId = 0; // not serialized
	std::string userId = {};
	std::string accessToken = {};
};

template <class Stream> void Serialize(Stream &stream, CentralUserPeerInfo &record)
{
	stream.Value(record.userId);
	stream.Value(record.accessToken);
}

struct RequestUserLoginMessage
{
	std::string username = {};
	std::string password = {};
};

template <class Stream> void Serialize(Stream &stream, RequestUserLoginMessage &message)
{
	stream.Value(message.username);
	stream.Value(message.password);
}

struct ResponseUserLoginMessage
{
	enum class Error : std::uint8_t
	{
		None,
		InvalidUsernameOrPassword,
		AlreadyLogin,
	};

	Error error = Error::None;
	std::string userId = {};
	std::string accessToken = {};
};

template <class Stream> void Serialize(Stream &stream, ResponseUserLoginMessage &message)
{
	stream.Value(message.error);
	stream.Value(message.userId);
	stream.Value(message.accessToken);
}

struct RequestUserRegisterMessage
{
	std::string username = {};
	std::string password = {};
};

template <class Stream> void Serialize(Stream &stream, RequestUserRegisterMessage &message)
{
	stream.Value(message.username);
	stream.Value(message.password);
}

struct ResponseUserRegisterMessage
{
	enum class Error : std::uint8_t
	{
		None,
		TooShortUsername,
		TooLongUsername,
		TooShortPassword,
		UsernameAlreadyExisted,
		TooManyNewcomers,
	};

	Error error = Error::None;
};

template <class Stream> void Serialize(Stream &stream, ResponseUserRegisterMessage &message)
{
	stream.Value(message.error);
}

struct RequestValidateAccessTokenMessage
{
	std::string userId = {};
	std::string accessToken = {};
};

template <class Stream> void Serialize(Stream &stream, RequestValidateAccessTokenMessage &message)
{
	stream.Value(message.userId);
	stream.Value(message.accessToken);
}

struct ResponseValidateAccessTokenMessage
{
	enum class Error : std::uint8_t
	{
		None,
		InvalidAccessToken,
	};

	Error error = Error::None;
	std::string userId = {};
	std::string accessToken = {};
};

template <class Stream> void Serialize(Stream &stream, ResponseValidateAccessTokenMessage &message)
{
	stream.Value(message.error);
	stream.Value(message.userId);
	stream.Value(message.accessToken);
}

// --- Characters.

using RequestCharactersMessage = EmptyMessage;

struct ResponseCharactersMessage
{
	enum class Error : std::uint8_t
	{
		None,
		NotLoggedin,
	};

	Error error = Error::None;
	std::vector<Shared<PlayerCharacterData>> characters = {};

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

// Followed by the bytes of CentralNetworkManager's serializeCreateCharacterExtraHook.
struct RequestCreateCharacterMessage
{
	std::string characterName = {};
	std::int32_t entityId = 0;
	std::int32_t dataId = 0;
	std::int32_t factionId = 0;
};

template <class Stream> void Serialize(Stream &stream, RequestCreateCharacterMessage &message)
{
	stream.Value(message.characterName);
	stream.Value(message.entityId);
	stream.Value(message.dataId);
	stream.Value(message.factionId);
}

struct ResponseCreateCharacterMessage
{
	enum class Error : std::uint8_t
	{
		None,
		NotLoggedin,
		InvalidData,
		TooShortCharacterName,
		TooLongCharacterName,
		CharacterNameAlreadyExisted,
		TooManyNewcomers,
	};

	Error error = Error::None;
};

template <class Stream> void Serialize(Stream &stream, ResponseCreateCharacterMessage &message)
{
	stream.Value(message.error);
}

struct RequestDeleteCharacterMessage
{
	std::string characterId = {};
};

template <class Stream> void Serialize(Stream &stream, RequestDeleteCharacterMessage &message)
{
	stream.Value(message.characterId);
}

struct ResponseDeleteCharacterMessage
{
	enum class Error : std::uint8_t
	{
		None,
		NotLoggedin,
		InvalidCharacterData,
	};

	Error error = Error::None;
};

template <class Stream> void Serialize(Stream &stream, ResponseDeleteCharacterMessage &message)
{
	stream.Value(message.error);
}

struct RequestSelectCharacterMessage
{
	std::string characterId = {};
};

template <class Stream> void Serialize(Stream &stream, RequestSelectCharacterMessage &message)
{
	stream.Value(message.characterId);
}

struct ResponseSelectCharacterMessage
{
	enum class Error : std::uint8_t
	{
		None,
		NotLoggedin,
		AlreadySelectCharacter, // never sent
		InvalidCharacterData,
		MapNotReady,
	};

	Error error = Error::None;
	std::string sceneName = {}; // a map id, despite its name
	std::string networkAddress = {};
	std::int32_t networkPort = 0;
};

template <class Stream> void Serialize(Stream &stream, ResponseSelectCharacterMessage &message)
{
	stream.Value(message.error);
	stream.Value(message.sceneName);
	stream.Value(message.networkAddress);
	stream.Value(message.networkPort);
}

// --- Plain messages.

// A map server's report of one of its characters.
struct UpdateUserCharacterMessage
{
	enum class UpdateType : std::uint8_t
	{
		Add,    // without hp and mp
		Remove, // the two ids only
		Online,
	};

	UpdateType type = UpdateType::Add;
	UserCharacterData data = {};
};

template <class Stream> void Serialize(Stream &stream, UpdateUserCharacterMessage &message)
{
	using Type = UpdateUserCharacterMessage::UpdateType;
	stream.Value(message.type);
	stream.Value(message.data.id);
	stream.Value(message.data.userId);
	if (message.type != Type::Add && message.type != Type::Online)
		return;
	stream.Value(message.data.characterName);
	stream.Value(message.data.dataId);
	stream.Value(message.data.level);
	stream.Value(message.data.partyId);
	stream.Value(message.data.guildId);
	if (message.type != Type::Online)
		return;
	stream.Value(message.data.currentHp);
	stream.Value(message.data.maxHp);
	stream.Value(message.data.currentMp);
	stream.Value(message.data.maxMp);
}

// The body of MsgTypes::Warp: the map server that the client is to connect to.
struct MMOWarpMessage
{
	std::string networkAddress = {};
	std::int32_t networkPort = 0;
};

template <class Stream> void Serialize(Stream &stream, MMOWarpMessage &message)
{
	stream.Value(message.networkAddress);
	stream.Value(message.networkPort);
}

}
