#pragma once

#include <functional>
#include <string>
#include <vector>

#include "character/records/PlayerCharacterDataExtension.h"
#include "control/camera/FollowCameraControls.h"
#include "control/pointclick/PlayerCharacterController.h"
#include "control/shooter/ShooterPlayerCharacterController.h"
#include "engine/net/replication/NetworkObjects.h"
#include "engine/physics/navigation/Navigation.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/visual/scene/Camera.h"
#include "tests/support/TestSession.h"

namespace Talvaro
{

// A guest with the game's own controller and HUD, at the origin of a flat yard and facing north. The map's start is at
// (-6, 6). Input goes in as a window's would, and the requests that reach the wire are recorded. Link all_classes.
//
//   ControlYard yard({.things = R"("Dummy": {"from": "TrainingDummy", "position": [3, 0, 6]})"});
//   yard.Click(yard.ScreenPoint("Dummy"));
class ControlYard
{
public:
	struct Settings
	{
		std::string things = {};          // children of the scene
		std::string player = "HumanMale"; // "MarshfolkMale" plays as a shooter
		bool isMobile = false;            // fingers instead of the mouse
		float frameRate = 60.0f;
		TestPeer::Files files = {};
	};

	explicit ControlYard(Settings value)
		: settings(std::move(value)), session(SessionSettings()), guest(session.Add("Guest"))
	{
		session.Host().Do([&] { session.Host().Player()->Teleport({-18.0f, 0.0f, -18.0f}); });
		guest->settings.isMobile = settings.isMobile;
		guest.Character().currentPosition = guest.Character().respawnPosition = Zero;
		session.Enter(guest);
		for (const auto &peer : session.Peers())
			peer->Do([&] { return peer->App().Get<Navigation>().Build(); });
		scope.emplace(guest.App());
		guest->Get<NetworkObjects>().onCallSent.Add(nullptr, [this](const std::string &name, const NetWriter &arguments)
													{ Record(name, arguments); });
		GetInput().FeedPointer({640.0f, 600.0f});
		session.Run(0.6f, 0.05f);
	}

	Settings settings;
	// RPC names without "NetFunc", and their arguments. Movement is left out.
	std::vector<std::string> requests;
	std::vector<std::vector<std::uint8_t>> requestArguments;
	TestSession session;
	TestSession::Peer &guest; // the current peer

	// Another guest, who enters where the player stands.
	TestSession::Peer &Join(const std::string &name)
	{
		TestSession::Peer &other = session.Add(name);
		other.Character().currentPosition = Zero;
		return session.Enter(other);
	}
	BasePlayerCharacterEntity &Player() const { return *guest.Player(); }
	BasePlayerCharacterEntity &PlayerOnHost() { return *session.Host().Copy(guest); }
	BasePlayerCharacterController &Controller() const { return *BasePlayerCharacterController::Singleton(); }
	PlayerCharacterController &PointClick() const { return dynamic_cast<PlayerCharacterController &>(Controller()); }
	ShooterPlayerCharacterController &Shooter() const
	{
		return dynamic_cast<ShooterPlayerCharacterController &>(Controller());
	}
	Input &GetInput() const { return guest->Get<Input>(); }
	template <class T = BaseGameEntity> T *Find(const std::string &name) const { return guest.Find<T>(name); }
	// Runs `action` on the server, with its copy of an entity.
	template <class T = BaseGameEntity, class F> void OnHost(const std::string &name, F &&action)
	{
		session.Host().Do([&] { action(*session.Host().Find<T>(name)); });
	}
	void KillPlayer()
	{
		session.Host().Do(
			[&]
			{
				PlayerOnHost().SetCurrentHp(0);
				PlayerOnHost().ValidateRecovery(nullptr);
			});
	}

