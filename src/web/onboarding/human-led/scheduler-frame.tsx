import { useEffect, useEffectEvent, useRef } from "react"
import { readSchedulerMessage } from "./scheduler-message.ts"
import { type BookingIdentity, SCHEDULER_SCRIPT_URL, SCHEDULER_URL, schedulerEmbedUrl } from "./scheduler-settings.ts"

interface Props {
  readonly identity: BookingIdentity
  readonly hidden: boolean
  readonly onBooked: (startsAt: Date, joinUrl: string) => void
  /** Something was booked, but the message doesn't say for when. */
  readonly onUnreadable: () => void
  readonly onLoadError: () => void
}

/** The scheduling service's own script fills the container with its page. A new `key` loads it again. */
export const SchedulerFrame = ({ hidden, identity, onBooked, onLoadError, onUnreadable }: Props) => {
  const container = useRef<HTMLDivElement>(null)
  const reportLoadError = useEffectEvent(onLoadError)
  useEffect(() => {
    const holder = container.current
    const script = document.createElement("script")
    script.src = SCHEDULER_SCRIPT_URL
    script.addEventListener("error", () => reportLoadError())
    document.body.append(script)
    return () => {
      script.remove()
      holder?.replaceChildren()
    }
  }, [])

  const lastStart = useRef<number>(null)
  const receive = useEffectEvent((event: MessageEvent<unknown>) => {
    const message = readSchedulerMessage(event, new URL(SCHEDULER_URL).origin)
    if (message.kind === "unreadable") onUnreadable()
    if (message.kind !== "booked" || message.startsAt.getTime() === lastStart.current) return
    lastStart.current = message.startsAt.getTime()
    onBooked(message.startsAt, message.joinUrl)
  })
  useEffect(() => {
    const listener = (event: MessageEvent<unknown>) => receive(event)
    window.addEventListener("message", listener)
    return () => window.removeEventListener("message", listener)
  }, [])

  return (
    <div
      ref={container}
      hidden={hidden}
      data-src={schedulerEmbedUrl(identity)}
      className="meetings-iframe-container min-h-[38rem]"
    />
  )
}
