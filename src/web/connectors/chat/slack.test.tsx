// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { describe, expect, test } from "vitest"
import { IDRIS, MARA, type World } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderApp } from "#testing/render-app.tsx"
import { toastText } from "#testing/toasts.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { installClipboard, installPopup } from "../oauth/popup.fixture.ts"
import { ChatWorkspaceInstallCard } from "./install/chat-workspace-install-card.tsx"
import { ChatSendAction } from "./send/chat-send-action.tsx"

const withBot = (world: World) => {
  world.chat.setBotInstalled(MARA.organizationId, true)
  world.chat.workspaceOf(MARA.organizationId).channels[0]!.botIsMember = true
}

const open = async (view: React.ReactNode, prepare?: (world: World) => void, userId: string = MARA.id) => {
  const popup = installPopup()
  const backend = await connectToLocalBackend({ userId })
  prepare?.(backend.world)
  const sent = (method: string, path: RegExp) =>
    backend.controls.requestsTo(path).filter((request) => request.method === method)
  return { ...(await renderApp(view, { backend })), popup, sent }
}

const press = async (name: string) => fireEvent.click(await screen.findByRole("button", { name }))

describe("the workspace card", () => {
  const card = <ChatWorkspaceInstallCard />
  const state = () => screen.queryByTestId("chat-provider-card")?.dataset["state"]
  const toggle = async (label: string) =>
    fireEvent.click(await screen.findByRole("switch", { name: `${label} delivery` }))

  test("offers nothing without the user's own connection, also when the bot is installed", async () => {
    await open(card, withBot, IDRIS.id)
    await expect.poll(state).toBe("disconnected")
    expect(screen.queryAllByRole("button")).toEqual([])
  })

  test("doesn't claim a connection after a failed read", async () => {
    const { controls } = await open(card, withBot)
    await expect.poll(state).toBe("connected")
    controls.addFault({ method: "GET", path: /chat\/status/, refuse: { status: 500 } })
    invalidateKeys(["chat-connection-status"])
    await press("Retry")
    await expect.poll(state).toBe("connected")
  })

  test("follows a colleague who has uninstalled the bot first", async () => {
    const { world } = await open(card, withBot)
    await press("Uninstall")
    world.chat.setBotInstalled(MARA.organizationId, false)
    await press("Uninstall from Workspace")
    await screen.findByText("Orvo isn't installed in your Slack Workspace.")
    await expect.poll(state).toBe("step1")
  })

  test("notices on the user's return that an admin has installed the bot", async () => {
    installClipboard(true)
    const { world } = await open(card)
    await press("Install the Orvo Slackbot")
    await press("Share install link")
    await expect.poll(state).toBe("pending")
    withBot(world)
    fireEvent.focus(window)
    await expect.poll(state).toBe("connected")
    // The link has been used, so nobody waits for it once the bot is gone.
    world.chat.setBotInstalled(MARA.organizationId, false)
    fireEvent.focus(window)
    await expect.poll(state).toBe("step1")
  })

  test("lists a channel on the user's return from adding the bot to it in Slack", async () => {
    const { world } = await open(card, withBot)
    await press("Delivery configuration")
    const [, added] = world.chat.workspaceOf(MARA.organizationId).channels
    added!.botIsMember = true
    fireEvent.focus(window)
    fireEvent.keyDown(await screen.findByRole("button", { name: "prep destination: DM" }), { key: "Enter" })
    await expect.poll(() => screen.queryByRole("menuitemradio", { name: `#${added!.channelName}` })).not.toBeNull()
  })

  test("refuses a consent page that isn't https", async () => {
    const { controls, popup } = await open(card)
    const body = { authUrl: "http://slack.test/?state=s", state: "s" }
    controls.addFault({ method: "POST", path: /workspace\/initiate/, refuse: { status: 200, body } })
    await press("Install the Orvo Slackbot")
    await press("Install now")
    await screen.findByText("Unable to start the connection. Please try again.")
    expect([popup.closed, popup.location.href]).toEqual([true, ""])
  })

  test("passes on no install link that isn't https", async () => {
    const { controls } = await open(card)
    controls.addFault({ path: /share-link/, refuse: { status: 200, body: { url: "http://slack.test/install" } } })
    await press("Install the Orvo Slackbot")
    await press("Share install link")
    await screen.findByText("Failed to generate share link")
    expect(sessionStorage.getItem("chat_share_link_pending:slack")).toBeNull()
  })

  test("shows an install link that couldn't be copied, and drops the wait without a request", async () => {
    installClipboard(false)
    recordConsole("warn")
    const { sent } = await open(card)
    await press("Install the Orvo Slackbot")
    await press("Share install link")
    await screen.findByText(/^https:.*\/chat\/install\?state=/)
    expect([state(), sessionStorage.getItem("chat_share_link_pending:slack")]).toEqual(["pending", "1"])
    await press("Uninstall")
    await press("Uninstall from Workspace")
    await expect.poll(state).toBe("step1")
    expect(sent("DELETE", /chat/)).toEqual([])
  })

  test("saves delivery settings in click order, and a failure takes back only its own change", async () => {
    const { controls, world } = await open(card)
    await press("Delivery configuration")
    const path = /delivery-settings/
    controls.addFault({ method: "PUT", path, delayMs: 100 })
    controls.addFault({ method: "PUT", path })
    controls.addFault({
      method: "PUT",
      path,
      refuse: { status: 400, body: { _tag: "InvalidDestination", message: "Gone." } },
    })
    for (const label of ["Call summaries", "Prep", "Reminders"]) await toggle(label)
    await screen.findByText("Gone.")
    const shown = () => screen.getAllByRole("switch").map((each) => each.getAttribute("aria-checked"))
    await expect.poll(shown).toEqual(["false", "false", "true", "true"])
    expect(world.chat.settingsOf(MARA.id)).toMatchObject({ callSummariesEnabled: false, prepEnabled: false })
  })

  test("saves a delivery setting that is switched back while its first change is being saved", async () => {
    const { controls, world } = await open(card)
    await press("Delivery configuration")
    await screen.findByRole("switch", { name: "Prep delivery", checked: true })
    const answer = controls.hold({ method: "PUT", path: /delivery-settings/ })
    await toggle("Prep")
    await toggle("Prep")
    answer()
    const saves = () => controls.requestsTo(/delivery-settings/).filter(({ method }) => method === "PUT")
    await expect.poll(() => saves().length).toBe(2)
    await expect.poll(() => screen.queryByText("Saving…")).toBeNull()
    expect(world.chat.settingsOf(MARA.id).prepEnabled).toBe(true)
  })

  test("saves delivery settings over those that another tab has saved", async () => {
    const { world } = await open(card)
    await press("Delivery configuration")
    await screen.findByRole("switch", { name: "Prep delivery", checked: true })
    world.chat.saveSettings(MARA.id, { ...world.chat.settingsOf(MARA.id), prepEnabled: false })
    await toggle("Call summaries") // The click that brings this tab forward.
    await expect
      .poll(() => world.chat.settingsOf(MARA.id))
      .toMatchObject({ callSummariesEnabled: false, prepEnabled: false })
    await screen.findByRole("switch", { name: "Prep delivery", checked: false })
  })
})

