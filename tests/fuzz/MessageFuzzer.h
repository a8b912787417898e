#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/core/math/Random.h"
#include "engine/core/text/Log.h"
#include "engine/net/transport/Endpoint.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;
class CharacterItem;
class NetworkIdentity;
class PlayerCharacterData;
struct ChatMessage;
struct SocialCharacterData;
struct UpdateGuildMessage;
struct UpdatePartyMessage;
struct UpdateSocialMemberMessage;

// A structure-aware fuzzer for message handlers and RPCs. It fills a message's fields with values that mean something
// in the running game or lie at the edge of their type, and then damages the bytes of every third message.
//
// It asks the receiver what it handles: a message id or a parameter type without a generator fails the test. So does an
// error in the log. The sanitizers do the rest. --gtest_random_seed selects another sequence.
class MessageFuzzer
{
public:
	using Generator = std::function<void(NetWriter &)>;
	using Protocol = std::map<std::uint16_t, Generator>; // an empty generator skips its message

	// One direction of a connection.
	struct Link
	{
		Endpoint *from;
		ConnectionId to;
		const Endpoint *receiver;
	};
	// From a client to its server. Sends nothing while the client is not connected.
	static Link Upstream(Endpoint *client, const Endpoint *server);

	// A server may log no error, whatever its players send. A peer that trusts the sender may, short of an exception.
	enum class Sender
	{
		Untrusted,
		Trusted,
	};
	explicit MessageFuzzer(Sender sender);
	~MessageFuzzer();

	Random random;
	std::vector<std::string> words;    // names and ids that the receiver knows
	std::vector<std::uint32_t> ackIds; // of the receiver's open requests
	bool OneIn(int chances) { return random.Range(0, chances) == 0; }
	template <class List> auto Pick(const List &list) { return list[random.Range(0, static_cast<int>(list.size()))]; }

	// --- Sending.
	void SendMessages(const Link &link, const Protocol &protocol, int count);
	// Calls those RPCs of the object that a client, or a server, may call. Between two calls of Stage most come from a
	// random subset of neighbours in the table, which share a subject: so a trade gets to its end without a Cancel.
	void SendCalls(const Link &link, const NetworkIdentity &object, bool isFromClient, int count);
	void Send(const Link &link, std::uint16_t messageId, const Generator &generator);
	int SentCount() const { return sentCount; }
	// The names of the object's RPCs that were never sent.
	std::vector<std::string> Uncalled(const NetworkIdentity &object, bool isFromClient) const;

	// --- Generators.
	template <class... Fields> Generator Of()
	{
		return [&](NetWriter &writer) { (writer.Value(Make<Fields>()), ...); };
	}
	// Replays what `Record` has seen lately.
	Generator Recorded(std::uint16_t messageId);
	std::unique_ptr<Transport> Record(std::unique_ptr<Transport> transport);
	Protocol SessionAtServer(); // without the ready message
	Protocol SessionAtClient(); // without those that end the map

	// --- The world. The server's peer must be the current one.
	void LearnGameData();
	// Takes the players to some object, revives them, and provides what requests need or use up.
	void Stage(BaseGameNetworkManager &server, const std::vector<BasePlayerCharacterEntity *> &players);

	// --- Values. This is the stream of the records' Serialize functions.
	template <class T> T Make()
	{
		T value{};
		if (!makesDefaults)
			Value(value);
		return value;
	}
	bool makesDefaults = false; // for messages that only show their fields
	template <class... Fields> void Values(Fields &...fields) { (Value(fields), ...); }
	void Value(bool &value) { value = OneIn(2); }
	void Value(std::uint8_t &value);
	void Value(std::int16_t &value);
	void Value(std::int32_t &value);
	void Value(std::uint32_t &objectId);
	void Value(ObjectId &id) { Value(id.value); }
	void Value(float &value);
	void Value(std::string &text);
	void Value(Vector3 &position);
	void Value(Quaternion &rotation);
	void Value(BaseAckMessage &header);
	void Value(CharacterItem &item);
	void Value(ChatMessage &message);
	void Value(SocialCharacterData &member);
	void Value(UpdateSocialMemberMessage &message);
	void Value(UpdatePartyMessage &message);
	void Value(UpdateGuildMessage &message);
	// Changes some fields and records of a sound character.
	void Spoil(PlayerCharacterData &character);
	template <class T> void Value(std::vector<T> &list)
	{
		list.resize(random.Range(0, 4));
		for (T &element : list)
			Value(element);
	}
	template <class T> void Value(T &value)
	{
		if constexpr (std::is_enum_v<T>)
			value = static_cast<T>(OneIn(2) ? random.Range(0, 10) : Make<std::uint8_t>());
		else
			Serialize(*this, value);
	}

private:
	using Bytes = std::vector<std::uint8_t>;

	void Damage(Bytes &bytes);
	void WriteArgument(NetWriter &writer, const std::type_info &type);

	std::vector<std::vector<std::int32_t>> dataIds; // by kind, the items first
	std::vector<std::uint32_t> nearObjects{0}, allObjects{0};
	Vector3 place{0.0f};
	struct
	{
		int first = 0, mask = 0;
	} repertoire;
	std::shared_ptr<std::map<std::uint16_t, std::deque<Bytes>>> recorded;
	std::set<std::string> calledFunctions;
	int sentCount = 0;
	LogListener errors;
};

}
