import { createFileRoute } from "@tanstack/react-router"
import { TermsInterstitial } from "../terms/terms-interstitial.tsx"

export const Route = createFileRoute("/terms")({ component: TermsInterstitial })
