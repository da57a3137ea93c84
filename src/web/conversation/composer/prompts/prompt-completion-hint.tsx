import type { PromptCompletion } from "./prompt-completion.ts"

interface Props {
  readonly id: string
  readonly completion: PromptCompletion
}

export const PromptCompletionHint = ({ id, completion: { prompt, typedLength, key } }: Props) => (
  <p id={id} className="flex items-center gap-2 px-2 type-helper text-muted-foreground">
    <span className="truncate">
      <span className="text-foreground">{prompt.label.slice(0, typedLength)}</span>
      {prompt.label.slice(typedLength)}
    </span>{" "}
    <kbd className="rounded border border-border px-1.5 type-badge">{key}</kbd>
  </p>
)
