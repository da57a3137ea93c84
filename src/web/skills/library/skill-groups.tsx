import { type ReactNode, useId } from "react"
import { Badge } from "#design-system/status/badge.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import type { ManagedSkillsView } from "../data/skill-queries.ts"
import { CentredSpinner, SkillsLoadFailed } from "../load-states.tsx"
import { groupSkills, type SkillFilter, type SkillGroup } from "./group-skills.ts"

type RenderRow = (skill: ManagedSkill) => ReactNode

const SkillGroupSection = ({ group, renderRow }: { readonly group: SkillGroup; readonly renderRow: RenderRow }) => {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId}>
      <div className="flex items-center gap-2 border-b border-border-subtle pb-2">
        <h3 id={headingId} className="type-title">
          {group.heading}
        </h3>
        <Badge variant="secondary" className="rounded-full py-px tabular-nums">
          {group.skills.length}
        </Badge>
      </div>
      {group.skills.length === 0 ? (
        <p className="pt-4 type-helper text-muted-foreground">{group.emptyText}</p>
      ) : (
        <ul className="-mx-3 mt-1 flex flex-col gap-0.5">{group.skills.map(renderRow)}</ul>
      )}
    </section>
  )
}

interface Props {
  readonly list: ManagedSkillsView
  readonly filter: SkillFilter
  readonly search: string
  readonly renderRow: RenderRow
}

export const SkillGroups = ({ list, filter, search, renderRow }: Props) => {
  if (list.status === "loading") return <CentredSpinner label="Loading skills" />
  if (list.status === "failed") return <SkillsLoadFailed onRetry={list.reload} />
  const grouped = groupSkills(list.skills, filter, search)
  if (grouped.kind === "noMatch") {
    return <EmptyState icon="ph:magnifying-glass" title="No skills match your search" className="py-14" />
  }
  return grouped.groups.map((group) => <SkillGroupSection key={group.id} group={group} renderRow={renderRow} />)
}
