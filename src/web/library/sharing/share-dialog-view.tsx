/*
 * Lays out the share dialog's title, body and footer from props alone, without state or requests
 * of its own. `ShareBody` picks one of four bodies by the policy's control and then by the
 * viewer's persona. The footer explains the current access and holds the link activity and the
 * caller's action when these are given.
 */
import type { ReactNode } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { DialogDescription, DialogTitle } from "#design-system/dialogs/dialog.tsx"
import type { TeamPersona } from "#web/account/team-persona.ts"
import type { AccessPolicy, AccessSummary, LinkActivity } from "#web/api/library/entry-access.ts"
import { AccessIcon } from "../entry-views/entry-icons.tsx"
import {
  AdminShareBody,
  PrivateShareBody,
  ReadOnlyShareBody,
  type ShareControls,
  TeamShareBody,
} from "./share-bodies.tsx"
import { linkActivityText, shareExplanation } from "./share-rules.ts"

export const LinkActivityText = ({ activity }: { readonly activity: LinkActivity }) => (
  <p className="type-micro text-muted-foreground tabular-nums">{linkActivityText(activity)}</p>
)

interface ShareDialogViewProps {
  readonly name: string
  /** Stands in for the policy's summary until that is known. */
  readonly access: AccessSummary
  readonly policy: AccessPolicy | null
  readonly failed: boolean
  readonly persona: TeamPersona
  /**
   * Null hides the line, whether activity doesn't apply or isn't known.
   */
  readonly activity: LinkActivity | null
  readonly controls: ShareControls
  readonly footerAction: ReactNode
}

/**
 * The order of the checks matters: a missing or read-only policy is settled first, so the bodies
 * below get a policy that can be changed. Admin control comes before the persona, because it
 * decides the body whatever the persona is.
 */
const ShareBody = ({ access, controls, failed, persona, policy }: ShareDialogViewProps) => {
  if (!policy || policy.control === "read_only") {
    return <ReadOnlyShareBody summary={policy?.summary ?? access} policy={policy} failed={failed} />
  }
  if (policy.control === "admin") return <AdminShareBody {...controls} policy={policy} />
  if (persona.kind === "team") return <TeamShareBody {...controls} policy={policy} />
  return <PrivateShareBody {...controls} policy={policy} />
}

export const ShareDialogView = (props: ShareDialogViewProps) => {
  const { access, activity, footerAction, name, policy } = props
  // One value feeds both the icon and the explanation, so the two can't disagree.
  const summary = policy?.summary ?? access
  return (
    <>
      <DialogTitle className="pr-6 font-semibold">
        <TruncatedText text={`Share "${name}"`} side="bottom" />
      </DialogTitle>
      <ShareBody {...props} />
      <footer className="-mx-6 -mb-2 flex min-h-12 flex-wrap items-center gap-3 border-t border-border-subtle px-6 pt-4">
        <div className="flex min-w-48 flex-1 gap-2">
          <AccessIcon access={summary} decorative className="mt-0.5 text-muted-foreground" />
          <div className="min-w-0">
            <DialogDescription>{shareExplanation(summary, policy)}</DialogDescription>
            {activity && <LinkActivityText activity={activity} />}
          </div>
        </div>
        {footerAction}
      </footer>
    </>
  )
}
