import { Result } from "effect"
import type { AtomRegistry } from "effect/reactivity"
import { makeCreateOnce } from "#web/api/hooks/create-once.ts"
import { reloadQuery, toRead } from "#web/api/hooks/read.ts"
import { sendOrFind } from "#web/api/hooks/write.ts"
import type { ManagedSkillList, SkillUploadResult } from "#web/api/skills/skill.ts"
import { managedSkillsQuery } from "./skill-queries.ts"
import { type NewSkillInput, skillsApi } from "./skills-api.ts"

const listed = { query: managedSkillsQuery, itemsOf: ({ skills }: ManagedSkillList) => skills }

export const createSkillOnce = makeCreateOnce({
  key: "skill",
  ...listed,
  send: (input: NewSkillInput) => skillsApi.create(input),
  isMadeFrom: ({ name }, input) => name === input.name.trim(),
})

const copyOnce = makeCreateOnce({
  key: "skill-copy",
  ...listed,
  send: ({ id }: { readonly id: string; readonly description: string | undefined }) => skillsApi.duplicate(id),
  isMadeFrom: ({ author, description }, original) => author?.isCaller === true && description === original.description,
})

export const duplicateSkillOnce = (registry: AtomRegistry.AtomRegistry, id: string) => {
  const skills = toRead(registry.get(managedSkillsQuery)).data?.skills
  return copyOnce(registry, { id, description: skills?.find((skill) => skill.id === id)?.description })
}

export const uploadSkillOnce = (registry: AtomRegistry.AtomRegistry, text: string): Promise<SkillUploadResult> =>
  sendOrFind(
    () => skillsApi.upload(text),
    async () => {
      const { importSkillDocument } = await import("#web/api/skills/skill-import.ts")
      const { name, report } = Result.getOrThrow(importSkillDocument(text, new Date()))
      const { data } = await reloadQuery(registry, managedSkillsQuery)
      const skill = data?.skills.find((each) => each.name === name && each.author?.isCaller)
      return skill && { skill, report }
    },
  )
