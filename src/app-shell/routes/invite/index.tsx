import { createFileRoute } from "@tanstack/react-router"
import { InviteEntryPage } from "#web/team/acceptance/invitation-preview-page.tsx"

export const Route = createFileRoute("/invite/")({ component: InviteEntryPage })
