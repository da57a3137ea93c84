import { createFileRoute } from "@tanstack/react-router"
import { PracticeCallPortProvider } from "#web/threads/practice/practice-call-port-provider.tsx"
import { NotAvailable } from "../../plain/not-available.tsx"

export const Route = createFileRoute("/panel/$threadId")({
  component: () => (
    <PracticeCallPortProvider>
      <main className="flex h-dvh rounded-large border border-border-strong bg-background">
        <NotAvailable icon="ph:chat-circle" purpose="The conversation and the transcript of this call." />
      </main>
    </PracticeCallPortProvider>
  ),
})
