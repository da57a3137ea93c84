import { createElement, use, useRef } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import { ComposerSettingsEntryContext, type ComposerSettingsEntryProps } from "#web/base/composer-settings-entry.ts"
import { useInvocableSkills } from "#web/skills/data/skill-queries.ts"
import { SETUP_NEEDED, skillSlug } from "../skills/skill-choice.ts"

export interface PlusMenuActions {
  readonly onAddFiles: () => void
  readonly addFilesDisabled: boolean
  readonly onPickSkill: (skill: InvocableSkill) => void
  /** After a file or a skill was chosen, the focus goes to the text instead of back to the menu's button. */
  readonly focusText: () => void
}

const SettingsEntry = (props: ComposerSettingsEntryProps) => {
  const Entry = use(ComposerSettingsEntryContext)
  return Entry && createElement(Entry, props)
}

const SkillItems = ({ onPick }: { readonly onPick: (skill: InvocableSkill) => void }) => {
  const { failed, loading, skills } = useInvocableSkills()
  if (skills.length === 0) {
    const reason = failed ? "Couldn't load skills" : loading ? "Loading…" : "No skills yet"
    return <DropdownMenuItem disabled>{reason}</DropdownMenuItem>
  }
  return skills.map((skill) => (
    <DropdownMenuItem key={`${skill.kind}:${skill.id}`} textValue={skillSlug(skill)} onSelect={() => onPick(skill)}>
      <span className="truncate leading-4">/{skillSlug(skill)}</span>
      {!skill.ready && <span className="ml-auto type-micro text-muted-foreground">{SETUP_NEEDED}</span>}
    </DropdownMenuItem>
  ))
}

interface Props extends PlusMenuActions {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
}

export const PlusMenuContent = ({ onAddFiles, addFilesDisabled, onPickSkill, focusText }: Props) => {
  const hasChosen = useRef(false)
  const choose = (action: () => void) => {
    hasChosen.current = true
    action()
  }
  const returnFocus = (event: Event) => {
    if (!hasChosen.current) return
    hasChosen.current = false
    event.preventDefault()
    focusText()
  }

  return (
    <DropdownMenuContent side="top" align="start" className="min-w-40" onCloseAutoFocus={returnFocus}>
      <DropdownMenuItem disabled={addFilesDisabled} onSelect={() => choose(onAddFiles)}>
        <Icon icon="ph:paperclip" />
        Add files
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>
          <Icon icon="ph:lightning" />
          Skills
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent className="max-h-[min(16rem,var(--radix-dropdown-menu-content-available-height))] max-w-80">
          <SkillItems onPick={(skill) => choose(() => onPickSkill(skill))} />
          <SettingsEntry section="skills" />
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <SettingsEntry section="connectors" />
    </DropdownMenuContent>
  )
}
