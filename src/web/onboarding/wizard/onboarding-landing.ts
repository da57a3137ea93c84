import type { NavigateOptions } from "@tanstack/react-router"

/** Where the user goes after onboarding. Team discovery comes first, and passes the thread on. */
export const onboardingLanding = (hasTeams: boolean, threadId: string | null): NavigateOptions => {
  if (hasTeams) {
    return { to: "/onboarding/discover", search: { welcome: "1", ...(threadId !== null && { thread: threadId }) } }
  }
  return threadId === null
    ? { to: "/home", search: { welcome: "1" } }
    : { to: "/threads/$threadId", params: { threadId } }
}
