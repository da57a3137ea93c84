import type { ReactNode } from "react"
import { Button } from "#design-system/controls/button.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { ComposerPrompt } from "./composer-prompt.ts"

const PILL = "rounded-full bg-pill-plate type-menu leading-5 focus-visible:ring-offset-card"

/** A Mac's shortcut is written in three signs, and fits where "Ctrl+Shift+R" would cut off the prompt's own label. */
const isShort = (hotkeyLabel: string) => hotkeyLabel.length <= 3

export const PromptHotkeyHint = ({ label }: { readonly label: string | undefined }) =>
  label && (
    <kbd
      className={cn(
        "ml-auto type-badge text-muted-foreground",
        isShort(label) ? "@max-[14rem]:hidden" : "@max-[16.5rem]:hidden",
      )}
    >
      {label}
    </kbd>
  )

interface TooltipProps {
  readonly text: string | undefined
  readonly side: "top" | "left"
  readonly children: ReactNode
}

/** A disabled control gets no pointer events, so the tooltip hangs on an element around it. */
const PromptTooltip = ({ text, side, children }: TooltipProps) =>
  text ? (
    <Tooltip>
      <TooltipTrigger asChild>
        <div className="grid min-w-0">{children}</div>
      </TooltipTrigger>
      <TooltipContent side={side}>{text}</TooltipContent>
    </Tooltip>
  ) : (
    children
  )

export const PromptChip = ({ prompt }: { readonly prompt: ComposerPrompt }) => (
  <PromptTooltip text={prompt.tooltip} side="top">
    <Button
      type="button"
      variant="outline"
      size="sm"
      className={`${PILL} min-w-0`}
      disabled={prompt.disabled}
      aria-busy={prompt.busy || undefined}
      onClick={() => prompt.onSelect()}
    >
      <span className="truncate">{prompt.label}</span>
      <PromptHotkeyHint label={prompt.hotkeyLabel} />
    </Button>
  </PromptTooltip>
)

const MorePrompts = ({ prompts }: { readonly prompts: ReadonlyArray<ComposerPrompt> }) => (
  <DropdownMenu modal={false}>
    <DropdownMenuTrigger asChild>
      <Button
        variant="outline"
        size="sm"
        className={`${PILL} shrink-0 px-2.5`}
        aria-label={`${prompts.length} more ${prompts.length === 1 ? "prompt" : "prompts"}`}
      >
        +{prompts.length}
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent side="top" align="end">
      {prompts.map((prompt) => (
        <PromptTooltip key={prompt.key} text={prompt.tooltip} side="left">
          <DropdownMenuItem className="gap-4" disabled={prompt.disabled ?? false} onSelect={() => prompt.onSelect()}>
            {prompt.label}
            <PromptHotkeyHint label={prompt.hotkeyLabel} />
          </DropdownMenuItem>
        </PromptTooltip>
      ))}
    </DropdownMenuContent>
  </DropdownMenu>
)

interface Props {
  readonly prompts: ReadonlyArray<ComposerPrompt>
  readonly visibleCount: number
}

export const PromptChipRow = ({ prompts, visibleCount }: Props) =>
  prompts.length > 0 && (
    // Where a prompt and the button for more wouldn't fit beside the other controls, both go below them.
    <div className="@container flex min-w-[min(11.5rem,100%)] flex-1 flex-wrap items-center gap-1.5 py-0.5">
      {prompts.slice(0, visibleCount).map((prompt) => (
        <PromptChip key={prompt.key} prompt={prompt} />
      ))}
      {prompts.length > visibleCount && <MorePrompts prompts={prompts.slice(visibleCount)} />}
    </div>
  )
