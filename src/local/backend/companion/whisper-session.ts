/*
 * Starts and ends the session that a call holds in `whisper`. Both functions put a new object
 * there instead of changing the old one, so a session that was returned earlier keeps the state it
 * had.
 */
import { randomUUID } from "node:crypto"
import type { StartWhisperSessionRequest, WhisperSessionWire } from "#web/api/assistance/whisper.ts"
import type { Call } from "../calls/call.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"

export const startWhisperSession = (
  world: World,
  call: Call,
  request: StartWhisperSessionRequest,
): WhisperSessionWire => {
  const { id: userId, organizationId } = world.people.byId.get(call.ownerId)!
  const at = isoTime(world.now())
  const times = { startedAt: at, endedAt: null, createdAt: at, updatedAt: at }
  // The request is spread first, so its fields can't replace the generated id, the owner, the
  // times or the status.
  return (call.whisper = { ...request, ...times, id: randomUUID(), userId, organizationId, status: "active" })
}

/** Only the first call has an effect. */
export const endWhisperSession = (world: World, call: Call): void => {
  const at = isoTime(world.now())
  if (call.whisper?.status === "active") call.whisper = { ...call.whisper, status: "ended", endedAt: at, updatedAt: at }
}
