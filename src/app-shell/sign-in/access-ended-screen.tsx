import { useAtomRefresh } from "@effect/atom-react"
import { Button } from "#design-system/controls/button.tsx"
import { currentUserAtom } from "#web/account/current-user.ts"
import { ActionRow, FocusHeadingOnMount, StatusPage } from "#web/account/status-page.tsx"
import { useRereadOnFocus } from "#web/api/hooks/use-reread-on-focus.ts"

export const AccessEndedScreen = ({ onSignOut }: { readonly onSignOut: () => void }) => {
  // The user may have accepted an invitation back in another tab.
  useRereadOnFocus(useAtomRefresh(currentUserAtom))
  return (
    <main className="grid min-h-dvh place-items-center">
      <FocusHeadingOnMount>
        <StatusPage
          heading="Your access to your organization has ended"
          body="Your work stays with the team."
          quietBody
        >
          <ActionRow className="mt-0">
            <Button variant="secondary" onClick={onSignOut}>
              Sign out
            </Button>
          </ActionRow>
        </StatusPage>
      </FocusHeadingOnMount>
    </main>
  )
}
