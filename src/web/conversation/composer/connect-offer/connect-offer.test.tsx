// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { afterEach, expect, test } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { setOnWindow } from "#testing/page.ts"
import { until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { markDataSourceCompleted } from "#web/connectors/data-sources/completion-marks.ts"
import {
  type DataSourceStatus,
  dataSourceStatusAtom,
  DISCONNECTED_DATA_SOURCE_STATUS,
} from "#web/connectors/data-sources/data-source-status.ts"
import { button, click, findAll, input, renderComposer, write } from "../composer.fixture.tsx"
import "./connect-offer-list.tsx"
import { findConnectOffers, type OfferContext } from "./connect-offer-rules.ts"
import { offerSuppression, savedDraft } from "./offer-storage.ts"

afterEach(() => sessionStorage.clear())

const LINK = "https://halvorn.atlassian.net/wiki/1"
const SLITE = "https://halvorn.slite.com/1"
const IN_THREAD = { connectOffers: { threadId: "thread" } }
const MINUTE = 60_000

const status = (fields: Partial<DataSourceStatus> = {}) => ({
  statusOf: () => ({
    ...DISCONNECTED_DATA_SOURCE_STATUS,
    documentType: true,
    requiresOrganizationApproval: false,
    ...fields,
  }),
})
const approval = (state: "requested" | "confirmed") =>
  status({ requiresOrganizationApproval: true, orgApproval: { state, requestedAt: null, approvedAt: null } })

test.each<[string, string, Partial<OfferContext>, ReadonlyArray<string>]>([
  [
    "one for each connector, in order",
    `(HTTPS://gamma.app) <${LINK}> https://b.atlassian.net`,
    {},
    ["gamma.app", "halvorn.atlassian.net"],
  ],
  ["none for other hosts", "https://example.com/atlassian.net https://notatlassian.net https://", {}, []],
  ["none when connected", LINK, status({ connected: true }), []],
  ["none when it reads no documents", LINK, status({ documentType: false }), []],
  ["none before the organisation's approval", LINK, approval("requested"), []],
  ["one after it", LINK, approval("confirmed"), ["halvorn.atlassian.net"]],
  ["none when suppressed", LINK, { isSuppressed: () => true }, []],
  ["none five minutes after the last", LINK, { shownAt: () => -5 * MINUTE }, []],
  ["one after eleven", LINK, { shownAt: () => -11 * MINUTE }, ["halvorn.atlassian.net"]],
])("offers: %s", (_, pasted, context, hosts) => {
  const offers = findConnectOffers(pasted, {
    ...status(),
    isSuppressed: () => false,
    shownAt: () => null,
    now: 0,
    ...context,
  })
  expect(offers.map(({ host }) => host)).toEqual(hosts)
})

const paste = (text: string) => {
  fireEvent.paste(input(), { clipboardData: { getData: () => text } })
  write(`${input().value} ${text}`.trim())
}
const questions = () => screen.queryAllByRole("group").map((card) => card.getAttribute("aria-label"))
const openPopups = () => setOnWindow("open", () => ({ closed: false, location: {}, close: () => {} }))

test("an answered offer isn't made again, and an emptied text ends the others", async () => {
  const events = recordAnalytics()
  await renderComposer(IN_THREAD)
  paste(`${LINK} ${SLITE} https://gamma.app/1`)
  await until(() => questions().length === 3)
  await click("No, don't connect Atlassian")
  await click("Don't ask me again about Slite")
  paste(`${LINK} ${SLITE}`)
  expect(questions()).toEqual(["Connect Gamma so Orvo can read this link?"])
  expect([offerSuppression("slite").read(), offerSuppression("atlassian").read()]).toEqual(["1", null])
  write(" ")
  expect(questions()).toEqual([])
  expect(events[0]).toEqual([
    "connector.connect_offer.presented",
    { connector: "atlassian", url_host: "atlassian.net" },
  ])
  expect(events.slice(3).map(([, properties]) => properties?.decision)).toEqual(["no", "dont_ask"])
})

test("a paste that was cleared before the statuses loaded is forgotten", async () => {
  const { controls } = await renderComposer(IN_THREAD)
  const answer = controls.hold({ path: /data-sources\/status/ })
  paste(LINK)
  write("")
  paste(SLITE)
  answer()
  await until(() => questions().length > 0)
  expect(questions()).toEqual(["Connect Slite so Orvo can read this link?"])
})

test("a connection that can't start is offered again; one that starts saves the text until it is edited", async () => {
  openPopups()
  const { controls } = await renderComposer(IN_THREAD)
  paste(LINK)
  await until(() => questions().length > 0)
  controls.addFault({ method: "POST", path: /data-sources\/atlassian/, refuse: { status: 503 } })
  await click("Yes, connect Atlassian")
  await until(toastText)
  expect(toastText()).toContain("Couldn't connect Atlassian")
  expect(savedDraft("thread", "atlassian").read()).toBeNull()

  fireEvent.click(button("Yes, connect Atlassian"))
  expect(savedDraft("thread", "atlassian").read()?.draft).toBe(LINK)
  write("Something else")
  expect(savedDraft("thread", "atlassian").read()).toBeNull()
  await until(() => Object.keys(sessionStorage).some((key) => /verifier/i.test(key)))
})

test.each([
  ["a completed connection, for the last time", "drive", 1, "Saved", false],
  ["a refused consent", "atlassian", 1, "Saved", true],
  ["fourteen minutes", "drive", 14, "Saved", false],
  ["sixteen minutes", "drive", 16, "", false],
])("the saved text on return after %s", async (_, provider, minutes, text, staysSaved) => {
  const backend = await connectToLocalBackend()
  savedDraft("thread", provider).write({ draft: "Saved", savedAt: Date.now() - minutes * MINUTE })
  markDataSourceCompleted("drive")
  const { registry } = await renderComposer(IN_THREAD, { backend })
  await findAll("status")
  await until(() => registry.get(dataSourceStatusAtom)._tag === "Success")
  await act(async () => {})
  expect([input().value, savedDraft("thread", provider).read() !== null]).toEqual([text, staysSaved])
})
