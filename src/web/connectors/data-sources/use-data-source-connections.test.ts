// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react"
import { describe, expect, onTestFinished, test, vi } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { IDRIS, MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { freshAtoms } from "#testing/atoms.tsx"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installDesktop, setOnWindow } from "#testing/page.ts"
import { type AppOptions, renderAppHook } from "#testing/render-app.tsx"
import { OUTCOME_PENDING, OUTCOME_SUCCESS, outcomeFailure } from "#web/account/action-outcome.ts"
import { forgetUserStorage } from "#web/base/storage/persisted-atom.ts"
import { sameTabFallback } from "../oauth/oauth-window.ts"
import { claimDataSourceCompletion, markDataSourceCompleted } from "./completion-marks.ts"
import * as messages from "./connection-messages.ts"
import { DISCONNECTED_DATA_SOURCE_STATUS } from "./data-source-status.ts"
import { hasDataSourceState } from "./stored-flow.ts"
import { useDataSourceConnections } from "./use-data-source-connections.ts"
import { DATA_SOURCE_VERIFY_WINDOW_MS } from "./use-verification.ts"

const STATUS = "/api/v1/data-sources/status"

/**
 * Renders the hook against a local backend with a fake popup, and returns once the first status
 * read has ended, well or badly. The popup records where it was sent and whether it was closed.
 * Faults meant for that first read have to be added to a backend that is passed in.
 */
const setUp = async ({ verifyOnMount = false, ...options }: AppOptions & { verifyOnMount?: boolean } = {}) => {
  const popup = { closed: false, location: { href: "" }, close: () => void (popup.closed = true) }
  const open = vi.fn<() => typeof popup | null>(() => popup)
  setOnWindow("open", open)
  const app = await renderAppHook(() => useDataSourceConnections({ verifyOnMount }), options)
  // Looks up the current result at each call, because a rerender replaces it and a saved one would
  // go stale.
  const hook = () => app.result.current
  await expect.poll(() => hook().isInitialLoading).toBe(false)

  /** Starts a flow and allows it on the consent page. Answers what the callback page would be given. */
  const authorize = async (provider: string) => {
    // The return path differs from the settings fallback, so a test can tell which of the two it
    // got.
    await hook().connect(provider, null, { returnPath: "/threads/7?tab=sources" })
    // Only the path and query of the popup's address are kept; the decision is posted to the local
    // backend's own origin.
    const { pathname, search } = new URL(popup.location.href)
    const request = { method: "POST", body: new URLSearchParams({ decision: "approve" }), redirect: "manual" } as const
    // The redirect isn't followed, because its `location` header holds the code and state that the
    // test needs.
    const response = await fetch(app.backend.origin + pathname + search, request)
    const query = new URL(response.headers.get("location")!).searchParams
    return { provider, code: query.get("code")!, state: query.get("state")!, issuer: query.get("iss") }
  }
  const statusOf = (provider: string) => hook().statusByProvider(provider)
  return { ...app, hook, open, popup, authorize, statusOf }
}

/**
 * Names no method, so a test adds one where only that kind of request should fail.
 */
const refuse = (path: RegExp, status: number, body: unknown = {}): Fault => ({ path, refuse: { status, body } })

