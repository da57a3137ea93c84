import { createHash } from "node:crypto"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { type LocalBackend, startBackend } from "./server.ts"
import { MARA } from "./world.ts"

let backend: LocalBackend
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend.stop())

const ask = (path: string, init: RequestInit = {}) =>
  fetch(backend.origin + path, {
    redirect: "manual",
    ...init,
    headers: { authorization: `Bearer ${backend.tokenOf(MARA.id)}`, ...init.headers },
  })

const readText = async (stream: ReadableStreamDefaultReader<Uint8Array>) =>
  new TextDecoder().decode((await stream.read()).value)

test("the flag stream sends data often enough for its client, which closes it after 30 silent seconds", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  onTestFinished(() => void vi.useRealTimers())
  const stream = (await ask("/flags/stream")).body!.getReader()
  expect(await readText(stream)).toBe(":\n\n")
  await vi.advanceTimersByTimeAsync(29_000)
  expect(await readText(stream)).toBe(":\n\n")
  await stream.cancel()
})

test("a write is visible in the next read and on the user's event stream", async () => {
  const stream = (await ask("/api/v1/threads/user-events")).body!.getReader()
  const { recents } = (await (await ask("/api/v1/threads/nav")).json()) as { recents: Array<{ id: string }> }
  const { id } = recents[0]!
  expect((await ask(`/api/v1/threads/${id}/pin`, { method: "PUT" })).status).toBe(204)
  expect(await readText(stream)).toBe('data: {"type":"event","data":{"type":"pins_changed"}}\n\n')
  const { pinned } = (await (await ask("/api/v1/threads/nav")).json()) as { pinned: Array<{ id: string }> }
  expect(pinned.map((thread) => thread.id)).toContain(id)
  await stream.cancel()
})

test("tests can make requests fail, and can read the requests that were received", async () => {
  const path = "/api/v1/auth/me"
  backend.controls.addFault({ path, refuse: { status: 426, body: { minimumVersion: "9.0.0" } } })
  backend.controls.addFault({ path, drop: true })
  expect((await ask(path, { headers: { "x-client-version": "1.2.3" } })).status).toBe(426)
  await expect(ask(path)).rejects.toThrow("fetch failed")
  expect((await ask(path)).status).toBe(200)
  const requests = backend.controls.requestsTo(path)
  expect(requests.map(({ headers }) => headers["x-client-version"])).toEqual(["1.2.3", undefined, undefined])
})

test("the identity service signs in with PKCE, accepts refresh tokens once, and refuses everything else", async () => {
  const verifier = "a-verifier-that-nobody-guesses-0123456789abcdef"
  const redirectUri = "https://app.orvo.test/auth/desktop/callback"
  const query = new URLSearchParams({
    redirect_uri: redirectUri,
    state: "s1",
    code_challenge: createHash("sha256").update(verifier).digest("base64url"),
  })
  const approve = async () => {
    const response = await ask(`/authorize?${query}`, { method: "POST", body: new URLSearchParams({ user: MARA.id }) })
    const target = new URL(response.headers.get("location")!)
    expect(target.searchParams.get("state")).toBe("s1")
    return target.searchParams.get("code")!
  }
  const requestToken = async (values: Record<string, string>) => {
    const response = await ask("/oauth/token", { method: "POST", body: new URLSearchParams(values) })
    return (await response.json()) as { access_token?: string; refresh_token?: string; error?: string }
  }
  const grant = { grant_type: "authorization_code", redirect_uri: redirectUri }

  expect(await requestToken({ ...grant, code: await approve(), code_verifier: "another" })).toEqual({
    error: "invalid_grant",
  })
  const tokens = await requestToken({ ...grant, code: await approve(), code_verifier: verifier })
  const me = await ask("/api/v1/auth/me", { headers: { authorization: `Bearer ${tokens.access_token}` } })
  expect(await me.json()).toMatchObject({ email: "mara@halvorn.example" })

  const refresh = { grant_type: "refresh_token", refresh_token: tokens.refresh_token! }
  expect(await requestToken(refresh)).toHaveProperty("access_token")
  expect(await requestToken(refresh)).toEqual({ error: "invalid_grant" })
  const forged = { authorization: `Bearer ${tokens.refresh_token}` }
  expect((await ask("/api/v1/auth/me", { headers: forged })).status).toBe(401)
})

test.each([
  ["http://127.0.0.1:4800/login", 200],
  ["http://localhost:5900/login", 200],
  ["http://localhost.evil.example/", 400],
  ["http://127.0.0.1.evil.example/", 400],
  ["http://localhost:4800@evil.example/", 400],
  ["https://localhost:4800/", 400],
  ["/login", 400],
])("the identity service answers a sign-in that returns to %s with %i", async (redirectUri, status) => {
  const query = new URLSearchParams({ redirect_uri: redirectUri })
  expect((await ask(`/authorize?${query}`)).status).toBe(status)
})

test("a dictation ticket opens one WebSocket, which sends a transcript and closes cleanly", async () => {
  const { ticket } = (await (await ask("/api/v1/dictation/session", { method: "POST" })).json()) as { ticket: string }
  const address = `${backend.origin.replace("http", "ws")}/api/v1/dictation/stream/${ticket}`
  const dictate = () =>
    new Promise<{ readonly heard: Array<string>; readonly code: number }>((resolve) => {
      const heard: Array<string> = []
      const socket = new WebSocket(address)
      socket.onopen = () => {
        for (let slice = 0; slice < 6; slice++) socket.send(new Uint8Array(8))
        socket.send(JSON.stringify({ type: "finish" }))
      }
      socket.onmessage = ({ data }) => void heard.push(String(data))
      socket.onclose = ({ code }) => resolve({ heard, code })
    })
  const { code, heard } = await dictate()
  expect(code).toBe(1000)
  expect(heard.at(-1)).toBe('{"type":"transcript","isFinal":true,"text":"Send Ada"}')
  expect(await dictate()).toEqual({ heard: [], code: 1006 })
})
