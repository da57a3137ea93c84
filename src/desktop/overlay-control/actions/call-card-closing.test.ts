import { expect, it } from "vitest"
import { consentCallCard } from "#contract/overlay/call-card.ts"
import { unscheduledCallCard } from "../call-cards/call-card-selection.ts"
import { makeTestOverlay } from "../windows/overlay.fixture.ts"
import { toastPayload } from "../windows/toast-payload.ts"
import { makeCloseCallCardByUser, makeDismissCallCard } from "./call-card-closing.ts"

it.each([
  [consentCallCard(), ["owner closed", "acknowledged"]],
  [unscheduledCallCard(null), ["owner closed"]],
])("closes the $situation card", async (callCard, expected) => {
  const { overlay, run } = makeTestOverlay()
  const done: Array<string> = []
  const callCardOwner = { accept: () => true, close: () => done.push("owner closed") }
  await run(overlay.show(toastPayload("call_card", { callCard }), undefined, { callCardOwner }))

  makeCloseCallCardByUser({
    currentCallCard: overlay.currentCallCard,
    dismissCallCard: makeDismissCallCard(overlay),
    acknowledgeConsentCard: () => done.push("acknowledged"),
  })()
  expect([overlay.currentCallCard(), done]).toEqual([null, expected])
})
