#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <optional>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

#include "character/inventory/StorageId.h"
#include "character/records/BuildingSaveData.h"
#include "character/records/PlayerCharacterData.h"
#include "server/database/jobs/ThreadedJob.h"
#include "server/database/sql/BaseDatabase.h"

namespace Talvaro::MMO
{

// --- Argument snapshots: a job owns a deep copy of each argument, so the caller may keep modifying the original.

template <class Argument> struct ArgumentSnapshot
{
	using Type = std::remove_cvref_t<Argument>;
};
template <> struct ArgumentSnapshot<IPlayerCharacterData &>
{
	using Type = PlayerCharacterData;
};
template <> struct ArgumentSnapshot<const IBuildingSaveData &>
{
	using Type = BuildingSaveData;
};
template <> struct ArgumentSnapshot<const std::vector<Shared<CharacterItem>> &>
{
	struct Type : std::vector<Shared<CharacterItem>>
	{
		explicit Type(const std::vector<Shared<CharacterItem>> &items)
		{
			for (const auto &item : items)
				push_back(item ? item->Clone() : nullptr);
		}
	};
};

// --- Ordering keys: jobs on the same account, character, building, storage or group run in the order they were
// started. The template argument is the index of the operation's argument that holds the id.

namespace Detail
{

inline JobQueue::Key KeyOf(std::string_view kind, const std::string &id)
{
	return std::hash<std::string_view>()(kind) * 31 + std::hash<std::string>()(id);
}
inline JobQueue::Key KeyOf(std::string_view kind, std::int32_t id)
{
	return std::hash<std::string_view>()(kind) * 31 + static_cast<std::uint32_t>(id);
}
inline JobQueue::Key KeyOf(std::string_view kind, const IPlayerCharacterData &character)
{
	return KeyOf(kind, character.Id());
}
inline JobQueue::Key KeyOf(std::string_view kind, const IBuildingSaveData &building)
{
	return KeyOf(kind, building.Id());
}

}

template <std::size_t Size> struct FixedString
{
	constexpr FixedString(const char (&value)[Size]) { std::copy_n(value, Size, text); }
	char text[Size];
};

template <FixedString Kind, int ArgumentIndex> struct JobKey
{
	static void AddKey(JobQueue::Job &job, const auto &arguments)
	{
		job.AddKey(Detail::KeyOf(Kind.text, std::get<ArgumentIndex>(arguments)));
	}
};
template <int ArgumentIndex> using OfAccount = JobKey<"account", ArgumentIndex>;
template <int ArgumentIndex> using OfUsername = JobKey<"username", ArgumentIndex>;
template <int ArgumentIndex> using OfCharacter = JobKey<"character", ArgumentIndex>;
template <int ArgumentIndex> using OfBuilding = JobKey<"building", ArgumentIndex>;
template <int ArgumentIndex> using OfParty = JobKey<"party", ArgumentIndex>;
template <int ArgumentIndex> using OfGuild = JobKey<"guild", ArgumentIndex>;
template <int ArgumentIndex> using OfLock = JobKey<"lock", ArgumentIndex>;
struct OfAccountLock // keyed by the first argument, a user id
{
	static void AddKey(JobQueue::Job &job, const auto &arguments)
	{
		job.AddKey(Detail::KeyOf("lock", AccountLock(std::get<0>(arguments))));
	}
};
struct OfStorage // keyed by the first two arguments, type and owner
{
	static void AddKey(JobQueue::Job &job, const auto &arguments)
	{
		job.AddKey(Detail::KeyOf("storage", std::get<1>(arguments)) +
				   static_cast<JobQueue::Key>(std::get<0>(arguments)));
	}
};
struct OfGuildStorage // keyed by the first argument, a guild id
{
	static void AddKey(JobQueue::Job &job, const auto &arguments)
	{
		OfStorage::AddKey(job, std::tuple(StorageType::Guild, std::to_string(std::get<0>(arguments))));
	}
};
// For a job that writes nothing which a read would have to wait for.
struct Detached
{
	static void AddKey(JobQueue::Job &job, const auto &) { job.ordering = JobQueue::Ordering::Detached; }
};
struct OneSaveAtATime
{
	static void AddKey(JobQueue::Job &job, const auto &) { job.AddKey(Detail::KeyOf("save", 0)); }
};
struct OneSearchAtATime
{
	static void AddKey(JobQueue::Job &job, const auto &) { job.AddKey(Detail::KeyOf("search", 0)); }
};
// For a read of rows that are written under other keys, such as a party's members: it sees all earlier writes.
struct AfterEarlierWrites
{
	static void AddKey(JobQueue::Job &job, const auto &) { job.ordering = JobQueue::Ordering::Barrier; }
};
// For the reads with which the central server begins to answer a player. They fail only while the database can't be
// reached, so any of them ends that outage: the request that has failed may not come again for days.
struct ShowsConnection
{
	static void AddKey(auto &job, const auto &) { job.outageKind = "connection"; }
};

// A failed list read yields no list, which differs from an empty one.
template <class T> struct JobResult
{
	using Type = T;
};
template <class T> struct JobResult<std::vector<T>>
{
	using Type = std::optional<std::vector<T>>;
};

// Runs one database operation on a worker thread:
//
//   const std::int32_t gold = co_await GetGoldJob(*database, userId);
//
// or, to check for errors:
//
//   UpdateCharacterJob job(*database, character);
//   co_await job;
//   if (job.IsError()) ...
//
// or fire-and-forget: DeletePartyJob(*database, id).Start(). A failed job's result is value-initialized: null, 0, false
// or nullopt.
template <auto Operation, FixedString Name, class... Keys> class DatabaseJob;

template <class R, class... Args, R (BaseDatabase::*Operation)(Args...), FixedString Name, class... Keys>
class DatabaseJob<Operation, Name, Keys...> : public ThreadedJob
{
	using T = typename JobResult<R>::Type;

public:
	using OnFinished = std::conditional_t<std::is_void_v<T>, std::function<void()>,
										  std::function<void(const std::conditional_t<std::is_void_v<T>, int, T> &)>>;

