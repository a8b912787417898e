/*
 * Runs the central server in a TestCluster and checks registration, login, characters, limits and
 * behaviour under load from the clients' side. Send issues a request and returns at once with a
 * Reply that the answer fills in, while Wait drives the cluster until it has come. Tests that need
 * a race therefore send twice before they wait, and those that need a request half done step
 * single frames by hand. Map and chat servers do not run until a test starts them. Sql changes the
 * stored tables behind the server's back.
 */
#include <gmock/gmock.h>

#include "core/actors/PlayerCharacter.h"
#include "core/game/BaseGameData.h"
#include "core/game/GameInstance.h"
#include "engine/core/math/Argon2.h"
#include "server/mmo/central/PasswordQueue.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "session/manager/MsgTypes.h"
#include "tests/server/database/support/LogCapture.h"
#include "tests/support/TestCluster.h"

namespace Talvaro::MMO
{

class AccountsTest : public testing::Test
{
protected:
	using Client = TestCluster::Client;
	using Code = AckResponseCode;
	using Login = ResponseUserLoginMessage;
	using Registration = ResponseUserRegisterMessage;
	using Validation = ResponseValidateAccessTokenMessage;
	using Creation = ResponseCreateCharacterMessage;
	using Selection = ResponseSelectCharacterMessage;

	// A request's result, filled when the answer arrives.
	template <class Response> struct Reply : Response
	{
		// Default means that no answer has come, which is what Wait looks for; a timeout counts as
		// an answer.
		Code code = Code::Default;
	};

	AccountsTest()
	{
		cluster.StartCentral();
		cluster.RunUntil([&] { return cluster.CentralServer(); });
	}

	Client &Connect(Client &client)
	{
		EXPECT_TRUE(cluster.ConnectToCentral(client));
		return client;
	}
	Client &Stranger() { return Connect(cluster.AddClient()); }
	// Logged in with the token, which is quicker than the password.
	Client &Member(const std::string &name)
	{
		Client &client = Connect(cluster.Add(name));
		// The server replaces the token whenever it is used, so the new one has to be kept for
		// later requests.
		client.accessToken = Wait(Validate(client, client.userId, client.accessToken)).accessToken;
		return client;
	}

	template <class Response, class... Parameters, class... Args>
	std::shared_ptr<Reply<Response>>
	Send(Client &client, std::uint32_t (CentralNetworkManager::*request)(Parameters...), Args &&...args)
	{
		// Shared with the handler, so the answer still has a place to go when the caller drops the
		// reply, as some tests do.
		const auto reply = std::make_shared<Reply<Response>>();
		client.Do(
			[&] {
				(client.Central().*request)(args...,
											[reply](Code code, const Response &response) {
												*reply = {response, code};
											});
			});
		return reply;
	}
	template <class Response> Reply<Response> Wait(const std::shared_ptr<Reply<Response>> &reply)
	{
		EXPECT_TRUE(cluster.RunUntil([&] { return reply->code != Code::Default; }, 25.0f));
		return *reply;
	}

	auto LogIn(Client &client, const std::string &name, const std::string &password = TestCluster::password)
	{
		return Send<Login>(client, &CentralNetworkManager::RequestUserLogin, name, password);
	}
	auto Register(Client &client, const std::string &name, const std::string &password = TestCluster::password)
	{
		return Send<Registration>(client, &CentralNetworkManager::RequestUserRegister, name, password);
	}
	auto LogOut(Client &client) { return Send<EmptyMessage>(client, &CentralNetworkManager::RequestUserLogout); }
	std::shared_ptr<Reply<Validation>> Validate(Client &client, const std::string &userId, const std::string &token)
	{
		return Send<Validation>(client, &CentralNetworkManager::RequestValidateAccessToken, userId, token);
	}
	auto List(Client &client)
	{
		return Send<ResponseCharactersMessage>(client, &CentralNetworkManager::RequestCharacters);
	}
	auto Create(Client &client, const std::string &name, const std::function<void(PlayerCharacterData &)> &change = {})
	{
		const PeerScope scope(client.App());
		PlayerCharacterData character =
			QuickStart::MakeCharacter(*client->content.Template<BasePlayerCharacterEntity>("HumanMale"),
									  *GameInstance::MapInfos().Find("Field"), name);
		character.factionId = BaseGameData::MakeDataId("Rivermen");
		// change runs last, so it can spoil any part of a character that would otherwise be
		// accepted.
		if (change)
			change(character);
		return Send<Creation>(client, &CentralNetworkManager::RequestCreateCharacter, character);
	}
	auto Delete(Client &client, const std::string &id)
	{
		return Send<ResponseDeleteCharacterMessage>(client, &CentralNetworkManager::RequestDeleteCharacter, id);
	}
	auto Select(Client &client, const std::string &id)
	{
		return Send<Selection>(client, &CentralNetworkManager::RequestSelectCharacter, id);
	}