describe("connecting", () => {
  test("a flow through the consent page connects, is claimed once by each consumer, and can be undone", async () => {
    const { authorize, hook, statusOf } = await setUp()
    // The third claim repeats the first consumer, to show that a completion can be claimed once by
    // each consumer and not again.
    const claims = () => ["card:1", "composer", "card:1"].map((id) => claimDataSourceCompletion(id, "linear"))
    const returned = await authorize("linear")
    // Consent alone completes nothing: there is nothing to claim before the exchange.
    expect(claims()).toEqual([false, false, false])

    expect(await hook().completeConnection(returned)).toBe(OUTCOME_SUCCESS)
    await expect.poll(() => statusOf("linear").connected).toBe(true)
    // The first exchange has used up the flow, and a repeat of the same return counts as pending,
    // not as a failure.
    expect(await hook().completeConnection(returned)).toBe(OUTCOME_PENDING)
    // The first call reads the stored path and deletes it, so the second gets the connectors
    // settings.
    expect([hook().getReturnPath("linear"), hook().getReturnPath("linear")]).toEqual([
      "/threads/7?tab=sources",
      "/settings?tab=connectors",
    ])
    expect(claims()).toEqual([true, true, false])
    // Marks belong to one provider, so a completed `clay` gives nothing to claim for `linear`.
    markDataSourceCompleted("clay")
    expect(claims()).toEqual([false, false, false])
    // A new completion can be claimed afresh by consumers that claimed the earlier one.
    await hook().completeConnection(await authorize("linear"))
    expect(claims()).toEqual([true, true, false])

    expect(await hook().disconnect("linear")).toBe(OUTCOME_SUCCESS)
    await expect.poll(() => statusOf("linear").connected).toBe(false)
  })

  test("an exchange counts when only its answer was lost", async () => {
    const { authorize, controls, hook } = await setUp()
    const returned = await authorize("linear")
    // The backend does handle this request and only its answer is lost, so the connection exists
    // although the client saw an error.
    controls.addFault({ method: "POST", path: /complete/, drop: "answer" })
    expect(await hook().completeConnection(returned)).toBe(OUTCOME_SUCCESS)
  })

  test("what another device has disconnected can be disconnected; any other refusal is a failure", async () => {
    const { backend, controls, hook, statusOf } = await setUp()
    const { connectors } = backend.world
    // Done directly in the backend's world, so the hook isn't told and its own request comes too
    // late.
    connectors.disconnect(connectors.connectionOf(MARA, "gmail")!)
    expect(await hook().disconnect("gmail")).toBe(OUTCOME_SUCCESS)
    await expect.poll(() => statusOf("gmail").connected).toBe(false)

    controls.addFault({ method: "DELETE", ...refuse(/hubspot/, 500) })
    expect(await hook().disconnect("hubspot")).toEqual(outcomeFailure(messages.DISCONNECT_FAILED_MESSAGE))
    // Unlike the 500 above, a lost answer means that the connection is in fact gone, so this
    // counts as a success.
    controls.addFault({ method: "DELETE", path: /hubspot/, drop: "answer" })
    expect(await hook().disconnect("hubspot")).toBe(OUTCOME_SUCCESS)
  })

  test("the popup opens before the first wait, and an instance is sent only when there is one", async () => {
    const { controls, hook, open } = await setUp()
    // Deliberately not awaited. Browsers may block a popup that opens after an asynchronous wait,
    // so `open` must have been called by the time `connect` hands back its promise.
    const started = hook().connect("linear", "")
    expect(open).toHaveBeenCalledOnce()
    await started
    await hook().connect("glean", "halvorn")
    // The empty instance is left out of the first body, which is why it reads as undefined here
    // and not as an empty string.
    expect(controls.requestsTo(/initiate/).flatMap(({ body }) => (body ? JSON.parse(body).instance : []))).toEqual([
      undefined,
      "halvorn",
    ])
  })

  test("without a popup this tab goes to the consent page; the desktop app returns to its settings", async () => {
    const { hook, open } = await setUp()
    // Mocked so that the address can be checked without the test page navigating away.
    const assign = vi.spyOn(window.location, "assign").mockImplementation(() => {})
    onTestFinished(() => assign.mockRestore())
    // Null is what `window.open` gives when the browser blocks the popup.
    open.mockReturnValue(null)
    expect(await hook().connect("linear")).toBe(OUTCOME_SUCCESS)
    expect(assign).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^https:.+authorize/))
    // No return path was passed to `connect`, so the current page's path was stored.
    expect([sameTabFallback.read(), hook().getReturnPath("linear")]).toEqual(["1", location.pathname])

    installDesktop()
    await hook().connect("linear")
    expect(sessionStorage.getItem("data_source_return_path_linear")).toBe("/settings?tab=connectors")
  })

  const START_FAILED = messages.CONNECT_START_FAILED_MESSAGE
  // The first two starts are refused by the backend. The other three get a successful answer whose
  // address isn't an https URL, so there it is the client that has to refuse.
  test.each([
    ["missing credentials", "highspot", null, messages.ORG_CREDENTIAL_MISSING_MESSAGE],
    ["an unknown connector", "fax", null, START_FAILED],
    ["an http URL", "linear", "http://127.0.0.1/authorize", START_FAILED],
    ["a script URL", "linear", "javascript:alert(1)", START_FAILED],
    ["no URL", "linear", "authorize", START_FAILED],
  ])("a start with %s closes the popup and stores nothing", async (_, provider, authUrl, message) => {
    const { controls, hook, popup } = await setUp()
    if (authUrl) controls.addFault({ method: "POST", ...refuse(/initiate/, 200, { authUrl, state: "s" }) })
    expect(await hook().connect(provider)).toEqual(outcomeFailure(message))
    // The popup was opened before the answer came, so it has to be closed again, without having
    // been sent anywhere.
    expect([popup.closed, popup.location.href, hasDataSourceState(provider)]).toEqual([true, "", false])
  })

  test("storage that fills up midway leaves no half flow, and storage that is refused is named", async () => {
    const { hook, popup } = await setUp()
    // Stands behind the fake storage, so its size shows whether anything was left there.
    const held = new Map<string, string>()
    const storage = {
      getItem: (key: string) => held.get(key) ?? null,
      removeItem: (key: string) => held.delete(key),
      setItem: (key: string, value: string) => {
        // `storeFlow` writes the code verifier last, so the state and return path are already held
        // when this throws. The size of 0 below shows that they were taken out again.
        if (key.includes("verifier")) throw new Error("Quota exceeded")
        held.set(key, value)
      },
      clear: () => {},
    }
    setOnWindow("sessionStorage", storage)
    const failure = outcomeFailure(messages.CONNECT_STORAGE_FAILED_MESSAGE)
    expect([await hook().connect("linear"), popup.closed, held.size]).toEqual([failure, true, 0])

    // With no storage at all the flow can't even be read, and the failure must name the storage
    // instead of treating the flow as missing.
    setOnWindow("sessionStorage", null)
    expect(await hook().completeConnection({ provider: "linear", code: "c", state: "s", issuer: null })).toEqual(
      failure,
    )
  })

  test("a foreign state ends the flow on the callback page, but not when another tab's popup relayed it", async () => {
    const { authorize, controls, hook } = await setUp()
    const foreign = { ...(await authorize("linear")), state: "another" }
    // A relayed return may belong to a flow of another tab, so a mismatch is no failure here and
    // this tab's flow stays. The next call, without the flag, still finds that flow and ends it.
    expect(await hook().completeConnection(foreign, { isRelayed: true })).toBe(OUTCOME_PENDING)
    expect(await hook().completeConnection(foreign)).toEqual(outcomeFailure(messages.CONNECTION_UNVERIFIED_MESSAGE))
    // The failure just before discarded the flow, so the same return now has nothing to be
    // compared with.
    expect(await hook().completeConnection(foreign)).toBe(OUTCOME_PENDING)
    // A code whose state doesn't match is never sent to the backend.
    expect(controls.requestsTo(/complete/)).toEqual([])
  })

  test("a return that arrives twice at once is exchanged once", async () => {
    const { authorize, controls, hook } = await setUp()
    const returned = await authorize("linear")
    // Both calls start before either has an answer, so the second has to be turned away while the
    // first is still under way.
    const outcomes = await Promise.all([hook().completeConnection(returned), hook().completeConnection(returned)])
    expect([outcomes, controls.requestsTo(/complete/).length]).toEqual([[OUTCOME_SUCCESS, OUTCOME_PENDING], 1])
  })

  // Its `userMessage` is written for the user and is shown as it stands, and the flow ends. The
  // 502 below carries only a technical message, so a general text is shown instead and the flow is
  // kept.
  const rejection = { _tag: "ConnectionRejected", reasonCode: "identity_conflict", userMessage: "Idris has that one." }
  test.each([
    [409, rejection, rejection.userMessage, false],
    [502, { _tag: "ConnectionFailed", message: "Timeout" }, messages.CONNECT_FINISH_FAILED_MESSAGE, true],
  ])("an exchange refused with %i shows its text", async (status, body, message, keepsFlow) => {
    const { authorize, controls, hook } = await setUp()
    controls.addFault({ method: "POST", ...refuse(/complete/, status, body) })
    expect(await hook().completeConnection(await authorize("linear"))).toEqual(outcomeFailure(message))
    expect(hasDataSourceState("linear")).toBe(keepsFlow)
  })

  test("a flow and its completion marks end with the user's session", async () => {
    const { authorize } = await setUp()
    // Leaves an unfinished flow in storage, next to the completion mark set below.
    await authorize("linear")
    markDataSourceCompleted("clay")
    forgetUserStorage()
    // Checks the whole storage and not just known keys, so a value that isn't tied to the user
    // would fail the test.
    expect(Object.keys(sessionStorage)).toEqual([])
  })
})

