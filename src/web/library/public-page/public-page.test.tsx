// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { Effect } from "effect"
import { expect, onTestFinished, test, vi } from "vitest"
import type { NewArtifact } from "#local/backend/library/library-store.ts"
import { IDRIS, MARA } from "#local/backend/world.ts"
import { signInWith } from "#testing/auth-adapter.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { recordNavigations } from "#web/connectors/oauth/popup.fixture.ts"
import { press } from "../menus.fixture.ts"
import { pendingShareLink } from "./pending-share-link.ts"
import { ShareRedeemPage } from "./share-redeem-page.tsx"
import { ShareTokenPage } from "./share-token-page.tsx"
import { READING_SIGNAL_INTERVAL_MS } from "./use-reading-heartbeat.ts"

const FROM_CALL = { sourceType: "call" } as const

interface Visit {
  readonly artifact?: Partial<NewArtifact>
  readonly mode?: "invited" | "link" | "team"
  readonly signedIn?: boolean
}

const linkFor = async ({ artifact, mode = "link", signedIn = false }: Visit = {}) => {
  const backend = await connectToLocalBackend({ userId: IDRIS.id })
  if (!signedIn) signInWith("", { isAuthenticated: () => Effect.succeed(false) })
  const { library } = backend.world
  const notes = library.addArtifact({ ownerId: MARA.id, name: "Notes", text: "Agreed", ...artifact })
  library.share(notes, MARA, { mode })
  const { token } = library.links.of(notes)
  const routes = { "/share/$token": <ShareTokenPage token={token} /> }
  return { ...backend, notes, token, open: () => renderApp(null, { backend, routes, at: `/share/${token}` }) }
}

const controlNames = () => [...document.querySelectorAll("a, button")].map(({ textContent }) => textContent)
const FOOTER = ["Orvo", "Terms of service", "Privacy"]

