import { afterEach, beforeEach } from "vitest"

// The files of a worker share one page. What a test leaves there would be found by the next one.
if (typeof document !== "undefined") {
  const { cleanup } = await import("@testing-library/react")
  afterEach(cleanup)
  beforeEach(() => {
    localStorage.clear()
    sessionStorage.clear()
  })
}
