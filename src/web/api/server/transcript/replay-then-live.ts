import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"

/** Only segments from the last moments of the replay can also arrive through the live subscription. */
export const REPLAY_DEDUP_WINDOW_MS = 30_000

export type TranscriptSegments = AsyncIterable<TranscriptSegmentMessage>

export const transcriptSegmentKey = (segment: TranscriptSegmentMessage): string =>
  JSON.stringify([segment.type, segment.participantId, segment.utteranceId ?? "", segment.timestamp, segment.text])

const keysThatMayRepeat = (replay: ReadonlyArray<TranscriptSegmentMessage>): Set<string> => {
  const complete = replay
    .filter(({ type }) => type === "complete")
    .map((segment) => ({ segment, time: Date.parse(segment.timestamp) }))
  const newest = complete.reduce((latest, { time }) => (time > latest ? time : latest), -Infinity)
  const recent = complete.filter(({ time }) => Number.isNaN(time) || newest - time <= REPLAY_DEDUP_WINDOW_MS)
  return new Set(recent.map(({ segment }) => transcriptSegmentKey(segment)))
}

/**
 * Yields the replay, then the live segments except those that the replay already contained. It isn't a generator,
 * because closing a generator that waits for the next segment would be delayed until somebody speaks.
 */
export const replayThenLive = (
  replay: ReadonlyArray<TranscriptSegmentMessage>,
  live: TranscriptSegments,
): TranscriptSegments => ({
  [Symbol.asyncIterator]: () => {
    const replayLeft = replay.toReversed()
    const replayedKeys = keysThatMayRepeat(replay)
    const liveSegments = live[Symbol.asyncIterator]()

    /** Each key skips only one copy, because the same words can really be said twice. */
    const takeAsCopy = (segment: TranscriptSegmentMessage) =>
      replayedKeys.size > 0 && replayedKeys.delete(transcriptSegmentKey(segment))

    return {
      next: async () => {
        const replayed = replayLeft.pop()
        if (replayed) return { done: false, value: replayed }
        let result = await liveSegments.next()
        while (!result.done && takeAsCopy(result.value)) result = await liveSegments.next()
        return result
      },
      return: async () => {
        replayLeft.length = 0
        return (await liveSegments.return?.()) ?? { done: true, value: undefined }
      },
    }
  },
})
