import type { Turn } from "../turns/turn.ts"
import { type Account, accountOfDeal, dealsOpenTo } from "./accounts.ts"
import { mayUseConnector } from "./automation-run.ts"
import { accessTo, mcpToolName } from "./connector-access.ts"
import type { Deal } from "./deal.ts"
import { dealSource } from "./sources.ts"

export const dealOf = (turn: Turn, { key }: Account): Deal | undefined =>
  dealsOpenTo(turn).find((deal) => accountOfDeal(deal).key === key)

/** Reads deals from the CRM, sorted by closing date, and adds them to the reply's sources. */
export const readDeals = (turn: Turn, account?: Account): ReadonlyArray<Deal> => {
  const found = dealsOpenTo(turn)
    .filter((deal) => !account || accountOfDeal(deal).key === account.key)
    .toSorted((one, other) => one.closesAt - other.closesAt)
  turn.steps.push({
    toolName: mcpToolName("hubspot", "search_records"),
    label: account ? `Opening the ${account.name} deal` : "Reading your open deals",
    args: { objectType: "deal", query: account?.name ?? "open" },
    provider: "hubspot",
    sources: found.map(dealSource),
  })
  return found
}

export const mayReadDeals = (turn: Turn): boolean =>
  mayUseConnector(turn, "hubspot") &&
  accessTo(turn.world, turn.person, "hubspot", "search_records")?.policy === "always_allow"

/** For answers to which a deal is only an addition: they omit it instead of asking for approval to read the CRM. */
export const readDealsIfAllowed = (turn: Turn, account?: Account): ReadonlyArray<Deal> =>
  mayReadDeals(turn) ? readDeals(turn, account) : []
