import { EmptyState } from "#design-system/status/empty-state.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { useNewThreadEvents } from "#web/threads/events/use-new-thread-events.ts"
import { useThreadReadMarking } from "#web/threads/nav/use-thread-read-marking.ts"
import { useThread } from "#web/threads/use-thread.ts"
import { NotAvailable } from "./not-available.tsx"

/** A thread's page as far as this version has one: its title, kept current, and its place in the sidebar. */
export const PlainThreadPage = ({ threadId }: { readonly threadId: string }) => {
  const { error, isNotFound, refresh, thread } = useThread(threadId)
  useThreadReadMarking(threadId)
  useNewThreadEvents((events) => {
    const mayHaveChanged = events.some(
      (event) =>
        event.type === "thread_list_changed" || (event.type === "thread_titled" && event.threadId === threadId),
    )
    if (mayHaveChanged) refresh()
  })

  if (isNotFound) {
    return (
      <EmptyState
        icon="ph:chat-circle"
        title="Thread not found"
        description="It may have been deleted."
        className="m-auto"
      />
    )
  }
  if (error) {
    return (
      <FailureNotice className="m-auto" onRetry={refresh}>
        Couldn't load this thread
      </FailureNotice>
    )
  }
  return (
    <>
      <div className="flex h-14 shrink-0 items-center border-b border-border-subtle px-5 md:px-6">
        {thread ? (
          <h1 className="truncate type-button leading-5">{thread.title || "Thread"}</h1>
        ) : (
          <Skeleton className="h-4 w-40" />
        )}
      </div>
      <NotAvailable icon="ph:chat-circle" purpose="The conversation of this thread, with its calls and artifacts." />
    </>
  )
}
