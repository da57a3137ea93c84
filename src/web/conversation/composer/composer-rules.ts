import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import type { ComposerStage } from "./prompts/composer-prompt.ts"
import type { PromptCompletion } from "./prompts/prompt-completion.ts"
import { skillInvocationText } from "./skills/skill-choice.ts"

export const COMPOSER_PLACEHOLDERS: Readonly<Record<ComposerStage, string>> = {
  live: `Ask ${PRODUCT_NAME} or use a prompt`,
  upcoming: `Ask ${PRODUCT_NAME} to prep you for this meeting`,
  ended: `Ask ${PRODUCT_NAME} for next steps`,
  dont_record: `Ask ${PRODUCT_NAME} anything`,
}

export const placeholderFor = (stage: ComposerStage | undefined): string =>
  stage ? COMPOSER_PLACEHOLDERS[stage] : `Message ${PRODUCT_NAME}, your AI assistant`

/** Empty when there is nothing to send. */
export const messageContent = (text: string, skill: InvocableSkill | null): string =>
  ((skill ? skillInvocationText(skill) : "") + text.trim()).trim()

/** `listedSkills` is null while the skill picker is closed. */
export const composerStatusText = (listedSkills: number | null, completion: PromptCompletion | null): string => {
  if (listedSkills !== null) return `${listedSkills} skills. Use the arrow keys.`
  if (!completion) return ""
  return `Press ${completion.key} to ${completion.key === "Tab" ? "complete" : "send"} ${completion.prompt.label}.`
}
