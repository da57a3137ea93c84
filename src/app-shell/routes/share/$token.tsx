import { createFileRoute } from "@tanstack/react-router"
import { ShareTokenPage } from "#web/library/public-page/share-token-page.tsx"

const ShareScreen = () => <ShareTokenPage token={Route.useParams().token} />

export const Route = createFileRoute("/share/$token")({ component: ShareScreen })
