// What the HUD costs a guest, with everything drawn but nothing rasterized. Starts Xvfb if there is no display.

#include "benches/BenchReport.h"
#include "control/base/BasePlayerCharacterController.h"
#include "engine/client/scene/SceneView.h"
#include "engine/client/ui/ScreenPainter.h"
#include "engine/client/window/GameWindow.h"
#include "engine/client/window/Graphics.h"
#include "engine/physics/navigation/Navigation.h"
#include "engine/ui/layout/Ui.h"
#include "engine/visual/scene/Camera.h"
#include "tests/support/TestSession.h"
#include "ui/framework/panels/UIBase.h"
#include "ui/game/hud/UISceneGameplay.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/player/PlayerStorage.h"

using namespace Talvaro;

namespace
{

constexpr float frameTime = 1.0f / 60.0f;

// A host and a guest in one process, with a window, renderer and HUD for the guest. The members
// depend on those declared before them, so their order matters.
struct Bench
{
	Bench() { guest->Get<Ui>().SetPainter(&painter); }
	// The painter is destroyed before the session, so the guest's Ui must let go of it first.
	~Bench() { guest->Get<Ui>().SetPainter(nullptr); }

	// Returns the guest's CPU time.
	double Frame()
	{
		// The host's frame runs outside the measurement, although both share the thread.
		host.Frame(frameTime);
		return MeasureThreadCpu(
			[&]
			{
				guest.Frame(frameTime);
				view.Update(frameTime);
				graphics.Draw();
			});
	}
	void Frames(int count)
	{
		while (count-- > 0)
			Frame();
	}

