/*
 * Replays a short script of joins, leaves and spoken lines against a hand-set clock, then asks
 * whether the call's audience is complete. Each row gets a fresh audience, so that no row depends
 * on another.
 */
import { expect, test } from "vitest"
import { makeCallAudience } from "./call-audience.ts"

const LINE = { text: "Hello", speaker: null, timestamp: 0, isFinal: true, utteranceId: "u", spokenStartRelative: 0 }

/** Each event: the second at which it happens, who, and what. The SDK doesn't know "nobody". */
const isCompleteAt = (second: number, events: string): boolean => {
  let now = 0
  const audience = makeCallAudience(() => now * 1000)
  for (const event of events.split(", ")) {
    const [at, who = "", what] = event.split(" ")
    const participant = { sourceParticipantId: who, isHost: who === "host", label: null, email: null, platform: null }
    // Set before the event is noted, because a join reads the clock at that moment.
    now = Number(at)
    if (what === "join" || what === "leave") audience.noteParticipant({ ...participant, kind: what, observedAt: 0 })
    else audience.noteLine(who === "nobody" ? LINE : { ...LINE, sourceParticipantId: who })
  }
  now = second
  return audience.isComplete()
}

// The wait counts from the last new join: a guest who joins at 90 s settles at 120 s, since 120 -
// 90 = 30, while 119 s is one second short.
test.each([
  ["0 host join, 5 host speak", 300, false], // The user talks while waiting.
  ["0 guest join", 300, false],
  ["0 host join, 90 guest join", 119, false],
  ["0 host join, 90 guest join", 120, true],
  ["0 host join, 90 guest join, 95 guest leave", 300, false],
  ["0 host join, 90 guest join, 95 guest speak, 99 guest leave", 300, false],
  ["0 host join, 90 guest join, 119 guest join", 120, true], // A resumed recording reports the same people again.
  ["0 guest join, 5 guest speak", 30, true],
  ["5 nobody speak", 30, true],
])("after %s, the audience at %i s is complete: %s", (events, second, complete) => {
  expect(isCompleteAt(second, events)).toBe(complete)
})
