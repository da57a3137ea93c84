import { ConnectorDetail } from "../detail/connector-detail.tsx"
import { ChatWorkspaceInstallCard } from "./install/chat-workspace-install-card.tsx"

/** Slack's two layers: the user's own account, and under it the workspace's bot. */
export const SlackConnectorDetail = ({ approvalDenied }: { readonly approvalDenied: boolean }) => (
  <div className="flex flex-col gap-6">
    <ConnectorDetail provider="slack" approvalDenied={approvalDenied} />
    <hr className="border-border-subtle" />
    <ChatWorkspaceInstallCard />
  </div>
)