	// The slot limit matches the 200 items that BenchStorage puts into the storage.
	TestSession session{
		{.gameOverrides = R"("GameInstance.playerStorage": {"slotLimit": 200})", .hasControllers = true}};
	TestSession::Peer &host = session.Host(), &guest = session.Join();
	GameWindow window{*guest, "Bench", 1280, 720, false};
	Graphics graphics{window.Handle(), 1280, 720, 0, ContentFiles::DefaultFolder() + "/look/shaders"};
	SceneView view{*guest, graphics};
	ScreenPainter painter{*guest, graphics, &view, 1.0f};
	// The cast to a reference throws if the scene has another kind of HUD.
	UISceneGameplay &hud = dynamic_cast<UISceneGameplay &>(*BaseUISceneGameplay::Singleton());
};

void BenchStorage(BenchReport &report, Bench &bench)
{
	// The host's own copy of the guest's player; changes made to it have to travel to the guest.
	BasePlayerCharacterEntity &onHost = *bench.host.Copy(bench.guest);
	bench.host.Do([&] { onHost.Storage().OpenStorage(StorageType::Player, nullptr); });
	bench.Frames(30);
	if (!bench.hud.IsStorageDialogVisible())
		throw std::runtime_error("the storage did not open");
	int round = 0;
	const auto replace = [&](BasePlayerCharacterEntity &player)
	{
		const char *const kinds[] = {"Bread", "RedPotion", "Arrow", "Sword", "Feather"};
		player.StorageItems().Clear();
		// The start moves by one on each call, so that no slot keeps its kind of item: the first
		// slot holds a RedPotion in round 1 and an Arrow in round 2.
		for (int i = ++round; i < round + 200; ++i)
			player.StorageItems().Add(CharacterItem::Create(BaseGameData::MakeDataId(kinds[i % 5]), 1, 1));
	};
	// Both sides count only what the change adds to the frames that follow it.
	const auto addedTime = [&]
	{
		// The first pair of frames contains the change and the second pair is quiet, so
		// subtracting it removes the guest's usual cost.
		const auto twoFrames = [&] { return bench.Frame() + bench.Frame(); };
		const double busy = twoFrames();
		return busy - twoFrames();
	};
	BasePlayerCharacterController::Singleton()->CacheMiniMapCamera()->SetEnabled(false); // it draws in some frames only
	report.CompareMedians(
		"hud: 200 slots replaced by the server / one refill", 1.5,
		[&]
		{
			bench.host.Do([&] { replace(onHost); });
			return addedTime();
		},
		[&]
		{
			// Fills the guest's copy directly, so the baseline refills the slots without receiving
			// anything from the host.
			replace(*bench.guest.Player());
			return addedTime();
		},
		101);
	bench.hud.HideNpcDialog();
}

void BenchFight(BenchReport &report, Bench &bench)
{
	std::vector<BaseMonsterCharacterEntity *> boars;
	BasePlayerCharacterEntity &onHost = *bench.host.Copy(bench.guest);
	bench.host.Do(
		[&]
		{
			bench.host->Get<Navigation>().Build();
			for (int i = 0; i < 200; ++i)
			{
				// A grid of 20 by 10 boars, 1.3 apart: the first stands at x = -13, z = 4, the
				// last at x = 11.7, z = 15.7.
				const Vector3 position(static_cast<float>(i % 20) * 1.3f - 13.0f, 0.0f,
									   static_cast<float>(i / 20) * 1.3f + 4.0f);
				boars.push_back(
					&Instantiate(*bench.host->content.Template<BaseMonsterCharacterEntity>("BoarEntity"), position));
				bench.host.Manager().Spawn(boars.back()->Self());
			}
		});
	for (std::size_t i = 0; i < 6; ++i)
		bench.hud.toggleUis[i].ui->Show();

	// The boars attack the guest, and twenty of them a second are hit. Nobody dies.
	int frame = 0;
	const auto fight = [&](bool hasHud)
	{
		bench.hud.Self().SetActive(hasHud);
		BasePlayerCharacterController::Singleton()->CacheMiniMapCamera()->SetEnabled(hasHud);
		std::vector<double> times;
		for (int i = 0; i < 90; ++i)
		{
			bench.host.Do(
				[&]
				{
					// Restored in each frame before the guest takes further damage, which keeps
					// the boars from wearing it down.
					onHost.SetCurrentHp(100'000);
					// One hit every third frame, which at 60 frames per second makes the twenty a
					// second.
					if (++frame % 3 != 0)
						return;
					// Successive hits are 21 boars apart (21, 42, 63 and so on). As 21 and 200
					// share no factor, all 200 are hit before one comes up again.
					BaseMonsterCharacterEntity &boar = *boars[static_cast<std::size_t>(frame) * 7 % boars.size()];
					boar.SetCurrentHp(boar.MaxHp());
					DamageAmounts damage;
					damage[GameInstance::Singleton()->DefaultDamageElement()] = {3.0f, 9.0f};
					boar.ReceiveDamage(&onHost, nullptr, damage, nullptr, 0);
				});
			// The first 30 frames after switching the HUD are dropped, which leaves 60 samples for
			// the median.
			if (const double time = bench.Frame(); i >= 30)
				times.push_back(time);
		}
		return Median(std::move(times));
	};
	fight(true); // clips are baked on first use
	report.CompareMedians(
		"hud: a fight of 200 with six windows / without a HUD", 1.2, [&] { return fight(true); },
		[&] { return fight(false); }, 9);
	// A dead guest would have ended the fight, and the frames after that would be too cheap to
	// compare.
	if (bench.guest.Player()->IsDead())
		throw std::runtime_error("the fight ended early");
}

}

int main(int, char **argv)
{
	EnsureDisplay(argv);
	// Has to be set before Bench creates its Graphics, because the driver reads it when it starts.
	setenv("GALLIUM_NOOP", "1", 1); // Mesa accepts the draw calls, but neither transforms nor rasterizes
	SetLogLevel(LogLevel::Error);
	BenchReport report;
	Bench bench;
	BenchStorage(report, bench);
	BenchFight(report, bench);
	return report.Status();
}
