/*
 * Serves the skill endpoints. Handlers that change something find the caller and the skill, make
 * their checks and only then write to the store. The lookups build on each other: `visibleSkill`
 * finds a skill, `teamSkill` also refuses system skills, and `manageableSkill` also requires the
 * right to manage. The store changes skills in place, so a view built after the write shows the
 * new state.
 */
import { Effect, Result } from "effect"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import {
  DocumentInvalid,
  InvalidSkillInput,
  SkillChangedElsewhere,
  SkillNameConflict,
  SkillNotDuplicable,
  SkillNotFound,
  SkillReadOnly,
} from "#web/api/skills/skill-errors.ts"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import { SkillsGroup } from "#web/api/skills/skills-group.ts"
import { InsufficientRole } from "#web/api/team/membership-errors.ts"
import type { Member } from "../connectors/connector-store.ts"
import { serve } from "../serving.ts"
import { invocableSkills } from "./invocable-skills.ts"
import { mayManage, privateOwnerOf, toManagedSkill } from "./managed-skill.ts"
import type { Skill, SkillWording } from "./skill-store.ts"
import { checkWording, copyNameOf } from "./skill-wording.ts"

// Both bring the YAML library. A handler loads them first, so that no other request runs between its checks and its write.
const loadDocumentFormat = Effect.promise(() => import("./skill-document.ts"))
const loadImport = Effect.promise(() => import("#web/api/skills/skill-import.ts"))

/**
 * Turns the message of `checkWording` into a typed error. On success it gives the trimmed wording,
 * and that is what must be checked for a free name and stored, not the raw input.
 */
const validInput = (wording: SkillWording) =>
  Effect.mapError(Effect.fromResult(checkWording(wording)), (message) => new InvalidSkillInput({ message }))

const toInvocable = ({ description, id, kind, name }: Skill): InvocableSkill => {
  // A name's runs of ASCII letters and digits are joined with hyphens, so `Recap: #1` becomes
  // `recap-1`. A name without any falls back to the id.
  const slug =
    kind === "system"
      ? id
      : (name
          .toLowerCase()
          .match(/[a-z0-9]+/g)
          ?.join("-") ?? id)
  // `ready` can be fixed, since `invocableSkills` has already dropped what isn't ready for the
  // caller.
  return { id, key: id, slug, name, description, kind, ready: true }
}

