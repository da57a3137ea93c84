import { type KeyboardEvent, useId, useState } from "react"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import { skillsMatching, slashQueryOf, trackSkillChosen } from "./skill-choice.ts"

export const skillOptionId = (listboxId: string, index: number, { id, kind }: InvocableSkill): string =>
  `${listboxId}-option-${index}-${`${kind}:${id}`.replace(/[^\w-]/g, "_")}`

export const useSlashSkillPicker = (
  text: string,
  skills: ReadonlyArray<InvocableSkill>,
  pick: (skill: InvocableSkill) => void,
) => {
  const listboxId = useId()
  const [wantedIndex, setActiveIndex] = useState(0)
  const [isFocused, setFocused] = useState(false)
  const [dismissedQuery, setDismissedQuery] = useState<string | null>(null)

  const query = slashQueryOf(text)
  if (dismissedQuery !== null && dismissedQuery !== query) setDismissedQuery(null)
  const matches = query === null ? [] : skillsMatching(skills, query)
  const typingCommand = matches.length > 0
  const isOpen = typingCommand && isFocused && dismissedQuery === null
  const activeIndex = Math.max(0, Math.min(wantedIndex, matches.length - 1))

  const select = (skill: InvocableSkill): void => {
    trackSkillChosen(skill, "slash")
    setActiveIndex(0)
    pick(skill)
  }

  /** Answers whether it took the key. */
  const handleKeyDown = (event: KeyboardEvent): boolean => {
    if (!isOpen) return false
    const { key, shiftKey } = event
    if (key === "ArrowDown") setActiveIndex((activeIndex + 1) % matches.length)
    else if (key === "ArrowUp") setActiveIndex((activeIndex + matches.length - 1) % matches.length)
    else if (key === "Tab" || (key === "Enter" && !shiftKey)) select(matches[activeIndex]!)
    else if (key === "Escape") setDismissedQuery(query)
    else return false
    event.preventDefault()
    return true
  }

  return {
    isOpen,
    typingCommand,
    matches,
    activeIndex,
    setActiveIndex,
    select,
    handleKeyDown,
    handleFocus: () => setFocused(true),
    handleBlur: () => setFocused(false),
    listboxId,
    activeOptionId: isOpen ? skillOptionId(listboxId, activeIndex, matches[activeIndex]!) : undefined,
  }
}
export type SlashSkillPicker = ReturnType<typeof useSlashSkillPicker>
