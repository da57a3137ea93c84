import { useId } from "react"
import { Switch } from "#design-system/controls/switch.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import type { SkillOnOff } from "../skill-permissions.ts"
import { DRAFT_BLOCKS_HINT, type SkillEditor } from "./use-skill-editor.ts"

const explanationOf = ({ kind, on }: SkillOnOff): string => {
  if (kind === "own") return on ? "On in all your threads" : "Off in all your threads"
  return on
    ? "On for you. Turning it off changes nothing for your teammates"
    : "Off for you. Turning it on changes nothing for your teammates"
}

export const SkillOnOffSwitch = ({ onOff, editor }: { readonly onOff: SkillOnOff; readonly editor: SkillEditor }) => {
  const id = useId()
  const isOwn = onOff.kind === "own"
  const isBlockedByDraft = isOwn && editor.editing
  const explanation = isBlockedByDraft ? DRAFT_BLOCKS_HINT : explanationOf(onOff)
  return (
    <Tooltip delayDuration={300}>
      {/* The wrapper is the trigger: a disabled switch gets no pointer events, and that is when it needs explaining. */}
      <TooltipTrigger asChild>
        <div className="flex items-center gap-2">
          <label htmlFor={id} className="type-label text-muted-foreground">
            For you
          </label>
          <Switch
            id={id}
            aria-label="On for you"
            aria-describedby={`${id}-explanation`}
            checked={onOff.on}
            disabled={isBlockedByDraft || (isOwn ? editor.toggling : editor.choosing)}
            className="disabled:pointer-events-none"
            onCheckedChange={isOwn ? editor.setEnabled : editor.setMyChoice}
          />
          <span id={`${id}-explanation`} hidden>
            {explanation}
          </span>
        </div>
      </TooltipTrigger>
      <TooltipContent side="bottom" className="max-w-52">
        {explanation}
      </TooltipContent>
    </Tooltip>
  )
}
