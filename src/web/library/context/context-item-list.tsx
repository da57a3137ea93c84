import type { Ref } from "react"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import type { ContextItem, ContextScope } from "#web/api/context/context-item.ts"
import { ContextItemRow } from "./context-item-row.tsx"
import type { ContextItems } from "./use-context-items.ts"

export type ContextListStatus =
  | { readonly kind: "loading" | "ready" }
  | { readonly kind: "error"; readonly retry: () => void }

export const contextListStatus = ({ error, loading, refetch }: ContextItems): ContextListStatus =>
  error ? { kind: "error", retry: refetch } : { kind: loading ? "loading" : "ready" }

const EMPTY_TEXTS: Readonly<Record<ContextScope, string>> = {
  workspace: "No context yet. Files you add here apply to every thread in this workspace.",
  thread: "No context yet. Add files or connector documents to ground this thread.",
}

type ItemHandler = (item: ContextItem) => void

interface ContextItemListProps {
  readonly ref?: Ref<HTMLDivElement>
  readonly items: ReadonlyArray<ContextItem>
  readonly scope: ContextScope
  readonly status: ContextListStatus
  readonly canMoveToWorkspace?: boolean | undefined
  readonly closedItemId?: string | null | undefined
  readonly onOpen: ItemHandler
  readonly onMove?: ItemHandler | undefined
  readonly onRemove: ItemHandler
}

export const ContextItemList = ({ ref, ...props }: ContextItemListProps) => {
  const { canMoveToWorkspace = false, closedItemId, items, onMove, onOpen, onRemove, scope, status } = props
  return (
    <div ref={ref} tabIndex={-1} className="flex flex-col gap-2 outline-hidden">
      {status.kind === "error" ? (
        <FailureNotice onRetry={status.retry} retryLabel="Retry" retryName="Retry loading context">
          Couldn't load context
        </FailureNotice>
      ) : (
        items.length === 0 && (
          <p className="px-2.5 py-1.5 type-helper text-pretty text-muted-foreground">
            {status.kind === "loading" ? "Loading…" : EMPTY_TEXTS[scope]}
          </p>
        )
      )}
      {items.length > 0 && (
        <ul className="flex flex-col gap-0.5">
          {items.map((item) => (
            <ContextItemRow
              key={`${item.scope}:${item.id}`}
              item={item}
              canMove={canMoveToWorkspace}
              takesFocus={item.id === closedItemId}
              onOpen={() => onOpen(item)}
              onMove={() => onMove?.(item)}
              onRemove={() => onRemove(item)}
            />
          ))}
        </ul>
      )}
    </div>
  )
}
