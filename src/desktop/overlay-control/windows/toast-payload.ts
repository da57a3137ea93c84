import type { NotificationOverlayPayload, NotificationOverlayVariant } from "#contract/overlay/overlay.ts"

type ToastContent = Omit<NotificationOverlayPayload, "variant">

/** The payload of a toast; whatever the content leaves out is null. */
export const toastPayload = (
  variant: NotificationOverlayVariant,
  content: { readonly [Field in keyof ToastContent]?: ToastContent[Field] | undefined },
): NotificationOverlayPayload => ({
  variant,
  title: content.title ?? null,
  body: content.body ?? null,
  meetingTitle: content.meetingTitle ?? null,
  meetingLink: content.meetingLink ?? null,
  calendarEventId: content.calendarEventId ?? null,
  promptResponse: content.promptResponse ?? null,
  callCard: content.callCard ?? null,
})
