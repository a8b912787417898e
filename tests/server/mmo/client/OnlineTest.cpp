/*
 * Plays the online part of the game through its windows and keys, against a cluster that runs in
 * the same test. The Online fixture brings the client to its server list and joins the two sides:
 * each step of its RunUntil moves the cluster and then one client frame, and the waiting helpers
 * build on that. A test usually goes through Connect, LogIn and the character list in this order,
 * since the helpers expect their window to be there. Message dialogs are closed with TakeMessage
 * before the next click.
 */
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/items/ArmorType.h"
#include "core/items/BaseItem.h"
#include "engine/ui/widgets/InputField.h"
#include "server/mmo/client/UIMmoCentralAckLoading.h"
#include "server/mmo/client/UIMmoCharacterCreate.h"
#include "server/mmo/client/UIMmoCharacterList.h"
#include "server/mmo/client/UIMmoRegister.h"
#include "server/mmo/client/UIMmoServerList.h"
#include "server/mmo/map/MapSaver.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "tests/support/TestCluster.h"
#include "tests/ui/UiFixture.h"
#include "ui/framework/dialogs/UISceneLoading.h"

namespace Talvaro::MMO
{

namespace
{

// The start map is replaced by a flat one, which loads quickly.
TestPeer::Files FlatStartMap()
{
	// The box is centred at -1 and 2 high, so its top, the ground, lies at height 0.
	return {{"scenes/Map01.json",
			 R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}}}})"}};
}

// The game at its server list, beside a cluster that serves the start map.
struct Online : UiFixture
{
	// Client and cluster get the same flat map, so both sides agree on where the ground is. The
	// base is built first, then the cluster, whose servers make themselves current as they start;
	// hence the MakeCurrent that follows.
	Online() : UiFixture("Home", FlatStartMap()), cluster({.maps = {"Bellbrook"}, .files = FlatStartMap()})
	{
		peer->MakeCurrent();
		EXPECT_TRUE(AwaitScene("Home"));
		Click("Menu/Online");
		// Client() is used right after the click, so the click itself must have created the
		// instance. Both managers need the factory before they first connect, or they would not
		// reach the cluster. It captures this, so no link may be opened once the fixture is gone.
		Client().centralNetworkManager->transportFactory =
			Client().mapNetworkManager->transportFactory = [this] { return cluster.MakeTransport(cluster.Operator()); };
		EXPECT_TRUE(AwaitScene("MmoHome"));
	}
	// Runs before the cluster member and the base are destroyed, so the links close while both
	// ends still exist. The instance is null if the test has left the online part.
	~Online() override
	{
		if (MMOClientInstance *client = MMOClientInstance::Singleton())
		{
			client->StopCentralClient();
			client->StopMapClient();
		}
	}

	static MMOClientInstance &Client() { return *MMOClientInstance::Singleton(); }
	// Null until the character has arrived on the map, and again once it has left, so tests poll
	// it.
	static BasePlayerCharacterEntity *Player()
	{
		return Client().mapNetworkManager->PlayerCharacters().owningCharacter;
	}
	// Dereferences without a check; ask IsOpen first if the window may be missing.
	template <class Window> Window &Find() { return *peer.Find<Window>(); }
	template <class Window> bool IsOpen() { return peer.Find<Window>() && Find<Window>().IsVisible(); }

