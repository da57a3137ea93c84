import { expect, test } from "vitest"
import { makeCallAudience } from "./call-audience.ts"

type Step = readonly [second: number, who: string, does: "join" | "leave" | "speak"]

/** The names of hosts begin with "host". An empty name is one that the SDK doesn't know. */
const isCompleteAt = (second: number, steps: ReadonlyArray<Step>): boolean => {
  let now = 0
  const audience = makeCallAudience(() => now * 1000)
  for (const [at, who, does] of steps) {
    now = at
    if (does === "speak") {
      const line = {
        text: "Hello",
        speaker: null,
        timestamp: 0,
        isFinal: true,
        utteranceId: "u",
        spokenStartRelative: 0,
      }
      audience.noteLine({ ...line, ...(who && { sourceParticipantId: who }) })
    } else {
      const person = { sourceParticipantId: who, isHost: who.startsWith("host"), label: null, email: null }
      audience.noteParticipant({ ...person, kind: does, platform: null, observedAt: 0 })
    }
  }
  now = second
  return audience.isComplete()
}

test.each<[string, boolean, number, ReadonlyArray<Step>]>([
  [
    "the host talks while waiting",
    false,
    300,
    [
      [0, "host", "join"],
      [5, "host", "speak"],
    ],
  ],
  ["a guest waits for the host", false, 300, [[0, "guest", "join"]]],
  [
    "the other one came half a minute ago",
    true,
    120,
    [
      [0, "host", "join"],
      [90, "guest", "join"],
    ],
  ],
  [
    "the other one has just come",
    false,
    119,
    [
      [0, "host", "join"],
      [90, "guest", "join"],
    ],
  ],
  [
    "the other one has left again",
    false,
    300,
    [
      [0, "host", "join"],
      [90, "guest", "join"],
      [95, "guest", "leave"],
    ],
  ],
  [
    "a resumed recording reports the same people",
    true,
    120,
    [
      [0, "a", "join"],
      [90, "b", "join"],
      [119, "b", "join"],
    ],
  ],
  [
    "only a guest is known, who speaks",
    true,
    30,
    [
      [0, "guest", "join"],
      [5, "guest", "speak"],
    ],
  ],
  ["somebody unknown speaks", true, 30, [[5, "", "speak"]]],
])("%s: the audience is complete: %s", (_case, complete, second, steps) => {
  expect(isCompleteAt(second, steps)).toBe(complete)
})
