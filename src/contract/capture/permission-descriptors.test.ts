import { expect, test } from "vitest"
import {
  bootGatePermissionsFor,
  capturePermissionsFor,
  launchGatePermissionsFor,
  permissionOrderFor,
  platformUsesOsPrompts,
} from "./permission-descriptors.ts"

const [MIC, SCREEN, ACCESS] = ["microphone", "screen_recording", "accessibility"]

test.each([
  ["darwin", [MIC, SCREEN, ACCESS], [MIC, SCREEN, ACCESS], [MIC, SCREEN], [SCREEN, ACCESS], true],
  ["win32", [MIC], [MIC], [MIC], [MIC], false],
  ["linux", [], [], [], [], false],
  ["unknown", [MIC, SCREEN], [], [MIC, SCREEN], [], false],
] as const)("what holds back anything, the first run, a capture and the SDK on %s", (platform, ...expected) => {
  const questions = [
    permissionOrderFor,
    launchGatePermissionsFor,
    capturePermissionsFor,
    bootGatePermissionsFor,
    platformUsesOsPrompts,
  ]
  expect(questions.map((ask) => ask(platform))).toEqual(expected)
})
