import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { ManagedSkill } from "#web/api/skills/skill.ts"

type SkillGroupId = "you" | "team" | "product"
export type SkillFilter = SkillGroupId | "all"

export interface CreatedByOption {
  readonly value: SkillFilter
  readonly label: string
}

export interface SkillGroup {
  readonly id: SkillGroupId
  readonly heading: string
  readonly emptyText: string
  readonly skills: ReadonlyArray<ManagedSkill>
}

export type GroupedSkills =
  | { readonly kind: "groups"; readonly groups: ReadonlyArray<SkillGroup> }
  | { readonly kind: "noMatch" }

const GROUPS = [
  { id: "you", label: "You", heading: "Created by you", emptyText: "You haven't created a skill yet." },
  { id: "team", label: "Your team", heading: "From your team", emptyText: "" },
  { id: "product", label: PRODUCT_NAME, heading: `From ${PRODUCT_NAME}`, emptyText: "" },
] as const

const skillGroupOf = ({ author, kind }: ManagedSkill): SkillGroupId => {
  if (kind === "system") return "product"
  return author?.isCaller ? "you" : "team"
}

const visibleGroups = (skills: ReadonlyArray<ManagedSkill>) =>
  GROUPS.filter(({ id }) => id === "you" || skills.some((skill) => skillGroupOf(skill) === id))

export const createdByOptions = (skills: ReadonlyArray<ManagedSkill>): ReadonlyArray<CreatedByOption> => [
  { value: "all", label: "All" },
  ...visibleGroups(skills).map(({ id, label }) => ({ value: id, label })),
]

/** A filter whose group has lost its last skill counts as "all". */
export const groupSkills = (
  skills: ReadonlyArray<ManagedSkill>,
  filter: SkillFilter,
  search: string,
): GroupedSkills => {
  const term = search.trim().toLowerCase()
  const matching = skills.filter(({ description, name }) =>
    [name, description].some((text) => text.toLowerCase().includes(term)),
  )
  const visible = visibleGroups(skills)
  const filtered = visible.filter(({ id }) => id === filter)
  const groups = (filtered.length > 0 ? filtered : visible)
    .map(({ emptyText, heading, id }) => ({
      id,
      heading,
      emptyText,
      skills: matching.filter((skill) => skillGroupOf(skill) === id),
    }))
    .filter((group) => term === "" || group.skills.length > 0)
  return groups.length > 0 ? { kind: "groups", groups } : { kind: "noMatch" }
}
