/*
 * Checks the finished connector catalogue as a table of facts: which connectors have a given
 * trait, listed in catalogue order, so that a changed entry or shared default shows up as a
 * changed list of slugs. It also checks the keys, the Drive editing scopes and the lookup of
 * document tools.
 */
import { expect, test } from "vitest"
import { ConnectorProvider } from "../../connectors/connector-provider.ts"
import type { ProviderConfig } from "../../connectors/provider-config.ts"
import { connectorCatalog, documentToolsFor } from "./connector-catalog.ts"

const definitions = Object.values(connectorCatalog)

test("every connector has a definition under its own slug", () => {
  // Arrays compare by position, so the entries must also follow the order of the literals.
  expect(Object.entries(connectorCatalog).map(([slug, { provider }]) => [slug, provider])).toEqual(
    ConnectorProvider.literals.map((slug) => [slug, slug]),
  )
})

test.each<[string, (definition: ProviderConfig) => unknown, string]>([
  ["supply documents", ({ provider }) => documentToolsFor(provider), "notion drive onedrive atlassian gamma slite"],
  ["need the organisation's approval", (one) => one.requiresOrganizationApproval, "teams outlook onedrive"],
  ["have a way to an approval", (one) => one.hasOrganizationApprovalPath, "teams outlook onedrive gong document360"],
  ["only read", (one) => !one.mutatingToolsPermitted, "teams gong fathom crayon"],
  [
    "need credentials that no setting holds",
    (one) => one.clientCredentialsRequired && !one.clientSecretEnvKey,
    "highspot zoominfo nooks",
  ],
  [
    "have no endpoint until the operator sets one",
    (one) => !one.serverUrlDefault && !one.instanceScope,
    "gmail drive teams outlook onedrive slack",
  ],
])("the connectors that %s", (_, holds, slugs) => {
  expect(definitions.filter(holds).map(({ provider }) => provider)).toEqual(slugs.split(" "))
})

test("a new Drive connection requests the scopes that editing needs", () => {
  const { capabilities, defaultScopes } = connectorCatalog.drive
  // The editing scopes must be the last three default scopes, in the same order.
  expect(capabilities).toMatchObject([{ key: "editing", scopes: defaultScopes.slice(-3) }])
})

test("document tools come only from the given catalogue's own entries", () => {
  // An inherited name such as constructor is not an own key, and an empty catalogue replaces the
  // default one.
  expect([documentToolsFor("constructor"), documentToolsFor("drive", {})]).toEqual([null, null])
})
