import { useCurrentUser } from "./current-user.ts"

/** The user's company as a text names it: "halvorn.example". */
export const useEmailDomainLabel = (): string =>
  /@([^@]*)$/
    .exec(useCurrentUser()?.email ?? "")?.[1]
    ?.trim()
    .toLowerCase() || "your email domain"
