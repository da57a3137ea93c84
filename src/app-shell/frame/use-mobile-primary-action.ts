import { useAtomSet, useAtomValue } from "@effect/atom-react"
import { useLocation, useNavigate } from "@tanstack/react-router"
import { Atom } from "effect/reactivity"
import { toRead } from "#web/api/hooks/read.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { callPanelVisibleAtom } from "#web/meetings/bots/call-panel-state.ts"
import { useCallPanel } from "#web/meetings/bots/use-call-panel.ts"
import { addOrvoModalOpenAtom } from "#web/meetings/bots/add-orvo-modal-state.ts"
import { activeMeetingQuery } from "#web/meetings/live/use-active-meeting.ts"
import type { MobilePrimaryAction } from "./mobile-top-bar.tsx"

// Only the ids: each poll returns a new meeting object, which would render the frame again.
const callThreadIdAtom = Atom.map(activeMeetingQuery, (result) => toRead(result).data?.threadId)
const callSessionIdAtom = Atom.map(activeMeetingQuery, (result) => toRead(result).data?.sourceSessionId)

/** The top bar's last button: the running call's canvas, or else a way into a call. */
export const useMobilePrimaryAction = (): MobilePrimaryAction | undefined => {
  const threadId = useAtomValue(callThreadIdAtom)
  const sessionId = useAtomValue(callSessionIdAtom)
  const isCanvasOpen = useAtomValue(callPanelVisibleAtom)
  const setAddingToCall = useAtomSet(addOrvoModalOpenAtom)
  const isOnCallThread = useLocation({ select: ({ pathname }) => pathname.endsWith(`/threads/${threadId}`) })
  const hasCanvas = !useFeatureFlag(FEATURE_FLAGS.ON_CALL_ACTIONS_ENABLED)
  const panel = useCallPanel()
  const navigate = useNavigate()
  if (!threadId || !sessionId) return { kind: "add-orvo", onPress: () => setAddingToCall(true) }
  // With on-call actions the thread itself shows the call, so there is nothing left to open.
  if (isOnCallThread && !hasCanvas) return undefined

  const onPress = () => {
    if (isOnCallThread && isCanvasOpen) return panel.close()
    panel.open(sessionId, threadId)
    if (isOnCallThread) return
    logRejection(navigate({ to: "/threads/$threadId", params: { threadId }, search: { sessionId } }))
  }
  return { kind: "meeting", callThreadId: threadId, isCanvasOpen, onPress }
}
