import { InvalidAutomation } from "#web/api/automations/automation-errors.ts"
import { isTriggerInBounds, triggerBounds } from "#web/api/automations/automation-trigger.ts"
import { AUTOMATION_INSTRUCTIONS_MAX, AUTOMATION_NAME_MAX } from "#web/api/automations/automation.ts"
import type { Person } from "../people/people-store.ts"
import type { World } from "../world.ts"
import type { Definition, StoredAutomation } from "./automation-store.ts"
import { connectorStateOf } from "./connector-states.ts"
import { eventTypesFor } from "./event-types.ts"

/** In code points. Leaves room for surrogate pairs and an appended number within the length limit of names. */
const INVENTED_NAME_MAX = 55

const isNameTaken = (world: World, person: Person, name: string, self?: StoredAutomation) =>
  world.automations.all.some(
    (other) => other !== self && other.ownerId === person.id && other.name.toLowerCase() === name.toLowerCase(),
  )

/** Generates a name from the first clause of the text, with a number appended if that name is taken. */
export const inventName = (world: World, person: Person, text: string): string => {
  const clause = text.trim().split(/[\n:]|[.!?](?:\s|$)/, 1)[0]!
  const base = Array.from(clause).slice(0, INVENTED_NAME_MAX).join("").trim() || "Automation"
  let name = base
  for (let number = 2; isNameTaken(world, person, name); number++) name = `${base} · ${number}`
  return name
}

/**
 * Returns why the definition is invalid, or null. Unchanged parts of `held` aren't checked again, so that an automation
 * can be renamed even if its calendar or connector is no longer connected.
 */
export const refusalOfDefinition = (
  world: World,
  person: Person,
  definition: Definition,
  held?: StoredAutomation,
): InvalidAutomation | null => {
  const { connectors, instructions, name, originThreadId, postTarget, requiredConnectors = [], trigger } = definition
  const refused = (
    reason: InvalidAutomation["reason"],
    details: Pick<InvalidAutomation, "bounds" | "connectors"> = {},
  ) => new InvalidAutomation({ reason, ...details })

  if (name === "") return refused("name_empty")
  if (name.length > AUTOMATION_NAME_MAX) return refused("name_length")
  if (isNameTaken(world, person, name, held)) return refused("name_taken")
  if (instructions === "" || instructions.length > AUTOMATION_INSTRUCTIONS_MAX) return refused("instructions_length")

  const isOwnThread = world.threads.all.some(({ id, ownerId }) => id === originThreadId && ownerId === person.id)
  const isOriginRefused = originThreadId === undefined || (originThreadId !== held?.originThreadId && !isOwnThread)
  if ((postTarget === "origin" || originThreadId) && isOriginRefused) return refused("target_kind_mismatch")

  if (trigger !== held?.trigger) {
    if (!isTriggerInBounds(trigger)) return refused("trigger_bounds", { bounds: triggerBounds(trigger) })
    const type = eventTypesFor(world, person).find(({ eventType }) => eventType === trigger.eventType)
    if (!type?.available) return refused("source_not_connected")
  }

  const missing = connectors.filter(
    (id) => !held?.connectors.includes(id) && !connectorStateOf(world, person, id).connected,
  )
  if (missing.length > 0) return refused("connector_not_connected", { connectors: missing })
  const notHeld = requiredConnectors.filter((id) => !connectors.includes(id))
  return notHeld.length > 0 ? refused("required_connector_not_held", { connectors: notHeld }) : null
}
