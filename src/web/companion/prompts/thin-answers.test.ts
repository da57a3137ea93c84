import { expect, test } from "vitest"
import { at } from "#web/meetings/meetings.fixture.ts"
import { hotkeyLabel, hotkeyPlatform } from "./hotkey-label.ts"
import { catchUpOpeningAnswer, minutesSince, notYetAnswer, thinAnswerText, whatNextMetaLine } from "./thin-answers.ts"

const TOPICS = ["Hello", "Pricing ", "Who signs?", "Dates"].map((text, place) => ({ text, covered: place === 0 }))

test.each([
  [
    catchUpOpeningAnswer(TOPICS),
    "Catch me up\n- Nothing said yet — you haven't missed anything.\n- Up first: Pricing.\n- Then: Who signs?\nThe call is just opening.",
  ],
  [notYetAnswer(TOPICS), "Nothing to say yet\nCall is just opening. First up: Pricing."],
  [notYetAnswer(null), "Nothing to say yet\nStill on scheduling."],
])("a thin answer names only open topics (%#)", (answer, text) => {
  expect(thinAnswerText(answer)).toBe(text)
})

test.each([
  [at(400), null, "Just started"],
  [at(239), null, "1 minute in"],
  [at(0), TOPICS.slice(2), "5 minutes in · First up: Who signs?"],
  ["never", null, null],
])("at second 300 of a call that began at %s the meta line fits", (startedAt, topics, line) => {
  expect(whatNextMetaLine(topics, minutesSince(startedAt, 300_000))).toBe(line)
})

test.each([
  ["MacIntel", "", "⇧⌘R"],
  ["", "Mozilla (Macintosh)", "⇧⌘R"],
  ["Win32", "like Mac", "Ctrl+Shift+R"],
])("on the platform %j with the user agent %j the shortcut reads %s", (platform, userAgent, label) => {
  expect(hotkeyLabel("R", hotkeyPlatform({ platform, userAgent }))).toBe(label)
})
