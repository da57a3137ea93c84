/*
 * Builds the HTML of the pages that a user or an administrator meets while consenting to a
 * connector. The buttons share the field name `decision`, so the value of the pressed one is what
 * the consent routes receive. The functions keep no state and choose text and buttons only from
 * their arguments.
 */
import { CONNECTOR_PROVIDER_LABELS } from "#web/api/connectors/connector-provider.ts"
import type { ProviderConfig } from "#web/api/connectors/provider-config.ts"
import { escapeHtml, formPage } from "../form-page.ts"

export const button = (decision: "approve" | "approve-basic" | "deny" | "needs-admin", label: string) =>
  `<button name="decision" value="${decision}" class="${decision === "deny" ? "deny" : "choice"}">${label}</button>`

export const paragraph = (text: string) => `<p>${escapeHtml(text)}</p>`

export const authorizePage = (config: ProviderConfig, email: string, needsAdmin: boolean): string => {
  const name = CONNECTOR_PROVIDER_LABELS[config.provider]
  if (needsAdmin) {
    // The sole button sends `deny`, so from this page the flow can only end with `access_denied`.
    return formPage("Admin approval needed", [
      paragraph(`An admin must approve Orvo for your organization before you can connect ${name}.`),
      button("deny", "Return to Orvo"),
    ])
  }
  const access = config.mutatingToolsPermitted ? "read and change" : "read"
  // Two capabilities with the keys `a` and `b` give `a and b`. Without capabilities the result is
  // an empty string, which is falsy, so no approve-basic button is built.
  const optional = config.capabilities.map(({ key }) => key).join(" and ")
  return formPage(`Connect ${name} to Orvo`, [
    paragraph(`A local stand-in for ${name}'s consent page. Orvo asks to ${access} the data of ${email}.`),
    button("approve", "Allow"),
    optional && button("approve-basic", `Allow without ${optional}`),
    button("deny", "Deny"),
  ])
}

export const adminConsentPage = ({ provider }: ProviderConfig): string =>
  formPage("Approve Orvo for your organization", [
    paragraph(`A local stand-in for the admin consent of ${CONNECTOR_PROVIDER_LABELS[provider]}.`),
    button("approve", "Approve"),
    button("deny", "Decline"),
  ])

export const expiredPage = (): string =>
  formPage("This link has expired", [paragraph("Go back to Orvo and start again.")])
