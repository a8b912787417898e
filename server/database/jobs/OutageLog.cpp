#include "server/database/jobs/OutageLog.h"

#include "engine/core/text/Log.h"

namespace Talvaro::MMO
{

void OutageLog::ReportLost(int since, std::string_view reason)
{
	if (since % 2 == 0 && revision.compare_exchange_strong(since, since + 1))
		LogError("[Database] The database is away, and nothing is saved until it is back: {}", reason);
}

void OutageLog::ReportAnswer(int since)
{
	if (since % 2 != 0 && revision.compare_exchange_strong(since, since + 1))
		LogInfo("[Database] The database is back");
}

}
