import type { ContentMimeType } from "#web/api/content/content-kinds.ts"
import type { ContextItem, ContextOrigin, ContextScope } from "#web/api/context/context-item.ts"
import type { UserId } from "#contract/common/identifiers.ts"
import type { StoreDeps } from "../events.ts"
import { removeFrom } from "../ownership.ts"

/** A thread or workspace that holds context documents. */
export interface Holder {
  readonly scope: ContextScope
  readonly id: string
  readonly ownerId: UserId
  /** The workspace itself, or the one that the thread is in. */
  readonly workspaceId: string | null
}

export interface ContextDocument {
  /** Of an uploaded document, the upload's id. */
  readonly id: ContextItem["id"]
  readonly origin: ContextOrigin
  readonly filename: string
  readonly fileType: ContentMimeType
}

export interface StoredItem extends ContextDocument {
  readonly ownerId: UserId
  readonly scope: ContextScope
  readonly holderId: string
}

type HolderOf<Fields = unknown> = Pick<Holder, "id" | "ownerId"> & Fields

export const threadHolder = ({ id, ownerId, workspaceId }: HolderOf<Pick<Holder, "workspaceId">>): Holder => ({
  scope: "thread",
  id,
  ownerId,
  workspaceId,
})

export const workspaceHolder = ({ id, ownerId }: HolderOf): Holder => ({
  scope: "workspace",
  id,
  ownerId,
  workspaceId: id,
})

/** The stream is by workspace, so a change in a thread outside any workspace is announced to nobody. */
export const makeItemStore = ({ publish }: StoreDeps) => {
  const all: Array<StoredItem> = []
  const announce = ({ ownerId, workspaceId }: Holder): void => {
    if (workspaceId) publish({ to: ownerId, stream: "context", event: { _tag: "context_changed", workspaceId } })
  }
  return {
    /** Oldest first. */
    all,
    add: (holder: Holder, { fileType, filename, id, origin }: ContextDocument): void => {
      all.push({ id, origin, filename, fileType, ownerId: holder.ownerId, scope: holder.scope, holderId: holder.id })
      announce(holder)
    },
    remove: (holder: Holder, item: StoredItem): void => {
      removeFrom(all, item)
      announce(holder)
    },
  }
}
