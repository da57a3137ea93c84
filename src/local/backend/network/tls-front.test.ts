import { once } from "node:events"
import { connect } from "node:http2"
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
