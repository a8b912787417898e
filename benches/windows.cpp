// Lists, nameplates and combat numbers compared with formatting and drawing the same things directly. Starts Xvfb if
// there is no display.

#include "apps/all_classes/AllClasses.h"
#include "benches/BenchReport.h"
#include "character/records/PlayerCharacterData.h"
#include "engine/client/scene/SceneView.h"
#include "engine/client/ui/ScreenPainter.h"
#include "engine/client/window/GameWindow.h"
#include "engine/client/window/Graphics.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/visual/scene/Camera.h"
#include "entity/combat/DamageableEntity.h"
#include "tests/support/TestPeer.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/framework/nameplates/UIDamageableEntity.h"
#include "ui/framework/widgets/UICombatText.h"

using namespace Talvaro;

namespace
{

constexpr int entryCount = 200, plateCount = 200, numberCount = 300;
constexpr int numberLife = 54; // frames

class BenchList : public UIBase
{
public:
	static void Describe(ClassInfo<BenchList> &c)
	{
		c.Base<UIBase>();
		c.Fields<&BenchList::prefab, &BenchList::container>();
	}

	Ref<UICharacter> prefab;
	Ref<SceneObject> container;
	UISelectionList<UICharacter> list{*this, prefab, container, UISelectionMode::Toggle};
};

// Stays inactive: only its plate is measured.
class BenchFigure : public DamageableEntity
{
public:
	static void Describe(ClassInfo<BenchFigure> &c) { c.Base<DamageableEntity>(); }
	std::string Title() const override { return Self().Name(); }
	std::int32_t CurrentHp() const override { return hp; }
	std::int32_t MaxHp() const override { return 100; }

	int hp = 80;
};

class BenchPlate : public UIDamageableEntity
{
public:
	static void Describe(ClassInfo<BenchPlate> &c) { c.Base<UIDamageableEntity>(); }

protected:
	bool ValidateToUpdateUI() override { return Data() != nullptr; } // there is no local player
};

struct Bench
{
	TestPeer peer{TestPeer::GameContent({
		{"BenchList.json", R"({"Canvas": {}, "children": {"Window": {
			"Window": {}, "BenchList": {"prefab": "Row", "container": "List"},
			"children": {"List": {"ScrollView": {}, "children": {"Row": {
				"from": "Entry", "UICharacter": {"uiTextName": "Name", "uiTextLevel": "Level"},
				"children": {"Name": {"Text": {}, "LayoutRect": {"grow": 1}}, "Level": {"Text": {}}}}}}}}}})"},
		{"BenchPlate.json", R"({"from": "Nameplate",
			"BenchPlate": {"visibility": "AlwaysVisible", "uiTextTitle": "Title", "uiTextTitleB": "TitleB", "uiGageHp": "Hp"},
			"children": {"Hp": {"Image": {"box": "Hp"}, "LayoutRect": {"size": [84, 6], "anchor": "Center"}}}})"},
	})};
	GameWindow window{*peer, "Bench", 1280, 720, false};
	Graphics graphics{window.Handle(), 1280, 720, 0, ContentFiles::DefaultFolder() + "/look/shaders"};
	SceneView view{*peer, graphics};
	ScreenPainter painter{*peer, graphics, &view, 1.0f};
	Camera &camera = SceneObject::Make(*peer, "Eye").Add<Camera>();

	void Frame()
	{
		peer.Frame();
		view.Update(1.0f / 60.0f);
		graphics.Draw();
	}
};

