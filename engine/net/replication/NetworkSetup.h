#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <tuple>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"
#include "engine/net/replication/SyncField.h"
#include "engine/net/replication/SyncList.h"
#include "engine/net/transport/Transport.h"
#include "engine/net/wire/NetReader.h"

namespace Talvaro
{

class NetworkIdentity;

enum class Receivers : std::uint8_t
{
	All,   // every observer of the object
	Owner, // only the owner's client
};

struct FieldOptions
{
	// Eventually consistent on every channel: lost values are resent, and only intermediate ones may be skipped. The
	// initial state always arrives complete with the spawn message.
	Channel channel = Channel::Unreliable;
	Receivers to = Receivers::All;
	// The owner's client may also write it, and the server relays the value. Where the writes of both cross, the
	// server's wins.
	bool isOwnerWritten = false;
	float interval = 0.1f;     // minimum seconds between sends
	bool isAlwaysSent = false; // sent every interval, even if unchanged
	bool isMinor = false;      // in a crowd, distant clients get it some seconds late

	bool operator==(const FieldOptions &) const = default;
};

struct ListOptions
{
	Receivers to = Receivers::All;
	bool operator==(const ListOptions &) const = default;
};

struct FunctionOptions
{
	Channel channel = Channel::Reliable;
	bool isOwnerCallable = false; // with RunsOn::Everyone: the owner's client may call it via the server
	bool isMinor = false;         // with RunsOn::Everyone: in a crowd, distant clients do without it
	bool operator==(const FunctionOptions &) const = default;
};

// Where an RPC runs. Fixed per function, because it also determines who may call it.
enum class RunsOn : std::uint8_t
{
	Server,   // called by the owner's client, or by the server itself
	Owner,    // called by the server
	Everyone, // called by the server, which runs it too
};

namespace Detail
{

using RemoteCall = bool (*)(Component &target, const MethodKey &method, NetReader &arguments);

template <class M> MethodKey KeyOf(M method)
{
	static_assert(sizeof method <= sizeof(MethodKey));
	MethodKey key;
	std::memcpy(key.bytes, &method, sizeof method);
	return key;
}

// Deserializes the arguments and calls the method. Returns false without calling it if they are malformed.
template <class R, class T, class... Params>
bool InvokeRemoteFunction(Component &target, const MethodKey &key, NetReader &reader)
{
	static_assert(!isCoroutine<R> || (std::is_same_v<Params, std::decay_t<Params>> && ...),
				  "a coroutine outlives the deserialized arguments: take them by value");
	std::tuple<std::decay_t<Params>...> values;
	std::apply([&](auto &...value) { (reader.Value(value), ...); }, values);
	if (reader.HasFailed())
		return false;
	R (T::*method)(Params...);
	std::memcpy(&method, key.bytes, sizeof method);
	std::apply([&](auto &...value) { (static_cast<T &>(target).*method)(value...); }, values);
	return true;
}

using ParameterTypes = std::span<const std::type_info *const>;
template <class... Params>
inline constexpr std::array<const std::type_info *, sizeof...(Params)> parameterTypesOf{&typeid(Params)...};

struct RemoteFunction
{
	std::string name;
	MethodKey method;
	RemoteCall call;
	ParameterTypes parameters;
	std::uint8_t target; // index into NetworkIdentity::targets
	RunsOn runsOn;
	FunctionOptions options;
};

// Replication metadata shared by the instances of a template. The first one builds it, later ones verify it.
struct NetworkLayout
{
	std::vector<FieldOptions> fields;
	std::vector<ListOptions> lists;
	std::vector<RemoteFunction> functions;
	std::uint64_t reliableFields = 0, ownerFields = 0, ownerWrittenFields = 0, alwaysSentFields = 0,
				  minorFields = 0; // bit masks
};

}

// Registers an object's synced fields, synced lists and RPCs when it is spawned:
//
//   void BeehiveEntity::SetupNetwork(NetworkSetup &net)
//   {
//       BaseGameEntity::SetupNetwork(net);
//       net.Field(isFull, {.channel = Channel::Reliable});
//       net.List(honey, {.to = Receivers::Owner});
//       net.EveryoneFunction("NetFuncSwarm", &BeehiveEntity::NetFuncSwarm);
//   }
//
// A client can call the server only through an object that it owns, so the RPC for taking honey belongs to the player's
// character and gets the hive's id:
//
//       net.ServerFunction("NetFuncTakeHoney", &BeekeeperEntity::NetFuncTakeHoney);
//
// The registration order defines the indices on the wire, so it must be the same on all peers. Registering a field or
// list again replaces its options, which lets a subclass override those of its base.
class NetworkSetup
{
public:
	void Field(SyncFieldBase &field, const FieldOptions &options = {});
	void List(SyncListBase &list, const ListOptions &options = {});

	// RPCs of the component being set up. Arguments are encoded by parameter type (see NetWriter::Value). Virtual
	// methods dispatch as usual.
	template <class R, class T, class... Params>
	void ServerFunction(const char *name, R (T::*method)(Params...), const FunctionOptions &options = {})
	{
		Function(*behaviour, RunsOn::Server, name, method, options);
	}
	template <class R, class T, class... Params>
	void OwnerFunction(const char *name, R (T::*method)(Params...), const FunctionOptions &options = {})
	{
		Function(*behaviour, RunsOn::Owner, name, method, options);
	}
	template <class R, class T, class... Params>
	void EveryoneFunction(const char *name, R (T::*method)(Params...), const FunctionOptions &options = {})
	{
		Function(*behaviour, RunsOn::Everyone, name, method, options);
	}
	// An RPC of another component on the same object, which need not be a NetworkBehaviour.
	template <class R, class T, class... Params>
	void Function(Component &target, RunsOn runsOn, const char *name, R (T::*method)(Params...),
				  const FunctionOptions &options = {})
	{
		AddFunction(target, runsOn, name, Detail::KeyOf(method), &Detail::InvokeRemoteFunction<R, T, Params...>,
					Detail::parameterTypesOf<Params...>, options);
	}

private:
	friend class NetworkIdentity;

	NetworkSetup(NetworkIdentity &object, std::shared_ptr<const Detail::NetworkLayout> cached);
	void AddFunction(Component &target, RunsOn runsOn, const char *name, const Detail::MethodKey &method,
					 Detail::RemoteCall call, Detail::ParameterTypes parameters, const FunctionOptions &options);
	std::shared_ptr<const Detail::NetworkLayout> Finish();

	NetworkIdentity &identity;
	Component *behaviour = nullptr;
	std::shared_ptr<const Detail::NetworkLayout> cachedLayout; // from an earlier object with the same components
	Detail::NetworkLayout draft;
	std::size_t matchedFunctions = 0; // the number that match `cachedLayout` so far
	bool hasOwnFunctions = false;     // the functions differ from it and are stored in `draft`
};

}
