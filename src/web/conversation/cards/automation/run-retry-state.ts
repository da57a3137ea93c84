import { Schema } from "effect"
import { Atom } from "effect/reactivity"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

interface RunRetryState {
  /** The run is to be retried as soon as its connector is connected. */
  readonly reconnectPending: boolean
  readonly retried: boolean
}

/** By run id and message id. A pending reconnect is stored per tab, because its OAuth flow may reload the page. */
export const runRetryStateAtom = Atom.family((key: string) => {
  const pending = storedValue({
    key: `automation_run_reconnect_pending_${key}`,
    schema: Schema.String,
    area: "session",
    perUser: true,
  })
  return Atom.keepAlive(
    Atom.writable(
      (): RunRetryState => ({ reconnectPending: pending.read() !== null, retried: false }),
      (context, state: RunRetryState) => {
        pending.write(state.reconnectPending ? "1" : null)
        context.setSelf(state)
      },
    ),
  )
})
