import { onTestFinished } from "vitest"
import { type EventProperties, getAnalytics, registerAnalytics } from "#web/base/analytics/analytics.ts"

/** The events that the page tracks until the running test ends, as `[name, properties]`. */
export const recordAnalytics = () => {
  const events: Array<readonly [name: string, properties?: EventProperties]> = []
  const unregister = registerAnalytics({
    ...getAnalytics(),
    trackEvent: (name, properties) => void events.push(properties ? [name, properties] : [name]),
  })
  onTestFinished(unregister)
  return events
}
