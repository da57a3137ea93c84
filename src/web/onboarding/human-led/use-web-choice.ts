/*
 * Saves that the user sets Orvo up on the web, and gives the page a state of idle, saving or
 * failed to show meanwhile. The write and the booking read after it share one time limit of 15
 * seconds.
 */
import { RegistryContext } from "@effect/atom-react"
import { use, useState } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { HumanLedOnboardingGroup } from "#web/api/onboarding/human-led-onboarding-group.ts"
import { bookingQuery } from "../takeover/use-setup-path.ts"
import { saveInTime } from "../save-in-time.ts"

const setSetupPathMutation = ApiClient.mutation(HumanLedOnboardingGroup, "setSetupPath")

/** Once the saved choice has been read again, the wizard takes this page's place. */
export const useWebChoice = () => {
  const registry = use(RegistryContext)
  const [state, setState] = useState<"idle" | "saving" | "failed">("idle")
  const choose = async (): Promise<void> => {
    setState("saving")
    const isSaved = await saveInTime(async () => {
      const result = await runWrite(registry, () => setSetupPathMutation({ payload: { setupPath: "web" } }))
      return result.ok && (await reloadQuery(registry, bookingQuery)).error === null
    })
    // A timeout gives null, which ends as failed just like false; choosing again then starts a new
    // write.
    setState(isSaved ? "idle" : "failed")
  }
  return { state, choose }
}
