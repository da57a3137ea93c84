import { consentCallCard } from "#contract/overlay/call-card.ts"
import type { OverlayPillShowPayload, OverlayShowPayload } from "#contract/overlay/overlay.ts"
import { PROMPT_RESPONSE_BODY_MAX_CHARS } from "#contract/overlay/quick-prompt.ts"
import { aCallCard, anAnswer, aPill, aRowPill, aToast } from "../payloads.fixture.ts"

const LONG_RECAP = [
  "Tomas is happy with week two, and wants to see the numbers for the northern depot before he signs.",
  "",
  "- Ines worries that the drivers won't open a second app during a shift.",
  "- Security has asked where the route data is kept, and for how long.",
  "- Nobody has named a start date yet.",
  "- Finance joins the next call.",
].join("\n")

/** Everything that the toast window can show. */
export const TOAST_SCENES: Readonly<Record<string, OverlayShowPayload>> = {
  "scheduled call": aCallCard(),
  "detected call": aCallCard({
    title: "Call detected",
    subtitle: "Vessim Freight: pilot review",
    actions: ["start_transcribing"],
  }),
  "call that can't be recorded": aCallCard({ actions: ["join_call"] }),
  "long titles": aCallCard({
    title: "Quarterly business review with the Pellowby logistics group",
    subtitle: "Started 12 minutes ago, with 14 people",
    actions: ["join_and_add_orvo", "join_call"],
  }),
  consent: aCallCard(consentCallCard()),
  "still recording": aToast("still_recording"),
  "stop failed": aToast("stop_failed"),
  information: aToast("info_only", { title: "Recording saved", body: "The summary will be in the thread shortly." }),
  "bare information": aToast("info_only", { meetingTitle: "Pellowby renewal" }),
  coaching: anAnswer({
    body: "Agree first, then make it small:\n- “You're right, a second app would fail.”\n- Routes show up where drivers already look.\n- Offer one driver, one week.",
  }),
  "recap without a thread": anAnswer({
    prompt: "recap",
    threadId: null,
    body: "Tomas is happy with week two. Ines worries about the drivers. Nobody has named a start date yet.",
  }),
  "long recap": anAnswer({ prompt: "recap", body: LONG_RECAP }),
  "cut answer": anAnswer({
    body: "Offer the price of last year if they sign in March. ".repeat(6).slice(0, PROMPT_RESPONSE_BODY_MAX_CHARS),
  }),
  "failed answer": anAnswer({ prompt: "recap", outcome: "failed", body: "Couldn't get an answer. Try again." }),
}

export const ROW_PILL_SCENES: Readonly<Record<string, OverlayPillShowPayload>> = {
  live: aRowPill(),
  pausing: aRowPill({ actionPending: "pause" }),
  paused: aRowPill({ paused: true }),
  participant: aRowPill({ mode: "call_participant" }),
  reconnecting: aRowPill({ serverUnreachable: true, panelOpen: true }),
}

/** Each is seen narrow and wide. */
export const VERTICAL_PILL_SCENES: Readonly<Record<string, OverlayPillShowPayload>> = {
  live: aPill(),
  asking: aPill({ promptInFlight: "coaching" }),
  paused: aPill({ paused: true }),
  stopping: aPill({ stopping: true }),
}
