import type { ReactNode } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Badge } from "#design-system/status/badge.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { SkillIcon } from "../skill-icon.tsx"
import { skillHeaderSubtitle } from "../skill-labels.ts"
import { SkillTags } from "../skill-tags.tsx"

/** Its children are the controls at its end. */
export const SkillHeader = ({ skill, children }: { readonly skill: ManagedSkill; readonly children: ReactNode }) => {
  // oxlint-disable-next-line react/purity -- ages are as of this render, and each read of the list brings another
  const now = Date.now()
  return (
    <header className="flex flex-wrap items-center gap-x-6 gap-y-3">
      <div className="flex min-w-0 flex-1 basis-72 items-center gap-4">
        <SkillIcon size="header" />
        <div className="min-w-0">
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <h1 dir="auto" title={skill.name} className="mr-1 line-clamp-2 type-section wrap-anywhere">
              {skill.name}
            </h1>
            <SkillTags skill={skill} now={now} />
            {skill.kind === "system" && (
              <Badge variant="outline" className="py-px">
                {PRODUCT_NAME}
              </Badge>
            )}
          </div>
          <p className="mt-1 type-helper text-muted-foreground">{skillHeaderSubtitle(skill, now)}</p>
        </div>
      </div>
      <div className="ml-auto flex items-center gap-3">{children}</div>
    </header>
  )
}
