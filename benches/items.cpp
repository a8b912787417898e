// A host's game with all the character's windows open, over 200 stacks, 40 skills, 30 recipes and 10 running buffs.
// Starts Xvfb if there is no display.

#include <map>

#include "benches/BenchReport.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterBuff.h"
#include "character/records/CharacterSkill.h"
#include "core/items/BaseItem.h"
#include "core/skills/BaseSkill.h"
#include "engine/client/scene/SceneView.h"
#include "engine/client/ui/ScreenPainter.h"
#include "engine/client/window/GameWindow.h"
#include "engine/client/window/Graphics.h"
#include "engine/ui/layout/Ui.h"
#include "tests/support/TestSession.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/game/hud/BaseUISceneGameplay.h"

using namespace Talvaro;

namespace
{

constexpr int stackCount = 200, recipeCount = 30, buffCount = 10;
constexpr float frameTime = 1.0f / 60.0f;

// Keeps the draw calls of all layers, to issue them again without any widget.
class ReplayPainter : public Painter
{
public:
	// Holds only a reference, so the target must outlive this painter. While recording, nothing is
	// passed on to it.
	explicit ReplayPainter(Painter &target) : target(target) {}

	void DrawBox(const UiRect &area, const BoxStyle &style) override
	{
		Draw([=, this] { target.DrawBox(area, style); });
	}
	void DrawSymbol(const SymbolShape &symbol, const UiRect &area, Color color, float outline) override
	{
		// The area, color and outline are copied, but the symbol is kept by reference, so it must
		// live as long as the recording. The same goes for the picture below.
		Draw([=, this, &symbol] { target.DrawSymbol(symbol, area, color, outline); });
	}
	void DrawPicture(const Picture &picture, const UiRect &area, Color tint, const UiRect &uv, float degrees) override
	{
		Draw([=, this, &picture] { target.DrawPicture(picture, area, tint, uv, degrees); });
	}
	void DrawTextLine(std::span<const PositionedGlyph> glyphs, float x, float y, Font font, float size,
					  float outline) override
	{
		// The span only borrows the caller's glyphs, so they are copied for the later replay.
		Draw([=, this, line = std::vector(glyphs.begin(), glyphs.end())]
			 { target.DrawTextLine(line, x, y, font, size, outline); });
	}
	bool CommitLayer(int layer) override
	{
		// The calls collected since the last commit become this layer's content, replacing what it
		// had, and the list starts empty for the next layer.
		layers[layer].calls = std::exchange(pending, {});
		return true;
	}
	void ShowLayer(int layer, int order, float x, float y, float layerOpacity) override
	{
		// Only the latest placement is kept. It already carries the shifted id under which Replay
		// commits the layer.
		layers[layer].show = [=, this] { target.ShowLayer(layer + replayOffset, order, x, y, layerOpacity); };
	}
	void DropLayer(int layer) override { layers.erase(layer); }

	void Replay()
	{
		for (const auto &[id, layer] : layers)
		{
			for (const auto &call : layer.calls)
				call();
			target.CommitLayer(id + replayOffset);
			// Stays empty for a layer that was committed but not shown; calling an empty
			// std::function would throw.
			if (layer.show)
				layer.show();
		}
	}
	// Removes the still from the target but keeps the recording, so that Replay can bring it back
	// in the next round.
	void DropReplay()
	{
		for (const auto &[id, layer] : layers)
			target.DropLayer(id + replayOffset);
	}

private:
	// Keeps the still's layers apart from those that the Ui commits to the same target: layer 3 is
	// replayed as 1,048,579.
	static constexpr int replayOffset = 1 << 20;

	struct Layer
	{
		std::vector<std::function<void()>> calls;
		std::function<void()> show;
	};

