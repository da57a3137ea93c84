import { clipped } from "#contract/common/text.ts"

export const AUTH_CODE_MAX_LENGTH = 4096
export const AUTH_STATE_MAX_LENGTH = 512
export const AUTH_ISS_MAX_LENGTH = 512
export const AUTH_ERROR_MAX_LENGTH = 64
export const AUTH_MESSAGE_MAX_LENGTH = 1024
export const AUTH_ERROR_DESCRIPTION_MAX_LENGTH = 256

/** The host and the path's segments, joined by "/" and without empty ones. */
export const linkSegments = ({ host, pathname }: URL): string =>
  [host, ...pathname.split("/")].filter((segment) => segment !== "").join("/")

/** Any web page can open a deep link, so the length of its parameters is limited. */
export const linkParameter = (link: URL, name: string, limit: number): string | undefined => {
  const value = link.searchParams.get(name)
  return value === null ? undefined : clipped(value, limit)
}
