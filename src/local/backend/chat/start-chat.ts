import { DEFAULT_SCOPES } from "#web/api/server/connectors/connector-scopes.ts"
import type { SeededPeople, World } from "../world.ts"
import { newChannel } from "./chat-store.ts"

/** Mara gets direct messages. Nobody has installed the bot yet, so that a newcomer can. */
export const startChat = (world: World, { mara }: SeededPeople): void => {
  const workspace = world.chat.workspaceOf(mara.organizationId)
  workspace.name = "Halvorn"
  workspace.channels.push(
    ...["sales", "deal-desk", "deal-vessim-freight", "deal-pellowby", "product-feedback"].map((name) =>
      newChannel(name),
    ),
    newChannel("sales-leadership", true),
  )
  world.connectors.connect(mara, "slack", DEFAULT_SCOPES.slack)
}
