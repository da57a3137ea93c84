import type { World } from "../world.ts"
import { readConnectorDocument } from "./connector-documents.ts"
import type { ContextDocument, Holder, StoredItem } from "./item-store.ts"

const uploadOf = ({ context }: World, { id }: ContextDocument) => context.uploads.all.find((upload) => upload.id === id)

/** The holder's own items, then those inherited from the workspace. Items whose upload was deleted are left out. */
export const contextOf = (world: World, { id, workspaceId }: Holder): ReadonlyArray<StoredItem> =>
  [...new Set([id, workspaceId])]
    .flatMap((holderId) => world.context.items.all.filter((item) => item.holderId === holderId))
    .filter((item) => item.origin.kind === "connector" || uploadOf(world, item))

/** Each upload of a file gets an id of its own, so uploads are compared by name and text. */
export const isSameDocument = (world: World, one: ContextDocument, other: ContextDocument): boolean => {
  if (one.id === other.id) return true
  if (one.origin.kind === "connector" && other.origin.kind === "connector") {
    return one.origin.provider === other.origin.provider && one.origin.externalId === other.origin.externalId
  }
  return (
    one.origin.kind === other.origin.kind &&
    one.filename === other.filename &&
    uploadOf(world, one)?.text === uploadOf(world, other)?.text
  )
}

/** What the assistant reads, each document once. A connector's is read afresh, and left out while it can't be. */
export const contextTexts = (world: World, holder: Holder) =>
  contextOf(world, holder)
    .filter((item, index, items) => items.findIndex((other) => isSameDocument(world, item, other)) === index)
    .flatMap((item) => {
      const { filename: name, origin, ownerId } = item
      const text =
        origin.kind === "connector" ? readConnectorDocument(world, ownerId, origin) : uploadOf(world, item)?.text
      return text === undefined ? [] : [{ name, text }]
    })
