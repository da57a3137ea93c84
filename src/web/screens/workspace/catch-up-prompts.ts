interface CatchUpPrompt {
  readonly icon: string
  readonly label: string
  readonly description: string
  /** `workspace` is a phrase, such as "the Renewals workspace". */
  readonly promptFor: (workspace: string) => string
}

export const CATCH_UP_PROMPTS: ReadonlyArray<CatchUpPrompt> = [
  {
    icon: "ph:lightning",
    label: "Catch me up",
    description: "What's changed since you were last here",
    promptFor: (workspace) =>
      `Synthesize everything that's happened in ${workspace} since I was last active — calls, documents, and threads — and tell me what changed.`,
  },
  {
    icon: "ph:trend-up",
    label: "Move this forward",
    description: "Your highest-leverage next steps",
    promptFor: (workspace) =>
      `Based on everything in ${workspace}, what are the highest-leverage next steps? Who owes what, and what should I do today?`,
  },
  {
    icon: "ph:lightbulb",
    label: "What am I missing?",
    description: "Risks and gaps you might have missed",
    promptFor: (workspace) =>
      `Review ${workspace} for risks, unanswered questions, and gaps — things I might be overlooking.`,
  },
]

export const workspaceInWords = (name: string): string => (name ? `the ${name} workspace` : "this workspace")
