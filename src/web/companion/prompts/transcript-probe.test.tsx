// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { connectToScript, frames } from "#testing/scripted-server.ts"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import { TRANSCRIPT_EMPTY_GRACE_MS, TranscriptProbe } from "./transcript-probe.ts"
import { useTranscriptPresence } from "./use-transcript-presence.ts"

const Presence = () => {
  const { markHasTranscript, presence, setKnownEmpty } = useTranscriptPresence("s")
  return (
    <>
      {presence}
      <TranscriptProbe sessionId="s" onHasTranscript={markHasTranscript} onKnownEmpty={setKnownEmpty} />
    </>
  )
}

const line = (type: string) => {
  const speaker = { organizationId: "o", botSessionId: "s", participantId: "Ada", participantName: "Ada" }
  return frames({ type: "transcript", data: { ...speaker, timestamp: "1", utteranceId: "u", text: "Hello", type } })
}

test("a transcript counts as empty only while its open stream is silent, and as present from its first finished line", async () => {
  const { requests } = await connectToScript(({ response }) => response.flushHeaders())
  const [advance, timeouts] = [stopClock(), recordTimeouts()]
  const { container } = await renderPage(<Presence />)
  const waitOutGrace = async (openings: number) => {
    await until(() => timeouts.filter((ms) => ms === TRANSCRIPT_EMPTY_GRACE_MS).length === openings)
    expect(container.textContent).toBe("unknown")
    await advance(TRANSCRIPT_EMPTY_GRACE_MS)
    expect(container.textContent).toBe("empty")
  }
  await waitOutGrace(1)

  requests[0]!.response.end()
  await until(() => container.textContent === "unknown")
  await advance(1000)
  await waitOutGrace(2)

  const { response } = requests[1]!
  response.write(line("partial"))
  await until(() => container.textContent === "unknown")
  response.write(line("complete"))
  await until(() => container.textContent === "hasTranscript" && response.closed)
})