export const skillHandlers = serve(SkillsGroup, ({ world }) => {
  const { people, skills } = world

  const visibleSkill = Effect.fnUntraced(function* (id: string) {
    const caller = yield* people.caller
    // Searches only what the caller may see, so another member's private skill gives the same
    // error as an unknown id.
    const skill = skills.visibleTo(caller).find((each) => each.id === id)
    if (!skill) return yield* new SkillNotFound({ message: "This skill no longer exists." })
    return { caller, skill }
  })

  const teamSkill = Effect.fnUntraced(function* (id: string) {
    const { caller, skill } = yield* visibleSkill(id)
    if (skill.kind === "org") return { caller, skill }
    return yield* new SkillReadOnly({ message: `Skills from ${PRODUCT_NAME} can't be changed.` })
  })

  const manageableSkill = (id: string) =>
    Effect.filterOrFail(
      teamSkill(id),
      ({ caller, skill }) => mayManage(world, caller, skill),
      () => new InsufficientRole({ message: "Only its creator or an admin can change this skill." }),
    )

  // `currentName` lets a skill keep its own name: without it, saving just a new body would
  // conflict with the skill itself. The name may also be taken by a private skill that the caller
  // can't see.
  const requireFreeName = ({ organizationId }: Member, name: string, currentName?: string) =>
    name !== currentName && skills.isNameTaken(organizationId, name)
      ? Effect.fail(new SkillNameConflict({ message: "A skill by that name already exists." }))
      : Effect.void

  return {
    listInvocableSkills: () =>
      Effect.map(people.caller, ({ id }) => ({ skills: invocableSkills(world, id).map(toInvocable) })),

    listManagedSkills: () =>
      Effect.map(people.caller, (caller) => ({
        skills: skills.visibleTo(caller).map((skill) => toManagedSkill(world, caller, skill)),
        canAddSkills: true as const,
      })),

    getSkillDocument: Effect.fnUntraced(function* ({ params }) {
      const { toDocument } = yield* loadDocumentFormat
      const { skill } = yield* visibleSkill(params.id)
      return { text: toDocument(skill), updatedAt: skill.kind === "org" ? skill.updatedAt : null }
    }),

    saveSkillDocument: Effect.fnUntraced(function* ({ params, payload: { expectedUpdatedAt, text } }) {
      const { fromDocument } = yield* loadDocumentFormat
      const { caller, skill } = yield* manageableSkill(params.id)
      // A save without `expectedUpdatedAt` skips this check and overwrites what is stored.
      if (expectedUpdatedAt !== undefined && expectedUpdatedAt !== skill.updatedAt) {
        const message = "This skill was changed elsewhere while you were editing, so your draft wasn't saved."
        return yield* new SkillChangedElsewhere({ message })
      }
      // Parses first, then trims and measures the fields. The first failure gives the message.
      const wording = Result.flatMap(fromDocument(text), checkWording)
      if (Result.isFailure(wording)) return yield* new DocumentInvalid({ message: wording.failure })
      yield* requireFreeName(caller, wording.success.name, skill.name)
      skills.reword(skill, wording.success)
      return toManagedSkill(world, caller, skill)
    }),

    updateManagedSkill: Effect.fnUntraced(function* ({ params, payload }) {
      const { caller, skill } = yield* manageableSkill(params.id)
      const { description = skill.description, enabled, name = skill.name, shared } = payload
      // A request that only switches or shares the skill skips this block, so `updatedAt` stays
      // and an open draft can still be saved.
      if (name !== skill.name || description !== skill.description) {
        const wording = yield* validInput({ name, description, body: skill.body })
        yield* requireFreeName(caller, wording.name, skill.name)
        skills.reword(skill, wording)
      }
      // Must come before sharing, which turns `enabled` into the owner's own choice and then sets
      // it to true. So `{ enabled: false, shared: true }` on a private skill leaves it off for its
      // owner alone. In the other order it would be off for the whole team.
      if (enabled !== undefined) skill.enabled = enabled
      if (shared === true) skills.share(skill)
      // A skill that is already private keeps its owner, whoever the caller is.
      if (shared === false) skills.makePrivate(skill, skill.ownerId ?? privateOwnerOf(world, caller, skill))
      return toManagedSkill(world, caller, skill)
    }),

    setMySkillChoice: Effect.fnUntraced(function* ({ params, payload }) {
      const { caller, skill } = yield* teamSkill(params.id)
      if (skill.ownerId !== null) {
        return yield* new InvalidSkillInput({ message: "Only a shared skill can be turned on or off for one person." })
      }
      // Stored under the caller's id, so it needs no right to manage and changes nothing for
      // others.
      skill.choices.set(caller.id, payload.on)
      return toManagedSkill(world, caller, skill)
    }),

    deleteManagedSkill: ({ params }) => Effect.map(manageableSkill(params.id), ({ skill }) => skills.remove(skill)),

    createManagedSkill: Effect.fnUntraced(function* ({ payload }) {
      const caller = yield* people.caller
      // A missing description becomes empty, which `checkWording` accepts, unlike an empty name or
      // body.
      const wording = yield* validInput({ description: "", ...payload })
      yield* requireFreeName(caller, wording.name)
      return toManagedSkill(world, caller, skills.add(caller, wording))
    }),

    duplicateSkill: Effect.fnUntraced(function* ({ params }) {
      const { caller, skill } = yield* visibleSkill(params.id)
      if (skill.kind === "system" && !skill.duplicable) {
        return yield* new SkillNotDuplicable({ message: "This skill can't be duplicated." })
      }
      // Owner, choices and dates aren't taken along, so the copy starts as the caller's own
      // private skill.
      const { body, connector, description, mode } = skill
      const name = copyNameOf(skill.name, (candidate) => skills.isNameTaken(caller.organizationId, candidate))
      return toManagedSkill(world, caller, skills.add(caller, { name, description, body, mode, connector }))
    }),

    uploadSkill: Effect.fnUntraced(function* ({ payload }) {
      const { importSkillDocument } = yield* loadImport
      const caller = yield* people.caller
      // The report is split off because `skills.add` spreads all the fields it gets into the
      // stored skill.
      const { report, ...fields } = yield* Effect.fromResult(importSkillDocument(payload.text, new Date(world.now())))
      yield* requireFreeName(caller, fields.name)
      return { skill: toManagedSkill(world, caller, skills.add(caller, fields)), report }
    }),
  }
})
