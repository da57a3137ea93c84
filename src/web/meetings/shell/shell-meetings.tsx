import { useAtom } from "@effect/atom-react"
import { createContext, type ReactNode, use, useEffect, useState } from "react"
import { CODE_NOT_LOADED, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { codeOnDemand } from "#web/base/code-on-demand.tsx"
import { MeetingActionsProvider } from "../actions/meeting-actions-context.tsx"
import { addOrvoModalOpenAtom } from "../bots/add-orvo-modal-state.ts"
import { useGlobalSessionRestore } from "../bots/use-global-session-restore.ts"
import { ChatChipActionsProvider } from "../link-chip/chat-chip-actions-context.tsx"
import { makeEarlyActions } from "./early-actions.ts"
import type { HostedMeetings } from "./meetings-host.tsx"
import { useRelistBotSessions } from "./use-relist-bot-sessions.ts"
import type { ShellMeetingsValue } from "./use-shell-meetings.ts"

const hostCode = codeOnDemand(() => import("./meetings-host.tsx"))

/** Fetches the host's code. After a failure, the next click on a meeting or opening of the dialog fetches it again. */
const useMeetingsHost = () => {
  const { showToast } = useGlobalToast()
  const [isDialogOpen, setDialogOpen] = useAtom(addOrvoModalOpenAtom)
  const [hosted, setHosted] = useState<HostedMeetings | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const [early] = useState(() => makeEarlyActions(() => setFailed(false)))

  const code = hostCode.useCode(!hasFailed || isDialogOpen, (error) => {
    console.error("Loading the meeting actions failed", error)
    if (early.takeClick() || isDialogOpen) showToast(CODE_NOT_LOADED)
    setDialogOpen(false)
    setFailed(true)
  })
  useEffect(() => {
    if (hosted) early.takeClick()?.(hosted.actions)
  }, [early, hosted])

  return {
    host: code && <code.MeetingsHost onChange={setHosted} />,
    meetings: hosted?.meetings ?? null,
    actions: hosted?.actions ?? early.actions,
    chipActions: hosted?.chipActions ?? null,
  }
}

const ShellMeetingsContext = createContext<ShellMeetingsValue | null>(null)

/** For the shell's own relays; null until the host has arrived. Screens take `useMeetingActions`. */
export const useShellMeetingsContext = (): ShellMeetingsValue | null => use(ShellMeetingsContext)

/**
 * Everything about meetings that lives as long as the signed-in shell. Mounted once, around its screens and relays.
 * Joining and recording load on demand, so the first paint doesn't wait for them.
 */
export const ShellMeetings = ({ children }: { readonly children: ReactNode }) => {
  useGlobalSessionRestore()
  useRelistBotSessions()
  const { actions, chipActions, host, meetings } = useMeetingsHost()
  return (
    <ShellMeetingsContext value={meetings}>
      <MeetingActionsProvider actions={actions}>
        <ChatChipActionsProvider actions={chipActions}>{children}</ChatChipActionsProvider>
      </MeetingActionsProvider>
      {host}
    </ShellMeetingsContext>
  )
}