void BenchLists(BenchReport &report, Bench &bench)
{
	std::vector<std::shared_ptr<PlayerCharacterData>> records;
	for (int i = 0; i < entryCount; ++i)
	{
		PlayerCharacterData &record = *records.emplace_back(std::make_shared<PlayerCharacterData>());
		record.id = "Id" + std::to_string(i);
		record.characterName = "Wanderer " + std::to_string(i);
		record.SetLevel(static_cast<std::int16_t>(i));
	}
	auto &window = bench.peer.Make<BenchList>("BenchList");
	const auto refill = [&] { window.list.Fill(records, {.key = [](const auto &record) { return record->id; }}); };
	const auto format = [&]
	{
		for (const auto &record : records)
		{
			DoNotOptimize(FormatText(LanguageManager::GetText("UI_FORMAT_SIMPLE"), record->characterName));
			DoNotOptimize(FormatText(LanguageManager::GetText("UI_FORMAT_LEVEL"), FormatNumber(record->Level())));
		}
	};
	refill();
	bench.Frame();
	std::vector<double> ratios;
	for (int i = 0; i < 31; ++i)
		ratios.push_back(MeasureThreadCpu(refill, 20) / MeasureThreadCpu(format, 20));
	report.Add("refilling 200 entries vs. formatting their texts", Median(ratios), 3.0);

	// All entries redraw in every 30th frame. A frame's time is its median over several passes, which removes the
	// noise of the machine but not that of the program.
	constexpr int frameCount = 120, passCount = 61;
	for (UICharacter *entry : window.Self().GetAllInChildren<UICharacter>())
		entry->updateUIRepeatRate = 0.49f;
	std::vector<std::vector<double>> samples(frameCount);
	for (int i = 0; i < frameCount * passCount; ++i)
		samples[i % frameCount].push_back(MeasureThreadCpu([&] { bench.Frame(); }));
	std::vector<double> frames;
	for (const std::vector<double> &sample : samples)
		frames.push_back(Median(sample));
	report.Add("slowest 1% of frames with that list vs. the median", Percentile(frames, 0.995) / Median(frames), 1.3);
	window.Self().Root().Destroy();
	bench.Frame();
}

// Figures walk in circles and lose hit points; numbers appear at the rate at which they expire.
class Crowd
{
public:
	explicit Crowd(Bench &bench) : bench(bench)
	{
		bench.camera.Self().SetPositionAndRotation({0.0f, 22.0f, -14.0f}, FromEuler({42.0f, 0.0f, 0.0f}));
		canvas.Add<Canvas>();
		SceneObject &figureRoot = SceneObject::Make(*bench.peer, "Figures");
		figureRoot.SetActive(false);
		for (int i = 0; i < plateCount; ++i)
		{
			figures.push_back(
				&SceneObject::Make(*bench.peer, "Boar " + std::to_string(i), &figureRoot).Add<BenchFigure>());
			anchors.push_back(&SceneObject::Make(*bench.peer, "Anchor"));
			plates.push_back(
				&Instantiate(*bench.peer->content.Template<BenchPlate>("BenchPlate"), {.parent = anchors.back()}));
			plates.back()->SetData(figures.back());
			names.emplace_back(figures.back()->Title(), TextLayout::Options{TextStyle::Name});
		}
	}

	void UseWidgets(bool isUsed)
	{
		canvas.SetActive(isUsed);
		for (BenchPlate *plate : plates)
			plate->Self().SetActive(isUsed);
		bench.painter.DropLayer(bareLayer);
	}

	void WidgetFrame()
	{
		Advance(
			[&](std::size_t figure, int amount)
			{
				UICombatText &text = Instantiate(numberPrefab, {.parent = &canvas});
				text.CacheObjectFollower().SetTargetObject(anchors[figure]);
				text.SetAmount(amount);
			});
		bench.Frame();
	}

