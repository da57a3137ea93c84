import { Effect, Layer } from "effect"
import type { UserId } from "#contract/common/identifiers.ts"
import { button, paragraph } from "../connectors/consent-pages.ts"
import { consentRoute, expired, html, returnTo } from "../connectors/consent-visit.ts"
import { formPage } from "../form-page.ts"
import { Backend } from "../services.ts"
import { CONSENT_PATHS } from "./calendar-round-trip.ts"

const ADMIN_REQUIRED = "AADSTS90094: The grant requires admin permission."
const USER_DECLINED = "AADSTS65004: User declined to consent to access the app."

/** Stands in for the consent pages of Google and Microsoft. */
export const CalendarConsentLive = Layer.unwrap(
  Effect.map(Backend, ({ world: { calendar, people } }) => {
    const { googleFlows, outlookAttempts } = calendar
    const page = (vendor: string, name: string, userId: UserId, otherChoice = "") =>
      html(
        formPage(`Connect ${name} to Orvo`, [
          paragraph(
            `A local stand-in for ${vendor}'s consent page. Orvo asks to read the calendar of ${people.byId.get(userId)?.email}.`,
          ),
          button("approve", "Allow"),
          otherChoice,
          button("deny", "Deny"),
        ]),
      )

    const google = consentRoute(CONSENT_PATHS.google, ({ decision, state }) => {
      const flow = googleFlows.byState(state)
      if (!flow) return expired
      if (!decision) return page("Google", "Google Calendar", flow.userId)
      const answer = decision === "approve" ? { code: googleFlows.grant(flow) } : { error: "access_denied" }
      return returnTo(flow.redirectUri, { ...answer, state })
    })

    const microsoft = consentRoute(CONSENT_PATHS.microsoft, ({ decision, state }) => {
      const attempt = outlookAttempts.byState(state)
      if (!attempt || outlookAttempts.phaseOf(attempt) !== "pending") return expired
      if (!decision) {
        return page(
          "Microsoft",
          "Outlook Calendar",
          attempt.userId,
          button("needs-admin", "Require an admin's approval"),
        )
      }
      if (decision === "approve") return returnTo(attempt.redirectUri, { code: outlookAttempts.grant(attempt), state })
      const description = decision === "needs-admin" ? ADMIN_REQUIRED : USER_DECLINED
      return returnTo(attempt.redirectUri, { error: "access_denied", error_description: description, state })
    })

    return Layer.merge(google, microsoft)
  }),
)
