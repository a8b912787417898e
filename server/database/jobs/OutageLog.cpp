/*
 * Decides which job outcomes start or end an outage, so that each change is logged once.
 */
#include "server/database/jobs/OutageLog.h"

#include "engine/core/text/Log.h"

namespace Talvaro::MMO
{

void OutageLog::ReportLost(int since, std::string_view job, std::string_view reason)
{
	const std::lock_guard lock(mutex);
	// Revisions 4 and 5 both halve to 2, so a job started just before the outage still counts; one
	// from revision 3 is ignored.
	if (since / 2 != revision / 2)
		return;
	failedJobs.emplace(job);
	if (!reasons.emplace(reason).second)
		return;
	revision |= 1;
	LogError("[Database] The database is away, and nothing is saved until it is back: {}", reason);
}

void OutageLog::ReportAnswer(int since, std::string_view job)
{
	if (since % 2 == 0)
		return;
	const std::lock_guard lock(mutex);
	if (since != revision || !failedJobs.contains(job))
		return;
	++revision;
	reasons.clear();
	failedJobs.clear();
	LogInfo("[Database] The database is back");
}

}
