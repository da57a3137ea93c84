import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { PROMPT_PILL_CLASSES, PromptPillFace } from "../composer/prompts/prompt-pill-face.tsx"

export interface NewThreadStarter {
  readonly key: "catch_up_today" | "deals_overview"
  readonly label: string
  readonly icon: string
}

export const NEW_THREAD_STARTERS: ReadonlyArray<NewThreadStarter> = [
  { key: "catch_up_today", label: "Catch me up on today", icon: "ph:sun" },
  { key: "deals_overview", label: "What's happening across my deals?", icon: "ph:chart-line-up" },
]

interface Props {
  readonly onSelect: (starter: NewThreadStarter) => void
  readonly disabled: boolean
}

export const QuickPrompts = ({ onSelect, disabled }: Props) => (
  <fieldset aria-label="Quick prompts" className="flex min-w-0 flex-wrap justify-center gap-2">
    {NEW_THREAD_STARTERS.map((starter, index) => (
      <Button
        key={starter.key}
        type="button"
        variant="outline"
        aria-label={`Use prompt: ${starter.label}`}
        disabled={disabled}
        onClick={() => onSelect(starter)}
        className={cn(PROMPT_PILL_CLASSES, "animate-fade-in")}
        style={{ animationDelay: `${100 + 50 * index}ms`, animationFillMode: "backwards" }}
      >
        <PromptPillFace icon={starter.icon} text={starter.label} />
      </Button>
    ))}
  </fieldset>
)
