#include "engine/visual/scene/Camera.h"

#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "engine/visual/scene/Screen.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

void ExpectNear(Vector3 value, Vector3 expected)
{
	EXPECT_LT(Distance(value, expected), 0.01f) << value.x << ' ' << value.y << ' ' << value.z;
}

}

TEST(Camera, ConvertsBetweenScreenAndWorld)
{
	TestPeer peer;
	peer->Get<Screen>() = {.width = 800, .height = 400};
	Camera &camera = peer.Make<Camera>();
	camera.fieldOfView = 90.0f;
	camera.SetPosition({10.0f, 2.0f, 0.0f});
	camera.SetRotation(FromEuler({0.0f, 90.0f, 0.0f})); // looks along x, so the world's -z is at its right

	const struct
	{
		const char *what;
		bool isOrthographic;
		Vector4 viewport;
		Vector3 world, screen;
	} cases[] = {
		{"straight ahead", false, {0, 0, 1, 1}, {15, 2, 0}, {400, 200, 5}},
		{"upper right corner", false, {0, 0, 1, 1}, {15, 7, -10}, {800, 400, 5}},
		{"without perspective", true, {0, 0, 1, 1}, {30, 4.5f, 0}, {400, 300, 20}},
		{"on the right half of the screen", false, {0.5f, 0, 0.5f, 1}, {15, 2, 0}, {600, 200, 5}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		camera.isOrthographic = c.isOrthographic;
		camera.viewport = c.viewport;
		ExpectNear(camera.WorldToScreen(c.world), c.screen);
		ExpectNear(camera.ScreenToWorld(c.screen), c.world);
		const Ray ray = camera.ScreenPointToRay(c.screen);
		const Vector3 toPoint = c.world - ray.origin;
		ExpectNear(ray.origin + ray.direction * Length(toPoint), c.world);
	}
	EXPECT_LT(camera.WorldToScreen({5.0f, 2.0f, 0.0f}).z, 0.0f) << "behind the camera";
}

TEST(Camera, MainPrefersTheTaggedCamera)
{
	TestPeer peer;
	EXPECT_EQ(Camera::Main(*peer), nullptr);
	Camera &first = peer.Make<Camera>(), &tagged = peer.Make<Camera>();
	EXPECT_EQ(Camera::Main(*peer), &first);
	tagged.Self().SetTag("MainCamera");
	EXPECT_EQ(Camera::Main(*peer), &tagged);
	tagged.Self().SetActive(false);
	EXPECT_EQ(Camera::Main(*peer), &first);
	EXPECT_EQ(Camera::All(*peer).size(), 1u);
}
