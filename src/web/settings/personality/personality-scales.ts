import { Schema } from "effect"
import type { PersonalityDimensions } from "#web/api/personality/personality.ts"

export const SCALE_VALUES = [1, 2, 3] as const
export type ScaleValue = (typeof SCALE_VALUES)[number]
export type ScaleKey = keyof PersonalityDimensions

export const DEFAULT_SCALE_VALUE = 2

export const clampScaleValue = (value: number): ScaleValue =>
  SCALE_VALUES.find((step) => step === value) ?? DEFAULT_SCALE_VALUE

const OnePerStep = Schema.Tuple([Schema.String, Schema.String, Schema.String])

export class ScaleConfig extends Schema.Class<ScaleConfig>("ScaleConfig")({
  key: Schema.Literals(["communicationStyle", "initiative", "assertiveness", "informationDepth"]),
  label: Schema.String,
  steps: OnePerStep,
  defaultValue: Schema.Literals(SCALE_VALUES),
  previewSentences: OnePerStep,
}) {}

/** All sample replies are about one invented account, so that the steps can be compared on the same facts. */
export const PERSONALITY_SCALES: ReadonlyArray<ScaleConfig> = [
  new ScaleConfig({
    key: "communicationStyle",
    label: "Communication style",
    steps: ["Analytical", "Balanced", "Conversational"],
    defaultValue: DEFAULT_SCALE_VALUE,
    previewSentences: [
      "Corlane Software: 420 employees, $58M revenue. Pipeline conversion 14%, industry average 22%. Nine sales tools in use. Competitor contract renews on June 30.",
      "Corlane Software has 420 people and $58M in revenue. It converts 14% of its pipeline against an industry average of 22%, and runs nine sales tools. Its contract with your competitor renews on June 30.",
      "Oh, Corlane is a good one! They close just 14% of their pipeline when 22% is normal, and Priya is fed up with juggling nine tools. With that renewal coming on June 30, I'd open by asking her which one she'd drop first.",
    ],
  }),
  new ScaleConfig({
    key: "initiative",
    label: "Initiative",
    steps: ["Responsive", "Balanced", "Proactive"],
    defaultValue: DEFAULT_SCALE_VALUE,
    previewSentences: [
      "Corlane Software is a mid-market software company. Its sales team uses nine tools, and its main challenge is low pipeline conversion.",
      "Corlane's main challenge is low pipeline conversion. You could lead with closing that gap, or with cutting down their nine tools. Want me to dig into either?",
      "Three angles for Corlane: 1) close the conversion gap, 2) replace some of their nine tools, 3) get in before the June 30 renewal. I'm already gathering the numbers and preparing talking points for each.",
    ],
  }),
  new ScaleConfig({
    key: "assertiveness",
    label: "Assertiveness",
    steps: ["Supportive", "Balanced", "Challenging"],
    defaultValue: DEFAULT_SCALE_VALUE,
    previewSentences: [
      "Leading with return on investment is a great plan. Corlane's conversion gap gives you a strong story, and you know how to tell it.",
      "Leading with return on investment makes sense. One thing to weigh: Corlane's finance lead is focused on reducing risk, so pair the upside with a safe way to start.",
      "Return on investment is the wrong opener for this buyer. Corlane's finance lead cares about risk, not upside. Open with this instead: “What does it cost you if nothing changes by June 30?”",
    ],
  }),
  new ScaleConfig({
    key: "informationDepth",
    label: "Information depth",
    steps: ["Concise", "Balanced", "Detailed"],
    defaultValue: DEFAULT_SCALE_VALUE,
    previewSentences: [
      "Angles for Corlane: low pipeline conversion, too many sales tools, and a competitor renewal on June 30.",
      "Corlane converts 14% of its pipeline, well below the 22% average, and its technology lead wants fewer tools. Lead with conversion, then consolidation, ahead of the June 30 renewal.",
      "Corlane: 420 people, $58M revenue, 14% conversion against a 22% average. On March 4, CTO Priya Anand said she wants to cut nine sales tools to four. On April 9, CFO Tom Reyes called this “a year of lower risk”. The competitor's contract renews on June 30.",
    ],
  }),
]
