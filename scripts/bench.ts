import { benchFirstWindow } from "./benches/first-window.ts"
import { benchMeetingLinks } from "./benches/meeting-links.ts"
import { benchOverlayIdle } from "./benches/overlay-idle.ts"
import { benchThreadList } from "./benches/thread-list.ts"
import { benchTranscript } from "./benches/transcript.ts"
import { buildAll } from "./build.ts"

/** `npm run bench`: the product's speed as ratios of two things measured in the same run, so that any machine will do. */
await buildAll()
for (const bench of [benchFirstWindow, benchMeetingLinks, benchTranscript, benchOverlayIdle, benchThreadList])
  await bench()
process.exit(0)