	void BareFrame()
	{
		Advance(
			[&](std::size_t figure, int amount) {
				numbers.push_back({figure, frame, TextLayout(FormatNumber(amount), {TextStyle::Hit})});
			});
		std::erase_if(numbers, [&](const Number &number) { return frame - number.born >= numberLife; });
		Painter &painter = bench.painter;
		const Symbol &dot = *bench.peer->content.Find<Symbol>("Dot");
		for (std::size_t i = 0; i < figures.size(); ++i)
		{
			const Vector2 at = Project(i);
			painter.DrawSymbol(dot, {at.x - names[i].Size().x / 2.0f - 9.0f, at.y - 24.0f, 13.0f, 13.0f}, {});
			names[i].Paint(painter, at.x + 8.0f, at.y - 26.0f, 1.0f, {}, ThemeSurface::Plate, 0.5f);
			painter.DrawBox({at.x - 42.0f, at.y - 6.0f, 84.0f, 6.0f}, Theme::Box(BoxVariant::Hp, ThemeSurface::Plate));
			painter.DrawBox({at.x - 41.0f, at.y - 5.0f, 0.82f * static_cast<float>(figures[i]->hp), 4.0f},
							Theme::Flat(Theme::BarColor(BoxVariant::Hp), 2.0f));
		}
		for (const Number &number : numbers)
		{
			const Vector2 at = Project(number.figure);
			number.text.Paint(painter, at.x, at.y - 30.0f - static_cast<float>(frame - number.born), 1.0f, {},
							  ThemeSurface::Plate, 0.5f);
		}
		painter.CommitLayer(bareLayer);
		painter.ShowLayer(bareLayer, 1, 0.0f, 0.0f, 1.0f);
		bench.graphics.Draw();
	}

private:
	static constexpr int bareLayer = 1 << 30;

	struct Number
	{
		std::size_t figure;
		int born;
		TextLayout text;
	};

	template <class Hit> void Advance(Hit &&hit)
	{
		++frame;
		for (std::size_t i = 0; i < anchors.size(); ++i)
		{
			const float angle = static_cast<float>(frame) * 0.03f + static_cast<float>(i);
			anchors[i]->SetPosition({static_cast<float>(i % 20) * 2.0f - 19.0f + std::cos(angle), 0.0f,
									 static_cast<float>(i - i % 20) * 0.14f + std::sin(angle)});
		}
		for (; hits < frame * numberCount / numberLife; ++hits)
		{
			const auto figure = static_cast<std::size_t>(hits * 37 % plateCount);
			figures[figure]->hp = (figures[figure]->hp + 92) % 100 + 1;
			hit(figure, hits % 90 + 10);
		}
	}
	Vector2 Project(std::size_t figure) const
	{
		const Vector3 point = bench.camera.WorldToScreen(anchors[figure]->Position());
		return {point.x, 720.0f - point.y};
	}

	Bench &bench;
	SceneObject &canvas = SceneObject::Make(*bench.peer, "Numbers");
	const UICombatText &numberPrefab = *bench.peer->content.Template<UICombatText>("CombatTextNormalDamage");
	std::vector<BenchFigure *> figures;
	std::vector<SceneObject *> anchors;
	std::vector<BenchPlate *> plates;
	std::vector<TextLayout> names;
	std::vector<Number> numbers;
	int frame = 0, hits = 0;
};

void BenchPlates(BenchReport &report, Bench &bench)
{
	Crowd crowd(bench);
	std::vector<double> ratios;
	for (int i = 0; i < 15; ++i)
	{
		// Each side first runs for the life of a number, to reach its steady state.
		crowd.UseWidgets(true);
		MeasureThreadCpu([&] { crowd.WidgetFrame(); }, numberLife);
		const double widgets = MeasureThreadCpu([&] { crowd.WidgetFrame(); }, 20);
		crowd.UseWidgets(false);
		bench.Frame();
		MeasureThreadCpu([&] { crowd.BareFrame(); }, numberLife);
		ratios.push_back(widgets / MeasureThreadCpu([&] { crowd.BareFrame(); }, 20));
	}
	report.Add("200 plates and 300 numbers vs. drawing them directly", Median(ratios), 3.0);
}

}

int main(int, char **argv)
{
	EnsureDisplay(argv);
	RegisterAllClasses();
	RegisterClasses<BenchList, BenchPlate>();
	BenchReport report;
	Bench bench;
	bench.peer->Get<Ui>().SetPainter(&bench.painter);
	BenchLists(report, bench);
	BenchPlates(report, bench);
	return report.Status();
}
