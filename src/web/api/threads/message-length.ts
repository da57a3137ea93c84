/** Separate from the records, because the route tree needs it, and every page loads the route tree. */
export const MAX_MESSAGE_LENGTH = 50_000
