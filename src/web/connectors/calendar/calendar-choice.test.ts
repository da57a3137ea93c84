import { expect, test } from "vitest"
import { chooseCalendarProvider } from "./calendar-choice.ts"

const [GOOGLE, OUTLOOK] = ["google-calendar", "microsoft-outlook"]
test.each([
  ["needs_reauth", "unknown", "email", "on", { held: GOOGLE, offered: [GOOGLE] }],
  ["not_connected", "connected", "email", "off", { held: OUTLOOK, offered: [OUTLOOK] }],
  ["not_connected", "unknown", "email", "on", { kind: "unknown" }],
  ["not_connected", "not_connected", "email", "unknown", { kind: "unknown" }],
  ["not_connected", "not_connected", "google", "unknown", { held: null, offered: [GOOGLE] }],
  ["not_connected", "not_connected", "microsoft", "off", { held: null, offered: [GOOGLE] }],
  ["not_connected", "not_connected", "email", "on", { connectTarget: GOOGLE, offered: [GOOGLE, OUTLOOK] }],
] as const)(
  "Google %s, Outlook %s, signed in by %s, offering %s",
  (google, microsoft, loginProvider, microsoftOffering, choice) =>
    expect(chooseCalendarProvider({ google, microsoft, loginProvider, microsoftOffering })).toMatchObject(choice),
)
