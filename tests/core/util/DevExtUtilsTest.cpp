/*
 * Tests the two kinds of extension point: a hook runs callbacks on a host, and a chain passes a
 * value through functions. In both, an exception must not reach the caller: what was done before
 * it is kept, and the hook skips the remaining callbacks and logs the message.
 */
#include "core/util/DevExtUtils.h"

#include <stdexcept>
#include <string>

#include <gtest/gtest.h>

#include "engine/core/text/Log.h"

using namespace Talvaro;

namespace
{

struct Host
{
	std::string trace;
	// Makes the type polymorphic, so that a SpecialHost can be recognised behind a Host reference.
	virtual ~Host() = default;
};
struct SpecialHost : Host
{
};

}

TEST(DevExtHook, RunsExtensionsInOrderUntilOneFails)
{
	DevExtHook<Host, int> hook("Host", "Trace");
	Host host;
	hook(host, 1);
	EXPECT_EQ(host.trace, "");

	hook.Add([](Host &h, int number) { h.trace += "a" + std::to_string(number); });
	hook.AddFor<SpecialHost>([](SpecialHost &h, int) { h.trace += "s"; });
	hook.Add(
		[](Host &, int number)
		{
			if (number == 2)
				throw std::runtime_error("two is too much");
		});
	hook.Add([](Host &h, int) { h.trace += "b"; });

	std::string log;
	LogListener listener([&](LogLevel, const std::string &line) { log += line; });
	hook(host, 2);
	EXPECT_EQ(host.trace, "a2");
	EXPECT_NE(log.find("Host - Trace: two is too much"), log.npos) << log;
	SpecialHost special;
	hook(special, 3);
	EXPECT_EQ(special.trace, "a3sb");
}

TEST(DevExtChain, KeepsTheValueFromBeforeAFailure)
{
	DevExtChain<int, int> chain("Number", "Add");
	int value = 5;
	chain(value, 1);
	EXPECT_EQ(value, 5);
	chain.Add([](const int &number, int more) { return number + more; });
	// With 1 the steps give (5 + 1) * 10 = 60. With 3 the first gives 63 and the second throws, so
	// 63 stays. The exception is a plain int, so catching only std::exception wouldn't do.
	chain.Add([](const int &number, int more) { return more == 3 ? throw 3 : number * 10; });
	chain(value, 1);
	EXPECT_EQ(value, 60);
	chain(value, 3);
	EXPECT_EQ(value, 63);
}
