import { makeAuditTrail } from "./audit-trail.ts"
import { makeBackendSession } from "./backend-session.ts"
import { makeCallBook } from "./call-book.ts"
import { makeCaptureFeeds } from "./capture-feeds.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import { makeEndNotice } from "./end-notice.ts"
import { makeInterruptions } from "./interruptions.ts"
import { makeNativeCapture } from "./native-capture.ts"
import { makeOrchestratorState } from "./orchestrator-state.ts"
import { makeRecordingSlot } from "./recording-slot.ts"
import { makeTrayStatus } from "./tray-status.ts"

/** What the orchestrator's modules share: the collaborators, the state, and the helpers that work on both. */
export const makeOrchestratorContext = (deps: OrchestratorDeps) => {
  const state = makeOrchestratorState(deps.runFork)
  const slot = makeRecordingSlot(state, deps)
  const feeds = makeCaptureFeeds(deps)
  const callBook = makeCallBook(deps)
  const endNotice = makeEndNotice(deps)
  const backendSession = makeBackendSession(feeds, deps)
  return {
    deps,
    state,
    slot,
    feeds,
    native: makeNativeCapture(state, slot, deps),
    callBook,
    endNotice,
    backendSession,
    interruptions: makeInterruptions({ backendSession, callBook, deps, endNotice, slot, state }),
    audit: makeAuditTrail(state, deps),
    tray: makeTrayStatus(deps),
  }
}
export type OrchestratorContext = ReturnType<typeof makeOrchestratorContext>
