import type { WarningLogger } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { Schedule } from "../../common/timers.ts"
import type { DeliveryBufferConfig, QueueEntry } from "../../shell/backend/delivery-buffer.ts"
import type { JsonArrayStore } from "../../shell/storage/json-array-store.ts"

interface Stamp {
  readonly userId?: string
  readonly retries?: number
}

type Observers<Event> = Pick<
  DeliveryBufferConfig<Event, never>,
  "onDelivered" | "onLocalFallback" | "onOverflowDropped" | "onPersistFailed" | "onTerminalReject"
>

/** The dependencies that all outboxes share. */
export interface OutboxDeps<Event, Persisted> extends Observers<Event> {
  readonly store: JsonArrayStore<Persisted>
  readonly currentUserId: () => string | null
  readonly runFork: RunFork
  readonly scheduleTimeout?: Schedule
  readonly log: WarningLogger
}

/** The stored form of an entry: its own fields, its user's id and the number of retries. */
export const stamped = <Fields extends object>(
  fields: Fields,
  userId: string | undefined,
  retries: number,
): Fields & Stamp => ({ ...fields, ...(userId !== undefined && { userId }), retries })

export const unstamped = <Persisted extends Stamp>({
  retries = 0,
  userId,
  ...event
}: Persisted): QueueEntry<Omit<Persisted, keyof Stamp>> => ({ event, userId, retries })