	// Checking the condition is what runs the client frame, so even a condition that already holds
	// costs one frame. With steps of 0.05 over 60 seconds, it gives up after about 1200.
	bool RunUntil(const std::function<bool()> &condition)
	{
		return cluster.RunUntil(
			[&]
			{
				peer->MakeCurrent(); // a server that starts makes itself current
				peer.Frame(0.05);
				return condition();
			},
			60.0f, 0.05f);
	}
	bool AwaitScene(const std::string &name)
	{
		// The active scene alone is not enough: the wait goes on while an object named Screen is
		// still found.
		return RunUntil([&] { return peer->scenes.ActiveName() == name && !peer->scenes.Find("Screen"); });
	}
	// Nobody presses a button in the moment in which it appears, so the game would take that for a stray second click.
	void Click(const std::string &path)
	{
		// At 0.05 seconds a frame, this takes a dozen frames or so. Unscaled time keeps the wait
		// independent of the game's time scale.
		const double shown = peer->clock.UnscaledTime();
		RunUntil([&] { return peer->clock.UnscaledTime() > shown + 0.6; });
		driver.Click(path);
	}
	// A window can open before its contents have come, so requests still under way are awaited
	// too.
	template <class Window> bool AwaitWindow()
	{
		return RunUntil([&] { return IsOpen<Window>(); }) && AwaitResponses();
	}
	// A missing link counts as idle, so this also ends when the connection is gone. It tells only
	// that nothing is pending, not that a request succeeded.
	bool AwaitResponses()
	{
		const auto isIdle = []
		{
			const ClientEndpoint *link = Client().centralNetworkManager->Client();
			return !link || link->PendingRequests() == 0;
		};
		return RunUntil(isIdle) && RunUntil(isIdle); // one more frame lays the window out
	}
	// Closes the message dialog and returns its description.
	std::string TakeMessage()
	{
		std::string message = Message();
		UISceneGlobal::Singleton()->uiMessageDialog->Hide();
		return message;
	}

	void Connect()
	{
		Click("ServerWindow/Connect");
		EXPECT_TRUE(AwaitWindow<UIMmoLogin>());
	}
	// Returns after a refusal just as after a success; the caller tells them apart by the message
	// or the window.
	void Submit(UIMmoAccountForm &form, const char *button, const char *username, const char *password)
	{
		form.textUsername->SetText(username);
		form.textPassword->SetText(password);
		Click(button);
		EXPECT_TRUE(AwaitResponses());
	}
	void LogIn(const char *username, const char *password)
	{
		Submit(Find<UIMmoLogin>(), "LoginWindow/LogIn", username, password);
	}
	void Create(const char *name)
	{
		Find<UIMmoCharacterCreateWithRace>().inputCharacterName->SetText(name);
		Click("CreateWindow/Create");
		EXPECT_TRUE(AwaitResponses());
	}

	TestCluster cluster;
};

}

