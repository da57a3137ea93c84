import { Button } from "#design-system/controls/button.tsx"
import { ActionRow, FocusHeadingOnMount, StatusPage } from "#web/account/status-page.tsx"

export const AccessEndedScreen = ({ onSignOut }: { readonly onSignOut: () => void }) => (
  <main className="grid min-h-dvh place-items-center">
    <FocusHeadingOnMount>
      <StatusPage heading="Your access to your organization has ended" body="Your work stays with the team." quietBody>
        <ActionRow className="mt-0">
          <Button variant="secondary" onClick={onSignOut}>
            Sign out
          </Button>
        </ActionRow>
      </StatusPage>
    </FocusHeadingOnMount>
  </main>
)
