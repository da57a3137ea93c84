import { useCallback, useRef, useState } from "react"
import type { Gap } from "./gap-rules.ts"
import {
  type Firing,
  type InThreadMessage,
  type InThreadMessages,
  settleRepairPrompts,
  updateActiveRepairPrompts,
} from "./in-thread-messages.ts"
import type { ThinContextAnswer } from "./thin-answers.ts"

export interface InThreadPromptsOptions {
  readonly gapVariant: Gap | null
  readonly anchorMessageIds: ReadonlyArray<string>
  readonly messagesLoading?: boolean | undefined
  readonly gapTransient?: boolean | undefined
  readonly captureLive?: boolean | undefined
  readonly isMeetingLive?: boolean | undefined
  readonly resetKey: string
}

/** An object for each visit to a thread, so that an answer from an earlier one is dropped also after coming back. */
const beginVisit = (resetKey: string) => ({ visit: { resetKey }, messages: [] as InThreadMessages })

/** The gap prompts and thin answers of one thread's view. */
export const useInThreadPrompts = ({
  gapVariant,
  anchorMessageIds,
  messagesLoading = false,
  gapTransient = false,
  captureLive = true,
  isMeetingLive = true,
  resetKey,
}: InThreadPromptsOptions) => {
  const [{ messages, visit }, setState] = useState(() => beginVisit(resetKey))
  const fireCount = useRef(0)
  const update = useCallback(
    (change: (held: InThreadMessages) => InThreadMessages) =>
      setState((held) => (held.visit === visit ? { visit, messages: change(held.messages) } : held)),
    [visit],
  )

  if (visit.resetKey !== resetKey) setState(beginVisit(resetKey))

  if (!messagesLoading && messages.some(({ anchorPending }) => anchorPending)) {
    update((held) => held.map((one) => (one.anchorPending ? { ...one, anchorMessageIds, anchorPending: false } : one)))
  }

  // Posting a prompt doesn't settle it: outside a live meeting that would disable a "paused" prompt as it appears.
  const isSettlingDeferred = gapTransient && isMeetingLive
  const situation = [gapVariant, captureLive, isMeetingLive, isSettlingDeferred].join()
  const [lastSituation, setLastSituation] = useState(situation)
  if (situation !== lastSituation) {
    setLastSituation(situation)
    if (!isSettlingDeferred) {
      update((held) => settleRepairPrompts(held, { gapVariant, captureLive, isMeetingLive }))
    }
  }

  const fire = (): Firing => {
    const fireOrder = ++fireCount.current
    const firedAt = new Date().toISOString()
    return { id: `in-thread-${fireOrder}`, fireOrder, firedAt, anchorMessageIds, anchorPending: messagesLoading }
  }
  const post = (message: InThreadMessage) =>
    update((held) => [...held, message].toSorted((one, other) => one.fireOrder - other.fireOrder))

  return {
    inThreadMessages: messages,

    /** False when a gap prompt was posted in place of running. */
    runGuardingPause: (run: () => void): boolean => {
      if (gapVariant === null) run()
      else post({ ...fire(), kind: "repair", variant: gapVariant, status: "active" })
      return gapVariant === null
    },

    dismissRepairPrompt: useCallback(
      (id: string) =>
        update((held) =>
          updateActiveRepairPrompts(
            held,
            (prompt) => prompt.id === id,
            () => "dismissed",
          ),
        ),
      [update],
    ),

    /** Takes a place in the order now, and returns the function that fills it. */
    beginThinContextMessage: () => {
      const firing = fire()
      return (answer: ThinContextAnswer): void => post({ ...firing, kind: "thinContext", answer })
    },
  }
}
