/*
 * Connects synchronized fields and lists to their network identity, and encodes list operations.
 * Changes are forwarded only while there is an identity; before that, just isWritten records them.
 * ReceiveOperation reads what WriteOperation wrote, after the caller has consumed the leading
 * byte.
 */
#include "engine/net/replication/SyncElement.h"

#include "engine/net/replication/NetworkIdentity.h"
#include "engine/net/replication/SyncField.h"
#include "engine/net/replication/SyncList.h"

namespace Talvaro
{

SyncElement::~SyncElement()
{
	if (identity)
		identity->ElementDestroyed(*this);
}

// False on a host, which is also the server, and before the object is spawned.
bool SyncElement::IsReplica() const
{
	return identity && identity->IsSpawned() && !identity->IsServer();
}

void SyncFieldBase::Changed()
{
	isWritten = true;
	if (identity)
		identity->FieldChanged(index);
}

void SyncListBase::Changed(ListOperation operation, int elementIndex)
{
	isWritten = true;
	if (identity)
		identity->ListChanged(*this, operation, elementIndex);
}

void SyncListBase::WriteOperation(bool isForOwner, NetWriter &writer, ListOperation operation, int elementIndex)
{
	writer.isForOwner = isForOwner;
	// Cleared for each operation, so that DiffersForOwner, asked before the next one, tells
	// whether this one depended on the owner.
	writer.dependsOnOwner = false;
	// The index shares its byte with the flag, so it must stay below 128.
	writer.Value(static_cast<std::uint8_t>(0x80 | index));
	writer.Value(operation);
	if (operation == ListOperation::Insert || operation == ListOperation::RemoveAt || operation == ListOperation::Set ||
		operation == ListOperation::Dirty)
		writer.Value(static_cast<std::int32_t>(elementIndex));
	WriteChange(operation, elementIndex, writer);
}

bool SyncListBase::DiffersForOwner(const NetWriter &writer)
{
	return writer.dependsOnOwner;
}

void SyncListBase::WriteAll(bool isForOwner, NetWriter &writer)
{
	const bool wasForOwner = writer.isForOwner;
	writer.isForOwner = isForOwner;
	writer.Value(static_cast<std::int32_t>(ElementCount()));
	for (int i = 0; i < ElementCount(); ++i)
		WriteElement(i, writer);
	// Restored for a caller that is in the middle of writing for someone else.
	writer.isForOwner = wasForOwner;
}

bool SyncListBase::ReceiveOperation(NetReader &reader)
{
	const auto operation = reader.Read<ListOperation>();
	int elementIndex = -1;
	if (operation == ListOperation::Insert || operation == ListOperation::RemoveAt || operation == ListOperation::Set ||
		operation == ListOperation::Dirty)
		elementIndex = reader.Read<std::int32_t>();
	// After a failed read, the operation and index are meaningless and must not be applied.
	return !reader.HasFailed() && ReceiveChange(operation, elementIndex, reader);
}

}
