import type { ManagedSkill } from "#web/api/skills/skill.ts"

/** The caller's own private skill, unless the fields say otherwise. */
export const aSkill = (fields: Partial<ManagedSkill> = {}): ManagedSkill => ({
  id: "recap",
  kind: "org",
  name: "Recap",
  description: "",
  mode: "convention",
  enabled: true,
  ready: true,
  duplicable: true,
  author: { userId: "mara", displayName: "Mara", isCaller: true },
  version: null,
  onForMe: null,
  scope: "owner",
  canChangeScope: true,
  canManage: true,
  privateOwner: "creator",
  sharedAt: null,
  createdAt: "2026-01-01T09:00:00.000Z",
  updatedAt: "2026-01-01T09:00:00.000Z",
  ...fields,
})

export const BY_IDRIS = {
  author: { userId: "idris", displayName: "Idris", isCaller: false },
  scope: "organization",
} as const
