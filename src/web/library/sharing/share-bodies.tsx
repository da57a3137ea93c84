/*
 * Builds the dialog's body for each kind of viewer from a mode select, a field for inviting and a
 * list of people. The bodies that can change something spread one set of controls into these parts
 * and differ mainly in the modes they offer. The read-only body takes no controls and disables the
 * select.
 */
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import type { AccessPolicy, AccessSummary } from "#web/api/library/entry-access.ts"
import { AccessModeSelect } from "./access-mode-select.tsx"
import { InvitePeopleCombobox, type InvitePeopleComboboxProps } from "./invite-people-combobox.tsx"
import { PeopleWithAccessList } from "./people-with-access-list.tsx"
import {
  adminModeOptions,
  entryAccessUserIds,
  INDIVIDUAL_SHARE_MODE_OPTIONS,
  type ModeOption,
  TEAM_SHARE_MODE_OPTIONS,
} from "./share-rules.ts"

export interface ShareControls {
  readonly pending: boolean
  readonly onModeChange: (mode: string) => void
  readonly onRevoke: (userId: string) => void
  /**
   * `excluded` and `pending` are left out because `InvitedPeople` derives the one from the policy
   * and passes the other on.
   */
  readonly invitation: Omit<InvitePeopleComboboxProps, "excluded" | "pending">
}

interface BodyProps extends ShareControls {
  readonly policy: AccessPolicy
}

const ModeSelect = ({
  modes,
  onModeChange,
  pending,
  policy,
}: BodyProps & { readonly modes: ReadonlyArray<ModeOption> }) => (
  <AccessModeSelect
    summary={policy.summary}
    policy={policy}
    modes={modes}
    disabled={pending}
    onModeChange={onModeChange}
  />
)

/**
 * The excluded ids cover the author as well as the invitees, so neither can be picked again. For
 * an admin, `control` isn't "owner", and the author's name goes without " (you)".
 */
const InvitedPeople = ({ invitation, onRevoke, pending, policy }: BodyProps) => (
  <>
    <InvitePeopleCombobox {...invitation} excluded={entryAccessUserIds(policy)} pending={pending} />
    <PeopleWithAccessList
      policy={policy}
      authorIsViewer={policy.control === "owner"}
      invitees={policy.invitees}
      pending={pending}
      onRevoke={onRevoke}
    />
  </>
)

/** For an author without a team. */
export const PrivateShareBody = (props: BodyProps) => (
  <>
    <ModeSelect {...props} modes={INDIVIDUAL_SHARE_MODE_OPTIONS} />
    <PeopleWithAccessList policy={props.policy} authorIsViewer />
  </>
)

export const TeamShareBody = (props: BodyProps) => (
  <>
    <ModeSelect {...props} modes={TEAM_SHARE_MODE_OPTIONS} />
    <InvitedPeople {...props} />
  </>
)

/**
 * The modes depend on the current policy: once the mode is no longer "link", that choice is gone
 * from the next render.
 */
export const AdminShareBody = (props: BodyProps) => (
  <>
    <p className="type-helper text-pretty text-muted-foreground">
      {props.policy.author.name} is no longer on the team. You can change who has access.
    </p>
    <ModeSelect {...props} modes={adminModeOptions(props.policy)} />
    <InvitedPeople {...props} />
  </>
)

interface ReadOnlyBodyProps {
  /**
   * Passed apart from the policy, which may be null while this body is shown.
   */
  readonly summary: AccessSummary
  readonly policy: AccessPolicy | null
  readonly failed: boolean
}

/** Also shown while the policy is loading. */
export const ReadOnlyShareBody = ({ summary, policy, failed }: ReadOnlyBodyProps) => (
  <>
    {failed && <FailureNotice>Couldn't load who has access. Close and reopen to try again.</FailureNotice>}
    <AccessModeSelect
      summary={summary}
      policy={policy}
      modes={TEAM_SHARE_MODE_OPTIONS}
      disabled
      onModeChange={() => {}}
    />
    {policy && <PeopleWithAccessList policy={policy} authorIsViewer={false} />}
  </>
)
