import { expect, onTestFailed, test } from "vitest"
import { makeDice, seed } from "#testing/dice.ts"
import { call, LINK_A } from "./pipeline/pipeline.fixture.ts"
import { makePersonalRoom, type Planned } from "./pipeline/personal-room.fixture.ts"

const DAYS = 5
const MODES = ["notetaker", "notetaker", "do_not_record", "call_participant"] as const
/** Who joins a room with less left of a meeting is taken to join for the next one. */
const MAX_EARLY = 5

/**
 * Four meetings follow each other in one room. The user joins each early, or once the one before has run over. Returns the
 * meetings under which each call was filed, and those under which it should have been.
 */
const spendDay = async (dice: (sides: number) => number, tell: (text: string) => void) => {
  let latestEnd = 20
  const planned = MODES.map((_, at): Planned => {
    const start = latestEnd + [0, 0, 10, 20][dice(4)]!
    latestEnd = start + 15
    return { id: `meeting ${at}`, start, end: latestEnd, mode: MODES[dice(MODES.length)]! }
  })
  const room = await makePersonalRoom(planned)
  const filed: Array<ReadonlyArray<string | null | undefined>> = []
  const expected: typeof filed = []
  let minute = 0
  for (const [at, { end, id, mode, start }] of planned.entries()) {
    minute = Math.max(minute + (10 + dice(60)) / 60, start - dice(MAX_EARLY * 60) / 60)
    await room.until(minute)
    tell(`${minute.toFixed(1)}: joins ${id}, ${start} to ${end} (${mode})`)
    const sessionsBefore = room.created().length
    await room.join(call(id, LINK_A))
    const mustLeaveBy = (planned[at + 1]?.end ?? Infinity) - MAX_EARLY - 2
    minute = Math.min(end - 2 + dice(10 * 60) / 60, mustLeaveBy)
    await room.until(minute)
    tell(`${minute.toFixed(1)}: leaves`)
    room.sdk.endCall(id, { keepRecording: dice(2) > 0 })

    const sessions = room.created().slice(sessionsBefore)
    filed.push(sessions.map(({ calendarEventId }) => calendarEventId))
    // After a meeting that isn't recorded here, the user may be asked instead.
    const isSure = at === 0 || planned[at - 1]!.mode === "notetaker"
    expected.push(mode === "notetaker" && (isSure || sessions.length > 0) ? [id] : [])
  }
  return { expected, filed }
}

test(`in a personal room, each meeting is filed under itself (seed ${seed})`, async () => {
  const dice = makeDice(seed)
  let story: Array<string> = []
  onTestFailed(() => console.error(story.join("\n")))
  for (let day = 0; day < DAYS; day++) {
    story = []
    const { expected, filed } = await spendDay(dice, (text) => story.push(text))
    expect(filed).toEqual(expected)
  }
})
