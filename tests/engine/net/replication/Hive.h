#pragma once

#include <string>

#include "engine/core/object/Describe.h"
#include "engine/net/RegisterNet.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "engine/net/replication/NetworkTransform.h"
#include "tests/support/TestWorld.h"

namespace Talvaro
{

struct Comb
{
	std::int32_t weight = 0;
	std::int32_t secret = 0; // owner-only
	bool operator==(const Comb &) const = default;
};

template <class Stream> void Serialize(Stream &stream, Comb &comb)
{
	stream.Value(comb.weight);
	bool hasSecret = true;
	if constexpr (std::is_same_v<Stream, NetWriter>)
		hasSecret = stream.IsForOwner();
	stream.Value(hasSecret);
	if (hasSecret)
		stream.Value(comb.secret);
}

// A test component with every kind of synced element and RPC.
class Hive : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<Hive> &c)
	{
		c.Base<NetworkBehaviour>();
		c.Fields<&Hive::size>();
	}

	int size = 0; // from the template

	SyncField<bool> isFull;
	SyncField<std::string> title;
	SyncField<std::int32_t> bees, gold;
	SyncField<Vector3> aim;          // owner-written
	SyncField<std::uint32_t> target; // owner-written, reliable
	SyncList<Comb> combs;
	SyncList<std::int32_t> notes; // owner-only

	std::string log;           // the callbacks, in order
	int mirroredCombCount = 0; // kept by a handler
	std::optional<DestroyReason> destroyReason;

	void Take(int wanted) { CallServer(&Hive::NetFuncTake, wanted); }
	void Sting(int times) { CallOwner(&Hive::NetFuncSting, times); }
	void Buzz(const std::string &tone) { CallEveryone(&Hive::NetFuncBuzz, tone); }
	void Hum(int tone) { CallEveryone(&Hive::NetFuncHum, tone); }

	int taken = 0, stings = 0, hums = 0;
	std::string buzzes;

protected:
	void SetupNetwork(NetworkSetup &net) override
	{
		NetworkBehaviour::SetupNetwork(net);
		net.Field(isFull, {.channel = Channel::Reliable});
		net.Field(title, {.channel = Channel::Reliable});
		net.Field(bees, {.isMinor = true});
		net.Field(gold, {.channel = Channel::Reliable, .to = Receivers::Owner});
		net.Field(aim, {.channel = Channel::Sequenced, .isOwnerWritten = true});
		net.Field(target, {.channel = Channel::Reliable, .isOwnerWritten = true});
		net.List(combs);
		net.List(notes, {.to = Receivers::Owner});
		net.ServerFunction("NetFuncTake", &Hive::NetFuncTake);
		net.OwnerFunction("NetFuncSting", &Hive::NetFuncSting);
		net.EveryoneFunction("NetFuncBuzz", &Hive::NetFuncBuzz, {.isMinor = true});
		net.EveryoneFunction("NetFuncHum", &Hive::NetFuncHum, {.isOwnerCallable = true});
		combs.onOperation.Add(this,
							  [this](ListOperation operation, int)
							  {
								  if (operation == ListOperation::Clear)
									  mirroredCombCount = 0;
								  else if (operation == ListOperation::Add || operation == ListOperation::RemoveAt)
									  mirroredCombCount += operation == ListOperation::Add ? 1 : -1;
							  });
		// The server corrects a target that is out of range.
		target.onChange.Add(this,
							[this](bool, std::uint32_t value)
							{
								if (IsServer() && value >= 900 && value < 1000)
									target = 0u;
							});
		title.onChange.Add(this, [this](bool isInitial, const std::string &value)
						   { log += (isInitial ? "first " : "") + value + ";"; });
		notes.onOperation.Add(this, [this](ListOperation, int index)
							  { log += index < 0 ? "no notes;" : "note " + std::to_string(index) + ";"; });
	}
	void OnSetOwnerClient(bool isOwner) override
	{
		log += isOwner ? "mine " + std::to_string(gold) + "/" + std::to_string(notes.Count()) + ";" : "not mine;";
	}
	void OnNetworkDestroy(DestroyReason reason) override { destroyReason = reason; }

private:
	void NetFuncTake(int wanted)
	{
		if (wanted < 0 || wanted > 100)
			return; // untrusted argument
		taken += wanted;
		bees += wanted;
	}
	void NetFuncSting(int times) { stings += times; }
	void NetFuncBuzz(const std::string &tone) { buzzes += tone; }
	void NetFuncHum(int tone) { hums = tone; }
};

inline TestWorld::Settings HiveWorld()
{
	RegisterNet();
	RegisterClasses<Hive>();
	TestWorld::Settings settings;
	settings.hasGameContent = false;
	settings.files = {
		{"Hive.json", R"({"Hive": {"size": 3}, "NetworkTransform": {}})"},
		{"scenes/Meadow.json",
		 R"({"children": {"Tree": {"children": {"Old": {"from": "Hive", "position": [1, 2, 3]}}}, "Young": {"from": "Hive"}}})"},
		{"scenes/Wood.json", R"({"children": {"Dark": "Hive"}})"},
	};
	return settings;
}

}
