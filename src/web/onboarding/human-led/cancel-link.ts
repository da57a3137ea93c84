import { httpsRunsIn, LINK_MAX_LENGTH } from "./message-link.ts"
import { SCHEDULER_APP_HOST } from "./scheduler-settings.ts"

const leadsToCancellation = (link: string): boolean => {
  const url = link.length <= LINK_MAX_LENGTH ? URL.parse(link) : null
  return (
    url !== null &&
    url.hostname === SCHEDULER_APP_HOST &&
    url.pathname.startsWith("/meetings/") &&
    Boolean(url.searchParams.get("cancelId"))
  )
}

/** The first link in a text that cancels an appointment with the scheduling service; empty without one. */
export const extractCancelUrl = (text: string): string =>
  httpsRunsIn(text)
    .map((run) => run.replaceAll("&amp;", "&"))
    .find(leadsToCancellation) ?? ""

export const isCancelUrl = (text: string): boolean => text !== "" && extractCancelUrl(text) === text
