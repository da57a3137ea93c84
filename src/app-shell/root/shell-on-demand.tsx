import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { WaitingScreen } from "./waiting-screen.tsx"

/** Loaded on demand, so that the pages before sign-in don't wait for the shell's code. */
export const ShellOnDemand = componentOnDemand(
  async () => (await import("./authenticated-shell.tsx")).AuthenticatedShell,
  <WaitingScreen label="Loading" />,
)
