/*
 * Tests the connectors through the web API, from the consent page to tool policies. Each test
 * calls `setUp` for its own backend and gets helpers for the OAuth round trip: `initiate` starts
 * it, `decide` answers the consent page, `authorize` combines them into a completion, and
 * `connect` also submits that completion. Some tests change the world directly to simulate what
 * happens at a provider, and others use Idris as a second member who is an admin.
 */
import { createHash } from "node:crypto"
import { Redacted } from "effect"
import { expect, test } from "vitest"
import { MINUTE_MS } from "../time.ts"
import { connectWeb, listen, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

/**
 * PKCE requires at least 43 characters, so this is the shortest verifier that it allows.
 */
const codeVerifier = "v".repeat(43)
/**
 * Only this hash is sent at the start. The verifier follows at completion, which proves that both
 * requests come from the same client.
 */
const codeChallenge = createHash("sha256").update(codeVerifier).digest("base64url")

const setUp = async () => {
  const web = await connectWeb()
  const mara = web.api.dataSources
  /** Submits a decision on a consent page, and returns the URL of the redirect. */
  const decide = async (link: string, decision: string) => {
    // Only the path and query are used, because the link may name a host such as connect.orvo.test
    // that the test can't reach. The request goes to the local test server instead.
    const { pathname, search } = new URL(link)
    const request = { method: "POST", body: new URLSearchParams({ decision }), redirect: "manual" } as const
    // Redirects aren't followed, so the Location header stays readable.
    return new URL((await fetch(web.origin + pathname + search, request)).headers.get("location")!)
  }
  const initiate = (provider: string, more: { origin?: string; instance?: string } = {}) =>
    mara.initiateDataSourceConnection({ params: { provider }, payload: { codeChallenge, ...more } })
  const authorize = async (provider: string, decision = "approve") => {
    const { authUrl, state } = await run(initiate(provider))
    const query = (await decide(authUrl, decision)).searchParams
    // A denied consent returns no code. The placeholder still makes a complete payload, so that a
    // test can submit it and see it refused.
    const payload = { state, codeVerifier, code: query.get("code") ?? "none", issuer: query.get("iss") }
    return { params: { provider }, payload, error: query.get("error") }
  }
  const connect = async (provider: string, decision?: string) =>
    run(mara.completeDataSourceConnection(await authorize(provider, decision)))
  // The status is read anew on each call, and another member's client can be passed to see the
  // same connector from their side.
  const statusOf = async (slug: string, client = mara) =>
    (await run(client.getDataSourceStatus({}))).providers.find(({ provider }) => provider === slug)!
  return { ...web, mara, idris: web.clientOf(IDRIS.id).dataSources, decide, initiate, authorize, connect, statusOf }
}

test("a connection belongs only to its user, its code works once, and it can be removed", async () => {
  const { authorize, idris, mara, statusOf } = await setUp()
  const completion = await authorize("linear")
  // Idris fails with Mara's completion, and his attempt must not use it up: the next line redeems
  // the same completion for her.
  expect(await refusalOf(idris.completeDataSourceConnection(completion))).toBe("ConnectionFailed")
  expect(await run(mara.completeDataSourceConnection(completion))).toEqual({ grantedScopes: ["read", "write"] })
  expect(await refusalOf(mara.completeDataSourceConnection(completion))).toBe("ConnectionFailed")
  expect([(await statusOf("linear")).connected, (await statusOf("linear", idris)).connected]).toEqual([true, false])

  // The completion is passed only for its `params`, which name the provider.
  await run(mara.disconnectDataSource(completion))
  expect((await statusOf("linear")).connected).toBe(false)
  expect(await refusalOf(mara.disconnectDataSource(completion))).toBe("NotConnected")
})

test.each([
  ["a wrong verifier", { payload: { codeVerifier: "w".repeat(43) } }],
  ["a wrong code", { payload: { code: "guessed" } }],
  ["an unknown state", { payload: { state: "guessed" } }],
  ["another issuer", { payload: { issuer: "https://elsewhere.example" } }],
  ["another connector", { provider: "clay" }],
  ["a denied consent", { decision: "deny" }],
  ["an expired state", { minutes: 10 }],
])("a completion with %s connects nothing", async (_, fault: Record<string, unknown>) => {
  // Each case sets only what it spoils, and the defaults leave the rest valid. The cast to `never`
  // lets the untyped fields fit wherever they are used below.
  const { decision, minutes = 0, payload, provider = "linear" } = fault as Record<string, never>
  const { advance, authorize, mara, statusOf } = await setUp()
  const completion = await authorize("linear", decision)
  // Cases without `minutes` advance by zero. The expiry case moves exactly ten minutes, so a state
  // must be invalid at that limit already, not just after it.
  advance(minutes * MINUTE_MS)
  // The case's fields overwrite those of a valid completion. "A wrong code", for example, still
  // sends the true state, verifier and issuer, so the refusal can only come from the code.
  const sent = { params: { provider }, payload: Object.assign(completion.payload, payload) }
  expect(await refusalOf(mara.completeDataSourceConnection(sent))).toBe("ConnectionFailed")
  expect((await statusOf(provider)).connected).toBe(false)
})

test.each([
  ["orvo://desktop", "connect.orvo.test", "https://app.orvo.test"],
  ["http://127.0.0.1:4800", "127.0.0.1", "http://127.0.0.1:4800"],
  ["http://localhost:5900", "127.0.0.1", "http://localhost:5900"],
  ["https://elsewhere.example", "connect.orvo.test", "https://app.orvo.test"],
])("a flow from %s asks for consent at https://%s and returns to %s", async (origin, hostname, returnOrigin) => {
  const { decide, initiate } = await setUp()
  const { authUrl, state } = await run(initiate("linear", { origin }))
  expect(new URL(authUrl)).toMatchObject({ protocol: "https:", hostname })
  expect(Buffer.from(state.split(":")[1]!, "base64url").toString()).toBe(origin)
  const back = await decide(authUrl, "approve")
  expect(back.origin + back.pathname).toBe(`${returnOrigin}/auth/data-sources/linear/callback`)
})

test("a flow doesn't start for an unknown connector, a missing instance or missing credentials", async () => {
  const { initiate } = await setUp()
  // In the order of the expected errors: an unknown provider, an instance left out, an instance
  // that isn't offered, and credentials that no admin has added.
  const refused = [initiate("fax"), initiate("glean"), initiate("document360", { instance: "uk" }), initiate("nooks")]
  expect(await Promise.all(refused.map(refusalOf))).toEqual([
    "UnknownProvider",
    "ConnectionFailed",
    "ConnectionFailed",
    "OrganizationCredentialMissing",
  ])
  // The same connector starts with "eu", so "uk" was refused above for its value alone.
  await run(initiate("document360", { instance: "eu" }))
})

test("editing needs its own scopes, and reconciling detects revoked access and outages", async () => {
  const { connect, mara, statusOf, world } = await setUp()
  // This decision grants access without the optional editing scopes. The full approval further
  // down renews the same connection and replaces its scopes.
  await connect("drive", "approve-basic")
  expect((await statusOf("drive")).missingCapabilities).toEqual(["editing"])
  await connect("drive")
  expect((await statusOf("drive")).missingCapabilities).toEqual([])

  // Changes the state at the provider without telling the backend, so the status still says
  // connected until the reconciliation below.
  world.connectors.connectionOf(MARA, "gmail")!.health = "revoked"
  world.connectors.connectionOf(MARA, "hubspot")!.health = "unreachable"
  expect((await statusOf("gmail")).connected).toBe(true)
  const { providers } = await run(mara.reconcileDataSourceStatus({}))
  // An outage is reported as transient, while revoked access needs a new authorisation. The match
  // is partial because the answer lists other providers too.
  expect(Object.fromEntries(providers.map((each) => [each.provider, each.verifyOutcome]))).toMatchObject({
    drive: "healthy",
    gmail: "needs_reauth",
    hubspot: "transient_error",
    linear: "not_connected",
  })
  // A later plain status read shows the result, so the reconciliation must have stored it.
  expect(await statusOf("gmail")).toMatchObject({ connected: false, needsReauth: true })
})

test("a connector that needs approval can't be connected until an administrator consents", async () => {
  const { api, authorize, connect, decide, idris, mara, statusOf } = await setUp()
  const params = { provider: "onedrive" }
  // Read as Idris although Mara makes the request, which shows that the approval belongs to the
  // organisation and not to one member.
  const approval = async () => (await statusOf("onedrive", idris)).orgApproval?.state
  const report = api.dataSourcesPublic.recordOrgApprovalOutcome
  const answer = async (link: string, decision: string) => {
    const { admin_consent: adminConsent, state } = Object.fromEntries((await decide(link, decision)).searchParams)
    // A redirect without `admin_consent` is reported without that field, rather than with an
    // undefined value.
    await run(report({ payload: { state: state!, ...(adminConsent && { adminConsent }) } }))
    return approval()
  }

  // The member approves here, yet the provider refuses, because no administrator has consented
  // yet.
  expect((await authorize("onedrive")).error).toBe("access_denied")
  await run(mara.markOrgApprovalRequested({ params }))
  expect(await approval()).toBe("requested")
  const { approvalLink } = await run(mara.getDataSourceApprovalLink({ params }))
  expect(await answer(approvalLink, "deny")).toBe("declined")
  // The same link can be answered again after a refusal. The approval is only "reported" until a
  // member's connection confirms it.
  expect(await answer(approvalLink, "approve")).toBe("reported")
  await connect("onedrive")
  // A refusal after the confirmation changes nothing, because `recordApproval` ignores everything
  // once the state is "confirmed".
  expect(await answer(approvalLink, "deny")).toBe("confirmed")

  expect(await refusalOf(report({ payload: { state: "orgapproval-v1.guessed" } }))).toBe("OrgApprovalRequestRejected")
  expect(await refusalOf(mara.getDataSourceApprovalLink({ params: { provider: "gong" } }))).toBe(
    "OrgApprovalUnavailable",
  )
})

test("only an admin can change credentials, nobody can read them, and a change makes members reconnect", async () => {
  const { connect, idris, mara, statusOf } = await setUp()
  const change = { params: { provider: "highspot" }, payload: { clientId: "id", clientSecret: Redacted.make("hush") } }
  expect(await refusalOf(mara.setOrganizationCredential(change))).toBe("InsufficientRole")
  await run(idris.setOrganizationCredential(change))
  // Connects after the credentials are set. Changing them marks existing connections for
  // reauthorisation, so the later `needsReauth` must come from the clearing alone.
  await connect("highspot")
  expect((await statusOf("highspot")).organizationCredential).toMatchObject({
    source: "organization",
    setByMe: false,
    canManage: false,
  })
  // Takes the raw response instead of the decoded value, since decoding could drop or mask a
  // leaked secret. Even the admin who set the secret must not get it back.
  const response = await run(idris.getDataSourceStatus({ responseMode: "response-only" }))
  expect(await run(response.text)).not.toContain("hush")

  await run(idris.clearOrganizationCredential(change))
  expect((await statusOf("highspot")).needsReauth).toBe(true)
  expect((await statusOf("highspot", idris)).organizationCredential).toMatchObject({
    source: "missing",
    clearedByMe: true,
  })
})

test("a policy change is published and applied; a tool whose group has changed must be allowed again", async () => {
  const { mara } = await setUp()
  const params = { provider: "hubspot" }
  const effective = async () =>
    (await run(mara.getDataSourceEffectivePolicies({ params }))).tools.map((tool) => tool.effectivePolicy)
  // Listening starts before the policies change, so both events are heard.
  const heard = await listen(mara.subscribeDataSourceEvents({}))

  const { tools } = await run(mara.getDataSourceTools({ params }))
  expect(tools.filter(({ escalated }) => escalated)).toMatchObject([{ name: "create_note", policy: "always_allow" }])
  // The seed stored `create_note` as "always_allow" when it was "read_only". It is now a "write"
  // tool, so it needs approval despite that choice. The two read-only tools and `update_record`
  // have their defaults, and `delete_record` was turned off by the seed.
  expect(await effective()).toEqual(["always_allow", "always_allow", "needs_approval", "needs_approval", "off"])
  // Choosing the same policy again stores the present group with it, which ends the escalation.
  // The third result below changes to "always_allow".
  await run(mara.setToolPolicy({ params: { ...params, toolName: "create_note" }, payload: { policy: "always_allow" } }))
  await run(mara.setSectionPolicy({ params: { ...params, section: "read_only" }, payload: { policy: "off" } }))
  expect(await effective()).toEqual(["off", "off", "always_allow", "needs_approval", "off"])
  expect(await heard(2)).toMatchObject([{ _tag: "tool_policy_changed" }, { userId: MARA.id }])
  // The seed leaves Notion in need of reauthorisation, and its tools are refused as if it weren't
  // connected.
  expect(await refusalOf(mara.getDataSourceTools({ params: { provider: "notion" } }))).toBe("NotConnected")
})
