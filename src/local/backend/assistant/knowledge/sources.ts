/*
 * Builds the references to outside items that a turn's steps carry as sources. The functions for
 * changed items return copies, so a reference that is already in use stays as it was.
 */
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import type { Deal } from "./deal.ts"

export const sourceRef = (
  provider: string,
  externalId: string,
  title: string,
  url: string | null,
): ConnectorSourceRef => ({
  provider,
  externalId,
  title,
  url,
  snippet: null,
  wasCreated: false,
  kind: "item",
})

export const dealSource = ({ company, id }: Pick<Deal, "company" | "id">): ConnectorSourceRef =>
  sourceRef("hubspot", id, company, `https://app.hubspot.com/contacts/0/deal/${id}`)

export const created = (source: ConnectorSourceRef): ConnectorSourceRef => ({
  ...source,
  wasCreated: true,
  changeKind: "created",
})

/**
 * Doesn't touch wasCreated, which is false in a reference from sourceRef.
 */
export const edited = (source: ConnectorSourceRef): ConnectorSourceRef => ({ ...source, changeKind: "edited" })