	// Clip and opacity are state of the painter rather than arguments, so they are captured with
	// each call and set on the target just before it is repeated.
	template <class Call> void Draw(Call call)
	{
		pending.push_back(
			[this, call, callClip = clip, callOpacity = opacity]
			{
				target.clip = callClip;
				target.opacity = callOpacity;
				call();
			});
	}

	Painter &target;
	std::vector<std::function<void()>> pending;
	std::map<int, Layer> layers;
};

std::string SkillName(int index)
{
	return "BenchSkill" + std::to_string(index);
}

// The first skills are buffs, which also make room in the bag; the others are recipes.
TestSession::Settings GameSettings()
{
	TestPeer::Files files;
	// Skills 0 to 9 become buffs and 10 to 39 recipes. The buffs last from 900 to 963.9 seconds,
	// so none runs out during the measurements, of which BenchRefresh simulates 15 seconds.
	for (int i = 0; i < buffCount + recipeCount; ++i)
		files.emplace_back(
			SkillName(i) + ".json",
			R"({"class": "Skill", "icon": "MendPicture", "maxLevel": 5, "title": ")" + SkillName(i) + "\", " +
				(i < buffCount
					 ? R"("skillBuffType": "BuffToUser", "buff": {"duration": )" + std::to_string(900 + i * 7.1) +
						   R"(, "increaseStats": {"baseStats": {"slotLimit": 16, "weightLimit": 500, "hp": 5}}}})"
					 : R"("skillType": "CraftItem", "itemCraft": {"craftingItem": "Arrow",
												"craftRequirements": [{"item": "Wood", "amount": 1}, {"item": "Feather", "amount": 2}]}})"));
	return {.files = files, .hasControllers = true};
}

// The members are initialized in this order and rely on it: the session creates the application,
// and the scope makes it current before the HUD is looked up and the window opened.
struct Game
{
	TestSession session{GameSettings()};
	Application &app = session.Host().App();
	PeerScope scope{app};
	BasePlayerCharacterEntity &player = *session.Host().Player();
	SceneObject &hud = BaseUISceneGameplay::Singleton()->Self();
	GameWindow window{app, "Bench", 1280, 720, false};
	Graphics graphics{window.Handle(), 1280, 720, 0, ContentFiles::DefaultFolder() + "/look/shaders"};
	SceneView view{app, graphics};
	ScreenPainter painter{app, graphics, &view, 1.0f};

	Game()
	{
		session.Host().Make<LanguageManager>("Languages");
		Frame();
		app.Get<Ui>().SetPainter(&painter);
		for (int i = 0; i < buffCount + recipeCount; ++i)
		{
			auto *skill = app.content.Find<BaseSkill>(SkillName(i));
			// Registered with the game before the character learns the skill and before the buff
			// is applied, which refers to it by its data id alone.
			GameInstance::AddSkills({skill});
			player.Skills().Add(CharacterSkill::Create(*skill, 2));
			if (i < buffCount)
			{
				player.ApplyBuff(skill->DataId(), BuffType::SkillBuff, 1, &player);
				// A frame after each buff makes them start one after another instead of all at
				// once.
				Frame();
			}
		}
		std::vector<BaseItem *> items;
		for (const auto &[id, item] : GameInstance::Items())
			if (item->icon)
				items.push_back(item);
		Records<CharacterItem> &bag = player.NonEquipItems();
		for (int i = 0; i < stackCount; ++i)
		{
			const BaseItem &item = *items[static_cast<std::size_t>(i) % items.size()];
			const auto stack = CharacterItem::Create(item, 1, item.maxStack);
			// Overwrites the entries that the bag already has and appends the rest. If it held
			// 160, the stacks 0 to 159 would be set and 160 to 199 added.
			i < bag.Count() ? bag.Set(i, stack) : bag.Add(stack);
		}
		for (const char *name :
			 {"BagWindow", "CharacterWindow", "SkillsWindow", "QuestsWindow", "CraftingWindow", "SummonsWindow"})
			hud.Child("Windows")->Child(name)->Get<UIBase>()->Show();
		// The result is dropped; these 60 frames let the newly opened windows settle before the
		// measurements.
		MedianFrame(60);
	}
	// Detached here because the painter is destroyed before the session that owns the Ui.
	~Game() { app.Get<Ui>().SetPainter(nullptr); }

