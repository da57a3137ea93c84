/*
 * Checks which fact wins when several could decide what a newcomer sees; each row lists the facts
 * it changes and the mode that must follow.
 */
import { expect, test } from "vitest"
import { onboardingTakeoverMode } from "./onboarding-takeover-mode.ts"

/**
 * Leads to human-led when left as it is, which the last row checks, so the other modes come from a
 * row's changes alone.
 */
const NEWCOMER = {
  isOnboardingComplete: false,
  bypassOnboardingTakeover: false,
  isDesktop: false,
  humanLedOnboardingEnabled: true,
  flagsReady: true,
  setupPath: null,
} as const

test.each([
  ["routed-app", { isOnboardingComplete: true, setupPath: "failed" }],
  ["routed-app", { bypassOnboardingTakeover: true, flagsReady: false }],
  ["routed-app", { isDesktop: true }],
  ["pending", { flagsReady: false, setupPath: "web" }],
  ["ftux-wizard", { humanLedOnboardingEnabled: false }],
  ["pending", { setupPath: "pending" }],
  ["read-failed", { setupPath: "failed" }],
  ["ftux-wizard", { setupPath: "web" }],
  ["human-led", { setupPath: "expert" }],
  ["human-led", { setupPath: "download" }],
  ["human-led", {}],
] as const)("the takeover shows %s with %j", (mode, changes) => {
  expect(onboardingTakeoverMode({ ...NEWCOMER, ...changes })).toBe(mode)
})
