import type { ChatDeliveryCategory, ChatDeliveryDestination, ChatDeliverySettings } from "./chat-delivery.ts"

/** In the order of the rows of the delivery settings. */
export const DELIVERY_CATEGORIES = [
  { category: "call_summary", label: "Call summaries", field: "callSummaries" },
  { category: "prep", label: "Prep", field: "prep" },
  { category: "reminder", label: "Reminders", field: "reminders" },
  { category: "user_initiated", label: "User-initiated sends", field: "userInitiatedSends" },
] as const

export interface DeliverySetting {
  readonly enabled: boolean
  readonly destination: ChatDeliveryDestination
}

const fieldOf = (category: ChatDeliveryCategory) => DELIVERY_CATEGORIES.find((row) => row.category === category)!.field

export const deliveryCategorySetting = (
  settings: ChatDeliverySettings,
  category: ChatDeliveryCategory,
): DeliverySetting => ({
  enabled: settings[`${fieldOf(category)}Enabled`],
  destination: settings[`${fieldOf(category)}Destination`],
})

export const isDeliveryEnabled = (settings: ChatDeliverySettings, category: ChatDeliveryCategory): boolean =>
  deliveryCategorySetting(settings, category).enabled

export const applyDeliveryChange = (
  settings: ChatDeliverySettings,
  category: ChatDeliveryCategory,
  change: Partial<DeliverySetting>,
): ChatDeliverySettings => {
  const { destination, enabled } = { ...deliveryCategorySetting(settings, category), ...change }
  return { ...settings, [`${fieldOf(category)}Enabled`]: enabled, [`${fieldOf(category)}Destination`]: destination }
}
