#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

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
	All,   // everybody who observes the object
	Owner, // the owner's client alone
};

struct FieldOptions
{
	// Whatever the channel, the last value reaches everybody: unreliable ones are sent again until they have arrived.
	// Only values in between may be left out. The first state always comes complete with the object.
	Channel channel = Channel::Unreliable;
	Receivers to = Receivers::All;
	bool isOwnerWritten = false; // the owner's client may write it too; the server passes that on to the others
	float interval = 0.1f;       // seconds between two sendings
	bool isAlwaysSent = false;   // each interval, changed or not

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
	bool isOwnerCallable = false; // of functions for everybody: the owner's client may call them through the server
	bool operator==(const FunctionOptions &) const = default;
};

// Where a remote function runs. Fixed for each function, since that is also the right to call it.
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

// Runs a method with arguments from the wire, or not at all when they are too short; then false.
template <class R, class T, class... Params>
bool CallWithBytes(Component &target, const MethodKey &key, NetReader &reader)
{
	std::tuple<std::decay_t<Params>...> values;
	std::apply([&](auto &...value) { (reader.Value(value), ...); }, values);
	if (reader.HasFailed())
		return false;
	R (T::*method)(Params...);
	std::memcpy(&method, key.bytes, sizeof method);
	std::apply([&](auto &...value) { (static_cast<T &>(target).*method)(value...); }, values);
	return true;
}

struct RemoteFunction
{
	std::string name;
	MethodKey method;
	RemoteCall call;
	std::uint8_t target; // which component of the object
	RunsOn runsOn;
	FunctionOptions options;
};

// What all objects of a template have in common. Made by the first, checked by the others.
struct NetworkLayout
{
	std::vector<FieldOptions> fields;
	std::vector<ListOptions> lists;
	std::vector<RemoteFunction> functions;
	std::uint64_t reliableFields = 0, ownerFields = 0, ownerWrittenFields = 0, alwaysSentFields = 0; // one bit each
};

}

// Takes down, when an object joins the network, what of it is synced and what can be called from afar:
//
//   void BeehiveEntity::SetupNetwork(NetworkSetup &net)
//   {
//       BaseGameEntity::SetupNetwork(net);
//       net.Field(isFull, {.channel = Channel::Reliable});
//       net.List(honey, {.to = Receivers::Owner});
//       net.ServerFunction("NetFuncTakeHoney", &BeehiveEntity::NetFuncTakeHoney);
//   }
//
// The order numbers everything on the wire, so it must be the same on all peers. Naming a field or list again changes
// its options: a subclass can set up those of its base anew.
class NetworkSetup
{
public:
	void Field(SyncFieldBase &field, const FieldOptions &options = {});
	void List(SyncListBase &list, const ListOptions &options = {});

	// Remote functions, of the component that is being set up. Their arguments travel in the form of the parameter's
	// type (see NetWriter::Value); the most derived method runs.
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
	// Of another component on the same object, which need not know the network.
	template <class R, class T, class... Params>
	void Function(Component &target, RunsOn runsOn, const char *name, R (T::*method)(Params...),
				  const FunctionOptions &options = {})
	{
		AddFunction(target, runsOn, name, Detail::KeyOf(method), &Detail::CallWithBytes<R, T, Params...>, options);
	}

private:
	friend class NetworkIdentity;

	NetworkSetup(NetworkIdentity &object, std::shared_ptr<const Detail::NetworkLayout> shared);
	void AddFunction(Component &target, RunsOn runsOn, const char *name, const Detail::MethodKey &method,
					 Detail::RemoteCall call, const FunctionOptions &options);
	std::shared_ptr<const Detail::NetworkLayout> Finish();

	NetworkIdentity &identity;
	Component *behaviour = nullptr;
	std::shared_ptr<const Detail::NetworkLayout> known; // of an earlier object with the same components
	Detail::NetworkLayout draft;
	std::size_t functions = 0; // so many are the same as there
	bool isOwn = false;        // the functions stand in the draft
};

}
