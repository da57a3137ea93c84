/**
 * Browser storage that never throws. Private modes and full quotas refuse even the look at `localStorage`; what is kept
 * here only spares the user a step, so a refusal reads as "nothing stored".
 */
type Area = "localStorage" | "sessionStorage"

const reader =
  (area: Area) =>
  <A>(key: string, parse: (stored: string | null) => A): A | null => {
    try {
      return parse(window[area].getItem(key))
    } catch {
      return null
    }
  }

const change = (area: Area, apply: (storage: Storage) => void): void => {
  try {
    apply(window[area])
  } catch {
    // See above: only the memory of it is lost.
  }
}

export const readLocalStorageItem = reader("localStorage")
export const writeLocalStorageItem = (key: string, value: string): void =>
  change("localStorage", (storage) => storage.setItem(key, value))
export const removeLocalStorageItem = (key: string): void =>
  change("localStorage", (storage) => storage.removeItem(key))

export const readSessionStorageItem = reader("sessionStorage")
export const writeSessionStorageItem = (key: string, value: string): void =>
  change("sessionStorage", (storage) => storage.setItem(key, value))
export const removeSessionStorageItem = (key: string): void =>
  change("sessionStorage", (storage) => storage.removeItem(key))
