import { writeSync } from "node:fs"
import { setTimeout as sleep } from "node:timers/promises"
import { Effect } from "effect"
import { makeRealFileSystem } from "../../platform/file-system.ts"
import { accessTokenOf } from "../session/tokens.fixture.ts"
import { makeDesktopStores } from "../storage/desktop-stores.ts"
import { makeApiClient } from "./api-client.ts"
import { makeDeliveryBuffer } from "./delivery-buffer.ts"
import { OUTBOX_OF_IDS } from "./outbox-of-ids.fixture.ts"

// A process with a real outbox on a real disk, for a test to kill. For the input "<user> <name>", it enqueues records
// with that name, and prints each once `enqueue` has returned. For the input "<user>", it delivers the remaining
// records and exits.

/** Limits the queue, which would take minutes to deliver if the test killed the process late. */
const MOST_RECORDS = 100

const [folder = "", baseUrl = ""] = process.argv.slice(2)
const order = await new Promise<Buffer>((resolve) => process.stdin.once("data", resolve))
const [user = "", name] = order.toString().split(" ")

const api = makeApiClient({
  baseUrl,
  appVersion: "1.0.0",
  hasSession: () => true,
  currentUserId: () => user,
  getToken: () => accessTokenOf(user),
  refreshToken: () => Effect.succeed(null),
  onForceUpgrade: () => {},
  onWedged: () => Effect.void,
  onServerUnreachableChanged: () => {},
})
const outbox = makeDeliveryBuffer({
  ...OUTBOX_OF_IDS,
  send: api.endDesktopSession,
  currentUserId: () => user,
  store: makeDesktopStores(makeRealFileSystem(), folder).sessionEndStore,
  runFork: Effect.runFork,
  log: console.error,
  baseRetryMs: 1,
  maxRetryMs: 4,
})

await Effect.runPromise(outbox.loadAndFlush)
if (name === undefined) {
  await Effect.runPromise(outbox.flush)
  process.exit(0)
}
for (let count = 0; count < MOST_RECORDS; count++) {
  const id = `${user}-${name}-${count}`
  outbox.enqueue(id)
  writeSync(1, `${id}\n`)
  await sleep(1)
}
