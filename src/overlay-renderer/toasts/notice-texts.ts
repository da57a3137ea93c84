import type { OverlayShowPayload } from "#contract/overlay/overlay.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"

export interface NoticePayload extends Pick<OverlayShowPayload, "body" | "meetingTitle" | "title"> {
  readonly variant: "still_recording" | "stop_failed" | "info_only"
}

interface NoticeTexts {
  readonly title: string
  readonly subtitle: string
  readonly actionLabel: string | null
}

const bodyOrDefault = (body: string | null, fallback: string): string => body || fallback

/** An empty title is intended and kept, while an empty body is replaced like a missing one. */
export const toNoticeCard = ({ body, meetingTitle, title, variant }: NoticePayload): NoticeTexts => {
  switch (variant) {
    case "still_recording":
      return {
        title: title ?? "Orvo is still recording",
        subtitle: bodyOrDefault(body, "It's running in the background."),
        actionLabel: "Stop recording",
      }
    case "stop_failed":
      return {
        title: title ?? "Couldn't stop recording",
        subtitle: bodyOrDefault(body, "Retrying… Don't want to wait?"),
        actionLabel: "Restart Orvo",
      }
    case "info_only":
      return { title: title ?? meetingTitle ?? PRODUCT_NAME, subtitle: bodyOrDefault(body, ""), actionLabel: null }
  }
}
