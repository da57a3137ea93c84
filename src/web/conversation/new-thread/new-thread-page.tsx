import { RegistryContext } from "@effect/atom-react"
import { useLocation, useNavigate } from "@tanstack/react-router"
import { use, useEffect } from "react"
import { NEW_THREAD_PATH } from "#web/base/app-paths.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { CallEntry } from "#web/meetings/capture/call-entry.tsx"
import {
  CARRIED_SKILL_ORIGIN_DEEP_LINK,
  readCarriedSkillNavState,
  setCarriedSkill,
  useCarriedSkillReceiver,
} from "#web/skills/carried-skill.ts"
import { NewThreadPanel } from "./new-thread-panel.tsx"

interface Props {
  readonly workspaceId?: string | undefined
  readonly skillId?: string | undefined
}

/** Moves a skill from the URL or the history entry to the composer, so that a reload or Back doesn't choose it again. */
const useSkillFromLocation = ({ workspaceId, skillId: linkedId }: Props): void => {
  const registry = use(RegistryContext)
  const navigate = useNavigate()
  const carried = readCarriedSkillNavState(useLocation({ select: ({ state }) => state }))
  const skillId = carried?.skillId ?? linkedId
  const origin = carried?.origin ?? CARRIED_SKILL_ORIGIN_DEEP_LINK
  useCarriedSkillReceiver()

  useEffect(() => {
    if (skillId === undefined) return
    setCarriedSkill(registry, skillId, origin)
    logRejection(navigate({ to: NEW_THREAD_PATH, search: { workspaceId }, replace: true }))
  }, [registry, navigate, skillId, origin, workspaceId])
}

export const NewThreadPage = ({ workspaceId, skillId }: Props) => {
  useSkillFromLocation({ workspaceId, skillId })
  return (
    <NewThreadPanel
      workspaceId={workspaceId ?? null}
      headerAction={<CallEntry context={workspaceId ? { kind: "workspace", workspaceId } : { kind: "threads_list" }} />}
    />
  )
}
