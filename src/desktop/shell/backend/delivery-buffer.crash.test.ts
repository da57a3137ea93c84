import { spawn } from "node:child_process"
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { Effect, Random } from "effect"
import { expect, onTestFinished, test } from "vitest"
import { tokenSubject } from "../session/token-subject.ts"
import { makeScratchFolder } from "../storage/scratch-folder.fixture.ts"

const USERS = ["mara", "idris"]
const KILLS = 6
const LONGEST_LIFE_MS = 120
const seed = process.env["ORVO_TEST_SEED"] ?? String(Date.now())

/** A backend that records which user ended which session, and rejects every nth request (`refusesEvery`). */
const startBackend = async () => {
  const state = { refusesEvery: 4, requests: 0, ended: [] as Array<{ id: string; by: string | null }> }
  const server = createServer(({ headers, url = "" }, response) => {
    if (++state.requests % state.refusesEvery === 0) return void response.writeHead(503).end()
    state.ended.push({ id: url.split("/").at(-2)!, by: tokenSubject(headers.authorization) })
    response.end("{}")
  }).listen(0, "127.0.0.1")
  onTestFinished(() => void server.close())
  await once(server, "listening")
  return { state, origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
}

/** The process is started early and waits for its input, so that the test doesn't wait for one start after another. */
const prepareProcess = (folder: string, origin: string) => {
  const script = join(import.meta.dirname, "outbox-process.fixture.ts")
  const child = spawn(process.execPath, [script, folder, origin], { stdio: ["pipe", "pipe", "inherit"] })
  onTestFinished(() => void child.kill("SIGKILL"))
  let printed = ""
  child.stdout.on("data", (text) => (printed += text))
  const ended = once(child, "close").then(() => printed.split("\n").slice(0, -1))
  return { child, ended }
}

test(`killed at random moments, an outbox loses no record and sends none as another user (ORVO_TEST_SEED=${seed})`, async () => {
  const folder = makeScratchFolder()
  const { origin, state } = await startBackend()
  const life = Effect.all({ user: Random.choice(USERS), ms: Random.nextBetween(0, LONGEST_LIFE_MS) })
  const lives = Effect.runSync(Random.withSeed(Effect.replicateEffect(life, KILLS), seed))
  const processes = Array.from({ length: KILLS + USERS.length }, () => prepareProcess(folder, origin))
  const accepted: Array<string> = []

  for (const [launch, { ms, user }] of lives.entries()) {
    // Whenever the kills happen, the last one leaves records that exist only on disk.
    if (launch === KILLS - 1) state.refusesEvery = 1
    const { child, ended } = processes.shift()!
    child.stdin.write(`${user} ${launch}`)
    await once(child.stdout, "data")
    await sleep(ms)
    child.kill("SIGKILL")
    accepted.push(...(await ended))
  }
  const missing = () => accepted.filter((id) => !state.ended.some((ending) => ending.id === id))
  expect(missing()).not.toEqual([])

  state.refusesEvery = Infinity
  for (const user of USERS) {
    const { child, ended } = processes.shift()!
    child.stdin.write(user)
    await ended
  }

  expect(missing()).toEqual([])
  expect(state.ended.filter(({ by, id }) => !id.startsWith(`${by}-`))).toEqual([])
}, 180_000)