describe("statuses", () => {
  test("they are unconfirmed after a failed read, which keeps the last good ones", async () => {
    // Connected before `setUp`, so that the fault is in place for the very first status read.
    const backend = await connectToLocalBackend()
    const failNextRead = () => backend.controls.addFault({ method: "GET", path: STATUS, refuse: { status: 500 } })
    failNextRead()
    const { hook, statusOf } = await setUp({ backend })
    // There is no earlier answer to fall back on, so the strict placeholder is returned and the
    // flag says not to rely on it.
    expect([hook().statusUnconfirmed, statusOf("gmail")]).toEqual([true, DISCONNECTED_DATA_SOURCE_STATUS])

    act(hook().refresh)
    await expect.poll(() => hook().statusUnconfirmed).toBe(false)
    expect(statusOf("drive")).toMatchObject({ connected: true, missingCapabilities: ["editing"], orgApproval: null })
    expect(statusOf("teams").orgApproval).toMatchObject({ state: "requested", approvedAt: null })

    // This time a good answer came before, so `gmail` stays connected while the flag reports that
    // the latest read failed.
    failNextRead()
    act(hook().refresh)
    await expect.poll(() => hook().statusUnconfirmed).toBe(true)
    expect(statusOf("gmail").connected).toBe(true)
  })

  test("a verification ends with fresh statuses, and each changed connection loses its outcome", async () => {
    const backend = await connectToLocalBackend()
    // Sets up two different results: the verification reports a revoked connection as
    // `needs_reauth` and an unreachable one as `transient_error`.
    backend.world.connectors.connectionOf(MARA, "gmail")!.health = "revoked"
    backend.world.connectors.connectionOf(MARA, "hubspot")!.health = "unreachable"
    const { authorize, hook, statusOf } = await setUp({ backend, verifyOnMount: true })
    await expect.poll(() => hook().isVerifying).toBe(false)
    expect(statusOf("gmail")).toMatchObject({ needsReauth: true, verifyOutcome: "needs_reauth" })

    await hook().completeConnection(await authorize("gmail"))
    await expect.poll(() => statusOf("gmail")).toMatchObject({ connected: true, verifyOutcome: null })
    // Connecting `gmail` again clears only its own outcome. The one for `hubspot` stays until that
    // connection changes too.
    expect(statusOf("hubspot").verifyOutcome).toBe("transient_error")
    await hook().disconnect("hubspot")
    await expect.poll(() => ["gmail", "hubspot"].map((id) => statusOf(id).verifyOutcome)).toEqual([null, null])
  })

  test("a verification is requested once when StrictMode repeats its effect", async () => {
    const { controls } = await connectToLocalBackend()
    // In development StrictMode runs a mount effect twice, so a request without a guard would be
    // counted twice below. Fresh atoms keep this test apart from state left by others.
    const options = { wrapper: freshAtoms(), reactStrictMode: true }
    const { result } = renderHook(() => useDataSourceConnections({ verifyOnMount: true }), options)
    await expect.poll(() => result.current.isVerifying).toBe(false)
    expect(result.current.statusByProvider("gmail").verifyOutcome).toBe("healthy")
    expect(controls.requestsTo(/reconcile/)).toHaveLength(1)
  })

  test("a verification that hangs stops showing after its window, until its answer comes", async () => {
    const backend = await connectToLocalBackend()
    // Keeps the verification unanswered until `answer()` is called.
    const answer = backend.controls.hold({ method: "POST", path: /reconcile/ })
    // Faked before the hook renders, so that a timer set on mount is under the test's control too.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
    onTestFinished(() => void vi.useRealTimers())
    const { result } = await renderAppHook(() => useDataSourceConnections({ verifyOnMount: true }), { backend })
    // Stops one millisecond short of the window, and the next step adds that millisecond, so the
    // two checks fix the exact end.
    act(() => void vi.advanceTimersByTime(DATA_SOURCE_VERIFY_WINDOW_MS - 1))
    expect(result.current.isVerifying).toBe(true)
    act(() => void vi.advanceTimersByTime(1))
    expect(result.current.isVerifying).toBe(false)

    // Holding the status read as well keeps the hook in the stage between the late answer and the
    // fresh statuses, which would otherwise pass too quickly to check.
    const statuses = backend.controls.hold({ method: "GET", path: STATUS })
    answer()
    // The late answer turns the flag on again, because the verification isn't over until the
    // statuses have been read anew.
    await expect.poll(() => result.current.isVerifying).toBe(true)
    statuses()
    await expect.poll(() => result.current.isVerifying).toBe(false)
  })
})