	CentralNetworkManager &Central() { return cluster.CentralServer()->Central(); }
	void Sql(const std::string &statement) { cluster.Database().AcquireConnection()->Command(statement); }

	TestCluster cluster{{.maps = {"Field"}, .startsServers = false}};
};

TEST_F(AccountsTest, RegistersNamesWithinTheLimitsOnce)
{
	using Error = Registration::Error;
	Client &client = Stranger(), &rival = Stranger();
	// An account with a name of one letter. The first case shows that a taken name is reported
	// before the length of name or password is looked at.
	cluster.Add("x");
	const struct
	{
		// Names are measured in UTF-16 units: 23 letters and 😀, which takes two, make 25 and are
		// too long, while 23 and 가 make 24 and pass, though that is 26 bytes.
		std::string name, password;
		Error error;
	} cases[] = {
		{"x", "", Error::UsernameAlreadyExisted},
		{"", "secret", Error::TooShortUsername},
		{"가", "secret", Error::TooShortUsername},
		{std::string(23, 'a') + "😀", "secret", Error::TooLongUsername},
		{std::string(60000, '%'), "secret", Error::TooLongUsername},
		{"Ann", "1", Error::TooShortPassword},
		{std::string(23, 'a') + "가", "12", Error::None},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.name.substr(0, 30));
		const auto reply = Wait(Register(client, c.name, c.password));
		EXPECT_EQ(reply.error, c.error);
		EXPECT_EQ(reply.code, c.error == Error::None ? Code::Success : Code::Error);
	}
	// Registering alone does not log anyone in.
	EXPECT_EQ(Wait(List(client)).error, ResponseCharactersMessage::Error::NotLoggedin);

	// Both are on their way before either is answered. The names differ only in case, so one must
	// lose, whichever comes first.
	const auto first = Register(client, "Ann"), second = Register(rival, "ann");
	EXPECT_THAT((std::vector{Wait(first).error, Wait(second).error}),
				testing::UnorderedElementsAre(Error::None, Error::UsernameAlreadyExisted));
	EXPECT_EQ(Wait(LogIn(client, first->code == Code::Success ? "Ann" : "ann")).code, Code::Success);
}

