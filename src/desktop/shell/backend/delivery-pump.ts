import { Deferred, Effect, Result } from "effect"
import type { RunFork } from "../../common/run-fork.ts"
import type { Schedule } from "../../common/timers.ts"

export type FailureDisposition =
  | { readonly disposition: "park" }
  /** The item stays in the queue, and those behind it are delivered. From now on, `shouldDefer` must hold for it. */
  | { readonly disposition: "defer" }
  | { readonly disposition: "retry"; readonly delayMs: number }

export interface DeliveryPumpConfig<Item, E> {
  /** Owned by the caller, who may change it at any time. The pump removes items by identity. */
  readonly queue: Array<Item>
  readonly runFork: RunFork
  readonly scheduleTimeout: Schedule
  readonly deliver: (item: Item) => Effect.Effect<Result.Result<unknown, E>>
  /** Runs after every delivery, successful or not. */
  readonly persist?: Effect.Effect<unknown>
  /** If true, the item stays in the queue, and those behind it are delivered. */
  readonly shouldDefer?: (item: Item) => boolean
  /** If this returns a reason, the item at the head is removed without being sent. */
  readonly shouldSkip?: (item: Item) => string | null | undefined
  readonly onSkip?: (item: Item, reason: string) => void
  readonly onSuccess?: (item: Item) => void
  readonly onFailure: (item: Item, error: E) => FailureDisposition
  readonly onDefect: (error: Error) => void
  readonly defectRetryMs: number
  readonly onFlushFailure: (item: Item, error: E) => void
  /** While false, neither background delivery nor a flush starts. */
  readonly gate?: () => boolean
  readonly beforeDrainStep?: () => void
  readonly onDrained?: () => void
}

export interface DeliveryPump<Item> {
  /** Starts delivering in the background, unless a delivery or a retry delay is already running. */
  readonly runPump: () => void
  /** Delivers what can be delivered now and stops at the first failure that would be retried. */
  readonly flush: Effect.Effect<void>
  readonly getInFlightItem: () => Item | undefined
  /** Abandons every delivery and retry in progress. */
  readonly invalidate: () => void
}

interface Delivery<Item, E> {
  readonly item: Item
  readonly outcome: Deferred.Deferred<Result.Result<unknown, E>>
}

const toError = (defect: unknown): Error => (defect instanceof Error ? defect : new Error(String(defect)))

/**
 * Delivers a queue in order, one item at a time. A flush or `invalidate` takes the queue over by advancing the epoch.
 * Work from an earlier epoch checks it whenever it resumes, and stops without touching the queue.
 */
