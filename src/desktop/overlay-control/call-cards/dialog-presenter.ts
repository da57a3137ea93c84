import { Effect, Option } from "effect"
import type { RunFork } from "../../common/run-fork.ts"
import { makeStaleGuard } from "../../common/stale-guard.ts"
import { toastPayload } from "../windows/toast-payload.ts"
import type { CallCardOwner, ToastWindow } from "../windows/toast-window.ts"
import { unscheduledCallCard } from "./call-card-selection.ts"

const DEFAULT_DIALOG_TIMEOUT_MS = 5 * 60_000

/** "lost": the card couldn't be shown. */
type Outcome = "accepted" | "declined" | "timed_out" | "superseded" | "lost" | "interrupted"

export interface DialogPresenter {
  /** Asks whether to transcribe a call that matches no calendar event. Interrupting the wait takes the card down. */
  readonly showAdHocPrompt: (meetingTitle: string | null) => Effect.Effect<Outcome>
  /** Takes down the cards that ask about a call which is being recorded now, however its recording was started. */
  readonly settleCardsOf: (meetingLink: string | null) => void
}

export type AdHocPromptOverlay = Pick<ToastWindow, "dismissForLink" | "dismissForOwner" | "show">

interface Prompt {
  readonly answer: (outcome: Outcome) => void
  readonly cancelTimer: () => void
  readonly owner: CallCardOwner
}

export const makeDialogPresenter = ({
  dialogTimeoutMs = DEFAULT_DIALOG_TIMEOUT_MS,
  overlay,
  runFork,
}: {
  readonly overlay: AdHocPromptOverlay
  readonly runFork: RunFork
  readonly dialogTimeoutMs?: number
}): { readonly presenter: DialogPresenter; readonly settleActiveAdHoc: (accepted: boolean) => void } => {
  // Holds the prompt until it is settled. Meanwhile another toast may cover its card for a while.
  const active = makeStaleGuard<Prompt>()

  /** Returns false if the prompt had already been settled. */
  const settle = (prompt: Prompt, outcome: Outcome): boolean => {
    if (!active.isCurrent(prompt)) return false
    active.clear()
    runFork(Effect.logInfo("Ad-hoc prompt settled").pipe(Effect.annotateLogs({ outcome })))
    overlay.dismissForOwner(prompt.owner)
    if (outcome !== "timed_out") prompt.cancelTimer()
    if (outcome !== "interrupted") prompt.answer(outcome)
    return true
  }

  const settleActive = (outcome: Outcome): void => {
    const prompt = Option.getOrNull(active.current())
    if (prompt) settle(prompt, outcome)
  }

  const showCard = (prompt: Prompt, meetingTitle: string | null) => {
    const callCard = unscheduledCallCard(meetingTitle)
    const payload = toastPayload("call_card", {
      title: callCard.title,
      body: callCard.subtitle,
      meetingTitle,
      callCard,
    })
    return overlay
      .show(payload, undefined, {
        stillWanted: () => active.isCurrent(prompt),
        callCardOwner: prompt.owner,
      })
      .pipe(
        Effect.catch((error) =>
          Effect.logError("Ad-hoc overlay show failed").pipe(
            Effect.annotateLogs({ error }),
            Effect.andThen(Effect.sync(() => settle(prompt, "lost"))),
          ),
        ),
      )
  }

  const showAdHocPrompt: DialogPresenter["showAdHocPrompt"] = (meetingTitle) =>
    Effect.callback<Outcome>((resume) => {
      settleActive("superseded")
      const timer = runFork(
        Effect.delay(
          Effect.sync(() => settle(prompt, "timed_out")),
          dialogTimeoutMs,
        ),
      )
      const prompt: Prompt = active.issue({
        answer: (outcome) => resume(Effect.succeed(outcome)),
        cancelTimer: () => timer.interruptUnsafe(),
        owner: { accept: () => settle(prompt, "accepted"), close: () => void settle(prompt, "declined") },
      })
      runFork(Effect.andThen(Effect.logInfo("Ad-hoc prompt shown"), showCard(prompt, meetingTitle)))
      return Effect.sync(() => void settle(prompt, "interrupted"))
    })

  return {
    presenter: {
      showAdHocPrompt,
      settleCardsOf: (meetingLink) => {
        settleActive("superseded")
        overlay.dismissForLink(meetingLink)
      },
    },
    settleActiveAdHoc: (accepted) => settleActive(accepted ? "accepted" : "declined"),
  }
}
