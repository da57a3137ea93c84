import { useRef } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { removeFromWorkspaceCopy } from "./context-confirm-copy.ts"
import { ContextConfirmDialog } from "./context-confirm-dialog.tsx"
import { ContextItemList, contextListStatus } from "./context-item-list.tsx"
import { contextMutations } from "./context-mutations.ts"
import { useContextItemDialog } from "./use-context-item-dialog.ts"
import { useWorkspaceContextItems } from "./use-context-items.ts"
import { useContextSection } from "./use-context-section.tsx"

/** The right rail's "context" section for a workspace, and the rail's detail view while a preview is open. */
export const useWorkspaceContextDocuments = (workspaceId: string | null) => {
  const list = useWorkspaceContextItems(workspaceId)
  const { items, refetch } = list
  const { addSlot, closedItemId, detail, handleOpen, settle } = useContextSection({
    scopeId: workspaceId,
    items,
    refetch,
    scope: { workspaceId: workspaceId ?? undefined },
    addContext: contextMutations.addWorkspaceContext,
    addConnectorContext: contextMutations.addWorkspaceConnectorContext,
  })
  const { ask, dialogProps, target } = useContextItemDialog(items)
  const threads = useQuery(
    workspaceId === null ? null : ApiClient.query(ContextGroup, "countWorkspaceThreads", { path: { workspaceId } }),
  )
  const listRef = useRef<HTMLDivElement>(null)

  const content = (
    <>
      <ContextItemList
        ref={listRef}
        items={items}
        scope="workspace"
        status={contextListStatus(list)}
        closedItemId={closedItemId}
        onOpen={handleOpen}
        onRemove={(item) => {
          threads.refresh()
          ask("remove", item)
        }}
      />
      {target && workspaceId !== null && (
        <ContextConfirmDialog
          {...dialogProps}
          listRef={listRef}
          destructive
          copy={removeFromWorkspaceCopy(target.item.filename, threads.data?.count)}
          onConfirm={() =>
            settle(
              contextMutations.removeWorkspaceContext(workspaceId, target.item.id),
              `Couldn't remove "${target.item.filename}" from workspace context`,
            )
          }
        />
      )}
    </>
  )
  return { sectionContent: { count: items.length, addSlot, content }, detail }
}
