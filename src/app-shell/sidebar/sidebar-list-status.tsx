import type { ReactNode } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { ListItem } from "#design-system/lists/list-item.tsx"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import type { NavListStatus } from "./sidebar-nav-model.ts"

export const SidebarListSkeleton = () => (
  <div className="mt-6 flex flex-col gap-4.5 px-5.5">
    <Skeleton className="h-4 w-4/5" />
    <Skeleton className="h-4 w-3/5" />
    <Skeleton className="h-4 w-2/3" />
  </div>
)

const Failure = ({ text, children }: { readonly text: string; readonly children?: ReactNode }) => (
  <div role="alert" className="mt-0.5 flex min-h-8 items-center gap-2.5 px-2.5">
    <Icon icon="ph:warning-circle" className="text-destructive" />
    <p className="min-w-0 flex-1 type-helper text-muted-foreground">{text}</p>
    {children}
  </div>
)

/** The end of the recent threads: an error, or the control that loads more. */
export const SidebarListStatus = ({ status }: { readonly status: NavListStatus | undefined }) => {
  if (status?.failed) {
    return (
      <Failure text="Couldn't load threads">
        <Button variant="link" size="sm" className="-mr-1.5 px-1.5" onClick={status.onRetry}>
          Retry
        </Button>
      </Failure>
    )
  }
  if (!status?.hasMore) return null
  return (
    <>
      {status.loadMoreError && <Failure text={status.loadMoreError} />}
      <ListItem className={`mt-0.5 pl-9 text-muted-foreground ${FOCUS_RING_INSET}`} onClick={status.onLoadMore}>
        {status.loadMoreError ? "Try again" : "Show more"}
      </ListItem>
    </>
  )
}
