/*
 * Turns an ended call into a stored transcript and then, after a delay, a summary. The summary's
 * status goes from pending to ready or failed. The transcript has to be in the library before the
 * summary is written, because the closing message in the thread links to both.
 */
import type { Call } from "../calls/call.ts"
import { MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import { callEndedText, summaryText, transcriptText } from "./reading/call-texts.ts"
import { spokenLines } from "./reading/spoken-lines.ts"

const tellThread = (world: World, call: Call, content: string, artifactIds: ReadonlyArray<string>): void => {
  const thread = world.threads.all.find(({ id }) => id === call.threadId)
  if (thread) world.threads.addMessage(thread, { role: "assistant", content, artifactIds })
}

const writeSummary = (world: World, call: Call): void => {
  const { agendas, companion, library } = world
  // Returns before anything is metered, stored or posted, so a failed summary leaves only its
  // status.
  if (companion.switches.failsSummaries) {
    return companion.setSummary(call.id, { status: "failed", errorReason: "The assistant couldn't be reached." })
  }
  const lines = spokenLines(world, call)
  const agenda = agendas.ofThread(call.threadId)
  // Rounded to the nearest minute: 1.4 gives 1, and 0.3 gives 0, which the text words as less than
  // a minute.
  const minutes = Math.round(((call.endedAt ?? world.now()) - call.startedAt) / MINUTE_MS)
  // An agenda that names another call as its source is left out.
  const content = summaryText(lines, agenda?.sourceSessionId === call.id ? agenda : undefined, minutes)
  world.usage.record({
    userId: call.ownerId,
    operation: "meeting_companion_post_meeting",
    prompt: transcriptText(lines),
    reply: content,
  })

  const artifacts = [library.ofCall(call.id, "transcript"), library.addCallArtifact(call, "summary", content)]
  // Drops the transcript's id if the library has none.
  const artifactIds = artifacts.flatMap((artifact) => artifact?.id ?? [])
  tellThread(world, call, callEndedText(lines), artifactIds)
  companion.setSummary(call.id, { status: "ready", content })
}

export const beginSummary = (world: World, call: Call): void => {
  world.companion.setSummary(call.id, { status: "pending" })
  world.after(world.companion.switches.summaryMs, () => writeSummary(world, call))
}

/** Stores the transcript immediately, even if the summary fails later. A call in which nobody spoke gets neither. */
export const processEndedCall = (world: World, call: Call): void => {
  const lines = spokenLines(world, call)
  if (lines.length === 0) return
  world.library.addCallArtifact(call, "transcript", transcriptText(lines))
  beginSummary(world, call)
}
