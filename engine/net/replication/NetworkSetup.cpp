#include "engine/net/replication/NetworkSetup.h"

#include <algorithm>

#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkIdentity.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t mostFields = 64; // one bit each
constexpr std::size_t mostLists = 64;  // their numbers share a byte with those of the fields
constexpr std::size_t mostFunctions = 255;

}

NetworkSetup::NetworkSetup(NetworkIdentity &object, std::shared_ptr<const Detail::NetworkLayout> shared)
	: identity(object), known(std::move(shared)), isOwn(!known)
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
	if (fields.size() == mostFields)
		return LogError("[NetworkSetup] {} has more than {} synced fields: the rest stays local",
						identity.DisplayName(), mostFields);
	field.identity = &identity;
	field.index = static_cast<std::uint8_t>(fields.size());
	fields.push_back(&field);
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
	if (lists.size() == mostLists)
		return LogError("[NetworkSetup] {} has more than {} synced lists: the rest stays local", identity.DisplayName(),
						mostLists);
	list.identity = &identity;
	list.index = static_cast<std::uint8_t>(lists.size());
	lists.push_back(&list);
	draft.lists.push_back(options);
}

void NetworkSetup::AddFunction(Component &component, RunsOn runsOn, const char *name, const Detail::MethodKey &method,
							   Detail::RemoteCall call, const FunctionOptions &options)
{
	auto &targets = identity.targets;
	auto target = std::find_if(targets.begin(), targets.end(),
							   [&](const Ref<Component> &known) { return known.Identity() == component.Identity(); });
	if (target == targets.end())
		target = targets.insert(targets.end(), &component);
	const auto targetIndex = static_cast<std::uint8_t>(target - targets.begin());

	if (!isOwn && functions < known->functions.size())
	{
		const Detail::RemoteFunction &same = known->functions[functions];
		if (same.method == method && same.call == call && same.target == targetIndex && same.runsOn == runsOn &&
			same.options == options)
		{
			++functions;
			return;
		}
	}
	if (!isOwn)
	{
		isOwn = true;
		draft.functions.assign(known->functions.begin(),
							   known->functions.begin() + static_cast<std::ptrdiff_t>(functions));
	}
	if (draft.functions.size() == mostFunctions)
		return LogError("[NetworkSetup] {} has more than {} remote functions: {} can't be called",
						identity.DisplayName(), mostFunctions, name);
	draft.functions.push_back({name, method, call, targetIndex, runsOn, options});
}

std::shared_ptr<const Detail::NetworkLayout> NetworkSetup::Finish()
{
	if (!isOwn && functions == known->functions.size() && draft.fields == known->fields && draft.lists == known->lists)
		return known;
	if (!isOwn)
		draft.functions.assign(known->functions.begin(),
							   known->functions.begin() + static_cast<std::ptrdiff_t>(functions));
	for (std::size_t i = 0; i < draft.fields.size(); ++i)
	{
		const std::uint64_t bit = std::uint64_t{1} << i;
		const FieldOptions &options = draft.fields[i];
		draft.reliableFields |= options.channel == Channel::Reliable ? bit : 0;
		draft.ownerFields |= options.to == Receivers::Owner ? bit : 0;
		draft.ownerWrittenFields |= options.isOwnerWritten ? bit : 0;
		draft.alwaysSentFields |= options.isAlwaysSent ? bit : 0;
	}
	return std::make_shared<const Detail::NetworkLayout>(std::move(draft));
}

}
