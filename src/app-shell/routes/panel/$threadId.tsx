import { createFileRoute } from "@tanstack/react-router"
import { NotAvailable } from "../../plain/not-available.tsx"

export const Route = createFileRoute("/panel/$threadId")({
  component: () => (
    <main className="flex h-dvh rounded-large border border-border-strong bg-background">
      <NotAvailable icon="ph:chat-circle" purpose="The conversation and the transcript of this call." />
    </main>
  ),
})
