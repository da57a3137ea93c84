import { useNavigate } from "@tanstack/react-router"
import { logRejection } from "#web/base/log-rejection.ts"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"
import { CustomizeSectionHost } from "#web/settings/customize-section-host.tsx"
import { useTrySkill } from "#web/skills/carried-skill.ts"
import { SkillPage } from "#web/skills/page/skill-page.tsx"
import { useOpenSkill } from "./use-open-skill.ts"

export const CustomizeSkillPage = ({ skillId }: { readonly skillId: string }) => {
  const navigate = useNavigate()
  const openSkill = useOpenSkill()
  const trySkill = useTrySkill()
  return (
    <CustomizeSectionHost>
      <SectionErrorBoundary key={skillId} sectionName="This skill">
        <SkillPage
          skillId={skillId}
          onBack={() => logRejection(navigate({ to: "/customize" }))}
          onOpenSkill={openSkill}
          onTry={trySkill}
        />
      </SectionErrorBoundary>
    </CustomizeSectionHost>
  )
}
