export const BASE64_ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"

/** Undoes one level of percent escapes, byte by byte: unlike `decodeURIComponent` it can't fail. */
export const decodeOnce = (text: string): string => {
  let decoded = ""
  let done = 0
  for (let at = text.indexOf("%"); at >= 0; at = text.indexOf("%", at + 1)) {
    const byte = Number.parseInt(text.charAt(at + 1), 16) * 16 + Number.parseInt(text.charAt(at + 2), 16)
    if (Number.isNaN(byte)) continue
    decoded += text.slice(done, at) + String.fromCharCode(byte)
    done = at + 3
  }
  return decoded + text.slice(done)
}

/** The parameter's first value, not decoded. The parameter's name is case-insensitive. */
export const rawQueryParameter = (search: string, parameter: string): string | null =>
  new RegExp(`[?&]${parameter.replace(/\W/g, "\\$&")}=([^&]*)`, "i").exec(search)?.[1] || null

const BASE64 = new RegExp(`^([${BASE64_ALPHABET}]*)=*$`)

export const decodeBase64 = (text: string): string | null => {
  const digits = text !== "" && text.length % 4 === 0 ? BASE64.exec(text)?.[1] : undefined
  if (digits === undefined) return null
  // A last digit on its own holds less than a byte, and `atob` would throw at it.
  return atob(digits.length % 4 === 1 ? digits.slice(0, -1) : digits)
}

export const encodeBase64 = (text: string): string | null => (/[\u0100-\uffff]/.test(text) ? null : btoa(text))

export const conversationIdFromPayload = (payload: string): string | null => {
  const opening = /"conversationId"\s*:\s*"/.exec(payload)
  if (!opening) return null
  let id = ""
  for (let at = opening.index + opening[0].length; at < payload.length; at++) {
    if (payload[at] === '"') return id || null
    id += payload.charAt(payload[at] === "\\" ? ++at : at)
  }
  return null
}

/** In the link of an anonymous Teams join, the meeting is in the parameter "coords": JSON in base64. */
export const coordsPayload = (search: string): string | null =>
  decodeBase64(decodeOnce(rawQueryParameter(search, "coords") ?? ""))

export const coordsConversationId = (search: string): string | null => {
  const payload = coordsPayload(search)
  return payload?.trimStart().startsWith("{") ? conversationIdFromPayload(payload) : null
}
