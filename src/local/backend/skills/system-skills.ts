/*
 * Defines the built-in skills as constant data, separate from the skills that users own. Each
 * entry spreads the same base fields and then adds its own id, wording, version and Markdown
 * instructions. Nothing here depends on the world or its clock.
 */
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { CREATE_SKILL_ID } from "#web/api/skills/skill.ts"
import type { SystemSkill } from "./skill-store.ts"

/**
 * `as const` keeps the literal types, such as "system" instead of string. Entries must spread this
 * first, because later fields win: the skill for creating skills turns `duplicable` off that way.
 */
const system = { kind: "system", mode: "procedure", duplicable: true } as const

/**
 * Ids must be unique and stay the same. One comes from a constant of the web API, so that both
 * sides refer to the same skill. `connector` is set only where the instructions read from a
 * connected service.
 */
export const SYSTEM_SKILLS: ReadonlyArray<SystemSkill> = [
  {
    ...system,
    id: "prospect-research",
    name: "Prospect research",
    description: "Get briefed on a person and their company before you meet them.",
    version: "1.4",
    body: `# Prospect research

Ask who the meeting is with, unless the thread already says so. Then put together:

1. Who they are, and what they own at their company
2. What the company sells, and to whom
3. What changed there in the last six months
4. Two questions worth opening with

Keep it to one screen, and say where each fact comes from.`,
  },
  {
    ...system,
    id: "pipeline-review",
    name: "Pipeline review",
    description: "Go through your open Salesforce opportunities and find the ones that have stalled.",
    version: "1.1",
    connector: "salesforce",
    body: `# Pipeline review

Read the user's open opportunities and list those with:

- No activity for two weeks
- A close date in the past
- No next step

Suggest one action for each, the largest deal first.`,
  },
  {
    ...system,
    id: CREATE_SKILL_ID,
    name: "Create a skill",
    description: `Describe a task that you repeat, and ${PRODUCT_NAME} writes the instructions with you.`,
    version: "2.0",
    duplicable: false,
    body: `# Create a skill

1. Ask which task the skill is for, and when it should be used
2. Ask for one example of a good result
3. Draft a name, a one-sentence description and the instructions
4. Show the draft, and save it only after the user has agreed`,
  },
]
