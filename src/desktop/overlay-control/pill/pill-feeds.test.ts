import { expect, it } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import type { Schedule } from "../../common/timers.ts"
import { makePillLevelPublisher } from "./pill-level-publisher.ts"
import { makePillSpeakerPublisher } from "./pill-speaker-publisher.ts"
import { makeSpeakerFloor } from "./speaker-floor.ts"

/** Plays a script such as "0:a 10:b" into a feed and writes what comes out, and when, in the same way. */
const play = async (
  script: string,
  makeFeed: (send: (value: unknown) => void, scheduleTimeout: Schedule) => (step: string) => void,
): Promise<string> => {
  const { advance, now, scheduleTimeout } = makeTestRuntime(0)
  const sent: Array<string> = []
  const feed = makeFeed((value) => sent.push(`${now()}:${value}`), scheduleTimeout)
  for (const [at, step] of script.split(" ").map((entry) => entry.split(":"))) {
    await advance(Number(at) - now())
    feed(step!)
  }
  await advance(5000)
  return sent.join(" ")
}

it.each([
  ["only the newest of a burst, then silence", "0:0.5 10:0.6 20:0.7", "0:0.5 33:0.7 633:0"],
  ["no repeat, and no silence within a steady stream", "0:0.5 500:0.5 1000:0.5", "0:0.5 1600:0"],
  ["a reported silence once", "0:0.5 100:0", "0:0.5 100:0"],
  ["a level right after the silence a little later", "0:0.5 610:0.2", "0:0.5 600:0 633:0.2 1233:0"],
  ["nothing once disposed", "0:0.5 10:0.6 20:dispose 100:0.7", "0:0.5"],
])("publishes levels: %s", async (_name, script, expected) => {
  const sent = await play(script, (sendLevel, scheduleTimeout) => {
    const levels = makePillLevelPublisher({ sendLevel, scheduleTimeout })
    return (step) => (step === "dispose" ? levels.dispose() : levels.publish(Number(step)))
  })
  expect(sent).toBe(expected)
})

it.each([
  ["the first, also when it is nobody", "0:null", "0:null"],
  ["no repeat, which delays nothing", "0:A 100:A 110:B", "0:A 110:B"],
  ["no change that is undone within a cooldown", "0:A 5:B 10:A", "0:A"],
  ["a waiting nobody", "0:A 5:null", "0:A 33:null"],
])("publishes speakers: %s", async (_name, script, expected) => {
  const sent = await play(script, (sendSpeaker, scheduleTimeout) => {
    const speakers = makePillSpeakerPublisher({ sendSpeaker, scheduleTimeout })
    return (step) => speakers.publish(step === "null" ? null : step)
  })
  expect(sent).toBe(expected)
})

// A full stop marks a final chunk.
it.each([
  ["to who keeps speaking", "0:A 100:B 500:B", "0:A 700:B"],
  ["not for an interjection", "0:A 100:B 699:A", "0:A"],
  ["not when an interjection ends", "0:A 100:B 200:B. 300:A", "0:A"],
  ["at once when the holder ends", "0:A 100:B 200:A.", "0:A 200:B"],
  ["never for final chunks alone", "0:B. 10:A 100:B. 200:A.", "10:A"],
  ["to who keeps speaking after an interjection", "0:A 100:B 200:A 300:B", "0:A 900:B"],
  ["to the latest contender", "0:A 100:B 200:C", "0:A 800:C"],
  ["to nobody, once, when cleared", "0:A 100:B 200:clear 300:clear", "0:A 200:null"],
  ["no more once disposed", "0:A 100:B 200:dispose 300:clear 400:C", "0:A"],
])("gives the floor %s", async (_name, script, expected) => {
  const sent = await play(script, (onFloorChanged, scheduleTimeout) => {
    const floor = makeSpeakerFloor({ onFloorChanged, scheduleTimeout })
    return (step) =>
      step === "clear" || step === "dispose"
        ? floor[step]()
        : floor.observe({ speaker: step[0]!, isFinal: step.endsWith(".") })
  })
  expect(sent).toBe(expected)
})
