import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { useSkillNotices } from "../data/use-skill-notices.tsx"
import { useSkillWrites } from "../data/use-skill-writes.ts"

export const useSkillRowActions = () => {
  const writes = useSkillWrites()
  const notices = useSkillNotices()
  return {
    setEnabled: ({ id }: ManagedSkill, on: boolean): void => notices.toggled(writes.setEnabled(id, on)),
    setMyChoice: ({ id }: ManagedSkill, on: boolean): void => notices.toggled(writes.setMyChoice(id, on)),
    share: ({ id }: ManagedSkill): void => notices.toggled(writes.setShared(id, true)),
    makePrivate: ({ id }: ManagedSkill): void => notices.madePrivate(writes.setShared(id, false)),
    remove: ({ id }: ManagedSkill): void => notices.removed(writes.remove(id)),
  }
}
