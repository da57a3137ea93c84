import { ACTION_CARD_CTA_LABELS } from "#web/api/actions/action-records.ts"

/** The assistant writes the label, and doesn't always keep to sentence case. */
export const canonicalCtaLabel = (label: string): string =>
  ACTION_CARD_CTA_LABELS.find((listed) => listed.toLowerCase() === label.toLowerCase()) ?? label

const PROGRESS_LABELS = new Map<string, string>([
  ["Add Orvo to call", "Adding Orvo…"],
  ["Create workspace", "Creating…"],
  ["Connect account", "Connecting…"],
  ["Connect calendar", "Connecting…"],
])

export const ctaProgressLabel = (label: string): string => PROGRESS_LABELS.get(canonicalCtaLabel(label)) ?? `${label}…`

const OWN_ICONS = new Map([
  ["material-symbols:auto-awesome", "ph:sparkle"],
  ["material-symbols:calendar-today", "ph:calendar-blank"],
  ["material-symbols:folder", "ph:folder"],
  ["material-symbols:headphones", "ph:headphones"],
  ["material-symbols:schedule", "ph:clock"],
  ["material-symbols:videocam", "ph:video-camera"],
])

/** The backend names its icons in another collection than the app draws with. */
export const mapActionIcon = (name: string): string => OWN_ICONS.get(name) ?? name
