import { Effect, Option } from "effect"
import { zoomIdentityYieldsEvidence } from "#contract/meetings/zoom-identity.ts"
import { logWarning, orWarn } from "../../common/log-lines.ts"
import { makeStaleGuard } from "../../common/stale-guard.ts"
import type { Assist } from "../../shell/backend/assist-registry.ts"
import type { Discovery } from "../zoom/zoom-identity-read.ts"
import type { OrchestratorContext } from "./orchestrator-context.ts"
import type { RecordingStarts } from "./recording-starts.ts"
import type { IdentifiedCall } from "./start-intents.ts"

/** Records a detected call that matches no calendar event, after asking unless the setting is "always_on". */
export const makeAdHocOffer = ({ deps, slot }: OrchestratorContext, { startRecording }: RecordingStarts) => {
  const adhocOfferOwner = makeStaleGuard<object>()

  /** The prompt doesn't wait for the meeting's topic from Zoom; it uses the topic only if it is already known. */
  const displayTitleOf = (sdkTitle: string | null, discovery: Discovery | null): string | null => {
    const topic = discovery && deps.identityResolver.settledTopic(discovery)
    return topic !== null && zoomIdentityYieldsEvidence(null, topic.title) ? topic.title : sdkTitle
  }

  const attemptAssist = (surface?: "call_card"): Effect.Effect<Assist> => {
    const assist: Assist = {
      assistId: deps.assist.nextAssistId(),
      assistType: "adhoc_call",
      ...(surface && { surface }),
    }
    return Effect.as(deps.assist.reportAttempted(assist.assistId, assist.assistType, surface), assist)
  }

  const makeOffer = Effect.fnUntraced(function* ({ call, discovery, resolution }: IdentifiedCall, isAlwaysOn: boolean) {
    const { calendarEventId, unidentified } = resolution
    const detection = { discovery, calendarEventId }
    // The call may belong to a calendar meeting that is set to "Don't record".
    if (unidentified !== null) {
      yield* logWarning("call identification unavailable; asking before recording", { reason: unidentified })
    } else if (isAlwaysOn) return startRecording(call, "notetaker", detection, yield* attemptAssist())

    const assist = yield* attemptAssist("call_card")
    const { accepted } = yield* deps.dialogs.showAdHocPrompt(displayTitleOf(call.title, discovery))
    if (accepted) startRecording(call, "notetaker", detection, assist, "consent_toast")
  })

  return {
    offer: Effect.fnUntraced(function* (identified: IdentifiedCall) {
      const behavior = yield* deps.adHoc.getAdHocBehavior.pipe(
        orWarn("getAdHocBehavior failed — defaulting to ask_every_time", "ask_every_time"),
      )
      if (slot.slotTaken(identified.call) || Option.isSome(adhocOfferOwner.current())) return
      const token = adhocOfferOwner.issue({})
      yield* makeOffer(identified, behavior === "always_on").pipe(
        Effect.ensuring(Effect.sync(() => void (adhocOfferOwner.isCurrent(token) && adhocOfferOwner.clear()))),
      )
    }),
    /** Lets the next call be offered at once, even if the interrupted offer takes a while to end. */
    forget: adhocOfferOwner.clear,
  }
}