TEST_F(AccountsTest, AUserHasOneSessionAndEachTokenWorksOnce)
{
	Client &ann = Connect(cluster.Add("Ann")), &ben = Connect(cluster.Add("Ben"));
	const auto wrong = Wait(LogIn(ann, "Ann", "guess"));
	EXPECT_EQ(wrong.error, Login::Error::InvalidUsernameOrPassword);
	// The sum is empty only if both parts are, so a failed login gives away neither.
	EXPECT_EQ(wrong.userId + wrong.accessToken, "");

	const auto login = Wait(LogIn(ann, "Ann"));
	EXPECT_EQ(login.userId, ann.userId);
	EXPECT_THAT(login.accessToken, testing::MatchesRegex("[A-Za-z0-9]{12,22}"));
	EXPECT_EQ(Wait(LogIn(ben, "Ann")).error, Login::Error::AlreadyLogin);
	// A valid token with another user's id, the token that the login has replaced, and no token.
	for (const auto &[userId, token] :
		 {std::pair{ben.userId, login.accessToken}, {ann.userId, ann.accessToken}, {ann.userId, ""}})
		EXPECT_EQ(Wait(Validate(ben, userId, token)).error, Validation::Error::InvalidAccessToken);

	// The token moves the session, once, however quickly it is shown again. Both are checked at the same time.
	const auto requests = {Validate(ben, ann.userId, login.accessToken), Validate(ben, ann.userId, login.accessToken)};
	std::vector<std::string> movedUsers;
	// Either request may win, but only one: the other must find the token used up.
	for (const auto &request : requests)
		if (const auto answer = Wait(request); answer.error != Validation::Error::InvalidAccessToken)
			movedUsers.push_back(answer.userId);
	EXPECT_THAT(movedUsers, testing::ElementsAre(ann.userId));
	EXPECT_EQ(Wait(List(ann)).code, Code::Error);

	// Another login on the connection frees the old account.
	const auto replaced = Wait(LogIn(ben, "Ben"));
	EXPECT_THAT(Central().userPeersByUserId, testing::ElementsAre(testing::Key(ben.userId)));
	EXPECT_EQ(Wait(LogOut(ann)).code, Code::Success);
	// The token in the database lives as long as the session: valid here, refused after the
	// logout.
	EXPECT_TRUE(cluster.Database().ValidateAccessToken(ben.userId, replaced.accessToken));
	EXPECT_EQ(Wait(LogOut(ben)).code, Code::Success);
	EXPECT_FALSE(cluster.Database().ValidateAccessToken(ben.userId, replaced.accessToken));
	EXPECT_THAT(Central().userPeers, testing::IsEmpty());
}

TEST_F(AccountsTest, ALoginThatOutlivesItsConnectionOrServerLeavesNoSession)
{
	Client &ann = cluster.Add("Ann");
	for (const bool stopsServer : {false, true})
	{
		// The answer is not awaited: the connection has to go while the password is still being
		// checked.
		LogIn(Connect(ann), "Ann");
		ann.Frame();
		cluster.CentralServer()->Frame(); // starts the password check; unlike Run, it does not wait for jobs
		ann.Do([&] { ann.Central().StopClient(); });
		if (stopsServer)
		{
			// Taken beforehand so that stop and start happen in one call. The check that was under
			// way can then end in a server that is running again but no longer has the connection.
			CentralNetworkManager &central = Central();
			cluster.CentralServer()->Do([&] { central.StopServer(), central.StartServer(); });
		}
		cluster.CentralServer()->Frames(2);
		cluster.Run(0.5f);
		EXPECT_THAT(Central().userPeersByUserId, testing::IsEmpty());
	}
	EXPECT_EQ(Wait(LogIn(Connect(ann), "Ann")).code, Code::Success);
}

TEST_F(AccountsTest, NewcomersOfOneAddressAreNoSourceOfGold)
{
	Central().maxNewcomers = 3;
	Client &ann = Member("Ann"), &ben = Member("Ben"), &outsider = cluster.Add("Outsider");
	// Alternates between the clients, and the one that created a character deletes it again. The
	// count is thus not stopped by the limit on characters per account, and deleting must not give
	// a place back. 10 ends the loop if nothing refuses.
	const auto countCreated = [&](const std::vector<Client *> &clients)
	{
		int created = 0;
		while (created < 10 && Wait(Create(*clients[created % clients.size()], "Miner")).code == Code::Success)
		{
			Client &client = *clients[created++ % clients.size()];
			const auto characters = Wait(List(client)).characters;
			for (const auto &character : characters)
				if (character->characterName == "Miner")
					Wait(Delete(client, character->id));
		}
		return created;
	};
	const auto countRegistered = [&](Client &client)
	{
		int registered = 0;
		while (registered < 10 && Wait(Register(client, fmt::format("New{}", cluster.Time()))).code == Code::Success)
			++registered;
		return registered;
	};
	// Three for both accounts together, as they share an address.
	EXPECT_EQ(countCreated({&ann, &ben}), 3);
	EXPECT_EQ(Wait(Create(ben, "Miner")).error, Creation::Error::TooManyNewcomers);
	// Registrations have a count of their own, which the creations have not used up.
	EXPECT_EQ(countRegistered(ann), 3);
	EXPECT_EQ(Wait(Register(ben, "Other")).error, Registration::Error::TooManyNewcomers);
	// Not even those who leave before the answer.
	Register(ben, "Late");
	// Single frames carry the request to the server and start it there, before the connection
	// ends.
	ben.Frame();
	cluster.CentralServer()->Frame();
	ben.Do([&] { ben.Central().StopClient(); });
	cluster.Run(0.5f);
	EXPECT_EQ(Wait(Register(Connect(ben), "Late")).error, Registration::Error::TooManyNewcomers);

	// Whoever was let in to register can play, once.
	Central().maxNewcomers = 4;
	Client &child = Stranger();
	// With the limit at 4, child's registration and ann's character take the last places. The
	// child can still create one character, because the registration has already paid for it.
	ASSERT_EQ(Wait(Register(child, "Child")).code, Code::Success);
	ASSERT_EQ(Wait(Create(ann, "Last")).code, Code::Success);
	ASSERT_EQ(Wait(LogIn(child, "Child")).code, Code::Success);
	EXPECT_EQ(countCreated({&child}), 1);
	Central().maxNewcomers = 3;

	outsider.address = "10.0.0.2";
	EXPECT_EQ(countRegistered(Connect(outsider)), 3);
	cluster.Run(2 * 3600.0f, 3600.0f);
	// Two hours later there is room for one more at the first address, not for three.
	EXPECT_EQ(countCreated({&Member("Cat")}), 1);
}