export const makeDeliveryPump = <Item, E>(config: DeliveryPumpConfig<Item, E>): DeliveryPump<Item> => {
  const { gate = () => true, persist = Effect.void, queue, runFork, scheduleTimeout } = config
  let pumping = false
  let epoch = 0
  let inFlight: Delivery<Item, E> | undefined
  let settling: Deferred.Deferred<void> | undefined
  let flushActive: Deferred.Deferred<void> | undefined

  const remove = (item: Item): void => {
    const index = queue.indexOf(item)
    if (index >= 0) queue.splice(index, 1)
  }

  const nextItem = (): Item | undefined => {
    for (;;) {
      config.beforeDrainStep?.()
      const head = queue[0]
      if (head === undefined) return undefined
      const reason = config.shouldSkip?.(head)
      if (reason === undefined || reason === null) return queue.find((item) => !config.shouldDefer?.(item))
      queue.shift()
      config.onSkip?.(head, reason)
    }
  }

  /** An item that is already being sent isn't sent twice; its outcome is shared. */
  const outcomeOf = (item: Item): Effect.Effect<Result.Result<unknown, E>> => {
    if (inFlight?.item === item) return Deferred.await(inFlight.outcome)
    const delivery: Delivery<Item, E> = { item, outcome: Deferred.makeUnsafe() }
    inFlight = delivery
    return Effect.suspend(() => config.deliver(item)).pipe(
      Effect.onExit((exit) => {
        if (inFlight === delivery) inFlight = undefined
        return Deferred.done(delivery.outcome, exit)
      }),
    )
  }

  /** Returns the delay before the next attempt, if there is to be one. */
  const settleResult = Effect.fnUntraced(function* (
    item: Item,
    outcome: Result.Result<unknown, E>,
    onRetry?: (item: Item, error: E) => void,
  ) {
    if (Result.isSuccess(outcome)) {
      remove(item)
      yield* persist
      config.onSuccess?.(item)
      return undefined
    }
    const verdict = config.onFailure(item, outcome.failure)
    if (verdict.disposition === "park") remove(item)
    else if (verdict.disposition === "retry") onRetry?.(item, outcome.failure)
    yield* persist
    return verdict.disposition === "retry" ? verdict.delayMs : undefined
  })

  /** A flush that begins meanwhile waits for the settlement. Otherwise it would send the same item again. */
  const announced = <A>(settlement: Effect.Effect<A>): Effect.Effect<A> => {
    const ended = Deferred.makeUnsafe<void>()
    settling = ended
    return Effect.onExit(settlement, () => {
      if (settling === ended) settling = undefined
      return Deferred.succeed(ended, undefined)
    })
  }

  const inSameEpochAfter = (delayMs: number, action: () => void): void => {
    const armedIn = epoch
    scheduleTimeout(() => {
      if (epoch === armedIn) action()
    }, delayMs)
  }

  const recoverFrom = (defect: unknown, ownEpoch: number): Effect.Effect<void> =>
    Effect.sync(() => {
      if (epoch === ownEpoch) {
        pumping = false
        inFlight = undefined
        inSameEpochAfter(config.defectRetryMs, runPump)
      }
      config.onDefect(toError(defect))
    })

  const runChain = Effect.fnUntraced(function* (ownEpoch: number) {
    const isCurrent = () => epoch === ownEpoch
    while (isCurrent()) {
      const item = nextItem()
      if (item === undefined) {
        pumping = false
        if (queue.length === 0) config.onDrained?.()
        return
      }
      const outcome = yield* outcomeOf(item)
      if (!isCurrent()) return
      const delayMs = yield* announced(settleResult(item, outcome))
      if (delayMs !== undefined && isCurrent()) {
        // `pumping` stays set, so that new items don't shorten the wait.
        return inSameEpochAfter(delayMs, () => {
          pumping = false
          runPump()
        })
      }
    }
  })

  const runPump = (): void => {
    if (pumping || !gate() || queue.length === 0) return
    pumping = true
    const ownEpoch = epoch
    runFork(Effect.catchDefect(runChain(ownEpoch), (defect) => recoverFrom(defect, ownEpoch)))
  }

  const runDrain = Effect.fnUntraced(function* (ownEpoch: number) {
    const isCurrent = () => epoch === ownEpoch
    while (isCurrent()) {
      if (settling) {
        yield* Deferred.await(settling)
        continue
      }
      const item = nextItem()
      if (item === undefined) return
      if (inFlight && inFlight.item !== item) {
        yield* Effect.exit(Deferred.await(inFlight.outcome))
        continue
      }
      const outcome = yield* outcomeOf(item)
      if (!isCurrent()) return
      if ((yield* settleResult(item, outcome, config.onFlushFailure)) !== undefined) return
    }
  })

  const flush = Effect.suspend(() => {
    if (flushActive) return Deferred.await(flushActive)
    if (!gate()) return Effect.void
    const ended = Deferred.makeUnsafe<void>()
    const ownEpoch = ++epoch
    flushActive = ended
    pumping = true
    return runDrain(ownEpoch).pipe(
      Effect.catchDefect((defect) => recoverFrom(defect, ownEpoch)),
      Effect.onExit((exit) => {
        if (epoch === ownEpoch) pumping = false
        if (flushActive === ended) flushActive = undefined
        return Deferred.done(ended, exit)
      }),
    )
  })

  return {
    runPump,
    flush,
    getInFlightItem: () => inFlight?.item,
    invalidate: () => {
      epoch++
      pumping = false
      inFlight = undefined
      settling = undefined
      flushActive = undefined
    },
  }
}
