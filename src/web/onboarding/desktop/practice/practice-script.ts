/*
 * Holds the fixed texts and sample data of the practice call. `guideLinesFor` picks the lines for
 * a phase; within a phase the first line stays the same and further lines are added at the end,
 * which lets the guide continue instead of starting over. The sample suggestion refers to the
 * sample detection by its id.
 */
import { BotSessionId } from "#contract/common/identifiers.ts"
import type { DetectionEvent, SuggestionEvent } from "#web/api/assistance/whisper-events.ts"

/** What the user is asked to say. */
const PRACTICE_PHRASE = "Let's talk about next steps"

/**
 * Text between pairs of `**` is shown as strong by `renderEmphasis`.
 */
export const PRACTICE_SCRIPT = {
  opening: [
    "Hi, I'm Orvo, and this is our practice call. I listen live in the background, so there's nothing for you to click.",
    `Try it: say **“${PRACTICE_PHRASE}”** out loud.`,
  ],
  acknowledgement: "I heard you. Your words show up live, tagged to you.",
  pointer: "Now click the highlighted **Suggestions** tab.",
  closing: "That's what I'm here for: help in real time, in the moments that matter.",
} as const

export type GuidePhase = "transcript" | "whisper"

/** `heard`: the transcript holds something. `revealed`: the sample suggestion has been shown. */
export const guideLinesFor = (phase: GuidePhase, heard: boolean, revealed: boolean): ReadonlyArray<string> => {
  const { acknowledgement, closing, opening, pointer } = PRACTICE_SCRIPT
  if (phase === "transcript") return heard ? [...opening, acknowledgement] : opening
  return revealed ? [pointer, closing] : [pointer]
}

export const SIMULATED_CALL_SUBTITLE = "Simulated call · Mon Jun 15"

export const practiceCallTitle = (firstName: string): string => `Orvo <> ${firstName} Intro Call`

export const practiceNames = (userName: string, userFirstName: string) => {
  // Blanks count as missing: if both names are blank, both results are "You", and so is the name
  // in the call title.
  const fullName = userName.trim() || "You"
  return { fullName, firstName: userFirstName.trim() || fullName }
}

const SAMPLE_CALL = "practice-call"
/**
 * A fixed time keeps these constants the same on each load; `SampleSuggestionCard` replaces it
 * with the current one.
 */
const SAMPLE_TIME = new Date(0).toISOString()

export const SAMPLE_DETECTION: DetectionEvent = {
  id: "onboarding-sample-detection-1",
  botSessionId: SAMPLE_CALL,
  organizationId: SAMPLE_CALL,
  category: "objection",
  quote: "This looks good, but the price is more than we had planned for this year.",
  speaker: "Ines Adler",
  topic: "Pricing",
  reasoning: "The prospect compares the price with a fixed budget.",
  turn: 1,
  detectedAt: SAMPLE_TIME,
  participantRole: "buyer",
  langsmithDetectRunId: "",
}

export const SAMPLE_SUGGESTION: SuggestionEvent = {
  id: "onboarding-sample-whisper-1",
  botSessionId: BotSessionId.make(SAMPLE_CALL),
  detectionId: SAMPLE_DETECTION.id,
  type: "objection_handle",
  reasoning: "A smaller start keeps the deal inside this year's budget.",
  content: "Offer to start with one team this year, so that the first results pay for the rest.",
  timestamp: SAMPLE_TIME,
  dismissed: false,
}