TEST_F(Online, ANewPlayerRegistersPlaysAndReturnsToTheMainMenu)
{
	EXPECT_EQ(driver.Find("ServerWindow").GetInChildren<UIMmoServerEntry>()->GetInChildren<Text>()->GetText(),
			  "Local Server");
	driver.Press(Key::Return);
	ASSERT_TRUE(AwaitWindow<UIMmoLogin>());
	Click("LoginWindow/NewAccount");
	// Return goes on to the next field, and after the third it submits the form.
	for (const char *typed : {"maren", "honey", "honey"})
	{
		driver.Type(typed);
		driver.Press(Key::Return);
	}
	ASSERT_TRUE(AwaitWindow<UIMmoLogin>());
	EXPECT_EQ(Find<UIMmoRegister>().Password() + Find<UIMmoRegister>().ConfirmPassword(), "");
	driver.Type("honey"); // the name is known from registering
	driver.Press(Key::Return);
	ASSERT_TRUE(AwaitWindow<UIMmoCharacterList>());
	EXPECT_FALSE(GameInstance::Singleton()->showTut);

	driver.Press(Key::Return); // New character, which appeared after the window
	Click("Race/Marshfolk");
	Click("LookTab");
	std::vector<std::int32_t> look;
	auto &creation = Find<UIMmoCharacterCreateWithRace>();
	for (const auto &feature : creation.features)
	{
		Click("Look/" + feature->Self().Name() + "/Following");
		// One click on Following moves from the first element to the second, hence index 1.
		look.push_back(creation.GetSelectableElement(feature->feature).at(1)->DataId());
	}
	// The features are taken to be in the order of the equipment slots, since the loop below
	// compares look[slot] with the item in that slot.
	ASSERT_EQ(look.size(), 7u);
	// The spaces around the name must be trimmed.
	Create(" Maren ");
	EXPECT_EQ(TextOf("CharacterListWindow/Start"), "Play as Maren");

	Click("CharacterListWindow/Start");
	ASSERT_TRUE(RunUntil([] { return Player() != nullptr; }));
	EXPECT_FALSE(Client().IsConnectedToCentralServer());
	EXPECT_EQ(Player()->FactionId(), BaseGameData::MakeDataId("Rivermen"));
	for (std::size_t slot = 0; slot < look.size(); ++slot)
		EXPECT_EQ(Player()->EquipItems()[static_cast<int>(slot)]->dataId, look[slot]) << slot;

	// Leaving the map and losing it both lead to the character list, without a password.
	const std::string token = Client().AccessToken();
	BaseGameNetworkManager::Singleton()->Leave();
	ASSERT_TRUE(AwaitScene("MmoHome") && AwaitWindow<UIMmoCharacterList>());
	// Coming back issues a new token, so the one copied before leaving no longer matches.
	EXPECT_NE(Client().AccessToken(), token);
	Click("CharacterListWindow/Start");
	ASSERT_TRUE(RunUntil([] { return Player() != nullptr; }));
	cluster.Kill(*cluster.MapServer("Bellbrook"));
	ASSERT_TRUE(AwaitScene("MmoHome") && AwaitWindow<UIMmoCharacterList>());
	EXPECT_NE(TakeMessage(), "");

	Click("Menu/Leave");
	ASSERT_TRUE(AwaitScene("Home"));
	// From here on Client() would dereference null. Playing alone goes through the LAN manager
	// instead.
	EXPECT_FALSE(MMOClientInstance::Singleton());
	auto *lan = LanRpgNetworkManager::Singleton();
	ASSERT_TRUE(lan);
	Click("Menu/Alone");
	Click("NewCharacter");
	driver.Type("Pell");
	driver.Press(Key::Return);
	Click("CharacterListWindow/Start");
	ASSERT_TRUE(RunUntil([&] { return lan->PlayerCharacters().owningCharacter != nullptr; }));
	lan->Leave();
	EXPECT_TRUE(AwaitScene("Home"));
}

TEST_F(Online, TheLoadingScreenStaysWhileTheCharacterIsBetweenTwoMapsAndLeadsBack)
{
	// Add gives Ada an account and a character without putting her in the game, so that the client
	// can log in as her.
	cluster.Add("Ada");
	Connect();
	LogIn("Ada", TestCluster::password);
	Click("CharacterListWindow/Start");
	const SceneObject &screen = *UINetworkSceneLoading::Singleton()->rootObject;
	ASSERT_TRUE(RunUntil([&] { return Player() && !screen.IsActive(); }));

	// Saving must fail before the character departs; otherwise the departure could finish at once
	// and there would be no time between two maps to look at.
	cluster.BreakSaves();
	TestCluster::Server &server = *cluster.MapServer("Bellbrook");
	server.Do([&] { server.Map().Saves().Depart(*server.Map().PlayerCharacters().GetPlayerCharacters()[0], {}); });
	ASSERT_TRUE(RunUntil([&] { return screen.IsActive(); }));
	EXPECT_FALSE(Player());
	// The Waiting object appears only some time after the screen. Escape is pressed while saving
	// still fails, and the way home is awaited after it works again.
	ASSERT_TRUE(RunUntil([&] { return peer->scenes.Find("Waiting") != nullptr; }));
	driver.Press(Key::Escape);
	cluster.MendSaves();
	EXPECT_TRUE(AwaitScene("MmoHome"));
}

