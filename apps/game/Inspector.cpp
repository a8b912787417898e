#include "apps/game/Inspector.h"

#include <algorithm>
#include <cstdio>

#include <poll.h>
#include <unistd.h>

#include "control/base/BasePlayerCharacterController.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/Window.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Screen.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

bool MatchesStep(const SceneObject &object, std::string_view step)
{
	return object.Name() == step ||
		   std::ranges::any_of(object.Components(), [&](const Component *c) { return c->Type().Name() == step; });
}

void Select(std::span<SceneObject *const> objects, std::string_view selector, std::vector<SceneObject *> &matches)
{
	const std::size_t slash = selector.find('/');
	for (SceneObject *object : objects)
	{
		if (!object->IsActive())
			continue;
		if (!MatchesStep(*object, selector.substr(0, slash)))
			Select(object->Children(), selector, matches);
		else if (slash != selector.npos)
			Select(object->Children(), selector.substr(slash + 1), matches);
		else
			matches.push_back(object);
	}
}

Json TextsOf(const SceneObject &object)
{
	std::vector<Json> texts;
	const auto add = [&](const std::string &text)
	{
		if (!text.empty())
			texts.emplace_back(text);
	};
	for (const Widget *widget : object.GetAllInChildren<Widget>())
		if (const auto *label = dynamic_cast<const Text *>(widget))
			add(label->GetText());
		else if (const auto *tooltip = dynamic_cast<const Tooltip *>(widget))
			add(tooltip->text);
		else if (const auto *field = dynamic_cast<const InputField *>(widget))
		{
			const ContentType type = field->GetContentType();
			const bool isSecret = type == ContentType::Password || type == ContentType::Pin;
			add(isSecret ? std::string(field->GetText().size(), '*') : field->GetText());
		}
	return Json::Array(std::move(texts));
}

// `point` is in logical pixels from the top left. Only `widget` may be hit there: null for a point of the world.
std::vector<Json::Member> DescribePoint(const SceneObject &object, Vector2 point, const SceneObject *widget,
										bool isUsable)
{
	const Screen &screen = object.App().Get<Screen>();
	const bool isInView = UiRect{0.0f, 0.0f, float(screen.width), float(screen.height)}.Contains(point);
	const std::vector<SceneObject *> hits = object.App().Get<Ui>().HitTestYDown(point);
	const bool isOnTop = widget ? !hits.empty() && hits.front()->IsDescendantOf(*widget) : hits.empty();
	return {{"name", object.Name()},
			{"x", point.x * screen.scale},
			{"y", point.y * screen.scale},
			{"isClickable", isUsable && isInView && isOnTop}};
}

Json DescribeWidget(const LayoutRect &rect)
{
	const UiRect &area = rect.ScreenRect();
	const auto *control = rect.Get<Control>();
	const auto *field = rect.Get<InputField>();
	auto members = DescribePoint(rect.Self(), {area.x + area.w / 2.0f, area.y + area.h / 2.0f}, &rect.Self(),
								 !control || control->IsUsable());
	members.emplace_back("texts", TextsOf(rect.Self()));
	members.emplace_back("isEditing", field && field->IsFocused());
	return Json::Object(std::move(members));
}

Json DescribeEntity(const BaseGameEntity &entity, const BaseGameEntity &player, const Camera &camera)
{
	constexpr float centreHeight = 0.5f; // within the collider of whatever stands on the ground
	const Vector3 point = camera.WorldToScreen(entity.Position() + Up * centreHeight);
	const Vector3 offset = entity.Position() - player.Position();
	const Quaternion heading = FromEuler({0.0f, camera.Self().EulerAngles().y, 0.0f});
	const auto *damageable = dynamic_cast<const DamageableEntity *>(&entity);
	auto members = DescribePoint(entity.Self(), {point.x, entity.App().Get<Ui>().ScreenSize().y - point.y}, nullptr,
								 point.z > 0.0f);
	members.emplace_back("title", entity.Title());
	members.emplace_back("isDead", damageable && damageable->IsDead());
	members.emplace_back("right", glm::dot(offset, heading * Right));
	members.emplace_back("ahead", glm::dot(offset, heading * Forward));
	return Json::Object(std::move(members));
}

}

Inspector::Inspector(Application &app) : app(app)
{
	// Reading comes before the input phase, so an answer includes the effect of all events sent before its question.
	app.AddFrameCallback(
		FramePhase::Network, [this] { ReadSelectors(); }, this);
	app.AddFrameCallback(
		FramePhase::End, [this] { WriteAnswers(); }, this);
}

Inspector::~Inspector()
{
	InvalidateReferences();
}

void Inspector::ReadSelectors()
{
	pollfd request{.fd = STDIN_FILENO, .events = POLLIN};
	char buffer[4096];
	if (poll(&request, 1, 0) > 0)
		if (const ssize_t size = read(STDIN_FILENO, buffer, sizeof buffer); size > 0)
			input.append(buffer, static_cast<std::size_t>(size));
}

void Inspector::WriteAnswers()
{
	for (std::size_t end; (end = input.find('\n')) != input.npos; input.erase(0, end + 1))
	{
		std::puts(Answer(std::string_view(input).substr(0, end)).ToString().c_str());
		std::fflush(stdout);
	}
}

Json Inspector::Answer(std::string_view selector) const
{
	std::vector<SceneObject *> objects;
	Select(app.scenes.Roots(), selector, objects);
	const BaseGameEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	const Camera *camera = Camera::Main(app);
	std::vector<Json> matches;
	for (const SceneObject *object : objects)
		if (const auto *rect = object->Get<LayoutRect>(); rect && rect->WasLaidOut())
			matches.push_back(DescribeWidget(*rect));
		else if (const auto *entity = object->Get<BaseGameEntity>(); entity && player && camera)
			matches.push_back(DescribeEntity(*entity, *player, *camera));
	return Json::Object({{"scene", app.scenes.ActiveName()}, {"matches", Json::Array(std::move(matches))}});
}

}
