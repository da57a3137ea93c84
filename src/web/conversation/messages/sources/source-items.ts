import type { ConnectorSourceRef } from "#web/api/threads/message.ts"

export const SOURCE_ITEMS_LIMIT = 20

export const sourceKey = ({ externalId, provider }: ConnectorSourceRef): string => `${provider}:${externalId}`

/** The items among the refs, each once: at its first place, as it was last seen. */
export const sourceItems = (refs: ReadonlyArray<ConnectorSourceRef>): ReadonlyArray<ConnectorSourceRef> => {
  const byKey = new Map(refs.filter(({ kind }) => kind !== "presence").map((ref) => [sourceKey(ref), ref]))
  return [...byKey.values()].slice(0, SOURCE_ITEMS_LIMIT)
}

export const createdSourceItems = (refs: ReadonlyArray<ConnectorSourceRef>): ReadonlyArray<ConnectorSourceRef> =>
  sourceItems(refs.filter(({ changeKind, wasCreated }) => wasCreated || changeKind === "edited"))
