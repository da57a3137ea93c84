import type { NavigateOptions } from "@tanstack/react-router"

/** Where the user goes after onboarding. A team that may already be here comes first, and keeps the thread for later. */
export const onboardingLanding = (hasTeams: boolean, threadId: string | null): NavigateOptions => {
  if (hasTeams) {
    return { to: "/onboarding/discover", search: { welcome: "1", ...(threadId !== null && { thread: threadId }) } }
  }
  return threadId === null
    ? { to: "/home", search: { welcome: "1" } }
    : { to: "/threads/$threadId", params: { threadId } }
}
