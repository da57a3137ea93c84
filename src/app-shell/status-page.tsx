import { useAtomValue } from "@effect/atom-react"
import { AsyncResult } from "effect/reactivity"
import { Wordmark } from "#design-system/wordmark.tsx"
import { serverHealth } from "#web/api/health-client.ts"
import { desktopSession } from "./desktop-session.ts"
import { desktopStatus, serverStatus, type Status } from "./status-rules.ts"

const DOT = { good: "bg-success", waiting: "bg-muted-foreground", bad: "bg-destructive" } as const

const StatusRow = ({ name, status }: { readonly name: string; readonly status: Status }) => (
  <div className="flex h-14 items-center gap-3 border-t border-border-subtle px-4">
    <span className={`size-2 rounded-pill ${DOT[status.mood]}`} />
    <dt className="font-display text-sm font-medium">{name}</dt>
    <dd className="ml-auto text-sm text-muted-foreground">{status.text}</dd>
  </div>
)

/** Says whether the two things that the page stands on are there: the desktop app around it and the server behind it. */
export const StatusPage = () => (
  <main className="grid min-h-screen place-content-center p-6">
    <div className="w-[420px] max-w-full">
      <Wordmark />
      <h1 className="mt-8 font-display text-[2rem]/9">Good to see you.</h1>
      <p className="mt-2 mb-6 text-muted-foreground">Orvo is running and waits for your next call.</p>
      <dl className="rounded border border-border bg-card *:first:border-t-0">
        <StatusRow name="Desktop app" status={desktopStatus(useAtomValue(desktopSession))} />
        <StatusRow
          name="Server"
          status={serverStatus(AsyncResult.map(useAtomValue(serverHealth), ({ status }) => status))}
        />
      </dl>
    </div>
  </main>
)
