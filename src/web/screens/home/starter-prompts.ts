export type PromptKey = "research_prospect" | "debrief_last_call" | "daily_rollup"

export interface StarterPrompt {
  readonly promptKey: PromptKey
  readonly title: string
  readonly description: string
  /** The new thread's first message, unless the skill stands in for it. */
  readonly prompt: string
  /** The id of a skill that comes with the system. */
  readonly skillSlug?: string
  readonly icon: string
}

export const STARTER_PROMPTS: ReadonlyArray<StarterPrompt> = [
  {
    promptKey: "research_prospect",
    title: "Research a prospect",
    description: "Get briefed on who you're meeting with before the call.",
    prompt:
      "Research a prospect I'm meeting with. Pull together who they are, their company, and what I should know before the call.",
    skillSlug: "prospect-research",
    icon: "ph:user-focus",
  },
  {
    promptKey: "debrief_last_call",
    title: "Debrief your last call",
    description: "Recap, decisions, and follow-ups from your last call.",
    prompt: "Debrief my last call — give me the recap, key decisions, and follow-ups.",
    icon: "ph:article",
  },
  {
    promptKey: "daily_rollup",
    title: "Daily rollup",
    description: "A summary of today's meetings, decisions, and follow-ups.",
    prompt: "Give me a daily rollup of today's meetings, decisions, and follow-ups.",
    icon: "ph:sun",
  },
]
