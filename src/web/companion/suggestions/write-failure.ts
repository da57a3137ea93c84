/** The error's own message, or the fallback for an error that has none. */
export const writeFailureMessage = (error: unknown, fallback: string): string =>
  (error instanceof Error && error.message) || fallback
