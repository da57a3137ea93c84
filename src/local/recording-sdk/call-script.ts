export interface Speaker {
  readonly id: number
  readonly name: string
  readonly email: string | null
  readonly isHost: boolean
}

/** What happens in a call, in milliseconds since it began. */
export type CallStep =
  | { readonly at: number; readonly who: Speaker; readonly does: "join" | "leave" }
  | { readonly at: number; readonly who: Speaker; readonly does: "say"; readonly text: string; readonly lasts: number }

export interface CallScript {
  readonly window: {
    readonly id: string
    readonly title: string
    readonly url: string | null
    readonly platform: "zoom" | "google-meet" | "teams"
  }
  readonly steps: ReadonlyArray<CallStep>
  readonly endsAt: number
  /** At its end only the window closes, and a recording runs on until the app stops it. */
  readonly keepRecording?: boolean
}

const MARA: Speaker = { id: 1, name: "Mara Whitlock", email: "mara@halvorn.example", isHost: true }
const ADA: Speaker = { id: 2, name: "Ada Vessim", email: "ada@vessim.example", isHost: false }

const LINES: ReadonlyArray<readonly [Speaker, string]> = [
  [MARA, "Thanks for making the time, Ada. How did the first two weeks of the pilot go?"],
  [ADA, "Better than I expected. The drivers stopped calling the office about their routes."],
  [MARA, "That's good to hear. What would have to be true for you to roll it out to all depots?"],
  [ADA, "Our security team has questions. Where is the data kept, and who can read it?"],
  [MARA, "It stays in the region that you choose. I'll send you the report that answers both."],
  [ADA, "Then the price is the last thing. Can you do anything for a two-year contract?"],
  [MARA, "I can come back with an offer by Thursday, if you tell me how many depots we talk about."],
  [ADA, "Fourteen, from March on."],
]

const PAUSE_MS = 700
const MS_PER_CHARACTER = 55

const conversation = (from: number): ReadonlyArray<CallStep> => {
  let at = from
  return LINES.map(([who, text]) => {
    const step = { at, who, does: "say", text, lasts: text.length * MS_PER_CHARACTER } as const
    at += step.lasts + PAUSE_MS
    return step
  })
}

const spoken = conversation(2500)
const lastLine = spoken.at(-1)!

/** The call that the local desktop plays when nobody asks for another: a seller and her customer, about a pilot. */
export const PILOT_REVIEW: CallScript = {
  window: {
    id: "window-pilot-review",
    title: "Vessim Freight: pilot review",
    url: "https://zoom.us/j/95512345678?pwd=c2FtcGxl",
    platform: "zoom",
  },
  steps: [{ at: 0, who: MARA, does: "join" }, { at: 1200, who: ADA, does: "join" }, ...spoken],
  endsAt: lastLine.at + 12_000,
  keepRecording: true,
}
