import type { TranscriptProgressionSnapshot } from "./transcript-progression-counters.ts"

/** The counters as the fields of a log line. */
export const describeProgression = (counts: TranscriptProgressionSnapshot): Record<string, string> => ({
  events: String(counts.events),
  finals: String(counts.finals),
  transitions: String(counts.transitions),
  backward_text_transitions: String(counts.backwardTextTransitions),
  unchanged_resends: String(counts.unchangedResends),
  peak_events_per_second: String(counts.peakEventsPerSecond),
  partials_per_final: counts.partialsPerFinal?.toFixed(2) ?? "n/a",
  backward_rate: counts.transitions === 0 ? "n/a" : (counts.backwardTextTransitions / counts.transitions).toFixed(4),
  speaker_changes_within_utterance: String(counts.speakerChangesWithinUtterance),
  events_id_and_name: String(counts.idAndName),
  events_name_only: String(counts.nameOnly),
  events_id_only: String(counts.idOnly),
  events_neither: String(counts.neither),
  unkeyed_joined_other: String(counts.unkeyedJoinedOther),
  keyed_adopted_unkeyed: String(counts.keyedAdoptedUnkeyed),
  unkeyed_closed_other: String(counts.unkeyedClosedOther),
  events_with_spoken_timing: String(counts.eventsWithSpokenTiming),
  spoken_start_reanchors: String(counts.spokenStartReanchors),
  max_reanchor_seconds: counts.maxReanchorSeconds.toFixed(2),
  spoken_start_advances: String(counts.spokenStartAdvances),
  max_advance_seconds: counts.maxAdvanceSeconds.toFixed(2),
})
