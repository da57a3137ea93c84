/*
 * Holds the pure rules of sharing: which modes a viewer is offered, who may invite, who sees
 * activity, and the sentences that explain access. The functions keep no state and work on what
 * they are passed, mostly an access policy or its summary. Those that accept a null policy answer
 * false or fall back to the summary, so callers can use them before the policy has loaded.
 */
import type { TeamPersona } from "#web/account/team-persona.ts"
import type { AccessPolicy, AccessSummary, LinkActivity, SharedAccessMode } from "#web/api/library/entry-access.ts"
import { ACCESS_MODE_LABELS } from "../entry-views/entry-icons.tsx"

export const VIEWER_ROLE = "viewer"

export const SHARE_MODE_EXPLANATIONS: Readonly<Record<AccessSummary, string>> = {
  only_you: "Only you can open this link",
  invited: "Only people invited can open this link",
  team: "Anyone on your team can open this link",
  link: "Anyone with the link can open this link",
}

export interface ModeOption {
  readonly mode: SharedAccessMode
  readonly label: string
}

const optionOf = (mode: SharedAccessMode): ModeOption => ({ mode, label: ACCESS_MODE_LABELS[mode] })

export const LINK_MODE_OPTION = optionOf("link")
export const INVITED_TEAM_MODE_OPTIONS: ReadonlyArray<ModeOption> = [optionOf("invited"), optionOf("team")]
export const TEAM_SHARE_MODE_OPTIONS: ReadonlyArray<ModeOption> = [...INVITED_TEAM_MODE_OPTIONS, LINK_MODE_OPTION]
/**
 * The mode is still "invited", but it carries the "only_you" label, since this author is offered
 * no way to invite anyone.
 */
export const INDIVIDUAL_SHARE_MODE_OPTIONS: ReadonlyArray<ModeOption> = [
  { mode: "invited", label: ACCESS_MODE_LABELS.only_you },
  LINK_MODE_OPTION,
]

/** An admin can leave a public link on, but not turn one on. */
export const adminModeOptions = ({ mode }: AccessPolicy): ReadonlyArray<ModeOption> =>
  mode === "link" ? TEAM_SHARE_MODE_OPTIONS : INVITED_TEAM_MODE_OPTIONS

/**
 * Tests against the full team list, not the options on offer, so "link" passes for an admin too.
 * "only_you" fails, being a summary and not a mode.
 */
export const isShareAccessMode = (value: string): value is SharedAccessMode =>
  TEAM_SHARE_MODE_OPTIONS.some(({ mode }) => mode === value)

export const entryAccessUserIds = ({ author, invitees }: AccessPolicy): ReadonlySet<string> =>
  new Set([author, ...invitees].map(({ userId }) => userId))

/**
 * An owner qualifies only with a team, while an admin does whatever the persona.
 */
export const canInvite = (policy: AccessPolicy | null, persona: TeamPersona): boolean =>
  policy?.control === "admin" || (policy?.control === "owner" && persona.kind === "team")

export const showsLinkActivity = (policy: AccessPolicy | null): boolean =>
  policy?.control === "owner" && policy.summary === "link"

/** An admin may change who has access to an entry that they can't open themselves. */
export const viewerCanOpen = ({ control, invitees, mode }: AccessPolicy, viewerId: string | null): boolean =>
  control !== "admin" || mode === "team" || invitees.some(({ userId }) => userId === viewerId)

/**
 * The usual "Only you" sentence would mislead an admin, who isn't the author, so this case names
 * the author instead.
 */
export const shareExplanation = (summary: AccessSummary, policy: AccessPolicy | null): string =>
  policy?.control === "admin" && summary === "only_you"
    ? `Nobody can open this link while ${policy.author.name} is off the team`
    : SHARE_MODE_EXPLANATIONS[summary]

export const linkActivityText = ({ opens, readingNow }: Pick<LinkActivity, "opens" | "readingNow">): string => {
  if (opens === 0) return "Not opened yet"
  // Readers are mentioned from the second open on: 1 open with 1 reader gives "Opened once", while
  // 2 with 1 gives "Opened 2 times · 1 reading now".
  if (opens === 1) return "Opened once"
  const opened = `Opened ${opens.toLocaleString()} times`
  return readingNow > 0 ? `${opened} · ${readingNow.toLocaleString()} reading now` : opened
}
