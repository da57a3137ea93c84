import { expect, test } from "vitest"
import type { ChatDeliveryDestination } from "#web/api/chat/chat-delivery.ts"
import { beginCall } from "../companion/companion.fixture.ts"
import { MINUTE_MS } from "../time.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"
import { deliverToChat } from "./chat-delivery.ts"
import { DIRECT_MESSAGE } from "./chat-store.ts"

const params = { provider: "slack" } as const
const text = { title: "", body: "Pilot starts on Monday.", appUrl: null }

const setUp = async () => {
  const web = await connectWeb()
  const mara = web.api.chat
  const decide = (link: string, decision: string) => {
    const { pathname, search } = new URL(link)
    const request = { method: "POST", body: new URLSearchParams({ decision }), redirect: "manual" } as const
    return fetch(web.origin + pathname + search, request)
  }
  const authorize = async () => {
    const { authUrl, state } = await run(mara.initiateWorkspaceInstall({ params, payload: { returnPath: "/home" } }))
    const returned = new URL((await decide(authUrl, "approve")).headers.get("location")!)
    return { params, payload: { state, code: returned.searchParams.get("code")! } }
  }
  const invite = (channelIdOrName: string) => mara.inviteBotToChatChannel({ params, payload: { channelIdOrName } })
  const joinSales = async () => {
    web.world.chat.setBotInstalled(MARA.organizationId, true)
    return { type: "channel", channelId: (await run(invite("#sales"))).channelId } as const
  }
  const send = (destination: ChatDeliveryDestination, idempotencyKey: string | null = null, client = mara) =>
    client.sendUserInitiatedChatMessage({ params, payload: { ...text, destination, idempotencyKey } })
  const status = (client = mara) => run(client.getChatConnectionStatus({ params }))
  return { ...web, mara, idris: web.clientOf(IDRIS.id).chat, decide, authorize, invite, joinSales, send, status }
}

test("an install is completed once, by the user who began it, and applies to the whole organisation", async () => {
  const { authorize, idris, mara, status } = await setUp()
  const completion = await authorize()
  expect(await refusalOf(idris.completeChatOAuth(completion))).toBe("ChatInvalidOAuthState")
  expect(await run(mara.completeChatOAuth(completion))).toEqual({ redirectTo: "/home" })
  expect(await refusalOf(mara.completeChatOAuth(completion))).toBe("ChatInvalidOAuthState")
  expect(await status(idris)).toMatchObject({ workspaceInstalled: true, userConnected: false })

  const uninstall = (platformWorkspaceId: string) =>
    mara.uninstallWorkspace({ params: { ...params, platformWorkspaceId } })
  expect(await refusalOf(uninstall("T-of-another-team"))).toBe("ChatWorkspaceNotInstalled")
  await run(uninstall((await status()).platformWorkspaceId!))
  const available = (await status()).capabilities.filter((each) => each.available).map((each) => each.capability)
  expect(available).toEqual(["search", "dm_delivery"])
})

test("an install fails with a wrong code, an expired state or a return path on another host", async () => {
  const { advance, authorize, mara, status } = await setUp()
  const [guessed, late] = [await authorize(), await authorize()]
  guessed.payload.code = "guessed"
  expect(await refusalOf(mara.completeChatOAuth(guessed))).toBe("ChatInvalidOAuthState")
  advance(11 * MINUTE_MS)
  expect(await refusalOf(mara.completeChatOAuth(late))).toBe("ChatInvalidOAuthState")
  const payload = { returnPath: "//elsewhere.test" }
  expect(await refusalOf(mara.initiateWorkspaceInstall({ params, payload }))).toBe("InvalidReturnPath")
  expect((await status()).workspaceInstalled).toBe(false)
})

test("a shared link installs the bot when an admin allows it, and only once", async () => {
  const { decide, mara, status } = await setUp()
  const { url } = await run(mara.generateWorkspaceShareLink({ params, payload: { returnPath: "/home" } }))
  await decide(url, "deny")
  expect((await status()).workspaceInstalled).toBe(false)
  await decide(url, "approve")
  expect((await status()).workspaceInstalled).toBe(true)
  expect((await decide(url, "approve")).status).toBe(400)
})

test("a message needs the user's connection, a channel also the bot, and an idempotency key works once", async () => {
  const { idris, invite, joinSales, mara, send, world } = await setUp()
  expect(await refusalOf(send(DIRECT_MESSAGE, null, idris))).toBe("ChatUserNotConnected")
  expect(await refusalOf(send({ type: "channel", channelId: "C1" }))).toBe("ChatWorkspaceNotInstalled")
  const sales = await joinSales()
  expect(await refusalOf(invite("sales-leadership"))).toBe("InviteFailed")
  expect(await run(mara.listChatChannels({ params, query: {} }))).toMatchObject([{ channelName: "sales" }])
  const [general] = await run(mara.listChatChannels({ params, query: { includeNonMember: true } }))
  expect(await refusalOf(send({ type: "channel", channelId: general!.channelId }))).toBe("InvalidDestination")

  const before = world.chat.posted.length
  expect(await run(send(sales, "key"))).toEqual(await run(send(sales, "key")))
  await Promise.all([run(send(sales)), run(send(sales))])
  expect(world.chat.posted).toHaveLength(before + 3)
})

test("deliveries follow the settings, which can be saved even if the bot has left one of the channels", async () => {
  const { idris, joinSales, mara, world } = await setUp()
  expect(await refusalOf(idris.getChatDeliverySettings({ params }))).toBe("ChatUserNotConnected")
  const sales = await joinSales()
  const settings = { ...(await run(mara.getChatDeliverySettings({ params }))), prepDestination: sales }
  const save = (change: object) => mara.updateChatDeliverySettings({ params, payload: { ...settings, ...change } })
  await run(save({ remindersEnabled: false }))
  expect(deliverToChat(world, MARA, { ...text, category: "prep" })?.channelId).toBe(sales.channelId)
  expect(deliverToChat(world, MARA, { ...text, category: "reminder" })).toBeNull()

  world.chat.setBotInstalled(MARA.organizationId, false)
  expect(await run(save({ prepEnabled: false }))).toMatchObject({ prepEnabled: false })
  expect(await refusalOf(save({ remindersDestination: sales }))).toBe("InvalidDestination")
})

test("a call's summary is delivered when it is ready, but not a practice call's", async () => {
  const { world } = await setUp()
  for (const kind of ["practice", "meeting"] as const) {
    const { call } = beginCall(world, { kind })
    world.companion.setSummary(call.id, { status: "pending" })
    world.companion.setSummary(call.id, { status: "ready", content: `Summary of the ${kind}` })
  }
  const summaries = world.chat.posted.filter(({ category }) => category === "call_summary")
  expect(summaries).toMatchObject([{ userId: MARA.id, title: "Pilot review", body: "Summary of the meeting" }])
})
