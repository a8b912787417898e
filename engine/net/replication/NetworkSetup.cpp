#include "engine/net/replication/NetworkSetup.h"

#include <algorithm>

#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkIdentity.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t maxFields = 64; // the width of a field mask
constexpr std::size_t maxLists = 64;  // field and list indices share one byte on the wire
constexpr std::size_t maxFunctions = 255;

}

NetworkSetup::NetworkSetup(NetworkIdentity &object, std::shared_ptr<const Detail::NetworkLayout> cached)
	: identity(object), cachedLayout(std::move(cached)), hasOwnFunctions(!cachedLayout)
{
}

void NetworkSetup::Field(SyncFieldBase &field, const FieldOptions &options)
{
	auto &fields = identity.fields;
	if (field.identity == &identity)
	{
		draft.fields[field.index] = options;
		return;
	}
	if (fields.size() == maxFields)
		return LogError("[NetworkSetup] {} has more than {} synced fields: the rest are not replicated",
						identity.DisplayName(), maxFields);
	field.identity = &identity;
	field.index = static_cast<std::uint8_t>(fields.size());
	fields.push_back({&field});
	draft.fields.push_back(options);
}

void NetworkSetup::List(SyncListBase &list, const ListOptions &options)
{
	auto &lists = identity.lists;
	if (list.identity == &identity)
	{
		draft.lists[list.index] = options;
		return;
	}
	if (lists.size() == maxLists)
		return LogError("[NetworkSetup] {} has more than {} synced lists: the rest are not replicated",
						identity.DisplayName(), maxLists);
	list.identity = &identity;
	list.index = static_cast<std::uint8_t>(lists.size());
	lists.push_back(&list);
	draft.lists.push_back(options);
}

void NetworkSetup::AddFunction(Component &component, RunsOn runsOn, const char *name, const Detail::MethodKey &method,
							   Detail::RemoteCall call, Detail::ParameterTypes parameters,
							   const FunctionOptions &options)
{
	auto &targets = identity.targets;
	auto target = std::find_if(targets.begin(), targets.end(),
							   [&](const Ref<Component> &entry) { return entry.Identity() == component.Identity(); });
	if (target == targets.end())
		target = targets.insert(targets.end(), &component);
	const auto targetIndex = static_cast<std::uint8_t>(target - targets.begin());

	if (!hasOwnFunctions && matchedFunctions < cachedLayout->functions.size())
	{
		const Detail::RemoteFunction &cached = cachedLayout->functions[matchedFunctions];
		if (cached.method == method && cached.call == call && cached.target == targetIndex && cached.runsOn == runsOn &&
			cached.options == options)
		{
			++matchedFunctions;
			return;
		}
	}
	if (!hasOwnFunctions)
	{
		hasOwnFunctions = true;
		draft.functions.assign(cachedLayout->functions.begin(),
							   cachedLayout->functions.begin() + static_cast<std::ptrdiff_t>(matchedFunctions));
	}
	if (draft.functions.size() == maxFunctions)
		return LogError("[NetworkSetup] {} has more than {} RPCs: {} is not registered", identity.DisplayName(),
						maxFunctions, name);
	draft.functions.push_back({name, method, call, parameters, targetIndex, runsOn, options});
}

std::shared_ptr<const Detail::NetworkLayout> NetworkSetup::Finish()
{
	if (!hasOwnFunctions && matchedFunctions == cachedLayout->functions.size() &&
		draft.fields == cachedLayout->fields && draft.lists == cachedLayout->lists)
		return cachedLayout;
	if (!hasOwnFunctions)
		draft.functions.assign(cachedLayout->functions.begin(),
							   cachedLayout->functions.begin() + static_cast<std::ptrdiff_t>(matchedFunctions));
	for (std::size_t i = 0; i < draft.fields.size(); ++i)
	{
		const std::uint64_t bit = std::uint64_t{1} << i;
		const FieldOptions &options = draft.fields[i];
		draft.reliableFields |= options.channel == Channel::Reliable ? bit : 0;
		draft.ownerFields |= options.to == Receivers::Owner ? bit : 0;
		draft.ownerWrittenFields |= options.isOwnerWritten ? bit : 0;
		draft.alwaysSentFields |= options.isAlwaysSent ? bit : 0;
		draft.minorFields |= options.isMinor ? bit : 0;
	}
	return std::make_shared<const Detail::NetworkLayout>(std::move(draft));
}

}