TEST_F(AccountsTest, CreatesOnlyValidCharacters)
{
	using Error = Creation::Error;
	Client &ann = Member("Ann"), &ben = Member("Ben"), &stranger = Stranger();
	const auto wear = [](int slot, const char *item)
	{
		// Level 99 and amount 50 are more than a newcomer gets; the test finds 1 and 1 stored in
		// the end.
		return [=](PlayerCharacterData &character)
		{ character.equipItems.Set(slot, CharacterItem::Create(BaseGameData::MakeDataId(item), 99, 50)); };
	};
	const struct
	{
		// A taken name is reported even to a stranger. Names fail on a space at the end, a line
		// break, a byte that is no UTF-8 and a Cyrillic letter that looks like the Latin e. 17
		// letters are too many, 16 are fine.
		Client &client;
		std::string name;
		std::function<void(PlayerCharacterData &)> change;
		Error error;
	} cases[] = {
		{stranger, "ann", {}, Error::CharacterNameAlreadyExisted},
		{stranger, "New", {}, Error::NotLoggedin},
		{ann, "가", {}, Error::TooShortCharacterName},
		{ann, std::string(17, 'a'), {}, Error::TooLongCharacterName},
		{ann, "Ben ", {}, Error::InvalidData},
		{ann, "Hi\nBen", {}, Error::InvalidData},
		{ann, "Ben\xFF", {}, Error::InvalidData},
		{ann, "B\u0435n", {}, Error::InvalidData},
		{ann, "Class", [](auto &character) { character.dataId = 1; }, Error::InvalidData},
		{ann, "Model", [](auto &character) { character.entityId = 1; }, Error::InvalidData},
		{ann, "Faction", [](auto &character) { character.factionId = 1; }, Error::InvalidData},
		{ann, "NoLook", [](auto &character) { character.equipItems.Clear(); }, Error::InvalidData},
		{ann, "TunicAsHair", wear(0, "LeatherTunic"), Error::InvalidData},
		{ann, "BeardAsHair", wear(0, "BareChin"), Error::InvalidData},
		{ann, "SixteenLettersOk", wear(0, "HairTail"), Error::None},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.name);
		const auto reply = Wait(Create(c.client, c.name, c.change));
		EXPECT_EQ(reply.error, c.error);
		EXPECT_EQ(reply.code, c.error == Error::None ? Code::Success : Code::Error);
	}

	auto characters = Wait(List(ann)).characters;
	// Member's account came with a character of its own; what remains must be the one valid case.
	std::erase_if(characters, [&](const auto &character) { return character->id == ann.characterId; });
	ASSERT_EQ(characters.size(), 1u);
	EXPECT_THAT(characters[0]->id, testing::MatchesRegex("[A-Za-z0-9]{8}"));
	EXPECT_EQ(characters[0]->factionId, BaseGameData::MakeDataId("Rivermen"));
	const CharacterItem &hair = *characters[0]->equipItems[0];
	EXPECT_EQ(std::tuple(hair.dataId, hair.level, hair.amount), std::tuple(BaseGameData::MakeDataId("HairTail"), 1, 1));

	const auto first = Create(ann, "Twin"), second = Create(ben, "twin");
	EXPECT_THAT((std::vector{Wait(first).error, Wait(second).error}),
				testing::UnorderedElementsAre(Error::None, Error::CharacterNameAlreadyExisted));
}

