import type { ReactNode } from "react"
import { ActionRow, FinePrint, FocusHeadingOnMount, StatusPage } from "#web/account/status-page.tsx"
import { OpenAppLink } from "../open-app-link.tsx"

interface Props {
  readonly organizationName: string
  /** The action that tries again. */
  readonly children: ReactNode
}

export const MergeRefusedView = ({ organizationName, children }: Props) => (
  <FocusHeadingOnMount>
    <StatusPage
      heading="Setting up didn't finish"
      body={`Something went wrong before your account moved to ${organizationName}. Nothing changed — you're still on your individual account, and you can try again.`}
      quietBody
    >
      <ActionRow className="mt-0">
        {children}
        <OpenAppLink variant="outline">Back to Orvo</OpenAppLink>
      </ActionRow>
      <FinePrint>If this keeps happening, let your admin know.</FinePrint>
    </StatusPage>
  </FocusHeadingOnMount>
)