describe("sending", () => {
  const action = (body: string) => (
    <ChatSendAction provider="slack" category="user_initiated" title="" body={body} appUrl={null} />
  )

  test("has no button for a user who has turned it off", async () => {
    const both = (
      <>
        {action("Off")}
        <ChatSendAction provider="slack" category="prep" title="" body="On" appUrl={null} />
      </>
    )
    await open(both, ({ chat }) =>
      chat.saveSettings(MARA.id, { ...chat.settingsOf(MARA.id), userInitiatedSendsEnabled: false }),
    )
    expect(await screen.findAllByRole("button", { name: "Send to Slack" })).toHaveLength(1)
  })

  test("without the bot offers the direct message and the way to the settings", async () => {
    const { address } = await open(action("Hello"))
    await press("Send to Slack")
    await press("Connect in Settings")
    await expect.poll(address).toBe("/settings?tab=connectors")
  })

  test("offers the channels once the bot has been installed elsewhere", async () => {
    const { world } = await open(action("Hello"))
    await screen.findByRole("button", { name: "Send to Slack" })
    withBot(world)
    await press("Send to Slack")
    await screen.findByText("Invite Orvo to a channel")
    expect(screen.queryByText("Connect in Settings")).toBeNull()
  })

  test("counts the bot as invited when only the answer was lost", async () => {
    const { controls } = await open(action("Hello"), withBot)
    await press("Send to Slack")
    await press("Invite Orvo to a channel")
    await press("sales")
    controls.addFault({ method: "POST", path: /invite/, drop: "answer" })
    await press("Invite Orvo")
    await screen.findByText("Workspace channels")
    expect(screen.queryByRole("alert")).toBeNull()
  })

  test("sends the text of the click, with one idempotency key for each destination", async () => {
    const events = recordAnalytics()
    const { controls, rerender, sent, world } = await open(action("First draft"), withBot)
    await press("Send to Slack")
    rerender(action("Changed meanwhile"))
    controls.addFault({ method: "POST", path: /chat\/send/, times: 2, refuse: { status: 500 } })
    for (let attempt = 0; attempt < 2; attempt++) {
      await press("Send")
      await screen.findByText("Send failed")
    }

    await press("Invite Orvo to a channel")
    await screen.findByText("Already added")
    await press("sales-leadership")
    await press("Invite Orvo")
    await screen.findByText(/is private/)
    await press("sales")
    await press("Invite Orvo")
    await screen.findByText("Workspace channels")
    await press("sales")
    await press("Send")
    await expect.poll(toastText).toContain("Sent to #sales")

    const [first, retry, other] = sent("POST", /chat\/send/).map(({ body }) => JSON.parse(body).idempotencyKey)
    expect([retry === first, other === first]).toEqual([true, false])
    expect(world.chat.posted.at(-1)).toMatchObject({ body: "First draft", idempotencyKey: other })
    expect(events.map(([name]) => name)).toContain("chat.destination_picker_invite_bot")
  })
})
