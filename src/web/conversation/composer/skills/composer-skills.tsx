import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { use, useEffect, useEffectEvent } from "react"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import { carriedSkillAtom, takeCarriedSkill } from "#web/skills/carried-skill.ts"
import { invocableSkillsSettled, type InvocableSkillsView, useInvocableSkills } from "#web/skills/data/skill-queries.ts"
import { trackSkillChosen } from "./skill-choice.ts"
import { SkillPickerList } from "./skill-picker-list.tsx"
import type { SlashSkillPicker } from "./use-slash-skill-picker.ts"

const useCarriedSkillIntake = (
  isTaking: boolean,
  list: InvocableSkillsView,
  onCarried: (skill: InvocableSkill) => void,
): void => {
  const registry = use(RegistryContext)
  const isCarried = useAtomValue(carriedSkillAtom) !== null
  const isDue = isTaking && isCarried && !list.failed && invocableSkillsSettled(list)
  const take = useEffectEvent(() => {
    const carried = takeCarriedSkill(registry)
    const skill = list.skills.find(({ id }) => id === carried?.skillId)
    if (!carried || !skill) return
    trackSkillChosen(skill, carried.origin)
    onCarried(skill)
  })
  useEffect(() => {
    if (isDue) take()
  }, [isDue])
}

interface Props {
  readonly picker: SlashSkillPicker
  readonly onSkills: (skills: ReadonlyArray<InvocableSkill>) => void
  readonly takesCarriedSkill: boolean
  readonly onCarried: (skill: InvocableSkill) => void
}

/** Reads the composer's skills and lists them. It is a component so that it can load after the composer has been drawn. */
export const ComposerSkills = ({ onSkills, picker, takesCarriedSkill, onCarried }: Props) => {
  const list = useInvocableSkills()
  useEffect(() => onSkills(list.skills), [onSkills, list.skills])
  useCarriedSkillIntake(takesCarriedSkill, list, onCarried)
  if (!picker.isOpen) return null
  return (
    <SkillPickerList
      skills={picker.matches}
      activeIndex={picker.activeIndex}
      onSelect={picker.select}
      onHover={picker.setActiveIndex}
      listboxId={picker.listboxId}
    />
  )
}
