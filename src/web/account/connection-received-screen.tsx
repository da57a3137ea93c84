import { StatusPage } from "./status-page.tsx"

/** Ends a browser tab's part in a connection that goes on elsewhere: in the desktop app, or in the tab that opened it. */
export const ConnectionReceivedScreen = ({ message }: { readonly message: string }) => (
  <div aria-live="polite" className="grid min-h-dvh place-items-center wrap-anywhere">
    <StatusPage heading="Connection received" body={message} quietBody />
  </div>
)
