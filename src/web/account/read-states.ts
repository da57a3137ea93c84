import { Option } from "effect"
import { AsyncResult } from "effect/reactivity"

/** In its first load or being read again. */
export const isReading = (result: AsyncResult.AsyncResult<unknown, unknown>): boolean =>
  AsyncResult.isInitial(result) || result.waiting

/** A screen shows a spinner only while it has nothing else to show. */
export const isInitialLoading = (result: AsyncResult.AsyncResult<unknown, unknown>): boolean =>
  isReading(result) && Option.isNone(AsyncResult.value(result))

export const resultToConnection = <A, const B>(
  result: AsyncResult.AsyncResult<A, unknown>,
  map: (value: A) => B,
): B | "loading" | "unavailable" => {
  if (AsyncResult.isSuccess(result)) return map(result.value)
  return isReading(result) ? "loading" : "unavailable"
}
