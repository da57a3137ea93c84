import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { ComposerPrompt } from "../composer/prompts/composer-prompt.ts"
import { type StageFacts, stagePromptsOf } from "./stage-prompts.ts"

export interface StagePromptsInput extends StageFacts {
  readonly disabled: boolean
  /** Answers whether the text was sent. */
  readonly send: (text: string) => boolean
  readonly focusComposer: () => void
}

/** The stage's quick prompts as buttons: for the middle of an empty thread, or for the shelf above the composer. */
export const useStagePrompts = ({ disabled, focusComposer, send, ...facts }: StagePromptsInput) => {
  const { prompts, state, surface } = stagePromptsOf(facts)
  const buttons = prompts.map(({ key, label }) => ({
    key,
    label,
    disabled,
    onSelect: (): boolean => {
      getAnalytics().trackEvent("quick_prompt.selected", { key, surface, state })
      const wasSent = send(label)
      focusComposer()
      return wasSent
    },
  }))
  return {
    active: state !== "none",
    emptyArea: surface === "empty_area" ? buttons : [],
    shelf: surface === "shelf" ? buttons : [],
  }
}

/** What the composer shows of the call's live prompts and the stage's shelf. */
export const composerPrompts = (
  livePrompts: ReadonlyArray<ComposerPrompt>,
  { active, shelf }: Pick<ReturnType<typeof useStagePrompts>, "active" | "shelf">,
) => ({
  prompts: shelf.length > 0 ? [...livePrompts, ...shelf] : livePrompts,
  visiblePromptCount: active ? 2 : 1,
})
