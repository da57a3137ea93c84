import { ApiClient } from "#web/api/client/api-client.ts"
import { includesChange, isGone, sendOrConfirm, sendOrFind } from "#web/api/hooks/write.ts"
import type { ManagedSkill, ManagedSkillPatch } from "#web/api/skills/skill.ts"
import { SkillsGroup } from "#web/api/skills/skills-group.ts"
import { SKILLS_KEYS } from "./skill-queries.ts"

export interface NewSkillInput {
  readonly name: string
  readonly description: string
  readonly body: string
}

const reactivityKeys = SKILLS_KEYS

const readSkills = ApiClient.mutation(SkillsGroup, "listManagedSkills")
const readDocument = ApiClient.mutation(SkillsGroup, "getSkillDocument")

/** The skill if it is listed with this change. */
const findWith = (id: string, change: Partial<ManagedSkill>) => async () =>
  (await readSkills()).skills.find((skill) => skill.id === id && includesChange(skill, change))

const update = (id: string, payload: ManagedSkillPatch, change: Partial<ManagedSkill>) =>
  sendOrFind(
    () => ApiClient.mutation(SkillsGroup, "updateManagedSkill")({ path: { id }, payload, reactivityKeys }),
    findWith(id, change),
  )

/** The raw requests, which reject with the tagged error. Screens go through `useSkillWrites`. */
export const skillsApi = {
  saveDocument: (id: string, text: string, expectedUpdatedAt: string | null) => {
    const payload = { text, expectedUpdatedAt }
    return ApiClient.mutation(SkillsGroup, "saveSkillDocument")({ path: { id }, payload, reactivityKeys })
  },
  rename: (id: string, name: string) => update(id, { name }, { name }),
  setEnabled: (id: string, enabled: boolean) => update(id, { enabled }, { enabled }),
  setShared: (id: string, shared: boolean) => update(id, { shared }, { scope: shared ? "organization" : "owner" }),
  setMyChoice: (id: string, on: boolean) =>
    sendOrFind(
      () => ApiClient.mutation(SkillsGroup, "setMySkillChoice")({ path: { id }, payload: { on }, reactivityKeys }),
      findWith(id, { onForMe: on }),
    ),
  remove: (id: string) =>
    sendOrConfirm(
      () => ApiClient.mutation(SkillsGroup, "deleteManagedSkill")({ path: { id }, reactivityKeys }),
      isGone(() => readDocument({ path: { id } }), "SkillNotFound"),
    ),
  create: ({ body, description, name }: NewSkillInput) => {
    const payload = description === "" ? { name, body } : { name, description, body }
    return ApiClient.mutation(SkillsGroup, "createManagedSkill")({ payload, reactivityKeys })
  },
  duplicate: (id: string) => ApiClient.mutation(SkillsGroup, "duplicateSkill")({ path: { id }, reactivityKeys }),
  upload: (text: string) => ApiClient.mutation(SkillsGroup, "uploadSkill")({ payload: { text }, reactivityKeys }),
}
