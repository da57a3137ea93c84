import { useAppendThreadEvent } from "#web/threads/events/thread-event-log.ts"
import { useUserEventsStream } from "#web/threads/events/user-events-stream.ts"
import { useThreadReadMarking } from "#web/threads/nav/use-thread-read-marking.ts"
import { PanelThreadView } from "./panel-thread-view.tsx"

/** The page of the desktop app's call panel. Its window has no lists that a change could refresh. */
export const PanelThreadPage = ({ threadId }: { readonly threadId: string }) => {
  useUserEventsStream(() => {}, useAppendThreadEvent())
  useThreadReadMarking(threadId)
  return <PanelThreadView key={threadId} threadId={threadId} />
}
