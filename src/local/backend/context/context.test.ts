/*
 * Tests the context of threads and workspaces through the client API: who may change it, what a
 * thread inherits, what the assistant quotes and how connector documents are refused. Each test
 * connects to a backend of its own through a fixture. Uploads are mostly put straight into the
 * store, while the changes under test go through API calls, whose refusals are compared by name.
 */
import { expect, test } from "vitest"
import type { ConnectorDocument } from "#web/api/context/connector-document.ts"
import { connectAssistant } from "../assistant/assistant.fixture.ts"
import { connectWithAllScopes } from "../connectors/connector-seed.ts"
import { listen, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

/**
 * Puts the fixture's thread into a new, empty workspace of the same owner, so that whatever a
 * listing shows was added by the test itself.
 */
const inWorkspace = async () => {
  const web = await connectAssistant()
  const { api, thread, world } = web
  const workspaceId = world.workspaces.add({ ownerId: MARA.id, name: "Lisbon" }).id
  thread.workspaceId = workspaceId
  // Adds an upload directly to the store and returns the fields that the calls take as payload or
  // params. Every call makes a new id, even for the same name and text.
  const uploaded = (filename: string, text = "The loading dock closes at six.", ownerId = MARA.id) => ({
    contentRecordId: world.context.uploads.add({ ownerId, filename, mimeType: "text/plain", text }).id,
    origin: { kind: "uploaded" } as const,
    filename,
  })
  const params = { threadId: thread.id, workspaceId }
  // Reduces each item to its filename and whether it is inherited, in the order of the answer: the
  // thread's own first, then the workspace's.
  const listed = async () =>
    (await run(api.context.listThreadContext({ params }))).map(({ filename, inherited }) => [filename, inherited])
  const offered = (provider: string, search = "") =>
    api.context.listConnectorDocuments({ query: { provider, search, ...params } })
  return { ...web, context: api.context, params, uploaded, listed, offered }
}

test("a thread lists its own and its workspace's documents, and changes only its own", async () => {
  const { context, listed, params, uploaded } = await inWorkspace()
  const events = await listen(context.subscribeContextEvents({}))
  const [shared, own] = [uploaded("shared.txt"), uploaded("own.txt")]
  await run(context.addWorkspaceContext({ params, payload: shared }))
  await run(context.addThreadContext({ params, payload: own }))
  expect(await listed()).toEqual([
    ["own.txt", false],
    ["shared.txt", true],
  ])
  // The event names the workspace and nothing of the item that changed.
  expect(await events(1)).toEqual([{ _tag: "context_changed", workspaceId: params.workspaceId }])

  // This upload has a new id but the name and text of the shared one, which `isSameDocument` takes
  // for the same document. So a thread can't add what it already inherits.
  const again = context.addThreadContext({ params, payload: uploaded("shared.txt") })
  expect(await refusalOf(again)).toBe("DuplicateContextDocument")
  expect(await refusalOf(context.removeThreadContext({ params: { ...params, ...shared } }))).toBe(
    "WorkspaceContextReadOnly",
  )

  // The moved document is no longer the thread's own but reaches it through the workspace, so its
  // flag turns from false to true below.
  await run(context.moveContextToWorkspace({ params: own, payload: params }))
  await run(context.removeWorkspaceContext({ params: { ...params, ...shared } }))
  expect(await listed()).toEqual([["own.txt", true]])
})

test("nobody reaches another user's context or uploads", async () => {
  const { api, clientOf, context, params, uploaded } = await inWorkspace()
  const theirs = uploaded("theirs.txt", "Private", IDRIS.id)
  const idris = clientOf(IDRIS.id)
  const text = { params: { id: theirs.contentRecordId } }
  expect(await refusalOf(context.addThreadContext({ params, payload: theirs }))).toBe("ContextItemNotFound")
  expect(await refusalOf(api.textResolution.getTextById(text))).toBe("NotFound")
  // The owner can read the text, so the refusal above comes from ownership and not from a missing
  // record.
  expect((await run(idris.textResolution.getTextById(text))).text).toBe("Private")
  expect(await refusalOf(idris.context.listThreadContext({ params }))).toBe("ThreadNotFound")
  expect(await refusalOf(idris.context.addWorkspaceContext({ params, payload: theirs }))).toBe("WorkspaceNotFound")
})

test("an answer quotes a workspace's document, until the document is deleted", async () => {
  const { api, ask, context, listed, params, uploaded } = await inWorkspace()
  const payload = uploaded("dock.txt")
  await run(context.addWorkspaceContext({ params, payload }))
  expect((await ask("When does the loading dock close?")).content).toContain("The loading dock closes at six.")
  // Deleting removes the upload but not the item that refers to it. `contextOf` then leaves out
  // the item, which empties both the listing and the assistant's context.
  await run(api.documentUpload.deleteDocument({ params: payload }))
  expect(await listed()).toEqual([])
  expect((await ask("When does the loading dock close?")).content).not.toContain("at six")
})

test("a seeded workspace's thread knows its document", async () => {
  const { ask, world } = await connectAssistant()
  // A seeded thread replaces the fixture's own here. The expected words stand in the renewal
  // playbook that `seedContext` adds.
  const threadId = world.threads.all.find(({ title }) => title === "Pellowby renewal terms")!.id
  expect((await ask("How long is the notice period?", { threadId })).content).toContain("sixty days")
})

// Each row holds a connector, a search, a question and words expected in the answer. A search has
// to match exactly one document, and `SECURITY` shows that letter case doesn't count.
test.for([
  ["drive", "price", "What does a full seat cost?", "1,200 a year"],
  ["onedrive", "SECURITY", "How long are backups kept?", "thirty days"],
  ["notion", "competitor", "Do their drivers need a separate app?", "need a separate app"],
] as const)("a document of %s is found, added once, and quoted", async ([provider, search, question, quote]) => {
  const { ask, context, offered, params, world } = await inWorkspace()
  connectWithAllScopes(world.connectors, MARA, provider)
  expect(await run(context.listDocumentTypeConnectors())).toContainEqual(expect.objectContaining({ provider }))
  const found = await run(offered(provider, search))
  expect(found).toHaveLength(1)
  const payload = found[0]!
  await run(context.addWorkspaceConnectorContext({ params, payload }))
  // A document that the thread already has through its workspace is no longer offered, and adding
  // it to the thread is refused as well.
  expect(await run(offered(provider, search))).toEqual([])
  expect(await refusalOf(context.addThreadConnectorContext({ params, payload }))).toBe("DuplicateContextDocument")
  expect((await ask(question)).content).toContain(quote)
})

test("a listing fails as its connection does", async () => {
  const { context, offered, world } = await inWorkspace()
  const connection = world.connectors.connectionOf(MARA, "drive")!
  // The connection is changed in place, so the next request meets the new state.
  connection.health = "unreachable"
  expect(await refusalOf(offered("drive"))).toBe("ConnectorListingUnavailable")
  connection.health = "revoked"
  expect(await refusalOf(offered("drive"))).toBe("ConnectorReauthRequired")
  expect(await run(context.listDocumentTypeConnectors())).toEqual([])
})

// Each row spoils one field. `constructor` is a name that plain objects inherit, so a careless
// lookup would find something under it. The last address starts like a genuine host but ends in
// another domain, so comparing only its beginning would accept it.
test.for<[Partial<ConnectorDocument>, string]>([
  [{ provider: "constructor" }, "UnknownConnectorProvider"],
  [{ provider: "gmail" }, "ConnectorNotDocumentType"],
  [{ sourceUrl: "https://docs.google.com.evil.example/" }, "ConnectorHostMismatch"],
])("a picked document with %j is refused", async ([change, refusal]) => {
  const { context, offered, params } = await inWorkspace()
  // `change` is spread last so that it overrides the field of a document that was really offered.
  const payload = { ...(await run(offered("drive")))[0]!, ...change }
  expect(await refusalOf(context.addThreadConnectorContext({ params, payload }))).toBe(refusal)
})
