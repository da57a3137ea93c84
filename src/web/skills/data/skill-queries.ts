import type { AtomRegistry } from "effect/reactivity"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { InvocableSkill, ManagedSkill, SkillDocument } from "#web/api/skills/skill.ts"
import { SkillsGroup } from "#web/api/skills/skills-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

export const SKILLS_KEYS = ["skills"] as const

const LIST_POLL_MS = 60_000
const NO_SKILLS = [] as const

/** Cached just long enough to navigate between the library and a skill's page without a spinner. */
export const managedSkillsQuery = ApiClient.query(SkillsGroup, "listManagedSkills", {
  reactivityKeys: SKILLS_KEYS,
  rereadOnFocus: true,
  timeToLive: "5 seconds",
})

export const invocableSkillsQuery = ApiClient.query(SkillsGroup, "listInvocableSkills", {
  reactivityKeys: SKILLS_KEYS,
  rereadOnFocus: true,
})

/** Not cached after its page has closed, because an edit based on an old copy would end in a conflict. */
export const skillDocumentQuery = (id: string) =>
  ApiClient.query(SkillsGroup, "getSkillDocument", { path: { id }, reactivityKeys: SKILLS_KEYS })

export interface ManagedSkillsView {
  readonly status: "ready" | "loading" | "failed"
  readonly skills: ReadonlyArray<ManagedSkill>
  readonly refreshing: boolean
  readonly reload: () => void
}

export const useManagedSkills = (pollMs: number | null = null): ManagedSkillsView => {
  const { data, isLoading, isRefreshing, refresh } = useQuery(managedSkillsQuery, { pollMs })
  const status = data ? "ready" : isLoading ? "loading" : "failed"
  return { status, skills: data?.skills ?? NO_SKILLS, refreshing: isRefreshing, reload: refresh }
}

/** No event tells of a teammate's change, so the skills screens read again each minute. */
export const useFreshManagedSkills = (): ManagedSkillsView => useManagedSkills(LIST_POLL_MS)

export type SkillDocumentView = { readonly reload: () => void } & (
  | ({ readonly status: "ready"; readonly refreshing: boolean } & SkillDocument)
  | { readonly status: "loading" | "failed" | "missing"; readonly text: null }
)

export const useSkillDocument = (id: string): SkillDocumentView => {
  const { data, error, isLoading, isRefreshing, refresh: reload } = useQuery(skillDocumentQuery(id))
  if (errorTagOf(error) === "SkillNotFound") return { status: "missing", text: null, reload }
  if (data) return { status: "ready", ...data, refreshing: isRefreshing, reload }
  return { status: isLoading ? "loading" : "failed", text: null, reload }
}

export interface InvocableSkillsView {
  readonly skills: ReadonlyArray<InvocableSkill>
  readonly loading: boolean
  readonly failed: boolean
}

export const useInvocableSkills = (): InvocableSkillsView => {
  const { data, error, isLoading, isRefreshing } = useQuery(invocableSkillsQuery)
  const failed = error !== null
  return { skills: data && !failed ? data.skills : NO_SKILLS, loading: isLoading || isRefreshing, failed }
}

export const refreshInvocableSkills = (registry: AtomRegistry.AtomRegistry): void =>
  registry.refresh(invocableSkillsQuery)

export const invocableSkillsSettled = ({ loading, skills }: Omit<InvocableSkillsView, "failed">): boolean =>
  skills.length > 0 || !loading