TEST_F(AccountsTest, AnAccountHasNoMoreCharactersThanTheGameAllows)
{
	Client &ann = Member("Ann");
	// One character exists already, so a limit of 3 leaves two places for the four requests. They
	// are sent together, and each has to count those stored just before it.
	cluster.CentralServer()->Do([] { GameInstance::Singleton()->maxCharacterSaves = 3; });
	std::vector<Code> codes;
	for (const auto &reply : {Create(ann, "One"), Create(ann, "Two"), Create(ann, "Three"), Create(ann, "Four")})
		codes.push_back(Wait(reply).code);
	EXPECT_THAT(codes, testing::UnorderedElementsAre(Code::Success, Code::Success, Code::Error, Code::Error));
	EXPECT_EQ(Wait(List(ann)).characters.size(), 3u);
}

TEST_F(AccountsTest, IdleConnectionsOfManyMachinesLockNobodyOut)
{
	Client &ann = Member("Ann"), &hoarder = cluster.AddClient();
	cluster.StartChat();
	cluster.StartMapSpawn();
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.IsReady(); }));
	const Client &ben = cluster.Enter(cluster.Add("Ben")), &typist = Stranger();
	std::vector<std::unique_ptr<ClientEndpoint>> links;
	const auto connect = [&](const NetworkManager &server, int address)
	{
		hoarder.address = fmt::format("10.0.0.{}", address);
		links.push_back(std::make_unique<ClientEndpoint>(hoarder.App(), cluster.MakeTransport(hoarder)));
		links.back()->Connect("127.0.0.1", server.Port());
	};
	const auto update = [&]
	{
		for (const auto &link : links)
			link->Update(), link->Flush();
	};

	// Ann's scene loads while somebody at her address takes all places.
	hoarder.Do([&] { connect(cluster.MapServer("Field")->Map(), 1); });
	// Stays valid while links grows, since the vector moves the pointers and not the endpoints.
	ClientEndpoint &loading = *links[0];
	ASSERT_TRUE(cluster.RunUntil([&] { return hoarder.Do(update), loading.IsConnected(); }));
	// The link names a user but plays no character, so it stands for a player whose scene is still
	// loading.
	NetWriter introduction;
	introduction.Value(ann.userId);
	introduction.Value(ann.accessToken);
	hoarder.Do([&] { loading.Send(MsgTypes::Introduction, introduction); });
	// Two seconds, so that the server has dealt with the introduction before the crowd arrives.
	for (int frame = 0; frame < 60; ++frame)
		hoarder.Do(update), cluster.Run(1.0f / 30.0f);

	for (NetworkManager *server : std::initializer_list<NetworkManager *>{&Central(), &cluster.ChatServer()->Chat(),
																		  &cluster.MapServer("Field")->Map()})
	{
		const PeerScope scope(hoarder.App());
		// Over a thousand more than fit, spread over forty addresses, the first of which is the
		// loading player's own.
		for (int i = 0; i < server->maxConnections + 1050; ++i)
			connect(*server, i % 40 + 1);
	}
	for (int frame = 0; frame < 10; ++frame)
	{
		hoarder.Do(update);
		cluster.Run(1.0f / 30.0f);
	}
	// The servers, a player in the map and the loading link must all have kept their places.
	EXPECT_TRUE(cluster.IsReady() && cluster.OnServer(ben) && loading.IsConnected());
	EXPECT_EQ(Wait(List(ann)).code, Code::Success);
	// Connected without being logged in, and still not dropped in favour of the crowd.
	EXPECT_TRUE(typist.Central().IsClientConnected());
	EXPECT_TRUE(cluster.LogIn(cluster.Add("Cat")));
}

