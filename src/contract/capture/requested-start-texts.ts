import type { NoticeContent } from "./start-refusal.ts"

/** Said of a meeting whose recording was requested before its call. */
export const START_REQUESTED_LABEL = "Starts when you join"
export const START_REQUESTED_CONTENT: NoticeContent = {
  title: "Ready to transcribe",
  body: "Orvo starts when you join the call.",
}
