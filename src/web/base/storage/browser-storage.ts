import { Schema } from "effect"
import { storedValue } from "./persisted-atom.ts"

// Shorthands of `storedValue` for plain texts that belong to no user.

type Area = "local" | "session"

const textAt = (area: Area, key: string) => storedValue({ key, area, schema: Schema.String })

const reader =
  (area: Area) =>
  <A>(key: string, parse: (stored: string | null) => A): A =>
    parse(textAt(area, key).read())

export const readLocalStorageItem = reader("local")
export const writeLocalStorageItem = (key: string, value: string): void => void textAt("local", key).write(value)
export const removeLocalStorageItem = (key: string): void => void textAt("local", key).write(null)

export const readSessionStorageItem = reader("session")
export const writeSessionStorageItem = (key: string, value: string): void => void textAt("session", key).write(value)
export const removeSessionStorageItem = (key: string): void => void textAt("session", key).write(null)
