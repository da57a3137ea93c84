import { Metric } from "effect"

const counter = (name: string) => Metric.counter(name, { incremental: true })

/** The server's metrics for the transcripts that pass through it. */
export const transcriptCounters = {
  webhookRejections: counter("webhook_rejections_total"),
  webhookIgnored: counter("webhook_ignored_total"),
  segmentsReceived: counter("transcript_segments_received_total"),
  deliveryEvents: counter("transcript_delivery_events_total"),
  gaps: counter("transcript_gaps_total"),
}
