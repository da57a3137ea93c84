/*
 * Adds skills through the skill writes and does what the screen needs afterwards: report to the
 * form, show a toast, open the new skill. The returned functions start the work and return at
 * once; results arrive through the callback or a toast. The ids being duplicated live in a shared
 * atom, which both blocks a second copy and drives the busy state.
 */
import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use } from "react"
import type { SkillUploadResult } from "#web/api/skills/skill.ts"
import { logRejectionLabelled } from "#web/base/log-rejection.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import type { Completion, Done, Refused } from "./skill-write-outcome.ts"
import type { NewSkillInput } from "./skills-api.ts"
import { type OpenSkill, useSkillNotices } from "./use-skill-notices.tsx"
import { useSkillWrites } from "./use-skill-writes.ts"

/** App-wide, so that the library and a skill's page don't each make a copy. */
const duplicatingSkillsAtom = Atom.keepAlive(Atom.make<ReadonlyArray<string>>([]))

/** The ways to add a skill. Once the screen has closed, an answer shows no toast and opens nothing. */
export const useSkillAdding = (openSkill: OpenSkill) => {
  const registry = use(RegistryContext)
  const duplicatingIds = useAtomValue(duplicatingSkillsAtom)
  const writes = useSkillWrites()
  const notices = useSkillNotices()
  const isMounted = useIsMounted()

  const create = async (input: NewSkillInput, done: Completion) => {
    const outcome = await writes.create(input)
    // Comes before the mounted check, so the caller hears the result even after the screen has
    // closed.
    done(outcome.kind === "refused" ? outcome.message : null)
    if (outcome.kind !== "done" || !isMounted()) return
    notices.created(outcome.value.id, openSkill)
    openSkill(outcome.value.id)
  }

  const upload = async (text: string, done: (outcome: Done<SkillUploadResult> | Refused) => void) => {
    const outcome = await writes.upload(text)
    done(outcome)
    if (outcome.kind === "done" && isMounted()) notices.created(outcome.value.skill.id, openSkill)
  }

  const duplicate = async (id: string) => {
    // Reads the registry, not `duplicatingIds`, which is only as fresh as the last render. Nothing
    // is awaited between this check and the update, so a second click finds the id already there.
    if (registry.get(duplicatingSkillsAtom).includes(id)) return
    registry.update(duplicatingSkillsAtom, (ids) => [...ids, id])
    const outcome = await writes.duplicate(id)
    // The atom outlives the screen, so the id is taken out whether or not the screen is still
    // mounted; otherwise it would block later duplicates.
    registry.update(duplicatingSkillsAtom, (ids) => ids.filter((other) => other !== id))
    if (isMounted()) notices.duplicated(outcome, openSkill)
  }

  return {
    create: (...input: Parameters<typeof create>): void => logRejectionLabelled(create(...input), "Skill create"),
    upload: (...input: Parameters<typeof upload>): void => logRejectionLabelled(upload(...input), "Skill upload"),
    duplicate: (id: string): void => logRejectionLabelled(duplicate(id), "Skill duplicate"),
    duplicating: (id: string): boolean => duplicatingIds.includes(id),
  }
}
export type SkillAdding = ReturnType<typeof useSkillAdding>
