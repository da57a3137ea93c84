/*
 * Builds the API mutation for each way to change or add a skill. All of them carry the keys of the
 * skill queries, so a write refreshes the reads registered under those keys. Renaming, enabling
 * and sharing are patches to one endpoint, while the other calls have endpoints of their own.
 */
import { ApiClient } from "#web/api/client/api-client.ts"
import type { ManagedSkillPatch } from "#web/api/skills/skill.ts"
import { SkillsGroup } from "#web/api/skills/skills-group.ts"
import { SKILLS_KEYS } from "./skill-queries.ts"

export interface NewSkillInput {
  readonly name: string
  readonly description: string
  readonly body: string
}

const reactivityKeys = SKILLS_KEYS

/**
 * The patch holds just the field that changes: a rename sends `{ name }` and says nothing about
 * `enabled` or `shared`.
 */
const update = (id: string, payload: ManagedSkillPatch) =>
  ApiClient.mutation(SkillsGroup, "updateManagedSkill")({ path: { id }, payload, reactivityKeys })

/** The raw requests, which reject with the tagged error. Screens go through `useSkillWrites`. */
export const skillsApi = {
  saveDocument: (id: string, text: string, expectedUpdatedAt: string | null) => {
    const payload = { text, expectedUpdatedAt }
    return ApiClient.mutation(SkillsGroup, "saveSkillDocument")({ path: { id }, payload, reactivityKeys })
  },
  rename: (id: string, name: string) => update(id, { name }),
  setEnabled: (id: string, enabled: boolean) => update(id, { enabled }),
  setShared: (id: string, shared: boolean) => update(id, { shared }),
  setMyChoice: (id: string, on: boolean) =>
    ApiClient.mutation(SkillsGroup, "setMySkillChoice")({ path: { id }, payload: { on }, reactivityKeys }),
  remove: (id: string) => ApiClient.mutation(SkillsGroup, "deleteManagedSkill")({ path: { id }, reactivityKeys }),
  create: ({ body, description, name }: NewSkillInput) => {
    // An empty description is omitted, not sent as "": name "Recap" with body "x" goes out as
    // those two fields alone.
    const payload = description === "" ? { name, body } : { name, description, body }
    return ApiClient.mutation(SkillsGroup, "createManagedSkill")({ payload, reactivityKeys })
  },
  duplicate: (id: string) => ApiClient.mutation(SkillsGroup, "duplicateSkill")({ path: { id }, reactivityKeys }),
  upload: (text: string) => ApiClient.mutation(SkillsGroup, "uploadSkill")({ payload: { text }, reactivityKeys }),
}
