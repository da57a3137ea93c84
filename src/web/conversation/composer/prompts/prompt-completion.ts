import type { ComposerPrompt, ComposerStage } from "./composer-prompt.ts"

export interface PromptCompletion {
  readonly prompt: ComposerPrompt
  readonly typedLength: number
  /** Tab fills in the label; Enter runs the prompt whose label was filled in. */
  readonly key: "Tab" | "Enter"
}

interface Typing {
  readonly stage: ComposerStage | undefined
  readonly isTwoRow: boolean
  readonly prompts: ReadonlyArray<ComposerPrompt>
  readonly text: string
  /** The prompt whose label Tab has filled in, as long as nothing was typed since. */
  readonly filledKey: string | null
}

export const findPromptCompletion = ({
  stage,
  isTwoRow,
  prompts,
  text,
  filledKey,
}: Typing): PromptCompletion | null => {
  const typed = text.trim()
  if (stage !== "live" || !isTwoRow || typed === "") return null
  const [prompt, other] = prompts.filter(({ label }) => label.toLowerCase().startsWith(typed.toLowerCase()))
  if (!prompt || other || prompt.disabled) return null
  if (text !== prompt.label) return { prompt, typedLength: typed.length, key: "Tab" }
  // A label that was typed out by hand is the user's own message.
  return prompt.key === filledKey ? { prompt, typedLength: typed.length, key: "Enter" } : null
}