TEST_F(AccountsTest, SelectsAndDeletesOwnCharactersOnly)
{
	Client &ann = Member("Ann"), &ben = Member("Ben"), &stranger = Stranger();
	EXPECT_EQ(Wait(Select(stranger, ann.characterId)).error, Selection::Error::NotLoggedin);
	EXPECT_EQ(Wait(Select(ben, ann.characterId)).error, Selection::Error::InvalidCharacterData);
	{
		const LogCapture log;
		// Two refusals but one log entry, so a closed map does not fill the log.
		for (int attempt = 0; attempt < 2; ++attempt)
			EXPECT_EQ(Wait(Select(ann, ann.characterId)).error, Selection::Error::MapNotReady);
		EXPECT_THAT(log.Problems(), testing::ElementsAre(testing::HasSubstr("the map Field")));
	}
	EXPECT_EQ(Wait(Delete(stranger, ann.characterId)).code, Code::Error);
	EXPECT_EQ(Wait(Delete(ben, ann.characterId)).error, ResponseDeleteCharacterMessage::Error::InvalidCharacterData);

	cluster.StartChat();
	cluster.StartMapSpawn();
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.IsReady(); }));
	const auto selected = Wait(Select(ann, ann.characterId));
	EXPECT_EQ(std::tuple(selected.sceneName, selected.networkAddress, selected.networkPort),
			  std::tuple("Field", "127.0.0.1", cluster.MapServer("Field")->Map().Port()));

	// While a map server owns the account, nobody logs in with it and a deletion waits.
	cluster.Enter(ann);
	ann.Do([&] { ann.Central().StopClient(); });
	cluster.Run(0.3f);
	EXPECT_EQ(Wait(LogIn(stranger, "Ann")).error, Login::Error::AlreadyLogin);
	// The password is refused but the token is accepted, so players can return to the central
	// server from a map.
	EXPECT_EQ(Wait(Validate(stranger, ann.userId, ann.accessToken)).code, Code::Success);
	const auto deletion = Delete(stranger, ann.characterId);
	cluster.Run(1.0f);
	// A while later the character is still there; the deletion goes on only when Quit has made the
	// map server let go of the account.
	EXPECT_TRUE(cluster.StoredCharacter(ann));
	cluster.Quit(ann);
	EXPECT_EQ(Wait(deletion).code, Code::Success);
	const auto list = Wait(List(stranger));
	EXPECT_TRUE(list.code == Code::Success && list.characters.empty());
}

TEST_F(AccountsTest, WhoeverStoodOnARemovedMapEntersAtTheStartOfTheirClass)
{
	Client &ann = Member("Ann");
	// x = 70 is far from the start, so the position at the end tells whether it was discarded with
	// the map.
	Sql("UPDATE characters SET currentMapName='Gone', currentPositionX=70");
	cluster.StartChat();
	cluster.StartMapSpawn();
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.IsReady(); }));
	EXPECT_EQ(Wait(Select(ann, ann.characterId)).error, Selection::Error::MapNotReady) << "the start map is closed";
	// Each server holds game data of its own, so the change has to be made in both.
	for (TestCluster::Server *server : {cluster.CentralServer(), cluster.MapServer("Field")})
		server->Do(
			[]
			{
				for (const auto &[id, characterClass] : GameInstance::PlayerCharacters())
					characterClass->startMap = GameInstance::MapInfos().Find("Field");
			});
	EXPECT_EQ(Wait(Select(ann, ann.characterId)).sceneName, "Field");
	cluster.Enter(ann, cluster.MapServer("Field"));
	EXPECT_LT(Length(ann.Player()->Position()), 1.0f);
}

