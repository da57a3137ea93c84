import { isKnownSourceUrl } from "#web/api/connectors/known-hosts.ts"
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"

/** A source's URL comes from outside, so only those of known work apps become links. */
export const permalinkOf = ({ url }: ConnectorSourceRef): string | null => (isKnownSourceUrl(url) ? url : null)
