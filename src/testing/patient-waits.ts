import { afterAll, vi } from "vitest"

/** The libraries' default is one second, which code on demand can take to load on a busy machine. */
const TIMEOUT_MS = 10_000

if (typeof document !== "undefined") {
  const { configure } = await import("@testing-library/react")
  configure({ asyncUtilTimeout: TIMEOUT_MS })
}

const { waitFor, waitUntil } = vi
const patient = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === "number" ? options : { timeout: TIMEOUT_MS, ...options }
vi.waitFor = (callback, options) => waitFor(callback, patient(options))
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options))
// This module runs again for each file, and the files of a worker share `vi`.
afterAll(() => void Object.assign(vi, { waitFor, waitUntil }))