TEST_F(AccountsTest, AFailedJobIsATimeout)
{
	Client &ann = Member("Ann"), &ben = Connect(cluster.Add("Ben"));
	// Only a column is missing at first, so a creation fails although the table is there;
	// afterwards the table goes altogether.
	Sql("ALTER TABLE characters RENAME COLUMN mountDataId TO gone");
	EXPECT_EQ(Wait(Create(ann, "New")).code, Code::Timeout);
	Sql("DROP TABLE characters");
	EXPECT_EQ(Wait(List(ann)).code, Code::Timeout);
	EXPECT_EQ(Wait(Create(ann, "New")).code, Code::Timeout);
	EXPECT_EQ(Wait(Select(ann, ann.characterId)).code, Code::Timeout);
	EXPECT_EQ(Wait(Delete(ann, ann.characterId)).code, Code::Timeout);
	// The failed requests must have released the account, or it would stay locked for everyone
	// else.
	EXPECT_TRUE(cluster.Database().TryLock(AccountLock(ann.userId)));

	Sql("ALTER TABLE userlogin RENAME COLUMN accessToken TO gone");
	Sql("ALTER TABLE userlogin RENAME COLUMN email TO goneToo");
	EXPECT_EQ(Wait(Register(ben, "New")).code, Code::Timeout);
	EXPECT_EQ(Wait(LogIn(ben, "Ben")).code, Code::Timeout);
	EXPECT_EQ(Wait(Validate(ben, ben.userId, ben.accessToken)).code, Code::Timeout);
	EXPECT_EQ(Wait(LogOut(ann)).code, Code::Timeout);
	// The logout ended in a timeout, yet the session is gone.
	EXPECT_THAT(Central().userPeers, testing::IsEmpty());
	Sql("DROP TABLE userlogin");
	EXPECT_EQ(Wait(LogIn(ben, "Ben")).code, Code::Timeout);
}

namespace
{

// Writes its name when it starts and holds its place in the queue for as long as isSlow is true,
// at least one frame. order and isSlow are references, so the test can release all checks at once;
// the name is a copy because the routine outlives the call.
Routine CheckPassword(std::string &order, std::string name, const bool &isSlow)
{
	order += name + ' ';
	do
		co_await NextFrame{};
	while (isSlow);
}

}

TEST_F(AccountsTest, AddressesAndTheirConnectionsTakeTurnsWithPasswords)
{
	Client &client = cluster.AddClient();
	std::map<std::string, std::unique_ptr<ClientEndpoint>> links; // the first letter is the address
	for (const std::string name : {"a1", "a2", "a3", "b1", "c1", "x1"})
	{
		client.address = name.substr(0, 1);
		links[name] = std::make_unique<ClientEndpoint>(client.App(), cluster.MakeTransport(client));
		links[name]->Connect("127.0.0.1", TestCluster::centralPort);
		ASSERT_TRUE(
			cluster.RunUntil([&] { return client.Do([&] { links[name]->Update(); }), links[name]->IsConnected(); }));
	}

	PasswordQueue queue(Central());
	std::string order, refused;
	bool isSlow = true;
	const auto add = [&](const std::string &name, std::size_t count = 1)
	{
		for (; count > 0; --count)
			cluster.CentralServer()->Do(
				[&]
				{
					// name is captured by value, since both functions may be called after add has
					// returned.
					queue.Add(
						links[name]->Id(), [&, name] { return CheckPassword(order, name, isSlow); },
						[&, name] { refused += name + ' '; });
				});
	};
	// Fills all running places, so that everything added next has to wait and the order of waiting
	// shows.
	add("x1", PasswordQueue::maxRunning);
	order.clear();
	add("a1", 3), add("a2"), add("a3"), add("b1"), add("c1");
	isSlow = false;
	cluster.CentralServer()->Frames(10);
	// Addresses take turns first: a, b, c. Only a is left then, and its connections take turns: a2
	// and a3 come before the second and third of a1.
	EXPECT_EQ(order, "a1 b1 c1 a2 a3 a1 a1 ");

	isSlow = true;
	add("x1", PasswordQueue::maxRunning);
	// 2 + (maxWaiting - 3) + 1 fill the waiting places exactly, so nothing is refused yet. Each of
	// the next two pushes out one of a2, which has the most waiting.
	add("a1", 2), add("a2", PasswordQueue::maxWaiting - 3), add("a3");
	EXPECT_EQ(refused, "");
	add("b1"), add("a3");
	EXPECT_EQ(refused, "a2 a2 ");

	// Their answers would come when nobody waits for them any more.
	cluster.CentralServer()->Run(25.0f, 1.0);
	order.clear();
	isSlow = false;
	add("c1");
	cluster.CentralServer()->Frames(2);
	// Whatever had waited through the long run was dropped: only c1 starts, and no name from the
	// second round follows.
	EXPECT_EQ(order, "c1 ");
}

