import { hasEnded } from "../calls/call.ts"
import type { World } from "../world.ts"

/** How long after the call's end the tracker may still change the agenda. */
export const AGENDA_FINISHING_MS = 2000

/** An agenda goes live with its thread's call, and is final soon after that call, unless the user joins it again. */
export const followCallsWithAgendas = (world: World): void => {
  const { agendas } = world

  world.on("calls", ({ call, type }) => {
    const agenda = agendas.ofThread(call.threadId)
    if (type === "started" && agenda) agendas.goLive(agenda, call.id)
    if (type === "ended" && agenda?.phase === "live" && agenda.sourceSessionId === call.id) {
      agendas.beginFinishing(agenda)
      world.after(AGENDA_FINISHING_MS, () => agenda.phase === "finishing" && agendas.finalize(agenda))
    }
  })

  world.on("entries", ({ change, entry }) => {
    if (entry.type !== "agenda" || change !== "created") return
    const call = world.calls.all().findLast((each) => each.threadId === entry.threadId && !hasEnded(each, world.now()))
    if (call) agendas.goLive(entry, call.id)
  })
}
