import { expect, test } from "vitest"
import {
  NO_SKILL_WRITES,
  nextSkillWrites,
  SKILL_WRITE_SETTLE_MS,
  type SkillWriteClick,
  type SkillWriteEvent,
  type SkillWriteTracking,
} from "./skill-write-tracking.ts"

/** Plays steps of a thread, one a second, and marks those after which the skills are read again. */
const play = (script: string): string => {
  let tracking: SkillWriteTracking = NO_SKILL_WRITES
  let now = 0
  let click: SkillWriteClick | undefined
  const take = (event: SkillWriteEvent) => void (tracking = nextSkillWrites(tracking, event, now))
  const pass = (ms: number) => {
    now += ms
    if (tracking.dueAt !== null && tracking.dueAt <= now) take({ type: "due" })
  }
  const look = (): SkillWriteClick => ({ ...tracking, threadId: "thread" })
  const decide = (isSkillWrite: boolean, isThisThread = true) =>
    take({ type: "decided", click: click ?? look(), isSkillWrite, isThisThread })
  const steps: Record<string, () => void> = {
    start: () => take({ type: "generating", isGenerating: true }),
    end: () => take({ type: "generating", isGenerating: false }),
    send: () => take({ type: "sent" }),
    /** Without it, the decision is answered as soon as its button is pressed. */
    press: () => (click = look()),
    save: () => decide(true),
    skip: () => decide(false),
    saveElsewhere: () => decide(true, false),
    leave: () => take({ type: "left" }),
    wait: () => pass(SKILL_WRITE_SETTLE_MS),
  }
  const played = script.split(" ").map((step) => {
    const { refreshes } = tracking
    pass(100)
    steps[step]!()
    return step + "*".repeat(tracking.refreshes - refreshes)
  })
  return played.join(" ")
}

test.for([
  ["when its turn ends", "save start end* start end wait"],
  ["after a while without a turn, and at the end of the next", "save wait* start end* start end"],
  ["twice when a turn was running: it can't hold the write", "start save end* start end* start end"],
  ["once when its turn began before the answer arrived", "press start save end* start end"],
  ["also after a message that the user sent meanwhile", "save send start end* start end*"],
  ["also after the turn of a later decision that writes nothing", "save skip start end* start end*"],
  ["for each of two writes", "save save start end* start end* start end"],
  ["for a write that is approved while another runs", "save start save end* start end*"],
  ["once for a write in a thread that was left", "saveElsewhere wait* wait"],
  ["once more after the thread is left", "save start leave end wait* wait"],
  ["no more when it was read before the thread is left", "save wait* leave wait"],
  ["never without a write", "skip start end send start end leave wait"],
] as const)("The skills are read again %s", ([, script]) => {
  expect(play(script.replaceAll("*", ""))).toBe(script)
})
