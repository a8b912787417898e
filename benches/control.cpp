// What the local player's controller, detectors and camera cost in a crowd, and what an idle client sends.

#include <array>
#include <vector>

#include "benches/BenchReport.h"
#include "control/base/NearbyEntityDetector.h"
#include "engine/core/text/Log.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "tests/support/ControlYard.h"
#include "tests/support/RecordingTransport.h"

using namespace Talvaro;

namespace
{

// Monsters on a spiral, all within the 10 m of the enemy and loot detectors.
std::string Crowd(int count)
{
	std::string things;
	for (int i = 0; i < count; ++i)
	{
		const float radius = 2.0f + 7.0f * std::sqrt(static_cast<float>(i) / static_cast<float>(count));
		const Vector3 at = FromEuler({0.0f, static_cast<float>(i) * 137.5f, 0.0f}) * Forward * radius;
		things += (i ? ", \"M" : "\"M") + std::to_string(i) + R"(": {"from": "Bystander", "position": [)" +
				  std::to_string(at.x) + ", 0, " + std::to_string(at.z) + "]}";
	}
	return things;
}

// Times a guest's frames with control switched on and off in turn. The difference
// is control's share; the rest is the crowd's own cost.
class CrowdedYard
{
public:
	explicit CrowdedYard(int count)
		: yard({.things = Crowd(count),
				.files = {
					{"Bystander.json", R"({"CapsuleCollider": {"center": [0, 0.9, 0], "radius": 0.1, "height": 1.8},
					"RigidBody": {"isKinematic": true}, "AnimatorCharacterModel": {},
					"MonsterCharacterEntity": {"monsterCharacter": "StrawMan", "isTower": true}})"}}})
	{
		yard.Run(1.0f);
		if (yard.PointClick().EnemyEntityDetector().characters.Sorted().size() != static_cast<std::size_t>(count))
			throw std::runtime_error("the detector does not list the crowd");
		// Only their colliders remain, so that the crowd's own updates don't drown the measurement.
		for (BaseCharacterEntity *monster : yard.guest->scenes.All<BaseCharacterEntity>())
			if (monster != &yard.Player())
			{
				for (Component *component : monster->Self().Components())
					if (!dynamic_cast<Collider *>(component) && !dynamic_cast<RigidBody *>(component))
						component->SetEnabled(false);
				if (SceneObject *plate = monster->CharacterUI())
					plate->SetActive(false);
			}
		controller = &yard.Controller().Self();
		rig = yard.Controller().CacheGameplayCameraControls();
		detectors = yard.guest->scenes.All<NearbyEntityDetector>();
	}

	// Seconds per frame that control adds while the player walks.
	double ControlTime()
	{
		SetControlActive(true);
		const double with = TimeFrames();
		SetControlActive(false);
		return with - TimeFrames();
	}

	// The same spheres and casts, straight from the physics world.
	double BareTime()
	{
		const PeerScope scope(yard.guest.App());
		auto &physics = yard.guest->Get<PhysicsWorld>();
		double time = 0.0;
		for (int frame = 0; frame < Frames; ++frame)
		{
			yard.session.Host().Frame(0.02); // as in TimeFrames, so that the caches are as cold
			yard.guest.Frame(0.02);
			const double start = ThreadCpuTime();
			const Vector3 at = WalkPosition(frame), pivot = at + Up * 1.9f;
			for (const NearbyEntityDetector *detector : detectors)
				DoNotOptimize(physics.OverlapSphere(at, detector->detectingRadius, hits, detector->TriggerLayers()));
			DoNotOptimize(physics.Raycast(pivot, Up, 1000.0f, rig->wallHitLayerMask2));
			DoNotOptimize(physics.SweepSphere(pivot, rig->wallHitRadius, -Forward, 6.0f, rig->wallHitLayerMask));
			DoNotOptimize(physics.Raycast(pivot, -Forward, 6.0f, rig->wallHitLayerMask));
			time += ThreadCpuTime() - start;
		}
		return time / Frames;
	}

private:
	static constexpr int Frames = 50;

	static Vector3 WalkPosition(int frame)
	{
		return FromEuler({0.0f, static_cast<float>(frame) * 7.2f, 0.0f}) * Forward * 0.7f;
	}

	void SetControlActive(bool isActive)
	{
		const PeerScope scope(yard.guest.App());
		controller->SetActive(isActive);
		rig->SetEnabled(isActive);
		for (const NearbyEntityDetector *detector : detectors)
			detector->Self().SetActive(isActive);
		yard.session.Run(0.06f, 0.02f); // the crowd enters or leaves the detectors
	}

	// Each frame is one physics step long, so it has exactly one round of overlap tests.
	double TimeFrames()
	{
		const PeerScope scope(yard.guest.App());
		double time = 0.0;
		for (int frame = 0; frame < Frames; ++frame)
		{
			yard.session.Host().Frame(0.02);
			yard.Player().SetPosition(WalkPosition(frame));
			const double start = ThreadCpuTime();
			yard.guest.Frame(0.02);
			time += ThreadCpuTime() - start;
		}
		return time / Frames;
	}

	ControlYard yard;
	SceneObject *controller = nullptr;
	FollowCameraControls *rig = nullptr;
	std::vector<NearbyEntityDetector *> detectors;
	std::array<QueryHit, 1100> hits;
};

// The bytes that a guest sends in ten seconds.
double SentBytes(const std::string &movementSecure, bool runsInCircles)
{
	auto log = std::make_shared<PacketLog>();
	TestSession session(
		{.player = "Runner",
		 .files = {{"Runner.json",
					R"({"from": "HumanMale", "PlayerCharacterEntity.movementSecure": ")" + movementSecure + "\"}"}},
		 .hasControllers = true,
		 .wrap = [&](std::unique_ptr<Transport> inner)
		 {
			 log = std::make_shared<PacketLog>(); // the last one is the guest's
			 return std::make_unique<RecordingTransport>(std::move(inner), log);
		 }});
	TestSession::Peer &guest = session.Join();
	guest->Get<Input>().FeedKey(Key::W, runsInCircles);
	session.Run(1.0f);
	log->clear();
	for (int frame = 0; frame < 600; ++frame)
	{
		if (runsInCircles)
			guest.Do([]
					 { BasePlayerCharacterController::Singleton()->CacheGameplayCameraControls()->yRotation += 1.5f; });
		session.Run(1.0f / 60.0f);
	}
	double bytes = 0.0;
	for (const auto &[link, packets] : *log)
		for (const auto &packet : packets)
			bytes += static_cast<double>(packet.size());
	return bytes;
}

}

int main()
{
	SetLogLevel(LogLevel::Warning);
	BenchReport report;
	{
		CrowdedYard crowd(500), doubleCrowd(1000);
		std::vector<double> toBare, growth;
		for (int run = 0; run < 15; ++run)
		{
			const double time = crowd.ControlTime();
			toBare.push_back(time / crowd.BareTime());
			growth.push_back(doubleCrowd.ControlTime() / time);
		}
		report.Add("control among 500 entities to its bare physics queries", Median(toBare), 2.0);
		report.Add("control among 1,000 entities to 500", Median(growth), 2.5);
	}
	report.Add("bytes standing to running, owner's movement",
			   SentBytes("NotSecure", false) / SentBytes("NotSecure", true), 0.5);
	report.Add("bytes standing to running, server's movement",
			   SentBytes("ServerAuthoritative", false) / SentBytes("ServerAuthoritative", true), 0.5);
	return report.Status();
}
