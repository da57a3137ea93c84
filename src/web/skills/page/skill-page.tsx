import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { useFreshManagedSkills } from "../data/skill-queries.ts"
import { CentredSpinner, SkillsLoadFailed } from "../load-states.tsx"
import { SkillDetail, type SkillNavigation } from "./skill-detail.tsx"

interface Props extends SkillNavigation {
  readonly skillId: string
}

const SkillPageBody = ({ skillId, ...navigation }: Props) => {
  const { refreshing, reload, skills, status } = useFreshManagedSkills()
  const skill = skills.find(({ id }) => id === skillId)
  if (skill) return <SkillDetail skill={skill} {...navigation} />
  if (status === "failed") {
    return (
      <>
        <h1 className="sr-only">Skill</h1>
        <SkillsLoadFailed onRetry={reload} />
      </>
    )
  }
  // A skill that was just created elsewhere arrives with the refresh.
  if (status === "loading" || refreshing) return <CentredSpinner label="Loading the skill" />
  return <EmptyState icon="ph:lock-simple" title={<h1>You don't have access</h1>} className="py-14" />
}

export const SkillPage = (props: Props) => (
  <>
    <Button variant="ghost" className="mb-5 -ml-2 px-2 text-muted-foreground" onClick={() => props.onBack()}>
      <Icon icon="ph:arrow-left" />
      Your skills
    </Button>
    <SkillPageBody {...props} />
  </>
)
