/*
 * Resolves a connector's slug and the caller's connection to it, with typed failures that handlers
 * can pass on. The slug is checked first, so an unknown one fails with `UnknownProvider` before a
 * missing connection can fail with `NotConnected`.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { NotConnected, UnknownProvider } from "#web/api/connectors/connection-errors.ts"
import { isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { ProviderConfig } from "#web/api/connectors/provider-config.ts"
import { connectorCatalog } from "#web/api/server/connectors/connector-catalog.ts"
import type { World } from "../world.ts"

export const knownConnector = (slug: string): Effect.Effect<ProviderConfig, UnknownProvider> =>
  isConnectorProvider(slug)
    ? Effect.succeed(connectorCatalog[slug])
    : Effect.fail(new UnknownProvider({ message: "There is no such connector." }))

export const notConnected = new NotConnected({ message: "This connector isn't connected." })

/** The caller's connection. It may have to be authorised again. */
export const ownConnection = Effect.fnUntraced(function* (world: World, slug: string) {
  const config = yield* knownConnector(slug)
  const connection = world.connectors.connectionOf(yield* CurrentUser, config.provider)
  // A connection with `needsReauth` set is returned too, so a caller that needs a usable one must
  // check the flag, as `ownTools` does.
  return connection ? { config, connection } : yield* notConnected
})
