/*
 * Holds the fixed documents that connected accounts offer, as plain data looked up by connector.
 * Two connectors share one list and a third has its own, while a lookup under another connector's
 * name gives undefined.
 */
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"

export interface RemoteDocument {
  readonly id: string
  readonly title: string
  /**
   * An age and not a date, so a document is equally old whenever the backend runs.
   */
  readonly daysAgo: number
  readonly text: string
}

/**
 * Both `drive` and `onedrive` use this array, so an edit shows in both. The context tests search
 * it for "price" and "security" and expect one match each, then look for "1,200 a year" and
 * "thirty days" in the answers.
 */
const FILES: ReadonlyArray<RemoteDocument> = [
  {
    id: "price-list",
    title: "Halvorn price list",
    daysAgo: 2,
    text: `A full seat costs 1,200 a year, and an occasional seat 360.
An occasional seat is for anybody who signs in on fewer than five days a month.
Each depot beyond the second costs 4,000 to set up.`,
  },
  {
    id: "security-overview",
    title: "Security overview for customers",
    daysAgo: 9,
    text: `Customer data stays in the customer's own region, encrypted at rest and in transit.
An outside firm runs a penetration test every six months.
Backups are kept for thirty days.`,
  },
  {
    id: "pilot-checklist",
    title: "Pilot checklist: from kickoff to review",
    daysAgo: 24,
    text: `A pilot runs for four weeks in at most two depots.
The customer names one dispatcher as the contact before the kickoff.
Late arrivals and planning time are measured in the week before the pilot starts.`,
  },
]

/**
 * The context tests expect "competitor" to match one page only, and quote its sentence about the
 * separate app.
 */
const PAGES: ReadonlyArray<RemoteDocument> = [
  {
    id: "5f1c7a90-3b2e-4d68-9a41-c07e2d5b8f13",
    title: "Competitor notes: Routewell",
    daysAgo: 4,
    text: `Routewell is about a fifth cheaper for each seat, but charges for every route beyond 500 a month.
Their drivers need a separate app.`,
  },
  {
    id: "b84d02e6-71af-4c35-8e92-1a6f3c9d7e50",
    title: "Discount policy",
    daysAgo: 31,
    text: `A seller may give a discount of up to ten percent without asking.
A discount above twenty percent needs Finance and a term of three years.`,
  },
]

/** The documents of every connected account. The stand-ins for the other connectors offer none. */
export const REMOTE_DOCUMENTS: Readonly<Record<string, ReadonlyArray<RemoteDocument>>> = {
  drive: FILES,
  onedrive: FILES,
  notion: PAGES,
} satisfies Partial<Record<ConnectorProvider, unknown>>
