import { Schema } from "effect"
import { storedKeys, storedValue } from "#web/base/storage/persisted-atom.ts"

const COMPLETED = "ds:completed:"
const DELIVERED = "ds:delivered:"

export const DATA_SOURCE_STATUS_CONSUMER = "data-source-connections-status"

/** In per-tab storage, because the view that waits for a connection may be on the page that loads after it. */
const mark = (key: string) => storedValue({ key, schema: Schema.Literal("1"), area: "session", perUser: true })

export const markDataSourceCompleted = (provider: string): void => {
  for (const key of storedKeys("session")) {
    if (key.startsWith(DELIVERED) && key.endsWith(`:${provider}`)) mark(key).write(null)
  }
  mark(COMPLETED + provider).write("1")
}

/** True once per consumer for each connection of the provider that was completed in this tab. */
export const claimDataSourceCompletion = (consumer: string, provider: string): boolean => {
  const delivered = mark(`${DELIVERED}${consumer}:${provider}`)
  if (!mark(COMPLETED + provider).read() || delivered.read()) return false
  delivered.write("1")
  return true
}

export const completedDataSourceProviders = (): ReadonlyArray<string> =>
  storedKeys("session")
    .filter((key) => key.startsWith(COMPLETED))
    .map((key) => key.slice(COMPLETED.length))
