import { once } from "node:events"
import { connect } from "node:http2"
import { request } from "node:https"
import { expect, onTestFinished, test } from "vitest"
import { startBackend } from "../server.ts"
import { MARA } from "../world.ts"

test("an event stream is served over HTTP/2, and fails if the connection breaks", async () => {
  const backend = await startBackend()
  onTestFinished(backend.stop)
  const session = connect(`https://${backend.tlsAddress}`, { rejectUnauthorized: false })
  onTestFinished(() => session.destroy())
  const authorization = `Bearer ${backend.tokenOf(MARA.id)}`
  const stream = session.request({ ":path": "/api/v1/threads/user-events", authorization })

  const [headers] = await once(stream, "response")
  expect(headers).toMatchObject({ ":status": 200, "content-type": "text/event-stream" })
  backend.cutConnections()
  await expect(stream.toArray()).rejects.toThrow("NGHTTP2_INTERNAL_ERROR")
})

// The server's own shutdown waits 20 seconds for a connection that is still open.
test("an open WebSocket doesn't delay the end of the backend", { timeout: 10_000 }, async () => {
  const backend = await startBackend()
  const headers = { authorization: `Bearer ${backend.tokenOf(MARA.id)}` }
  const session = await fetch(`${backend.origin}/api/v1/dictation/session`, { method: "POST", headers })
  const { ticket } = (await session.json()) as { ticket: string }
  const upgrade = request(`https://${backend.tlsAddress}/api/v1/dictation/stream/${ticket}`, {
    rejectUnauthorized: false,
    headers: {
      connection: "Upgrade",
      upgrade: "websocket",
      "sec-websocket-version": "13",
      "sec-websocket-key": "AAAAAAAAAAAAAAAAAAAAAA==",
    },
  })
  const [{ statusCode }, socket] = await once(upgrade.end(), "upgrade")
  expect(statusCode).toBe(101)
  socket.on("error", () => {})
  await backend.stop()
})
