import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import { NO_TITLE_TEXT } from "#web/meetings/calendar/meeting-title.ts"

export const SOURCE_ITEMS_LIMIT = 20

export const sourceKey = ({ externalId, provider }: ConnectorSourceRef): string => `${provider}:${externalId}`

/** A mail may have no subject, and a link without a text can be neither seen nor named. */
const titled = (ref: ConnectorSourceRef): ConnectorSourceRef =>
  ref.title.trim() === "" ? { ...ref, title: NO_TITLE_TEXT } : ref

/** The items among the refs, each once: at its first place, as it was last seen. */
export const sourceItems = (refs: ReadonlyArray<ConnectorSourceRef>): ReadonlyArray<ConnectorSourceRef> => {
  const byKey = new Map(refs.filter(({ kind }) => kind !== "presence").map((ref) => [sourceKey(ref), ref]))
  return [...byKey.values()].slice(0, SOURCE_ITEMS_LIMIT).map(titled)
}

export const createdSourceItems = (refs: ReadonlyArray<ConnectorSourceRef>): ReadonlyArray<ConnectorSourceRef> =>
  sourceItems(refs.filter(({ changeKind, wasCreated }) => wasCreated || changeKind === "edited"))
