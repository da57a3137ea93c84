/*
 * Shows the consent page of the simulated Slack install and carries out the admin's decision. The
 * state in the request leads to the pending install. A flow with a redirect URI goes back to the
 * app with a code or an error, whereas a shared link is completed on the spot and ends on a
 * closing page.
 */
import { Effect, Layer } from "effect"
import { button, paragraph } from "../connectors/consent-pages.ts"
import { consentRoute, expired, html, returnTo } from "../connectors/consent-visit.ts"
import { formPage } from "../form-page.ts"
import { Backend } from "../services.ts"

export const INSTALL_PATH = "/chat/install"

const installPage = (workspace: string) =>
  formPage(`Install Orvo in ${workspace}`, [
    paragraph("A local stand-in for Slack's consent page. Orvo asks to answer mentions and to post in its channels."),
    button("approve", "Allow"),
    button("deny", "Cancel"),
  ])

const closingPage = (title: string) => html(formPage(title, [paragraph("You can close this tab.")]))

/** Simulates the page on which a Slack admin installs the bot. */
export const ChatInstallConsentLive = Layer.unwrap(
  Effect.map(Backend, ({ world: { chat } }) =>
    consentRoute(INSTALL_PATH, ({ decision, state }) => {
      const install = chat.installs.byState(state)
      if (!install) return expired
      const { member, redirectUri } = install
      if (!decision) return html(installPage(chat.workspaceOf(member.organizationId).name))
      if (decision === "deny") {
        return redirectUri
          ? returnTo(redirectUri, { error: "access_denied", state })
          : closingPage("Orvo wasn't installed")
      }
      // The bot isn't installed yet on this path. The state stays stored, because
      // completeChatOAuth must still redeem it with this code.
      if (redirectUri) return returnTo(redirectUri, { code: chat.installs.grant(install), state })
      // Without its state, the shared link shows the expired page on the next visit.
      chat.installs.end(state)
      chat.setBotInstalled(member.organizationId, true)
      return closingPage("Orvo is installed")
    }),
  ),
)