	double Frame()
	{
		return MeasureThreadCpu(
			[&]
			{
				session.Run(frameTime, frameTime);
				view.Update(frameTime);
				graphics.Draw();
			});
	}
	double MedianFrame(int count)
	{
		std::vector<double> times;
		for (int i = 0; i < count; ++i)
			times.push_back(Frame());
		return Median(times);
	}
};

// Twice a second the server writes the buffs back, which refills the panels, and every entry redraws itself.
void BenchRefresh(BenchReport &report, Game &game)
{
	// Static because the hook added below stays registered after this function returns.
	static int redraws = 0;
	bool isRefilled = false;
	Object listener;
	game.player.onBuffsOperation.Add(&listener, [&](auto &&...) { isRefilled = true; });
	UISelectionEntryBase::updateUIHook.Add([](UISelectionEntryBase &) { ++redraws; });
	std::vector<double> all, refills, redrawn;
	// 900 frames are 15 seconds of game time, enough for about 30 refills at two a second.
	for (int i = 0; i < 900; ++i)
	{
		all.push_back(game.Frame());
		// Reading the flag also clears it, so a refill counts only for the frame in which it
		// happened.
		if (std::exchange(isRefilled, false))
			refills.push_back(all.back());
		// At least 50 entries must redraw within a frame for it to count, which leaves out frames
		// where just a few of them change.
		if (std::exchange(redraws, 0) >= stackCount / 4)
			redrawn.push_back(all.back());
	}
	std::printf("median frame %.3f ms, with the refill %.3f ms\n", Median(all) * 1e3, Median(refills) * 1e3);
	report.Add("frame with the half-second refill vs. the median", Median(refills) / Median(all), 1.5);
	report.Add("frame with the entries' redraw vs. the median", Median(redrawn) / Median(all), 1.5);
}

// The baseline is the same game without its HUD, showing a still of everything that the HUD has painted.
void BenchMedian(BenchReport &report, Game &game)
{
	Ui &ui = game.app.Get<Ui>();
	ReplayPainter still(game.painter);
	// For one frame the recorder takes the place of the real painter and collects what the HUD
	// draws.
	ui.SetPainter(&still);
	game.Frame();
	ui.SetPainter(&game.painter);
	report.CompareMedians(
		"median frame vs. drawing the same without windows", 1.5,
		[&]
		{
			game.hud.SetActive(true);
			// Without this the still would be drawn together with the live windows. The 15 frames
			// after it are discarded, so that the cost of showing the HUD again stays out of the
			// median.
			still.DropReplay();
			game.MedianFrame(15);
			return game.MedianFrame(31);
		},
		[&]
		{
			game.hud.SetActive(false);
			game.Frame();
			// Issued once, before the timed frames: the target keeps the committed layers and goes
			// on showing them until DropReplay.
			still.Replay();
			return game.MedianFrame(31);
		},
		9);
}

}

int main(int, char **argv)
{
	EnsureDisplay(argv);
	// Must come before the Game, whose Graphics starts the driver that reads it.
	setenv("GALLIUM_NOOP", "1", 1); // Mesa accepts the draw calls, but neither transforms nor rasterizes
	BenchReport report;
	Game game;
	// Expects at least 230 item widgets, 200 stacks and 30 recipes, since windows that failed to
	// fill would make the frames look cheap.
	if (game.hud.GetAllInChildren<UICharacterItem>().size() < stackCount + recipeCount)
	{
		std::fprintf(stderr, "The windows don't show all stacks and recipes\n");
		return 1;
	}
	BenchRefresh(report, game);
	BenchMedian(report, game);
	return report.Status();
}