TEST_F(Online, RefusalsAreExplainedAndKeepTheWindowOpen)
{
	cluster.Add("Ada");
	// Bo is already playing, which makes both his account busy and his name taken in the cases
	// below.
	cluster.Join("Bo");
	Connect();
	// A null confirmation means a login, anything else a registration. The logins come first,
	// because a refused registration keeps its window open and nothing in the loop goes back. The
	// long username has 25 letters, a to y.
	const struct
	{
		const char *username, *password, *confirmation, *message;
	} cases[] = {
		{"", "", nullptr, "Enter your username."},
		{"Ada", "", nullptr, "Enter your password."},
		{"Ada", "wrong", nullptr, "The username or the password is wrong."},
		{"Bo", TestCluster::password, nullptr,
		 "This account is already playing. If your connection was lost, try again in half a minute."},
		{"Cy", "honey", "Honey", "The two passwords differ."},
		{"C", "honey", "honey", "The username is too short."},
		{"abcdefghijklmnopqrstuvwxy", "honey", "honey", "The username is too long."},
		{"Cy", "h", "h", "The password is too short."},
		{"Ada", "honey", "honey", "This username is taken."},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.message);
		if (!c.confirmation)
			LogIn(c.username, c.password);
		else
		{
			if (IsOpen<UIMmoLogin>())
				Click("LoginWindow/NewAccount");
			// Set before Submit, which fills in the other two fields and clicks at once.
			Find<UIMmoRegister>().textConfirmPassword->SetText(c.confirmation);
			Submit(Find<UIMmoRegister>(), "RegisterWindow/Register", c.username, c.password);
		}
		EXPECT_EQ(TakeMessage(), c.message);
		EXPECT_TRUE(c.confirmation ? IsOpen<UIMmoRegister>() : IsOpen<UIMmoLogin>());
	}

	Click("RegisterWindow/Cancel");
	LogIn("Ada", TestCluster::password);
	Click("CharacterListWindow/NewCharacter");
	// The second name is a Latin B with a Cyrillic o, which looks just like Bo but is a different
	// string, so a plain comparison would let it through.
	for (const auto &[name, message] : {std::pair{"Bo", "This name is taken."},
										{"B\u043E", "This name can be mistaken for another: it mixes alphabets or has "
													"unusual characters."},
										{"B", "The name is too short."},
										{"abcdefghijklmnopq", "The name is too long."}})
	{
		Create(name);
		EXPECT_EQ(TakeMessage(), message);
	}
	Click("CreateWindow/Cancel");
	ASSERT_TRUE(AwaitResponses());

	cluster.Quit(*cluster.MapSpawnServer());
	// Gives the cluster time to notice the loss before Start is clicked.
	cluster.Run(2.0f);
	Click("CharacterListWindow/Start");
	ASSERT_TRUE(AwaitResponses());
	EXPECT_EQ(TakeMessage(), "That part of the world is not open yet. Try again in a moment.");
	EXPECT_EQ(Client().SelectCharacterId(), "");

	// The click may only open the question; nothing is sent before Yes.
	Click("CharacterListWindow/Delete");
	EXPECT_EQ(Client().centralNetworkManager->Client()->PendingRequests(), 0);
	EXPECT_THAT(Message(), testing::HasSubstr("If they lead a guild"));
	// Copied, because the selection goes away with the character. The direct request deletes it
	// while the question is still open, so Yes asks for one that no longer exists. The list must
	// end up empty despite that error.
	const std::string id = Find<UIMmoCharacterList>().SelectedPlayerCharacterData()->id;
	Client().RequestDeleteCharacter(id); // as one that has timed out
	ASSERT_TRUE(AwaitResponses());
	Click("MessageDialog/Yes");
	ASSERT_TRUE(AwaitResponses());
	EXPECT_EQ(TakeMessage(), "This character’s data is missing or damaged.");
	EXPECT_TRUE(driver.Find("CharacterListWindow/Empty").IsActive());
}

