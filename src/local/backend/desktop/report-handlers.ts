import { Effect } from "effect"
import { ClientDiagnosticRateLimited } from "#contract/backend/backend-errors.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import { serve } from "../serving.ts"
import { MINUTE_MS } from "../time.ts"
import type { Reported } from "./report-store.ts"

const DIAGNOSTICS_PER_MINUTE = 30

export const reportHandlers = serve(DesktopShellGroup, ({ world }) => {
  /** Ignores duplicates: the desktop app repeats a report if it has received no response. */
  const keepOnce = <Body>(held: Array<Reported<Body>>, body: Body, keyOf: (body: Body) => string) =>
    Effect.map(CurrentUser, ({ id: userId }) => {
      if (held.some((report) => report.userId === userId && keyOf(report) === keyOf(body))) return
      held.push({ ...body, userId, receivedAt: world.now() })
    })

  return {
    // Doesn't check the session of an audit event: the desktop app's outbox may hold events from before a restart.
    logConsentAudit: ({ payload }) =>
      Effect.as(
        keepOnce(world.reports.consentAudit, payload, ({ id }) => id),
        {},
      ),
    logChatNoticeAudit: ({ payload }) =>
      Effect.as(
        keepOnce(world.reports.chatNoticeAudit, payload, ({ id }) => id),
        {},
      ),
    reportAssistEvent: ({ payload }) =>
      Effect.as(
        keepOnce(world.reports.assists, payload, ({ assistId, kind }) => `${kind} ${assistId}`),
        { ok: true },
      ),
    reportClientDiagnostic: Effect.fnUntraced(function* ({ payload }) {
      const [{ id: userId }, receivedAt] = [yield* CurrentUser, world.now()]
      const recent = world.reports.diagnostics.filter(
        (one) => one.userId === userId && one.receivedAt > receivedAt - MINUTE_MS,
      )
      if (recent.length >= DIAGNOSTICS_PER_MINUTE) {
        return yield* new ClientDiagnosticRateLimited({ message: "Too many diagnostics within a minute." })
      }
      world.reports.diagnostics.push({ ...payload, userId, receivedAt })
      return { ok: true }
    }),
  }
})