	// `onFinished` is called on the main thread when the finished job is awaited or polled.
	explicit DatabaseJob(BaseDatabase &database, Args... arguments, OnFinished onFinished = {})
		: ThreadedJob(std::make_shared<Call>(database, std::forward<Args>(arguments)...)),
		  onFinished(std::move(onFinished))
	{
	}

	// Call at most once.
	void Start() const
	{
		isStarted = true;
		GetCall().database.Jobs().Add(work);
	}

	// Polls the job. Returns false while it runs; afterwards calls `onFinished` and returns true.
	bool Update() const
	{
		if (!IsDone())
			return false;
		if constexpr (std::is_void_v<T>)
		{
			if (onFinished)
				onFinished();
		}
		else if (onFinished)
			onFinished(Result());
		return true;
	}

	T Result() const
	{
		if constexpr (!std::is_void_v<T>)
			return GetCall().result;
	}

	// co_await starts the job if necessary and returns its result.
	auto Await(Talvaro::Detail::RoutineState &waiting) const { return AwaitAs(*this, waiting); }

protected:
	template <class Job> static Awaiter<Job> AwaitAs(const Job &job, Talvaro::Detail::RoutineState &waiting)
	{
		if (!job.isStarted)
			job.Start();
		return {job, waiting};
	}

private:
	friend class ThreadedJob;

	struct Call final : Work
	{
		Call(BaseDatabase &database, Args... values)
			: Work(Name.text, database.outages), database(database), arguments(std::forward<Args>(values)...)
		{
			(Keys::AddKey(*this, arguments), ...);
		}

		void ThreadFunction() override
		{
			std::apply(
				[this](auto &...values)
				{
					if constexpr (std::is_void_v<T>)
						(database.*Operation)(values...);
					else
						result = (database.*Operation)(values...);
				},
				arguments);
		}

		BaseDatabase &database;
		std::tuple<typename ArgumentSnapshot<Args>::Type...> arguments;
		std::conditional_t<std::is_void_v<T>, char, T> result{};
	};

	Call &GetCall() const { return static_cast<Call &>(*work); }

	OnFinished onFinished;
	mutable bool isStarted = false;
};

}
