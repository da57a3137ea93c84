import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { AttributionMintFailed, ClaimTicket, ClaimTicketRateLimited, ClaimTicketRequest } from "./claim-ticket.ts"

/** For pages whose visitors have no account yet. The web app doesn't call it. */
export class MarketingAttributionGroup extends HttpApiGroup.make("marketingAttribution")
  .add(
    HttpApiEndpoint.post("mintClaimTicket", "/marketing-attribution/tickets", {
      payload: ClaimTicketRequest,
      success: ClaimTicket,
      error: [ClaimTicketRateLimited, AttributionMintFailed],
    }),
  )
  .prefix(API_V1_PREFIX) {}
