/*
 * Checks reducer, memory and expiry timer together by playing short scripts and comparing what
 * toUpdateView gives at the end. Fake timers make the waits instant and exact. Each script gets
 * its own state, but the forced upgrade is raised outside that state and has to be reset between
 * cases.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { raiseForceUpgrade, resetForceUpgrade } from "#web/api/client/force-upgrade.ts"
import { toUpdateView, type UpdateEvent } from "./update-phase.ts"
import { makeUpdateState } from "./update-state.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  resetForceUpgrade()
})

/** Plays events such as "ready 2", "wait 3000" and "426". Gives what is shown then. */
const shownAfter = (script: string): string => {
  const state = makeUpdateState()
  for (const step of script.split(", ")) {
    // The second word is a version for events and milliseconds for wait; for an event such as
    // checking it is undefined.
    const [_tag, version] = step.split(" ")
    if (step === "426") raiseForceUpgrade({ appVersion: "1", minimumVersion: "2" })
    else if (_tag === "wait") vi.advanceTimersByTime(Number(version))
    else state.dispatch({ _tag, version } as UpdateEvent)
  }
  // Values join in the order toUpdateView writes them, so kind "ready" with version "2" becomes
  // "ready 2".
  return Object.values(toUpdateView(state.current().phase)).join(" ")
}

// In the third script the second upToDate starts a fresh 3000 ms countdown: 4000 ms pass in total,
// but 2000 since that event, so the notice is still shown.
test.each([
  ["checking, upToDate, wait 2999", "upToDate"],
  ["checking, upToDate, wait 3000", "none"],
  ["upToDate, wait 2000, checking, upToDate, wait 2000", "upToDate"],
  ["checking, dismissProgress", "none"],
  ["checking, dismissProgress, downloading", "progress downloading"],
  ["ready 2, dismissReady, ready 2", "none"],
  ["ready 2, dismissReady, ready 3", "ready 3"],
  ["ready 2, dismissFailed", "ready 2"],
  ["ready 2, dismissReady, checking, upToDate, wait 3000", "ready 2"],
  ["ready 2, checking, checkSettled", "ready 2"],
  ["ready 2, available 3", "ready 2"],
  ["ready 2, checking, installFailed 1", "progress checking"],
  ["ready 2, installFailed 2", "failed 2"],
  ["installFailed 2, checking, checkFailed", "failed 2"],
  ["ready 2, installFailed 2, dismissFailed, checking, checkSettled", "none"],
  ["available 2, downloading, checkFailed", "available 2"],
  ["available 2, 426, downloading, checkFailed", "checkFailed"],
  ["available 2, upToDate, checking, checkFailed", "checkFailed"],
  ["available 2, checkFailed, checkSettled", "available 2"],
  ["permissionBlocked, ready 2", "permissionBlocked"],
  ["permissionBlocked, dismissPermissionBlocked, ready 2", "none"],
])("%s: %s", (script, shown) => expect(shownAfter(script)).toBe(shown))
