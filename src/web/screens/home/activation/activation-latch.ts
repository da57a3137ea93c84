import { Schema } from "effect"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { ACTIVATION_FLOOR_COUNTS, ACTIVATION_STATES, activationState } from "./home-activation.ts"

/** The highest activation state reached by a user on this computer. It survives a sign-out, so nothing locks again. */
const latchOf = (userId: string) =>
  storedValue({ key: `desktop-shell:activation-latch:${userId}`, schema: Schema.Literals(ACTIVATION_STATES) })

export const readActivationLatch = (userId: string) => latchOf(userId).read()

/** The stored state is only ever raised. */
export const raiseActivationLatch = (userId: string, count: number): void => {
  const [held, reached] = [readActivationLatch(userId), activationState(count)]
  if (held === null || ACTIVATION_FLOOR_COUNTS[reached] > ACTIVATION_FLOOR_COUNTS[held]) latchOf(userId).write(reached)
}
