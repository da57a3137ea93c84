import { createFileRoute } from "@tanstack/react-router"
import { ShareRedeemPage } from "#web/library/public-page/share-redeem-page.tsx"

export const Route = createFileRoute("/share/")({ component: ShareRedeemPage })
