import { Equal } from "effect"
import { Atom, type AtomRegistry } from "effect/reactivity"
import type { AutomationCreate } from "#web/api/automations/automation-requests.ts"
import type { Automation } from "#web/api/automations/automation.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { isOutcomeUnknown } from "#web/api/client/failures.ts"
import { reloadQuery, toRead } from "#web/api/hooks/read.ts"
import { automationSummariesAtom, UNDER_AUTOMATIONS_KEYS } from "./automation-queries.ts"

interface Attempt {
  readonly payload: AutomationCreate
  /** The automations from before it, if they were known. */
  readonly earlierIds: ReadonlyArray<string> | undefined
}

const unansweredAtom = Atom.keepAlive(Atom.make<Attempt | null>(null))

const send = ApiClient.mutation(AutomationsGroup, "createAutomation")

/**
 * Creates an automation, unless the same attempt has done so without an answer. The backend can't tell a repeated
 * creation from a new one, and both automations would run.
 */
export const createAutomationOnce = async (
  registry: AtomRegistry.AtomRegistry,
  payload: AutomationCreate,
): Promise<Automation> => {
  const unanswered = registry.get(unansweredAtom)
  registry.set(unansweredAtom, null)
  const isRepeated = unanswered !== null && Equal.equals(unanswered.payload, payload)
  const listed = toRead(registry.get(automationSummariesAtom)).data?.summaries
  const attempt = isRepeated ? unanswered : { payload, earlierIds: listed?.map(({ automation }) => automation.id) }

  const findCreated = async () => {
    const { data } = await reloadQuery(registry, automationSummariesAtom)
    return data?.summaries
      .map(({ automation }) => automation)
      .find(
        ({ id, instructions }) =>
          attempt.earlierIds?.includes(id) === false && instructions === payload.instructions.trim(),
      )
  }

  try {
    return (isRepeated && (await findCreated())) || (await send({ payload, ...UNDER_AUTOMATIONS_KEYS }))
  } catch (error) {
    if (!isOutcomeUnknown(error)) throw error
    const created = await findCreated()
    if (created) return created
    registry.set(unansweredAtom, attempt)
    throw error
  }
}
