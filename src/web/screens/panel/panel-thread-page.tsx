import { useAppendThreadEvent } from "#web/threads/events/thread-event-log.ts"
import { useUserEventsStream } from "#web/threads/events/user-events-stream.ts"
import { isPageVisible, useThreadReadMarking } from "#web/threads/nav/use-thread-read-marking.ts"
import { PanelThreadView } from "./panel-thread-view.tsx"

/** The page of the desktop app's call panel. */
export const PanelThreadPage = ({ threadId }: { readonly threadId: string }) => {
  const append = useAppendThreadEvent()
  // The window has no lists, but after a gap in the events its thread may hold a reply that isn't marked read.
  useUserEventsStream((change) => append({ type: "thread_list_changed", ...change }), append)
  // During a call the panel seldom has the focus. Unlike the main window's page, this one is hidden with its window.
  useThreadReadMarking(threadId, isPageVisible)
  return <PanelThreadView key={threadId} threadId={threadId} />
}
