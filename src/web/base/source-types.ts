/** The types of source that this client can show. They are sent to the backend with every request. */
export const ACCEPT_SOURCE_TYPES = [
  "url",
  "thread",
  "document",
  "workspace",
  "call",
  "memory_entity",
  "memory_relationship",
  "memory_pattern",
  "connector",
  "skill",
  "artifact",
] as const
export type AcceptedSourceType = (typeof ACCEPT_SOURCE_TYPES)[number]

export const acceptSourceTypesHeader = (): Record<string, string> => ({
  "X-Accept-Source-Types": ACCEPT_SOURCE_TYPES.join(","),
})

const accepted = (type: string) => ACCEPT_SOURCE_TYPES.find((known) => known === type)

export const normalizeSourceType = (type: string): AcceptedSourceType => {
  const known = accepted(type)
  if (!known) console.warn("Unrecognized source type, falling back to document", { type })
  return known ?? "document"
}

export const knownSourceTypeOrNull = (type: string): AcceptedSourceType | null => {
  const known = accepted(type)
  if (!known) console.warn("Unrecognized source type, skipping", { type })
  return known ?? null
}
