/** The testing library's default is one second, which code on demand can take to load on a busy machine. */
export const QUERY_TIMEOUT_MS = 10_000

if (typeof document !== "undefined") {
  const { configure } = await import("@testing-library/react")
  configure({ asyncUtilTimeout: QUERY_TIMEOUT_MS })
}
