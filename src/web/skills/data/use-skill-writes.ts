/*
 * Sends skill writes through a queue for each kind and turns their results into "done", "refused"
 * or "gone". A successful answer is put into the cached list at once, while failures that put the
 * cached reads in doubt refresh them. `create` and `upload` go through `add`, which never yields
 * "gone"; the other writes use `write` directly.
 */
import { RegistryContext } from "@effect/atom-react"
import type { AtomRegistry } from "effect/reactivity"
import { use, useMemo } from "react"
import { optimisticChange } from "#web/api/hooks/optimistic.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import type { ManagedSkill, SkillUploadResult } from "#web/api/skills/skill.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { isGivenAway } from "../skill-permissions.ts"
import { createSkillOnce, duplicateSkillOnce, uploadSkillOnce } from "./add-skill.ts"
import { managedSkillsQuery, refreshInvocableSkills, skillDocumentQuery } from "./skill-queries.ts"
import {
  type Done,
  refusalMessageOf,
  type Refused,
  type SkillWriteOutcome,
  withSkillWriteTimeout,
} from "./skill-write-outcome.ts"
import { type NewSkillInput, skillsApi } from "./skills-api.ts"

/** One for each endpoint. Writes of the same kind are sent one after another; different kinds run in parallel. */
type SkillWriteKind = "document" | "update" | "myChoice" | "remove" | "create" | "duplicate" | "upload"

type WriteAnswer = ManagedSkill | SkillUploadResult | void

export const DUPLICATE_FAILED = "Couldn't duplicate the skill."
const UPDATE_FAILED = "Couldn't update the skill."

const makeSkillWrites = (registry: AtomRegistry.AtomRegistry) => {
  const forgetGone = (): void => {
    registry.refresh(managedSkillsQuery)
    refreshInvocableSkills(registry)
  }

  /** Shows the written skill until the refreshed list has arrived, which may be slow or fail. */
  const showInList = (skill: ManagedSkill): void => {
    // Such a skill isn't put into the list by hand; the refreshed list settles whether it shows.
    if (isGivenAway(skill)) return
    const settle = optimisticChange(managedSkillsQuery, ({ skills, ...list }) => {
      const index = skills.findIndex(({ id }) => id === skill.id)
      // A new skill has index -1 and goes to the front. The check is needed because `with(-1,
      // skill)` would overwrite the last entry. A known skill keeps its place, and the cached
      // array is copied, not changed.
      return { ...list, skills: index < 0 ? [skill, ...skills] : skills.with(index, skill) }
    })(registry)
    // The write has already succeeded by this point, so the change is settled straight away.
    settle(true)
  }

  const write = async <A extends WriteAnswer>(
    kind: SkillWriteKind,
    id: string | null,
    fallback: string,
    send: () => Promise<A>,
  ): Promise<SkillWriteOutcome<A>> => {
    // `send` is called inside the callback, so the 30 seconds don't run while the write waits its
    // turn. The key holds the kind and not the id: a rename and a toggle share "skills/update" and
    // queue up even for different skills, while a duplicate passes them.
    const result = await runWrite(registry, () => withSkillWriteTimeout(send()), { key: `skills/${kind}` })
    if (result.ok) {
      const answer: WriteAnswer = result.value
      // An upload's answer wraps the skill in `skill`, the others are the skill itself, and a
      // delete answers nothing and leaves the list alone.
      if (answer) showInList("skill" in answer ? answer.skill : answer)
      return { kind: "done", value: result.value }
    }
    // Leaves before the error is looked at, so without a refresh or a message.
    if (result.isAbandoned) return { kind: "gone" }

    const tag = errorTagOf(result.error)
    // After these three the cached reads may be out of date: the skill is gone, was changed by
    // someone else, or took the change without an answer. Other refusals leave the reads alone.
    if (tag === "SkillNotFound" || tag === "SkillWriteTimedOut" || tag === "SkillChangedElsewhere") {
      forgetGone()
      if (id !== null) registry.refresh(skillDocumentQuery(id))
    }
    // Stands after the refresh, so that a vanished skill also leaves the list.
    if (tag === "SkillNotFound") return { kind: "gone" }
    return { kind: "refused", message: refusalMessageOf(result.error, fallback) }
  }

  /** For writes that create a skill, "not found" is an ordinary refusal. */
  const add = async <A extends WriteAnswer>(
    kind: SkillWriteKind,
    fallback: string,
    send: () => Promise<A>,
  ): Promise<Done<A> | Refused> => {
    const outcome = await write(kind, null, fallback, send)
    return outcome.kind === "gone" ? { kind: "refused", message: fallback } : outcome
  }

  return {
    forgetGone,
    saveDocument: (id: string, text: string, expectedUpdatedAt: string | null) =>
      write("document", id, "Couldn't save the skill.", () => skillsApi.saveDocument(id, text, expectedUpdatedAt)),
    rename: (id: string, name: string) =>
      write("update", id, "Couldn't rename the skill.", () => skillsApi.rename(id, name)),
    setEnabled: (id: string, on: boolean) => write("update", id, UPDATE_FAILED, () => skillsApi.setEnabled(id, on)),
    setShared: (id: string, shared: boolean) =>
      write("update", id, "Couldn't change who the skill applies to.", () => skillsApi.setShared(id, shared)),
    setMyChoice: (id: string, on: boolean) => write("myChoice", id, UPDATE_FAILED, () => skillsApi.setMyChoice(id, on)),
    remove: (id: string) => write("remove", id, "Couldn't delete the skill.", () => skillsApi.remove(id)),
    // Uses `write` with the source's id, so a source that no longer exists ends as "gone" and its
    // document is refreshed.
    duplicate: (id: string) => write("duplicate", id, DUPLICATE_FAILED, () => duplicateSkillOnce(registry, id)),
    create: (input: NewSkillInput) =>
      add("create", "Couldn't create the skill.", () => createSkillOnce(registry, input)),
    upload: (text: string) => add("upload", "Couldn't add the skill.", () => uploadSkillOnce(registry, text)),
  }
}

/** All writes to skills. They resolve with an outcome, also when the backend refuses or can't be reached. */
export const useSkillWrites = () => {
  const registry = use(RegistryContext)
  // Gives the same object for as long as the registry stays the same, so callers can hold on to it
  // between renders.
  return useMemo(() => makeSkillWrites(registry), [registry])
}
