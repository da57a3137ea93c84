import { skillInvocationText, trackSkillChosen } from "#web/conversation/composer/skills/skill-choice.ts"
import { useInvocableSkills } from "#web/skills/data/skill-queries.ts"
import type { StarterPrompt } from "./starter-prompts.ts"

/** A prompt's message. While its skill isn't known, the prompt asks for the same in its own words. */
export const useStarterPromptText = (): ((prompt: StarterPrompt) => string) => {
  const { skills } = useInvocableSkills()
  return ({ prompt, skillSlug }) => {
    const skill = skills.find(({ id, kind }) => kind === "system" && id === skillSlug)
    if (!skill) return prompt
    trackSkillChosen(skill, "card")
    return skillInvocationText(skill).trim()
  }
}
