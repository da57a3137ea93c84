export const ORG_APPROVAL_NEEDED_MESSAGE =
  "This connection needs a one-time approval by your organization. We've opened its settings, where you can copy an approval link to send to an admin."

export const DEFAULT_ADMIN_STEPS = [
  "Open the approval link below",
  "Sign in with an admin account",
  "Review and accept the requested permissions",
]

const messageToAdmin = (label: string, need: string, steps: ReadonlyArray<string>, link: string | null): string =>
  [
    `Hi! Could you enable ${label} for our organization?`,
    `Connecting ${label} needs a one-time ${need}.`,
    ["Here's the one-time setup:", ...steps.map((step, index) => `${index + 1}. ${step}`)].join("\n"),
    link,
    "It's a one-time action for the whole organization — each of us still connects our own account afterwards.",
    "I'll try connecting again once you confirm it's on.",
  ]
    .filter((paragraph) => paragraph !== null)
    .join("\n\n")

export const buildApprovalRequestMessage = (label: string, link: string): string =>
  messageToAdmin(
    label,
    "approval by an admin of our organization's account",
    DEFAULT_ADMIN_STEPS,
    `Approval link: ${link}`,
  )

export const buildAdminSetupMessage = (
  label: string,
  steps: ReadonlyArray<string>,
  redirectUri: string | null,
): string =>
  messageToAdmin(
    label,
    `setup by an admin of our organization's ${label} account`,
    steps,
    redirectUri === null ? null : `Redirect URL: ${redirectUri}`,
  )
