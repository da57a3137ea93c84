import { useRef } from "react"
import { useWorkspaceName } from "#web/threads/workspaces/workspace-details.ts"
import { moveToWorkspaceCopy, removeFromThreadCopy } from "./context-confirm-copy.ts"
import { ContextConfirmDialog } from "./context-confirm-dialog.tsx"
import { ContextItemList, contextListStatus } from "./context-item-list.tsx"
import { contextMutations } from "./context-mutations.ts"
import { useContextItemDialog } from "./use-context-item-dialog.ts"
import { useThreadContextItems } from "./use-context-items.ts"
import { useContextSection } from "./use-context-section.tsx"

/** The right rail's "context" section for a thread, and the rail's detail view while a preview is open. */
export const useThreadContextDocuments = (threadId: string | null, workspaceId: string | null) => {
  const list = useThreadContextItems(threadId, workspaceId)
  const { items, refetch } = list
  const { addSlot, closedItemId, detail, handleOpen, settle } = useContextSection({
    scopeId: threadId,
    items,
    refetch,
    scope: { threadId: threadId ?? undefined, workspaceId: workspaceId ?? undefined },
    addContext: contextMutations.addThreadContext,
    addConnectorContext: contextMutations.addThreadConnectorContext,
  })
  const { ask, dialogProps, target } = useContextItemDialog(items)
  const workspaceName = useWorkspaceName(workspaceId).name
  const listRef = useRef<HTMLDivElement>(null)

  const content = (
    <>
      <ContextItemList
        ref={listRef}
        items={items}
        scope="thread"
        status={contextListStatus(list)}
        canMoveToWorkspace={workspaceId !== null}
        closedItemId={closedItemId}
        onOpen={handleOpen}
        onMove={(item) => ask("move", item)}
        onRemove={(item) => ask("remove", item)}
      />
      {target?.kind === "move" && workspaceId !== null && (
        <ContextConfirmDialog
          {...dialogProps}
          listRef={listRef}
          copy={moveToWorkspaceCopy(target.item.filename, workspaceName)}
          onConfirm={() =>
            settle(
              contextMutations.moveToWorkspace(target.item.id, workspaceId),
              `Couldn't move "${target.item.filename}" to the workspace`,
            )
          }
        />
      )}
      {target?.kind === "remove" && threadId !== null && (
        <ContextConfirmDialog
          {...dialogProps}
          listRef={listRef}
          destructive
          copy={removeFromThreadCopy(target.item.filename)}
          onConfirm={() =>
            settle(
              contextMutations.removeThreadContext(threadId, target.item.id),
              `Couldn't remove "${target.item.filename}" from context`,
            )
          }
        />
      )}
    </>
  )
  return { sectionContent: { count: items.length, addSlot, content }, detail }
}
