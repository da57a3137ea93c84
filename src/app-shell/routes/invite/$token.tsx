import { createFileRoute } from "@tanstack/react-router"
import { InvitationPreviewPage } from "#web/team/acceptance/invitation-preview-page.tsx"

const InvitationScreen = () => <InvitationPreviewPage token={Route.useParams().token} />

export const Route = createFileRoute("/invite/$token")({ component: InvitationScreen })
