/**
 * Holds the fixed content of the demonstration: its stages with their texts and durations, and the
 * suggestions shown in the second of them. Both arrays are in the order in which their entries
 * appear. The playback finds its last stage from the array's length, so it follows when a stage is
 * added.
 */
export interface WorkflowStage {
  /**
   * Also the key under which the page looks up the stage's content, so a new id needs an entry
   * there.
   */
  readonly id: "call" | "whisper" | "recap"
  readonly title: string
  readonly caption: string
  /**
   * How long the stage stays before the playback moves on, or comes to rest if it is the last.
   * Under reduced motion no timer uses it.
   */
  readonly durationMs: number
}

/**
 * The order also gives the stepper its numbers 1 to 3. The 9000 ms of the second stage leave 3200
 * to read in after its last card at 5800.
 */
export const WORKFLOW_STAGES: ReadonlyArray<WorkflowStage> = [
  {
    id: "call",
    title: "Add Orvo to your next call.",
    caption:
      "Orvo slips into your meetings looking like a regular note-taker. To you, it's your edge — listening, transcribing, and ready to back you up the moment you need it.",
    durationMs: 7000,
  },
  {
    id: "whisper",
    title: "Live call suggestions, live on every call.",
    caption:
      "When a tough question or objection comes up mid-call, Orvo suggests the right answer in real time. Read it, deliver it, keep the conversation moving.",
    durationMs: 9000,
  },
  {
    id: "recap",
    title: "Let Orvo handle what happens after.",
    caption:
      "Orvo is here to recap a call, summarize your day, or draft follow-ups while context is still fresh. Every signal captured, every next step ready to send.",
    durationMs: 9000,
  },
]

export interface DemoSuggestion {
  readonly id: "objection" | "question" | "insight"
  readonly badge: string
  readonly descriptor: string
  readonly buyerQuote: string
  readonly suggestion: string
}

/**
 * Matched by position with the card times of the suggestions stage: a fourth entry without a
 * fourth time would stay hidden until the user picks that tab.
 */
export const DEMO_SUGGESTIONS: ReadonlyArray<DemoSuggestion> = [
  {
    id: "objection",
    badge: "Objection",
    descriptor: "Competitive differentiation",
    buyerQuote: "We're also looking at Gong and Chorus. Can you tell me why Orvo is different?",
    suggestion:
      'Reframe from "recording and analyzing past calls" to "supporting reps live, in the moment." Gong and Chorus surface insights after the call — Orvo suggests the right answer while the buyer is still on the line.',
  },
  {
    id: "question",
    badge: "Question",
    descriptor: "Pricing model",
    buyerQuote: "How does pricing work for a team our size?",
    suggestion:
      "Anchor on per-seat pricing, then transition to the value frame: each rep saves ~3 hours/week on call prep and follow-up — multiply that by your team and the seat cost is back in days.",
  },
  {
    id: "insight",
    badge: "Insight",
    descriptor: "Buying signal",
    buyerQuote: "Our enablement lead has been pushing for this kind of tool for two quarters.",
    suggestion:
      "Strong internal advocate signal. Suggest a follow-up where their enablement lead joins — Orvo excels at the demo when there's a champion in the room.",
  },
]
