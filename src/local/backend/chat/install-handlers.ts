/*
 * Reports the state of the chat connection, and starts, completes and undoes the installation of
 * the bot. Both ways to start store a pending install under a new state and return a consent URL
 * that contains it. If the install has a redirect URI, the consent produces a code, which
 * completeChatOAuth redeems. A shared link has none, so the consent page sets the installed flag
 * itself.
 */
import { Effect } from "effect"
import { ChatCapability } from "#web/api/chat/chat-connection.ts"
import { ChatInvalidOAuthState, InvalidReturnPath } from "#web/api/chat/chat-errors.ts"
import { ChatGroup } from "#web/api/chat/chat-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { consentUrl, roundTripFrom } from "../connectors/consent-urls.ts"
import { serve } from "../serving.ts"
import { botNotInstalled, isChatConnected } from "./chat-delivery.ts"
import { INSTALL_PATH } from "./install-consent.ts"

/**
 * The first check requires a slash, and the second catches paths that still lead to another host:
 * "//other/x" starts with a slash but resolves to the host "other". A path that can't be parsed
 * gives null, and is refused too.
 */
const checkReturnPath = (path: string) =>
  path.startsWith("/") && URL.parse(path, "https://app")?.host === "app"
    ? Effect.void
    : Effect.fail(new InvalidReturnPath({ message: "The return path must be a path of the app." }))

const NEEDS_BOT = new Set<ChatCapability>(["mentions", "channel_delivery"])

export const installHandlers = serve(ChatGroup, (backend) => {
  const { world } = backend
  const { chat } = world
  return {
    getChatConnectionStatus: Effect.fnUntraced(function* ({ params: { provider } }) {
      const person = yield* world.people.caller
      const userConnected = isChatConnected(world, person)
      const workspace = chat.workspaceOf(person.organizationId)
      // A connected person sees the workspace's name even before the bot is installed, but its ID
      // is given only with the bot.
      const isKnown = userConnected || workspace.isBotInstalled
      return {
        provider,
        userConnected,
        workspaceInstalled: workspace.isBotInstalled,
        platformWorkspaceId: workspace.isBotInstalled ? workspace.id : null,
        platformWorkspaceName: isKnown ? workspace.name : null,
        platformUserName: userConnected ? person.email.split("@")[0]! : null,
        capabilities: ChatCapability.literals.map((capability) => ({
          capability,
          available: userConnected && (workspace.isBotInstalled || !NEEDS_BOT.has(capability)),
          missingScopes: [],
        })),
      }
    }),

    initiateWorkspaceInstall: Effect.fnUntraced(function* ({ payload: { origin = backend.appOrigin, returnPath } }) {
      yield* checkReturnPath(returnPath)
      const roundTrip = roundTripFrom(backend, origin, "slack")
      // The absolute path replaces the whole path of the round trip's URI, so only its origin is
      // kept.
      const redirectUri = new URL("/auth/chat/callback", roundTrip.redirectUri).href
      const state = chat.installs.begin({ member: yield* CurrentUser, returnPath, redirectUri }, origin)
      return { authUrl: consentUrl(roundTrip.issuer, INSTALL_PATH, state), state }
    }),

    generateWorkspaceShareLink: Effect.fnUntraced(function* ({ payload: { returnPath }, request }) {
      yield* checkReturnPath(returnPath)
      const { issuer } = roundTripFrom(backend, request.headers["referer"], "slack")
      // The null redirect URI also selects the longer life of seven days instead of ten minutes.
      const state = chat.installs.begin({ member: yield* CurrentUser, returnPath, redirectUri: null }, issuer)
      return { url: consentUrl(issuer, INSTALL_PATH, state) }
    }),

    completeChatOAuth: Effect.fnUntraced(function* ({ payload: { code, state } }) {
      const member = yield* CurrentUser
      // A wrong code uses up the state as well, because redeem deletes it before comparing the
      // codes. An attempt by another member leaves it in place.
      const install = chat.installs.redeem(member, state, code)
      if (!install) return yield* new ChatInvalidOAuthState({ message: "The authorization is invalid or was used." })
      chat.setBotInstalled(member.organizationId, true)
      return { redirectTo: install.returnPath }
    }),

    uninstallWorkspace: Effect.fnUntraced(function* ({ params }) {
      const { organizationId } = yield* CurrentUser
      const workspace = chat.workspaceOf(organizationId)
      // The ID of another workspace gets the same error as a missing bot, and changes nothing.
      if (!workspace.isBotInstalled || workspace.id !== params.platformWorkspaceId) return yield* botNotInstalled
      chat.setBotInstalled(organizationId, false)
      return { uninstalled: true }
    }),
  }
})
