/*
 * Runs chat commands against two characters in a small world and compares a one-line summary of
 * both after each batch. One lambda builds the summary, another feeds it by handling the lines in
 * turn, and a listener collects the replies to the sender. Valid commands must change the summary
 * as expected, and faulty ones must leave it as it was.
 */
#include "session/social/DefaultGMCommands.h"

#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "character/social/ChatMessage.h"
#include "core/rules/Attribute.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "tests/support/CombatWorld.h"

namespace Talvaro
{

TEST(DefaultGMCommands, ChangeCharactersOrDoNothing)
{
	CombatWorld world;
	auto &gm = world.AddHero(world.Host()), &other = world.AddHero(world.Join());
	BaseGMCommands &commands = *GameInstance::Singleton()->GMCommands();
	EXPECT_FALSE(commands.CanUseGMCommand(&gm, "/gold"));
	gm.userLevel = 1;
	EXPECT_TRUE(commands.CanUseGMCommand(&gm, "/gold"));
	std::string command;
	// The case of a command's name counts.
	EXPECT_FALSE(commands.IsGMCommand("/LEVEL 5", command));

	const auto state = [&]
	{
		return fmt::format("level {}, points {} {}, gold {} {}, stacks {}, fangs {} {}", gm.Level(),
						   AttributeExtension::AvailableStatPoints(gm), gm.SkillPoint(), gm.Gold(), other.Gold(),
						   gm.NonEquipItems().Count(), CountNonEquipItems(gm, IdOf("Fang")),
						   CountNonEquipItems(other, IdOf("Fang")));
	};
	const auto run = [&](std::initializer_list<std::string> lines)
	{
		for (const std::string &line : lines)
		{
			EXPECT_TRUE(commands.IsGMCommand(line, command)) << line;
			commands.HandleGMCommand(gm, line);
		}
		return state();
	};
	std::vector<std::string> answers;
	BaseGameNetworkManager::Singleton()->onClientReceiveChat.Add(&gm, [&](const ChatMessage &line)
																 { answers.push_back(line.message); });
	const std::string name = other.CharacterName();
	const std::string changed = run({"/level 12", "/statpoint 3", "/skillpoint 4", "/gold 32767", "/add_item Fang 500",
									 "/give_gold " + name + " 70", "/give_item " + name + " Fang 2"});
	EXPECT_EQ(changed, "level 12, points 3 4, gold 32767 70, stacks 1, fangs 20 2");
	// Ten faulty lines bring seven replies. The missing number, the doubled space and the unknown
	// recipient are passed over in silence. The first reply in the list below comes from the
	// earlier batch, where 500 fangs became one stack of 20.
	EXPECT_EQ(run({"/level", "/level 0", "/level  5", "/level 5x", "/statpoint -1", "/gold 40000", "/add_item Fang 0",
				   "/add_item Fang -5", "/add_item Nothing 1", "/give_gold Nobody 5"}),
			  changed);
	world.Run(0.1f);
	EXPECT_THAT(answers,
				testing::ElementsAre("Only one full stack was given: 20 of Fang", "0 is not a number from 1 to 32767",
									 "5x is not a number from 1 to 32767", "-1 is not a number from 0 to 32767",
									 "40000 is not a number from 0 to 32767", "0 is not a number from 1 to 32767",
									 "-5 is not a number from 1 to 32767", "There is no item Nothing"));

	// Gold stops at both ends of its range: 70 - 100 gives 0, and 2147483640 + 100 gives the
	// largest int instead of wrapping round.
	run({"/give_gold " + name + " -100"});
	EXPECT_EQ(other.Gold(), 0);
	other.SetGold(2147483640);
	run({"/give_gold " + name + " 100"});
	EXPECT_EQ(other.Gold(), 2147483647);
}

}
