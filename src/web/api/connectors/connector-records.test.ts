/*
 * Checks how connector records decode: which values are refused, with which message, and which
 * unknown values are let through. `accepts` gives only the verdict, while `readAs` gives the
 * decoded value or the text of the refusal, so tests can pin the exact wording. Most cases start
 * from a valid record and change one or two fields.
 */
import { expect, test } from "vitest"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { ProviderStatus as KnownProviderStatus } from "../server/domain/connection-domain.ts"
import { ConnectionRejected } from "./connection-errors.ts"
import { connectorProviderLabel } from "./connector-provider.ts"
import { ConnectorSuggestionOutcomeInput } from "./connector-suggestion.ts"
import { ConnectInitiateInput } from "./data-source-connect.ts"
import { OrganizationCredentialInput } from "./organization-credential.ts"
import { ProviderConfig } from "./provider-config.ts"
import { ProviderStatus, ProviderVerification } from "./provider-status.ts"

// "toString" is a property every object inherits, so it would get a function as its label if the
// lookup didn't keep to own keys.
test("the label of an unknown connector is its slug", () => {
  expect(["letterai", "google-calendar", "toString"].map(connectorProviderLabel)).toEqual([
    "Letter AI",
    "google-calendar",
    "toString",
  ])
})

/**
 * A status without contradictions. The tests below spread it and override single fields, so it has
 * to stay valid by itself.
 */
const status = {
  provider: "drive",
  connected: true,
  grantedScopes: [],
  needsReauth: false,
  requiresOrganizationApproval: false,
  organizationApprovalAvailable: false,
  readOnly: false,
  verifyOutcome: "healthy",
}

// The client's and the backend's status schemas are separate but both call themselves
// "ProviderStatus" in a refusal, hence the repeated name.
test.each([
  ["ProviderStatus", ProviderStatus],
  ["ProviderStatus", KnownProviderStatus],
  ["ProviderVerification", ProviderVerification],
])("a %s that contradicts itself is refused for its first contradiction", (name, schema) => {
  // Breaks the approval rule alone. Adding `needsReauth` breaks the rule about `connected` as
  // well, and then only that one is named, which pins the order of the checks.
  const unapprovable = { ...status, requiresOrganizationApproval: true }
  expect(accepts(schema, status)).toBe(true)
  expect(readAs(schema, { ...unapprovable, needsReauth: true })).toBe(
    `refused: ${name}: connected and needsReauth are mutually exclusive`,
  )
  expect(readAs(schema, unapprovable)).toBe(
    `refused: ${name}: requiresOrganizationApproval implies organizationApprovalAvailable`,
  )
})

// Both the provider and the missing capability are made up, so neither field may be limited to a
// closed list on the client.
test("the status of a connector that this client doesn't know is decoded", () => {
  expect(accepts(ProviderStatus, { ...status, provider: "new", missingCapabilities: ["sharing"] })).toBe(true)
})

// Neither "expired" nor "shared" is known here. They fall back to "none" and "unavailable" instead
// of failing the whole status.
test("a connector's status keeps its other fields when its approval has a state that is newer than the app", () => {
  const organizationCredential = { source: "shared", redirectUri: null }
  const newer = { ...status, orgApproval: { state: "expired" }, organizationCredential }
  expect(readAs(ProviderStatus, newer)).toMatchObject({
    connected: true,
    orgApproval: { state: "none" },
    organizationCredential: { source: "unavailable" },
  })
})

/**
 * 43 characters is the shortest PKCE text allowed, so the bad case below, one character shorter,
 * falls just under the limit.
 */
const codeChallenge = "c".repeat(43)
const rejection = (length: number) => ({
  _tag: "ConnectionRejected",
  reasonCode: "identity_conflict",
  userMessage: "m".repeat(length),
})

// Each row pairs an accepted value with a refused one. "a.example" fails for its dot, which would
// add a level to the host name, 501 characters exceed the message's limit by one, and "connected"
// is refused because it names no provider.
test.each([
  ["a challenge", ConnectInitiateInput, { codeChallenge }, { codeChallenge: codeChallenge.slice(1) }],
  [
    "an instance",
    ConnectInitiateInput,
    { codeChallenge, instance: "Acme-2" },
    { codeChallenge, instance: "a.example" },
  ],
  ["a rejection's message", ConnectionRejected, rejection(500), rejection(501)],
  ["a suggestion's outcome", ConnectorSuggestionOutcomeInput, { outcome: "closed" }, { outcome: "connected" }],
])("%s is checked", (_, schema, good, bad) => {
  expect([accepts(schema, good), accepts(schema, bad)]).toEqual([true, false])
})

const PRINTABLE = "must be the printable characters the provider showed — no spaces or line breaks."

// The rows also fix the order of the checks. The 513 letters "é" are refused for their length, and
// "hunter2\n" for its end, not for unprintable characters.
test.each([
  [{ clientId: " " }, "The Key must not start or end with a space."],
  [{ clientId: "" }, "Enter the Key from your connector application."],
  [{ clientId: "é".repeat(513) }, "That Key is too long (limit 512 characters)."],
  [{ clientId: "a b" }, `The Key ${PRINTABLE}`],
  [{ clientSecret: 7 }, "clientSecret must be a string"],
  [{ clientSecret: "hunter2\n" }, "The Secret must not start or end with a space."],
  [{ clientSecret: "s".repeat(1025) }, "That Secret is too long (limit 1024 characters)."],
  [{ clientSecret: "hunter 2" }, `The Secret ${PRINTABLE}`],
])("credentials are refused by their first failing check, without their value (%#)", (change, message) => {
  // `change` has a single key, so joining its keys gives the name of the field at which the
  // refusal must point.
  expect(readAs(OrganizationCredentialInput, { clientId: "key", clientSecret: "secret", ...change })).toBe(
    `refused: ${message}\n  at ["${Object.keys(change).join()}"]`,
  )
})

// The four expected fields are absent from the input, so they can only come from the schema's
// defaults.
test("a definition that gives only the required keys reads with the defaults", () => {
  const definition = readAs(ProviderConfig, {
    provider: "linear",
    authStyle: "self_registration",
    defaultScopes: [],
    mutatingToolsPermitted: true,
    serverUrlEnvKey: null,
    clientIdEnvKey: null,
    clientSecretEnvKey: null,
    clientCredentialsRequired: false,
    authorization: { _tag: "mcp_server_discovery" },
    toleratedResponseScopes: [],
    refreshCredentialRequest: "dedicated_scope",
    applicationGroup: null,
  })
  expect(definition).toMatchObject({
    documentTools: null,
    revocation: { _tag: "none" },
    tokenEndpointAuthMethod: "client_secret_post",
    hasOrganizationApprovalPath: false,
  })
})
