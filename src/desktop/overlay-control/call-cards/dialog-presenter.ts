import { Effect, Option, Schedule } from "effect"
import type { RunFork } from "../../common/run-fork.ts"
import { makeStaleGuard } from "../../common/stale-guard.ts"
import { toastPayload } from "../windows/toast-payload.ts"
import type { CallCardOwner, ToastWindow } from "../windows/toast-window.ts"
import { unscheduledCallCard } from "./call-card-selection.ts"

const DEFAULT_DIALOG_TIMEOUT_MS = 5 * 60_000
const SHOW_RETRY_DELAY = "10 seconds"

type Outcome = "accepted" | "declined" | "timed_out" | "superseded" | "interrupted"

export interface AdHocAnswer {
  readonly accepted: boolean
  readonly outcome: Outcome
}

export interface DialogPresenter {
  /** Asks whether to transcribe a call that matches no calendar event. Interrupting the wait takes the card down. */
  readonly showAdHocPrompt: (meetingTitle: string | null) => Effect.Effect<AdHocAnswer>
  /** Takes down the cards that ask about a call which is being recorded now, however its recording was started. */
  readonly settleCardsOf: (meetingLink: string | null) => void
}

export type AdHocPromptOverlay = Pick<ToastWindow, "dismissForLink" | "dismissForOwner" | "show">

interface Prompt {
  readonly answer: (answer: AdHocAnswer) => void
  readonly cancelWait: () => void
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
    if (outcome !== "timed_out") prompt.cancelWait()
    if (outcome !== "interrupted") prompt.answer({ accepted: outcome === "accepted", outcome })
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
        Effect.tapError((error) => Effect.logError("Ad-hoc overlay show failed").pipe(Effect.annotateLogs({ error }))),
        // A question that the user hasn't seen isn't answered. The wait is interrupted when the prompt settles.
        Effect.retry(Schedule.spaced(SHOW_RETRY_DELAY)),
      )
  }

  const showAdHocPrompt: DialogPresenter["showAdHocPrompt"] = (meetingTitle) =>
    Effect.callback<AdHocAnswer>((resume) => {
      settleActive("superseded")
      const prompt: Prompt = active.issue({
        answer: (answer) => resume(Effect.succeed(answer)),
        cancelWait: () => wait.interruptUnsafe(),
        owner: { accept: () => settle(prompt, "accepted"), close: () => void settle(prompt, "declined") },
      })
      const wait = runFork(
        Effect.logInfo("Ad-hoc prompt shown").pipe(
          Effect.andThen(showCard(prompt, meetingTitle)),
          Effect.andThen(Effect.sleep(dialogTimeoutMs)),
          Effect.andThen(Effect.sync(() => settle(prompt, "timed_out"))),
        ),
      )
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
