import { MEETING_LINK_MAX_LENGTH } from "#contract/overlay/call-card.ts"
import { hostileLinks } from "#contract/meeting-link/hostile-links.fixture.ts"
import { isAcceptableMeetingUrl } from "#contract/meeting-link/meeting-key.ts"
import { sanitizeMeetingLinkForStorage } from "#contract/meeting-link/stored-link.ts"
import { firstMeetingLinkInText } from "#contract/meeting-link/written-link.ts"

const ROUNDS = 200
const GROWTH = 16

/** Milliseconds that the worst of the hostile texts takes to be found, judged and stored. */
const worstTime = (length: number): number =>
  Math.max(
    ...Object.values(hostileLinks(length)).map((text) => {
      const start = performance.now()
      for (let round = 0; round < ROUNDS; round++) {
        firstMeetingLinkInText(text)
        isAcceptableMeetingUrl(text)
        sanitizeMeetingLinkForStorage(text)
      }
      return (performance.now() - start) / ROUNDS
    }),
  )

export const benchMeetingLinks = (): void => {
  worstTime(MEETING_LINK_MAX_LENGTH) // Warms the engine up.
  const longest = worstTime(MEETING_LINK_MAX_LENGTH)
  const ratio = worstTime(MEETING_LINK_MAX_LENGTH * GROWTH) / longest
  console.log(
    `Meeting links: ${GROWTH} times the hostile text takes ${ratio.toFixed(1)} times as long (linear: ${GROWTH})`,
  )
  console.log(
    `  the worst of ${MEETING_LINK_MAX_LENGTH} characters, found, judged and stored: ${longest.toFixed(3)} ms`,
  )
}