	Vector2 ScreenPoint(Vector3 position) const { return Controller().CacheGameplayCamera()->WorldToScreen(position); }
	// The middle of an entity's collider, or of a widget.
	Vector2 ScreenPoint(const std::string &name) const
	{
		guest->Get<Ui>().LayoutNow();
		const SceneObject *object = guest->scenes.Find(name);
		if (!object)
			throw std::runtime_error(name + " is not active");
		const auto *collider = object->Get<Collider>();
		return collider ? ScreenPoint(collider->WorldBounds().Center()) : Vector2(object->Position());
	}
	// Turns the camera until the centre of the screen is on the position.
	void AimAt(Vector3 position)
	{
		FollowCameraControls &rig = *Controller().CacheGameplayCameraControls();
		for (int i = 0; i < 6; ++i)
		{
			const Vector3 angles =
				ToEuler(LookRotation(position - (rig.Position() + rig.Self().Forward() * rig.CurrentDistance())));
			rig.xRotation = DeltaAngle(0.0f, angles.x);
			rig.yRotation = angles.y;
			Frame();
		}
	}
	void AimAt(const std::string &name) { AimAt(Find<Collider>(name)->WorldBounds().Center()); }

	void Frame() { session.Run(1.0f / settings.frameRate, 1.0f / settings.frameRate); }
	// Input that is fed within one frame's time arrives together.
	void Run(float seconds)
	{
		for (unplayed += seconds; unplayed > 1.0f / settings.frameRate - 1e-5f; unplayed -= 1.0f / settings.frameRate)
			Frame();
	}

	// The left mouse button, or a finger.
	void Pointer(TouchPhase phase, Vector2 at, int finger = 0)
	{
		if (settings.isMobile)
			return GetInput().FeedTouch(finger, phase, at);
		GetInput().FeedPointer(at);
		if (phase != TouchPhase::Moved)
			GetInput().FeedKey(Key::MouseLeft, phase == TouchPhase::Began);
	}
	void Click(Vector2 at, float duration = 0.03f, int finger = 0)
	{
		Pointer(TouchPhase::Began, at, finger);
		Run(duration);
		Pointer(TouchPhase::Ended, at, finger);
		Run(0.2f);
	}
	void Click(const std::string &name, float duration = 0.03f) { Click(ScreenPoint(name), duration); }
	// `meanwhile` runs before the release.
	void Drag(Vector2 from, Vector2 to, const std::function<void()> &meanwhile = {})
	{
		Pointer(TouchPhase::Began, from);
		Run(0.1f);
		for (const Vector2 at : {(from + to) * 0.5f, to})
		{
			Pointer(TouchPhase::Moved, at);
			Run(0.1f);
		}
		if (meanwhile)
			meanwhile();
		Pointer(TouchPhase::Ended, to);
		Run(0.4f);
	}
	void Press(Key key, float duration = 0.03f)
	{
		GetInput().FeedKey(key, true);
		Run(duration);
		GetInput().FeedKey(key, false);
		Run(0.2f);
	}

private:
	TestSession::Settings SessionSettings() const
	{
		TestPeer::Files files = settings.files;
		files.emplace_back("scenes/FieldScene.json",
						   R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [44, 2, 44]}})" +
							   (settings.things.empty() ? "" : ", " + settings.things) + "}}");
		files.emplace_back("maps/Field.json",
						   R"({"class": "MapInfo", "scene": "FieldScene", "startPosition": [-6, 0, 6],
			"deadY": -10, "pvpMode": "Pvp"})");
		return {.player = settings.player, .files = files, .hasControllers = true};
	}
	void Record(const std::string &name, const NetWriter &arguments)
	{
		for (const char *movement : {"Movement", "Rotation", "StopMove", "Direction", "RequestPosition"})
			if (name.find(movement) != std::string::npos)
				return;
		requests.push_back(name.substr(name.starts_with("NetFunc") ? 7 : 0));
		requestArguments.emplace_back(arguments.Bytes().begin(), arguments.Bytes().end());
	}

	std::optional<PeerScope> scope;
	float unplayed = 0.0f; // seconds
};

}