TEST_F(AccountsTest, AFloodOfGuessesDelaysOnlyItsSenders)
{
	cluster.Add("Victim");
	Client &flooder = cluster.AddClient();
	struct Guesser
	{
		std::unique_ptr<ClientEndpoint> link;
		int guesses = 0;
		std::string address = "127.0.0.1";
	};
	constexpr int noEnd = 1'000'000;
	const struct
	{
		const char *what;
		// openGuesses is how many answers a connection awaits at once. After guessesOfEach it is
		// replaced by a new one when all are answered; noEnd never gets there. connections
		// includes those elsewhere.
		int connections, openGuesses, guessesOfEach;
		const char *victim;
		int turns;         // of others before an honest player at the same address
		int elsewhere = 0; // connections from another address
	} cases[] = {
		{"on and on", 200, 10, noEnd, "Neighbour0", 200},
		{"each after the last answer", 300, 1, noEnd, "Neighbour1", 300},
		{"twice from ever new connections", 300, 1, 2, "Neighbour2", 300},
		{"from a second address too", 160, 1, noEnd, "Neighbour3", 200, 60},
	};
	for (int round = 0; const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		Client &neighbour = cluster.Add(fmt::format("Neighbour{}", round)),
			   &outsider = cluster.Add(fmt::format("Outsider{}", round++));
		outsider.address = "10.0.0.2";
		// With little memory, which keeps the test short.
		cluster.Database().AcquireConnection()->Run("UPDATE userlogin SET password=@hash",
													{{"@hash", Argon2::Hash("secret", 1 << 20)}});
		std::vector<Guesser> guessers(static_cast<std::size_t>(c.connections));
		// In the last case 60 of the 160 guessers come from a third address and 100 share the
		// neighbour's.
		for (int i = 0; i < c.elsewhere; ++i)
			guessers[static_cast<std::size_t>(i)].address = "10.0.0.3";
		int checked = 0;
		const auto flood = [&]
		{
			const PeerScope scope(flooder.App());
			for (auto &[link, guesses, address] : guessers)
			{
				if (!link || (guesses == c.guessesOfEach && link->PendingRequests() == 0))
				{
					flooder.address = address;
					link = std::make_unique<ClientEndpoint>(flooder.App(), cluster.MakeTransport(flooder));
					link->HandleResponses(MMOMessageTypes::ResponseUserLogin);
					link->Connect("127.0.0.1", TestCluster::centralPort);
					guesses = 0;
				}
				link->Update();
				if (link->IsConnected() && guesses < c.guessesOfEach && link->PendingRequests() < c.openGuesses)
				{
					++guesses;
					// A guess that timed out is not counted as checked, so checked measures the
					// turns that others really got.
					link->Request(MMOMessageTypes::RequestUserLogin, RequestUserLoginMessage{c.victim, "guess"},
								  [&](Code code, NetReader &) { checked += code != Code::Timeout; });
				}
				link->Flush();
			}
			cluster.Run(1.0f / 30.0f);
		};
		// The honest players come only when guesses are being answered, so the queue is already
		// under load.
		while (checked == 0)
			flood();
		Connect(neighbour), Connect(outsider);
		for (int frame = 0; frame < 30; ++frame) // while they type
			flood();

		for (Client *client : {&neighbour, &outsider})
		{
			SCOPED_TRACE(client->username);
			const int before = checked;
			const auto login = LogIn(*client, client->username);
			// The flood goes on while the player waits, for at most 300 frames or ten seconds.
			for (int frame = 0; frame < 300 && login->code == Code::Default; ++frame)
				flood();
			EXPECT_EQ(login->code, Code::Success);
			constexpr int travelling = 100; // many pass while the messages travel; far fewer than wait
			// The neighbour may have to wait for c.turns guesses, the outsider for none, apart
			// from the allowance of 100. In the first case that is fewer than 300 and fewer than
			// 100.
			EXPECT_LT(checked - before, (client == &neighbour ? c.turns : 0) + travelling);
		}
	}
}

}
