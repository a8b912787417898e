/*
 * Defines a building's persistent state as an interface and as a plain record that implements it.
 * CloneTo copies between any two implementers through getters and setters, which is how an entity
 * becomes a record and a record's values get back into an entity. Hooks let an extension copy and
 * serialize further data alongside the built-in fields. A new field has to be added to the
 * interface, CloneTo, the record, its comparison and its serialized field list, because nothing
 * links these places automatically.
 */
#pragma once

#include <cstdint>
#include <string>

#include "core/util/DevExtUtils.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class NetReader;
class NetWriter;

// The persistent state of a building, implemented by both the plain record and the entity.
class IBuildingSaveData
{
public:
	// Virtual so that an implementer can be deleted through a pointer to this interface.
	virtual ~IBuildingSaveData() = default;

	// The string getters return references, so an implementer must store the string and not return
	// a temporary. A caller that needs the old text after a setter call must copy it first.
	virtual const std::string &Id() const = 0;
	// Strings are taken by value, so a caller that no longer needs its own can move it in.
	virtual void SetId(std::string value) = 0;
	virtual const std::string &ParentId() const = 0; // the building it stands on, or empty
	virtual void SetParentId(std::string value) = 0;
	virtual std::int32_t DataId() const = 0; // id of its entity template
	virtual void SetDataId(std::int32_t value) = 0;
	virtual std::int32_t CurrentHp() const = 0;
	virtual void SetCurrentHp(std::int32_t value) = 0;
	virtual bool IsLocked() const = 0;
	virtual void SetIsLocked(bool value) = 0;
	virtual const std::string &LockPassword() const = 0;
	virtual void SetLockPassword(std::string value) = 0;
	// Position and rotation are returned by value, which lets an implementer compute them on
	// demand.
	virtual Vector3 Position() const = 0;
	virtual void SetPosition(Vector3 value) = 0;
	virtual Quaternion Rotation() const = 0;
	virtual void SetRotation(Quaternion value) = 0;
	virtual const std::string &CreatorId() const = 0; // character id
	virtual void SetCreatorId(std::string value) = 0;
	virtual const std::string &CreatorName() const = 0;
	virtual void SetCreatorName(std::string value) = 0;
	virtual const std::string &ExtraData() const = 0;
	virtual void SetExtraData(std::string value) = 0;
	virtual float ProcessingTime() const = 0;
	virtual void SetProcessingTime(float value) = 0;
	virtual const std::string &FarmData() const = 0;
	virtual void SetFarmData(std::string value) = 0;
};

// Extension hooks for additional building data. The deserialize hook must read what the serialize hook writes.
namespace BuildingSaveDataHooks
{
// `inline` gives the whole program one object per hook, although many sources include this header.
// `constinit` has it initialized at compile time, so it is ready before any dynamic initialization
// runs.
inline constinit DevExtHook<void, const IBuildingSaveData &, IBuildingSaveData &> CloneTo{"BuildingSaveDataExtension",
																						  "CloneTo"};
inline constinit DevExtHook<void, const IBuildingSaveData &, NetWriter &> SerializeBuildingSaveData{
	"BuildingSaveDataExtension", "SerializeBuildingSaveData"};
inline constinit DevExtHook<void, IBuildingSaveData &, NetReader &> DeserializeBuildingSaveData{
	"BuildingSaveDataExtension", "DeserializeBuildingSaveData"};
}

// Copies every value of `from` into `to`.
inline IBuildingSaveData &CloneTo(const IBuildingSaveData &from, IBuildingSaveData &to)
{
	to.SetId(from.Id());
	to.SetParentId(from.ParentId());
	to.SetDataId(from.DataId());
	to.SetCurrentHp(from.CurrentHp());
	to.SetIsLocked(from.IsLocked());
	to.SetLockPassword(from.LockPassword());
	to.SetPosition(from.Position());
	to.SetRotation(from.Rotation());
	to.SetCreatorId(from.CreatorId());
	to.SetCreatorName(from.CreatorName());
	to.SetExtraData(from.ExtraData());
	to.SetProcessingTime(from.ProcessingTime());
	to.SetFarmData(from.FarmData());
	// Runs after the built-in values are set, so the hook sees a filled target and may override
	// them.
	BuildingSaveDataHooks::CloneTo(from, to);
	return to;
}

// A building as plain data, for save files, database rows and network messages.
class BuildingSaveData final : public IBuildingSaveData
{
public:
	std::string id;
	std::string parentId;
	std::int32_t dataId = 0;
	std::int32_t currentHp = 0;
	bool isLocked = false;
	std::string lockPassword;
	Vector3 position{0.0f};
	// The identity means no rotation. An all-zero quaternion would not be a valid rotation.
	Quaternion rotation = IdentityRotation;
	std::string creatorId;
	std::string creatorName;
	std::string extraData;
	float processingTime = 0.0f;
	std::string farmData;
	// Not part of the interface, so CloneTo, the network format and operator== leave it out.
	std::string creatorUserId; // the creator's account, where a database has read the building

	BuildingSaveData() = default;
	// The virtual setters can be called here because the members are already initialized and the
	// class is final. creatorUserId stays empty after this conversion, whereas copying another
	// BuildingSaveData uses the implicit copy constructor and keeps it.
	explicit BuildingSaveData(const IBuildingSaveData &building) { CloneTo(building, *this); }

	const std::string &Id() const override { return id; }
	void SetId(std::string value) override { id = std::move(value); }
	const std::string &ParentId() const override { return parentId; }
	void SetParentId(std::string value) override { parentId = std::move(value); }
	std::int32_t DataId() const override { return dataId; }
	void SetDataId(std::int32_t value) override { dataId = value; }
	std::int32_t CurrentHp() const override { return currentHp; }
	void SetCurrentHp(std::int32_t value) override { currentHp = value; }
	bool IsLocked() const override { return isLocked; }
	void SetIsLocked(bool value) override { isLocked = value; }
	const std::string &LockPassword() const override { return lockPassword; }
	void SetLockPassword(std::string value) override { lockPassword = std::move(value); }
	Vector3 Position() const override { return position; }
	void SetPosition(Vector3 value) override { position = value; }
	Quaternion Rotation() const override { return rotation; }
	void SetRotation(Quaternion value) override { rotation = value; }
	const std::string &CreatorId() const override { return creatorId; }
	void SetCreatorId(std::string value) override { creatorId = std::move(value); }
	const std::string &CreatorName() const override { return creatorName; }
	void SetCreatorName(std::string value) override { creatorName = std::move(value); }
	const std::string &ExtraData() const override { return extraData; }
	void SetExtraData(std::string value) override { extraData = std::move(value); }
	float ProcessingTime() const override { return processingTime; }
	void SetProcessingTime(float value) override { processingTime = value; }
	const std::string &FarmData() const override { return farmData; }
	void SetFarmData(std::string value) override { farmData = std::move(value); }

	// Network serialization. If the reader fails, the record is left partly overwritten.
	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);

	bool operator==(const BuildingSaveData &other) const
	{
		// Floats are compared exactly, so a building may differ from its own network copy after
		// the rotation has passed through Euler angles. Records that differ only in creatorUserId
		// are equal.
		return id == other.id && parentId == other.parentId && dataId == other.dataId && currentHp == other.currentHp &&
			   isLocked == other.isLocked && lockPassword == other.lockPassword && position == other.position &&
			   rotation == other.rotation && creatorId == other.creatorId && creatorName == other.creatorName &&
			   extraData == other.extraData && processingTime == other.processingTime && farmData == other.farmData;
	}
};

}
