import { createFileRoute } from "@tanstack/react-router"
import { CustomizePage } from "../customize/customize-page.tsx"
import { validateCustomizeSearch } from "../root/route-searches.ts"

const CustomizeScreen = () => <CustomizePage tab={Route.useSearch().tab} />

export const Route = createFileRoute("/customize")({
  validateSearch: validateCustomizeSearch,
  component: CustomizeScreen,
})
