/**
 * Messages between this process and a page are text. These two functions preserve values that a structured clone
 * supports but JSON doesn't: dates, bytes, undefined members, and numbers such as NaN. They are also injected into the
 * page as source text, so they can't use anything from this module.
 */
export const encodeWire = (value: unknown): string => {
  const encode = (item: unknown): unknown => {
    if (typeof item === "function" || typeof item === "symbol") throw new Error("An object could not be cloned.")
    if (item === undefined) return { $: "undefined" }
    if (typeof item === "bigint") return { $: "bigint", text: String(item) }
    if (typeof item === "number" && !Number.isFinite(item)) return { $: "number", text: String(item) }
    if (typeof item !== "object" || item === null) return item
    if (item instanceof Date) return { $: "date", at: item.getTime() }
    if (item instanceof Error) return { $: "error", name: item.name, message: item.message }
    if (item instanceof Uint8Array) return { $: "bytes", bytes: Array.from(item) }
    if (Array.isArray(item)) return item.map(encode)
    const members = Object.entries(item).map(([key, member]) => [key, encode(member)])
    return "$" in item ? { $: "object", members } : Object.fromEntries(members)
  }
  return JSON.stringify(encode(value))
}

export const decodeWire = (text: string): unknown => {
  // oxlint-disable-next-line typescript/no-explicit-any -- the form that the function above wrote
  const decode = (item: any): unknown => {
    if (typeof item !== "object" || item === null) return item
    if (Array.isArray(item)) return item.map(decode)
    switch (item.$) {
      case "undefined":
        return undefined
      case "bigint":
        return BigInt(item.text)
      case "number":
        return Number(item.text)
      case "date":
        return new Date(item.at)
      case "error":
        return Object.assign(new Error(item.message), { name: item.name })
      case "bytes":
        return Uint8Array.from(item.bytes)
    }
    const members: Array<[string, unknown]> = item.$ === "object" ? item.members : Object.entries(item)
    return Object.fromEntries(members.map(([key, member]) => [key, decode(member)]))
  }
  return decode(JSON.parse(text))
}