describe("the organisation's part", () => {
  test("an approval link is passed on only when it is https, and a request shows in the status", async () => {
    const { controls, hook, statusOf } = await setUp()
    const failure = { url: null, error: messages.APPROVAL_LINK_FAILED_MESSAGE }
    expect((await hook().getApprovalLink("outlook")).url).toMatch(/^https:/)
    expect(await hook().getApprovalLink("linear")).toEqual(failure)
    // The request itself succeeds here, so the failure comes from the check of the address.
    controls.addFault({ method: "GET", ...refuse(/approval-link/, 200, { approvalLink: "javascript:alert(1)" }) })
    expect(await hook().getApprovalLink("outlook")).toEqual(failure)

    expect(await hook().markApprovalRequested("outlook")).toBe(OUTCOME_SUCCESS)
    // Polled, because the state comes from a status read that the write sets off, not from the
    // write's own answer.
    await expect.poll(() => statusOf("outlook").orgApproval?.state).toBe("requested")
    expect(await hook().markApprovalRequested("linear")).toEqual(
      outcomeFailure(messages.APPROVAL_REQUEST_FAILED_MESSAGE),
    )
  })

  test("an admin saves and clears credentials", async () => {
    // The default user can't do this: the table below shows that user refused with
    // `InsufficientRole`.
    const { hook, statusOf } = await setUp({ userId: IDRIS.id })
    const credential = () => statusOf("nooks").organizationCredential
    expect(await hook().setOrganizationCredential("nooks", "key", "secret")).toBe(OUTCOME_SUCCESS)
    await expect.poll(credential).toMatchObject({ source: "organization", setByMe: true, clearedAt: null })
    expect(await hook().clearOrganizationCredential("nooks")).toBe(OUTCOME_SUCCESS)
    // Clearing doesn't restore a blank status: the source is `missing`, but `clearedByMe` still
    // tells who removed the credentials.
    await expect.poll(credential).toMatchObject({ source: "missing", setByMe: false, clearedByMe: true })
  })

  // The first two inputs contain a space and are refused before anything is sent, while the
  // backend refuses the other two. The user's text and the tracked reason follow the tag in both
  // cases.
  test.each([
    ["nooks", "key ", "secret", "HttpApiDecodeError", "no spaces or line breaks"],
    ["nooks", "key", "two words", "HttpApiDecodeError", "no spaces or line breaks"],
    ["nooks", "key", "secret", "InsufficientRole", "Unable to save"],
    ["linear", "key", "secret", "OrganizationCredentialUnsupported", "does not use"],
  ])("saving %s credentials %j and %j fails with %s, which is tracked", async (provider, key, secret, reason, text) => {
    const events = recordAnalytics()
    const { hook } = await setUp()
    const outcome = await hook().setOrganizationCredential(provider, key, secret)
    // Matches only part of the text, enough to tell the messages apart without fixing their full
    // wording.
    expect(outcome).toEqual(outcomeFailure(expect.stringContaining(text)))
    // Comparing the whole list also proves that a failure is tracked once and that neither
    // credential is part of the event.
    expect(events).toEqual([["datasource.organization_credential.failed", { provider, action: "save", reason }]])
  })
})
