export const MAX_CAUSE_CHAIN_DEPTH = 5

/** An error and its chain of causes, up to the first that isn't an `Error`. `length` limits a circular chain. */
export const causeChain = (error: unknown, length: number): ReadonlyArray<Error> =>
  error instanceof Error && length > 0 ? [error, ...causeChain(error.cause, length - 1)] : []

/** The message of a network error rarely says what went wrong; the messages of its causes do. */
export const formatError = (error: unknown): string =>
  error instanceof Error
    ? causeChain(error, 1 + MAX_CAUSE_CHAIN_DEPTH)
        .map(({ message }) => message)
        .join(" → ")
    : String(error)
