/*
 * Lists a connector's tools with the caller's policies and changes the policy of one tool or of a
 * whole section. Listings and changes alike start with `ownTools`, which demands a connection that
 * needs no new authorization. Policies belong to that connection and are merged into the tools by
 * `withPolicy`.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { InvalidToolPolicy } from "#web/api/connectors/connection-errors.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import { serve } from "../serving.ts"
import { withPolicy } from "./connector-store.ts"
import { OVERSIZED_TOOLS, toolsOf } from "./connector-tools.ts"
import { notConnected, ownConnection } from "./own-connections.ts"

export const toolHandlers = serve(DataSourcesGroup, ({ world }) => {
  const ownTools = Effect.fnUntraced(function* (slug: string) {
    const { config, connection } = yield* ownConnection(world, slug)
    if (connection.needsReauth) return yield* notConnected
    return { connection, tools: toolsOf(config).map((tool) => withPolicy(connection, tool)) }
  })
  return {
    getDataSourceTools: ({ params }) =>
      Effect.map(ownTools(params.provider), ({ connection, tools }) => ({
        tools,
        leftOutTools: (OVERSIZED_TOOLS[connection.provider] ?? []).map((name) => ({
          name,
          reason: "schema_too_large" as const,
        })),
      })),
    getDataSourceEffectivePolicies: ({ params }) => Effect.map(ownTools(params.provider), ({ tools }) => ({ tools })),
    setToolPolicy: Effect.fnUntraced(function* ({ params, payload }) {
      const { connection, tools } = yield* ownTools(params.provider)
      const tool = tools.find(({ name }) => name === params.toolName)
      // The name is looked up among the connector's own tools, so no policy is stored for a name
      // that it doesn't have.
      if (!tool) return yield* new InvalidToolPolicy({ message: "The connector has no such tool." })
      world.connectors.setPolicy(connection, [tool], payload.policy)
      return {}
    }),
    setSectionPolicy: Effect.fnUntraced(function* ({ params, payload }) {
      const { connection, tools } = yield* ownTools(params.provider)
      // There are two sections: `read_only` and everything else. For any other requested section
      // the right side is false, which selects each tool whose group isn't `read_only`.
      const section = tools.filter(({ group }) => (group === "read_only") === (params.section === "read_only"))
      world.connectors.setPolicy(connection, section, payload.policy)
      return {}
    }),
    subscribeDataSourceEvents: () => Effect.flatMap(CurrentUser, ({ id }) => world.eventsTo(id, "dataSources")),
  }
})
