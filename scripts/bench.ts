import { benchCallCost } from "./benches/call-cost.ts"
import { benchConversation } from "./benches/conversation.ts"
import { benchFirstScreen } from "./benches/first-screen.ts"
import { benchFirstWindow } from "./benches/first-window.ts"
import { benchLibrary } from "./benches/library.ts"
import { benchLiveTranscript } from "./benches/live-transcript.ts"
import { benchLongSession } from "./benches/long-session.ts"
import { benchMeetingLinks } from "./benches/meeting-links.ts"
import { benchOverlayIdle } from "./benches/overlay-idle.ts"
import { benchThreadList } from "./benches/thread-list.ts"
import { benchTranscriptLatency } from "./benches/transcript-latency.ts"
import { benchTranscript } from "./benches/transcript.ts"
import { buildAll } from "./build.ts"
import { printSizes } from "./size-budget.ts"

/** `npm run bench` measures the app's speed. `npm run bench -- thread-list` runs only the named benches. */
const benches = new Map<string, () => unknown>([
  ["first-window", benchFirstWindow],
  ["first-screen", benchFirstScreen],
  ["meeting-links", benchMeetingLinks],
  ["transcript", benchTranscript],
  ["live-transcript", benchLiveTranscript],
  ["transcript-latency", benchTranscriptLatency],
  ["overlay-idle", benchOverlayIdle],
  ["call-cost", benchCallCost],
  ["thread-list", benchThreadList],
  ["library", benchLibrary],
  ["conversation", benchConversation],
  ["long-session", benchLongSession],
])

const names = process.argv.slice(2)
const unknown = names.find((name) => !benches.has(name))
if (unknown !== undefined) {
  console.error(`There is no bench "${unknown}". Choose from: ${[...benches.keys()].join(", ")}`)
  process.exit(1)
}

await buildAll()
printSizes()
for (const [name, bench] of benches) if (names.length === 0 || names.includes(name)) await bench()
process.exit(0)