test.for<[string, Visit, RegExp, Array<string>]>([
  ["a plain page", {}, /^Agreed$/, []],
  ["an invitation", { artifact: FROM_CALL }, /^Orvo prepared this file/, ["Orvo", "Sign in", "Try Orvo", ...FOOTER]],
  ["an invitation, signed in", { artifact: FROM_CALL, signedIn: true }, /^Agreed$/, ["Orvo", "Open Orvo", ...FOOTER]],
  ["a refusal", { mode: "team" }, /don't have access/, ["Sign in"]],
  ["a refusal, signed in", { mode: "invited", signedIn: true }, /don't have access/, []],
  [
    "a refused invitation",
    { artifact: FROM_CALL, mode: "team" },
    /^New to Orvo\?/,
    ["Orvo", "Sign in", "Try Orvo", ...FOOTER],
  ],
  [
    "a refused invitation, signed in",
    { artifact: FROM_CALL, mode: "invited", signedIn: true },
    /Ask whoever shared it/,
    ["Orvo", "Open Orvo", ...FOOTER],
  ],
])("the controls of %s", async ([, visit, text, names]) => {
  await (await linkFor(visit)).open()
  await screen.findByText(text)
  expect(controlNames()).toEqual(names)
})

test("a reader with access is sent on to the entry, after a failed attempt too, and the page's meta tags go", async () => {
  const { controls, notes, open } = await linkFor({ mode: "team", signedIn: true })
  controls.addFault({ path: /share\/open$/, refuse: { status: 429 } })
  const { address, history } = await open()
  const metas = () => [...document.head.querySelectorAll("meta")].map(({ content, name }) => `${name}: ${content}`)
  expect(metas()).toEqual(["robots: noindex", "referrer: no-referrer"])
  await press("Try again")
  await waitFor(() => expect(metas()).toEqual([]))
  expect([decodeURIComponent(address()), history.length]).toEqual([`/artifacts/artifact:${notes.id}?from=link`, 1])
})

test("HTML is never drawn raw, and a plain page sends no reading signal", async () => {
  const text = 'Offer <img src="x" onerror="alert(1)"><script>alert(1)</script> [go](javascript:alert(1))'
  const { controls, open } = await linkFor({ artifact: { format: "html", text } })
  const { container } = await open()
  await screen.findByText(/Offer/)
  expect(container.querySelector(".amp-block")!.querySelector("script, [onerror], [href^=javascript]")).toBeNull()
  expect(controls.requestsTo(/signal$/)).toEqual([])
})

test("a transcript that starts with blank lines is read as WebVTT", async () => {
  const text = "\n\nWEBVTT\n\n00:01.000 --> 00:04.000\nHello"
  await (await linkFor({ artifact: { kind: "transcript", text } })).open()
  await screen.findByText("Hello")
  expect(screen.queryByText(/WEBVTT/)).toBeNull()
})

test("a skill's fields are listed above its text", async () => {
  const text = "---\nname: call-prep\n---\n\nRead the summary."
  await (await linkFor({ artifact: { sourceType: "skill", text } })).open()
  expect((await screen.findByText("call-prep")).tagName).toBe("DD")
  screen.getByText("Read the summary.")
})

test("an invitation page signals under one marker and no token, also after a failure, until it is left", async () => {
  const { controls, open } = await linkFor({ artifact: FROM_CALL, signedIn: true })
  const signals = () => controls.requestsTo(/signal$/)
  controls.addFault({ path: /signal$/, refuse: { status: 500 } })
  const advance = stopClock()
  const { goTo } = await open()
  await until(() => signals().length === 1)
  // A poll waits out a request that is still running, so the second tick is certain to send.
  await advance(2 * READING_SIGNAL_INTERVAL_MS)
  await until(() => signals().length > 1)
  expect(new Set(signals().map(({ body }) => JSON.parse(body).marker))).toEqual(
    new Set([expect.stringMatching(/^[\w-]{22}$/)]),
  )
  expect(signals().map(({ headers }) => headers["authorization"])).not.toContainEqual(expect.anything())

  await goTo("/elsewhere")
  await advance(READING_SIGNAL_INTERVAL_MS)
  expect(vi.getTimerCount()).toBe(0)
})

test.each([
  ["an invitation", "link"],
  ["a refused invitation", "team"],
] as const)("on %s, a double click stores the link once, and a failure still leads to sign-up", async (_, mode) => {
  const warn = vi.spyOn(console, "warn").mockReturnValue()
  onTestFinished(() => warn.mockRestore())
  const { controls, open } = await linkFor({ artifact: FROM_CALL, mode })
  controls.addFault({ path: /pending-link$/, refuse: { status: 500 } })
  await open()
  const navigations = recordNavigations()
  const button = await screen.findByRole("button", { name: "Try Orvo" })
  fireEvent.click(button)
  fireEvent.click(button)
  // A page load: the marketing scripts of the next page must not see this one's URL after Back.
  await waitFor(() => expect(navigations).toEqual(["/signup?returnTo=%2Fshare&ref=share-page-signup-cta"]))
  expect(controls.requestsTo(/pending-link$/)).toHaveLength(1)
  expect(warn).toHaveBeenCalledWith("Pending link keep failed", { failure: "ResponseError", status: 500 })
})

test("a pending link stored after the visitor has left the share page doesn't navigate", async () => {
  const minting = Promise.withResolvers<void>()
  const mint = vi.spyOn(pendingShareLink, "mint").mockReturnValue(minting.promise)
  onTestFinished(() => mint.mockRestore())
  const { goTo } = await (await linkFor({ mode: "team" })).open()
  const navigations = recordNavigations()
  await press("Sign in")
  await goTo("/elsewhere")
  minting.resolve()
  await new Promise((resolve) => setImmediate(resolve))
  expect(navigations).toEqual([])
})

test("with nothing pending, the redeem page leads to Home", async () => {
  const { address } = await renderApp(null, { routes: { "/share": <ShareRedeemPage /> }, at: "/share" })
  await waitFor(() => expect(address()).toBe("/home"))
})
