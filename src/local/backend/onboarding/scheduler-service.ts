/*
 * Plays the scheduling service: a page with time slots, a cancellation page and the script that
 * embeds the slot page in an iframe. GET and POST share one handler per page, which shows
 * something without a form and acts on a submitted one. A chosen slot becomes an appointment in
 * the onboarding store, and the page shown next reports the booking to the embedding page with a
 * posted message. The user's own booking record isn't written here.
 */
import { Effect, Layer } from "effect"
import { HttpRouter, HttpServerRequest, HttpServerResponse, UrlParams } from "effect/http"
import { button, paragraph } from "../connectors/consent-pages.ts"
import { expired, html } from "../connectors/consent-visit.ts"
import { formPage } from "../form-page.ts"
import { Backend } from "../services.ts"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"
import { SCHEDULER_PAGE_PATH, SCHEDULER_SCRIPT_PATH } from "../web-settings.ts"
import type { Appointment } from "./onboarding-store.ts"

const CANCEL_PATH = "/meetings/cancel"
const DAYS_OFFERED = 2
/**
 * Hours after midnight UTC, so 16.5 means 16:30.
 */
const HOURS_OFFERED = [15, 16.5, 18]

export const cancelUrlOf = (origin: string, { cancelId }: Appointment): string =>
  `${origin}${CANCEL_PATH}?cancelId=${cancelId}`

/** The scheduling service's embed script. It adds an iframe with the configured page to each container. */
const EMBED_SCRIPT = `for (const container of document.querySelectorAll(".meetings-iframe-container")) {
  const frame = document.createElement("iframe")
  frame.src = container.dataset.src + "&theme=" + getComputedStyle(container).colorScheme
  frame.title = "Scheduler"
  frame.style.cssText = "display: block; width: 100%; height: 100%; min-height: inherit; border: 0"
  container.replaceChildren(frame)
}
`

/** Formats the times in the browser's time zone. */
const LOCAL_TIMES = `<script>
  for (const slot of document.querySelectorAll("button[name=start]"))
    slot.textContent = new Date(Number(slot.value)).toLocaleString([], { weekday: "short", month: "short", day: "numeric", hour: "numeric", minute: "2-digit" })
</script>`

const offeredStarts = (now: number): ReadonlyArray<number> => {
  // Epoch time counts from a midnight in UTC, so the remainder is the time since today's midnight.
  // The days below start at day + 1, which keeps every offer in the future. At 09:00 UTC on 10
  // March, the first start is 1440 + 15 * 60 = 2340 minutes after midnight, which is 15:00 UTC on
  // 11 March.
  const midnight = now - (now % (DAY_MINUTES * MINUTE_MS))
  return Array.from({ length: DAYS_OFFERED }, (_, day) =>
    HOURS_OFFERED.map((hour) => midnight + ((day + 1) * DAY_MINUTES + hour * 60) * MINUTE_MS),
  ).flat()
}

const DARK = "<style>:root { color-scheme: dark }</style>"

/**
 * The buttons are sent without text, because the server doesn't know the browser's time zone.
 * LOCAL_TIMES fills them in and must come after them, since an inline script runs as soon as it is
 * parsed and finds only the elements above it.
 */
const slotsPage = (now: number, isDark: boolean): string =>
  formPage("Onboarding with an expert", [
    isDark ? DARK : "",
    paragraph("A local stand-in for the scheduling service. Choose a time."),
    ...offeredStarts(now).map((start) => `<button name="start" value="${start}" class="choice"></button>`),
    LOCAL_TIMES,
  ])

const bookedPage = (start: number): string => {
  const message = {
    meetingBookSucceeded: true,
    meetingsPayload: {
      bookingResponse: {
        postResponse: { timerange: { start, end: start + 30 * MINUTE_MS } },
        event: { conferenceUrl: "https://zoom.us/j/99120045871" },
      },
    },
  }
  return formPage("Your time is booked", [
    paragraph("We've sent you a calendar invite."),
    `<script>parent.postMessage(${JSON.stringify(message)}, "*")</script>`,
  ])
}

const visit = Effect.gen(function* () {
  const request = yield* HttpServerRequest.HttpServerRequest
  // Without a query string the second part is undefined, which gives empty parameters.
  const query = new URLSearchParams(request.url.split("?")[1])
  const form = request.method === "POST" ? UrlParams.toRecord(yield* request.urlParamsBody) : null
  return { query, form }
})

/** Simulates the service with which users book their onboarding call. */
export const SchedulerLive = Layer.unwrap(
  Effect.map(Backend, ({ world: { now, onboarding } }) => {
    const schedule = Effect.map(visit, ({ form, query }) => {
      const start = Number(form?.["start"])
      // A missing or unreadable start becomes NaN, so a GET and a POST without a usable choice
      // both show the slots.
      if (!start) return html(slotsPage(now(), query.get("theme") === "dark"))
      onboarding.makeAppointment(query.get("email") ?? "", start)
      return html(bookedPage(start))
    })
    const cancel = Effect.map(visit, ({ form, query }) => {
      const cancelId = query.get("cancelId") ?? ""
      // Checked before the form, so that reopening the link or submitting it again after the
      // cancellation gives the expired page.
      if (!onboarding.appointments.some((appointment) => appointment.cancelId === cancelId)) return expired
      // Opening the link only asks for confirmation. The appointment is removed on the POST.
      if (!form) return html(formPage("Cancel your onboarding call?", [button("approve", "Cancel the call")]))
      onboarding.cancelAppointment(cancelId)
      return html(formPage("Your call is cancelled", [paragraph("You can close this page.")]))
    })
    return Layer.mergeAll(
      HttpRouter.add("GET", SCHEDULER_PAGE_PATH, schedule),
      HttpRouter.add("POST", SCHEDULER_PAGE_PATH, schedule),
      HttpRouter.add("GET", CANCEL_PATH, cancel),
      HttpRouter.add("POST", CANCEL_PATH, cancel),
      HttpRouter.add(
        "GET",
        SCHEDULER_SCRIPT_PATH,
        HttpServerResponse.text(EMBED_SCRIPT, { contentType: "text/javascript" }),
      ),
    )
  }),
)
