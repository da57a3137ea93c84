import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import type { Unsubscribe } from "../../common/listener-registry.ts"
import type { CallRecord } from "../relay/call-record.ts"
import type { OrchestratorDeps } from "./collaborators.ts"

/** Writes what the capture hears into the record of its call. */
export const makeCaptureFeeds = ({ audio }: Pick<OrchestratorDeps, "audio">) => {
  let wiredTo: CallRecord | null = null
  let unsubscribes: ReadonlyArray<Unsubscribe> = []

  const unwire = (): void => {
    for (const unsubscribe of unsubscribes) unsubscribe()
    unsubscribes = []
    wiredTo = null
  }

  return {
    unwire,
    wire: (record: CallRecord): void => {
      unwire()
      wiredTo = record
      unsubscribes = [audio.onTranscript(record.addLine), audio.onParticipantEvent(record.addParticipant)]
    },
    wireTranscriptOnly: (record: CallRecord, observe: (chunk: TranscriptChunk) => void): void => {
      unwire()
      wiredTo = record
      unsubscribes = [audio.onTranscript(observe), audio.onTranscript(record.addLine)]
    },
    /** Does nothing if the capture now feeds another record. */
    release: (record: CallRecord): void => {
      if (wiredTo === record) unwire()
    },
  }
}
export type CaptureFeeds = ReturnType<typeof makeCaptureFeeds>