TEST_F(Online, TheServerOrdersTheCharacters)
{
	cluster.Add("Ada");
	Connect();
	LogIn("Ada", TestCluster::password);
	auto &list = Find<UIMmoCharacterList>();
	const auto newest = std::make_shared<PlayerCharacterData>(*list.SelectedPlayerCharacterData());
	const auto old = std::make_shared<PlayerCharacterData>(*newest);
	old->id = "old";
	// 49.7 days is about 2^32 milliseconds, the span after which a 32-bit count starts over. A
	// larger lastUpdate can therefore belong to the older character, and sorting by it in the
	// client would put the wrong one first.
	old->lastUpdate = newest->lastUpdate + 1; // 49.7 days before
	list.OnRequestedCharacters(AckResponseCode::Success, {.characters = {newest, old}});
	EXPECT_EQ(list.SelectedPlayerCharacterData()->id, newest->id);
}

TEST_F(Online, TheIdentityFollowsTheResponses)
{
	const TestCluster::Client &ada = cluster.Add("Ada");
	Connect();
	// Tells a callback that never ran from one that saw an empty id.
	std::string seenByCallback = "not called";
	Client().RequestUserLogin("Ada", TestCluster::password,
							  [&](AckResponseCode, const auto &) { seenByCallback = Client().UserId(); });
	ASSERT_TRUE(AwaitResponses());
	// The callback runs before the client stores the identity, so it must take the user from the
	// response and not from UserId.
	EXPECT_EQ(seenByCallback, "");
	EXPECT_EQ(Client().UserId(), ada.userId);

	// A second instance has to remove itself and leave the first with its login, which the
	// selection below then relies on.
	Instantiate(*peer->content.Template("MmoClient"));
	Client().RequestSelectCharacter(ada.characterId);
	ASSERT_TRUE(AwaitResponses());
	EXPECT_EQ(peer->scenes.All<MMOClientInstance>().size(), 1u);
	EXPECT_EQ(Client().SelectCharacterId(), ada.characterId);

	LogIn("Ada", "wrong");
	TakeMessage();
	// A failed login also wipes the identity of the earlier, successful one. Joining the three
	// strings checks them together.
	EXPECT_EQ(Client().UserId() + Client().AccessToken() + Client().SelectCharacterId(), "");

	LogIn("Ada", TestCluster::password);
	driver.Press(Key::Escape); // logs out
	ASSERT_TRUE(AwaitWindow<UIMmoLogin>());
	EXPECT_EQ(Client().AccessToken(), "");
	Click("Menu/Servers");
	EXPECT_TRUE(IsOpen<UIMmoServerList>());
	EXPECT_EQ(Client().SelectedCentralPort(), 0);

	Connect();
	LogIn("Ada", TestCluster::password);
	ASSERT_NE(Client().AccessToken(), "");
	// The token must be gone as soon as the call returns, since no frame runs in between.
	Client().StartCentralClient("127.0.0.1", TestCluster::centralPort + 100);
	EXPECT_EQ(Client().AccessToken(), "") << "another server";
}

TEST_F(Online, ASlowServerShowsTheBusyIndicatorAndALostOneTheServerList)
{
	cluster.Add("Ada");
	Connect();
	const SceneObject &busy = *UIMmoCentralAckLoading::Singleton()->rootObject;
	UIMmoLogin &login = Find<UIMmoLogin>();
	login.textUsername->SetText("Ada");
	login.textPassword->SetText(TestCluster::password);
	// Called directly because Click would let frames pass between the two; here the second call
	// comes before any answer can.
	login.OnClickLogin();
	login.OnClickLogin();
	EXPECT_EQ(Client().centralNetworkManager->Client()->PendingRequests(), 1) << "a double click is one request";
	// Only the client moves on here, not the cluster, so the login stays unanswered and the
	// indicator has to show.
	peer.Run(0.6);
	EXPECT_TRUE(busy.IsActive());

	cluster.Quit(*cluster.CentralServer());
	ASSERT_TRUE(AwaitWindow<UIMmoServerList>());
	peer.Run(0.6);
	EXPECT_FALSE(busy.IsActive());
	// A lost connection needs a message of its own, different from the one for a server that never
	// answered.
	EXPECT_THAT(Message(), testing::Not(testing::AnyOf("", "The server doesn’t answer.")));
}

}
