export type ComposerStage = "live" | "upcoming" | "ended" | "dont_record"

export interface ComposerPrompt {
  readonly key: string
  readonly label: string
  /** Answers true when the prompt was sent, and the text that named it may be cleared. */
  readonly onSelect: () => boolean | void
  readonly disabled?: boolean | undefined
  readonly busy?: boolean | undefined
  readonly hotkeyLabel?: string | undefined
  readonly tooltip?: string | undefined
}
