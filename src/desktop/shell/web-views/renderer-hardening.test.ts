/*
 * Checks how the build's settings become a content security policy, a start-up verdict and
 * rewritten response headers. `resolve` starts from a valid packaged build, applies a test's
 * changes and returns the hardening along with the warnings it raised. The header tests feed that
 * result into `makeOnHeadersReceived`, so policy and header rules are tested on the same origins.
 */
import { expect, test } from "vitest"
import { normalizeAuthDomain } from "../auth0-settings.ts"
import { makeOnHeadersReceived } from "./header-rules.ts"
import {
  buildFatalAuthConfigMessage,
  type RendererHardeningInput,
  resolveRendererHardening,
} from "./renderer-hardening.ts"

/**
 * Without a domain of its own, the build falls back to all subdomains of the shared identity
 * domain.
 */
const NO_DOMAIN = { auth0Domain: normalizeAuthDomain("") }

const resolve = (changes: Partial<RendererHardeningInput> = {}) => {
  const warnings: Array<string> = []
  const input: RendererHardeningInput = {
    apiBaseUrl: "https://app.example:8443/api",
    auth0Domain: normalizeAuthDomain("id.example"),
    auth0DomainCoercionReason: null,
    auth0ClientId: "client",
    auth0Audience: "audience",
    fallbackOrigin: "https://local.example",
    isPackagedBuild: true,
    ...changes,
  }
  return { ...resolveRendererHardening(input, (message) => warnings.push(message)), warnings }
}

test("the policy allows the page's own inline script, its backend and its identity service", () => {
  // Only the second script gets a hash: the first has a `src` and the third is blank. Its
  // upper-case tag and its attribute must not keep it from being found.
  const indexHtml = `<script src="a.js">ignored</script><SCRIPT type="x">let a\n</SCRIPT><script>  </script>`
  const { fatalAuthConfigCondition, rendererCsp, warnings } = resolve({ indexHtml })
  expect(rendererCsp).toMatch(
    /^default-src 'self'; script-src 'self' 'sha256-rBvGuBlJwGMF4O9K7jfqrurIBVIlQgAGOzlfwuINe2A=' https:\/\/app.example:8443 /,
  )
  // The backend appears twice, since its https origin doesn't cover web sockets. The port is kept
  // in both.
  expect(rendererCsp).toMatch(
    /connect-src 'self' https:\/\/app.example:8443 https:\/\/id.example [^;]* wss:\/\/app.example:8443 /,
  )
  expect(rendererCsp).toMatch(/; object-src 'none'; base-uri 'self'; form-action 'self';$/)
  expect({ fatalAuthConfigCondition, warnings }).toEqual({ fatalAuthConfigCondition: null, warnings: [] })
})

// The browser hashes the text after the HTML parser has turned CRLF into LF, so a hash of the raw
// text would block the script.
test("a page with CRLF line ends gets the same script hash as with LF", () => {
  const policyOf = (lineEnd: string) => resolve({ indexHtml: `<script>let a${lineEnd}</script>` }).rendererCsp
  expect(policyOf("\r\n")).toBe(policyOf("\n"))
})

test("a development build with unusable settings warns, falls back and starts", () => {
  const hardening = resolve({
    ...NO_DOMAIN,
    isPackagedBuild: false,
    apiBaseUrl: "file:///x",
    auth0DomainCoercionReason: "why",
  })
  expect(hardening.rendererCsp).toContain("connect-src 'self' https://local.example https://*.auth0.com ")
  expect(hardening).toMatchObject({
    fatalAuthConfigCondition: null,
    rendererOriginConfig: { appHost: "local.example" },
    warnings: [expect.stringContaining("CSP pinned to the fallback origin"), expect.stringContaining("malformed")],
  })
})

// A blank audience counts as missing. A domain emptied because it was malformed is reported only
// as malformed, not also as missing, and gets no advice about local builds.
test.each([
  [
    { auth0ClientId: "", auth0Audience: " " },
    "This build has no compiled-in Auth0 client identifier, Auth0 audience, so it cannot log in to a deployed environment. Reinstall Orvo from an official release, or if you built it locally, configure app-secrets before packaging.",
  ],
  [
    { ...NO_DOMAIN, auth0DomainCoercionReason: "why" },
    "The compiled-in Auth0 domain is malformed (why). This build bypassed the app-secrets gate that every release channel must pass, so it cannot safely log in to a deployed environment. Reinstall Orvo from an official release.",
  ],
])("a packaged build with %j says why it can't start", (changes, message) => {
  expect(buildFatalAuthConfigMessage(resolve(changes).fatalAuthConfigCondition!)).toBe(message)
})

const GIVEN = { "access-control-allow-origin": ["*"], vary: ["origin"] }
/**
 * The given header must be replaced despite its different case; if both stayed, `toEqual` would
 * fail.
 */
const OPENED = { "Access-Control-Allow-Origin": ["orvo://desktop"], vary: ["origin"] }

// Hosts are compared without case or port: the backend is configured with port 8443, yet its URL
// without one matches. A service's domain matches only at a dot, so `notintercom.io` is left
// alone, and the backend's host must match in full. The shared identity domain is opened only
// while the build has no domain of its own.
test.each([
  ["orvo://desktop/", {}, { ...GIVEN, "Content-Security-Policy": [resolve().rendererCsp] }],
  ["https://APP.example/api/v1/x", {}, OPENED],
  ["https://id.example/oauth/token", {}, OPENED],
  ["https://js.intercomcdn.com/a.js", {}, OPENED],
  ["https://tenant.auth0.com/", NO_DOMAIN, OPENED],
  ["https://tenant.auth0.com/", {}, GIVEN],
  ["https://notintercom.io/", {}, GIVEN],
  ["https://app.example.evil.example/", {}, GIVEN],
  ["no address", NO_DOMAIN, GIVEN],
])("the headers of %s (%j)", (url, changes, expected) => {
  expect(makeOnHeadersReceived(resolve(changes))({ url, headers: GIVEN })).toEqual(expected)
})
