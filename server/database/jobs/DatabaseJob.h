#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <functional>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

#include "character/records/BuildingSaveData.h"
#include "character/records/PlayerCharacterData.h"
#include "server/database/jobs/ThreadedJob.h"
#include "server/database/sql/BaseDatabase.h"

namespace Talvaro::MMO
{

// --- What a job keeps of an argument: a copy that nobody else changes meanwhile.

template <class Argument> struct JobCopy
{
	using Type = std::remove_cvref_t<Argument>;
};
template <> struct JobCopy<IPlayerCharacterData &>
{
	using Type = PlayerCharacterData;
};
template <> struct JobCopy<const IBuildingSaveData &>
{
	using Type = BuildingSaveData;
};
template <> struct JobCopy<const std::vector<Shared<CharacterItem>> &>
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

// --- Whose job it is. Those of the same account, character, building, storage or group run in the order in which they
// were started. The numbers are places in the operation's arguments.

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

template <std::size_t Size> struct JobText
{
	constexpr JobText(const char (&value)[Size]) { std::copy_n(value, Size, text); }
	char text[Size];
};

template <JobText Kind, int Place> struct JobOf
{
	static void AddKey(JobQueue::Job &job, const auto &arguments)
	{
		job.AddKey(Detail::KeyOf(Kind.text, std::get<Place>(arguments)));
	}
};
template <int Place> using OfAccount = JobOf<"account", Place>;
template <int Place> using OfUsername = JobOf<"username", Place>;
template <int Place> using OfCharacter = JobOf<"character", Place>;
template <int Place> using OfBuilding = JobOf<"building", Place>;
template <int Place> using OfParty = JobOf<"party", Place>;
template <int Place> using OfGuild = JobOf<"guild", Place>;
struct OfStorage // type and owner come first
{
	static void AddKey(JobQueue::Job &job, const auto &arguments)
	{
		job.AddKey(Detail::KeyOf("storage", std::get<1>(arguments)) +
				   static_cast<JobQueue::Key>(std::get<0>(arguments)));
	}
};
// Passwords take long: two at a time, so that threads are left for the others.
struct WithPassword
{
	static void AddKey(JobQueue::Job &job, const auto &)
	{
		static std::atomic<std::int32_t> next = 0;
		job.AddKey(Detail::KeyOf("password", next++ % 2));
	}
};

// Runs one database operation off the main loop:
//
//   const std::int32_t gold = co_await GetGoldJob(*database, userId);
//
// or, where the outcome counts, and may be an error:
//
//   UpdateCharacterJob job(*database, character);
//   co_await job;
//   if (job.IsError()) ...
//
// or without waiting: DeletePartyJob(*database, id).Start(). A failed job's result is the default of its type: nothing,
// 0, false, or an empty list.
template <auto Operation, JobText Name, class... Keys> class DatabaseJob;

template <class T, class... Args, T (BaseDatabase::*Operation)(Args...), JobText Name, class... Keys>
class DatabaseJob<Operation, Name, Keys...> : public ThreadedJob
{
public:
	using OnFinished = std::conditional_t<std::is_void_v<T>, std::function<void()>,
										  std::function<void(const std::conditional_t<std::is_void_v<T>, int, T> &)>>;

	// `onFinished` is called on the main loop, by whoever waits for the job.
	explicit DatabaseJob(BaseDatabase &database, Args... arguments, OnFinished onFinished = {})
		: ThreadedJob(std::make_shared<Call>(database, std::forward<Args>(arguments)...)),
		  onFinished(std::move(onFinished))
	{
	}

	// Once.
	void Start() const
	{
		isStarted = true;
		GetCall().database.Jobs().Add(work);
	}

	// For those who look once a frame: false while it runs.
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

	// co_await starts the job, if that hasn't been done, and gives the result.
	auto Await(Talvaro::Detail::RoutineState &waiting) const { return AwaitAs(*this, waiting); }

protected:
	template <class Job> static Wait<Job> AwaitAs(const Job &job, Talvaro::Detail::RoutineState &waiting)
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
			: Work(Name.text), database(database), arguments(std::forward<Args>(values)...)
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
		std::tuple<typename JobCopy<Args>::Type...> arguments;
		std::conditional_t<std::is_void_v<T>, char, T> result{};
	};

	Call &GetCall() const { return static_cast<Call &>(*work); }

	OnFinished onFinished;
	mutable bool isStarted = false;
};

}
