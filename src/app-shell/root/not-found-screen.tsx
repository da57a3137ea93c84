import { Link } from "@tanstack/react-router"
import { Button } from "#design-system/controls/button.tsx"
import { ActionRow, StatusPage } from "#web/account/status-page.tsx"

const PLACE = "grid min-h-[70dvh] place-items-center"

export const NotFoundScreen = () => (
  <div className={PLACE}>
    <StatusPage heading="Page not found" body="The address may be mistyped, or the page has moved." quietBody>
      <ActionRow className="mt-0">
        <Button asChild variant="outline">
          <Link to="/home">Go to Home</Link>
        </Button>
      </ActionRow>
    </StatusPage>
  </div>
)
