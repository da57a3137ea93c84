import { type ReactNode, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#design-system/dialogs/dialog.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import type { ChatConnectionStatus, ChatProvider } from "#web/api/chat/chat-connection.ts"
import { ConnectorTile, StatusNote } from "../../detail/connector-parts.tsx"
import { CHAT_PROVIDER_DISPLAY } from "../chat-display.ts"
import type { ChatCardState } from "./chat-card-state.ts"

const BOT_PENDING_APPROVAL_TEXT =
  "A Slack Workspace admin needs to approve Orvo before it can post in your Workspace. We'll notify you when it's ready."
const UNINSTALL_BOT_BODY =
  "This removes the Orvo bot from your Slack Workspace. @mentions will stop working for you and every other member of your organization who uses Orvo. Your personal Slack connection stays active — search and DM delivery will keep working for you."
const INSTALL_BOT_BODY =
  "Workspace admins can install Orvo directly. If you're not an admin, share the install link with a Workspace admin to enable Orvo for your Slack Workspace."

interface QuestionProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly title: string
  readonly body: string
  /** Each closes the dialog. */
  readonly answers: ReactNode
}

const Question = ({ open, onClose, title, body, answers }: QuestionProps) => (
  <Dialog open={open} onOpenChange={onClose}>
    <DialogContent className="gap-6 sm:max-w-md">
      <DialogHeader>
        <DialogTitle className="font-semibold">{title}</DialogTitle>
        <DialogDescription>{body}</DialogDescription>
      </DialogHeader>
      <DialogFooter>{answers}</DialogFooter>
    </DialogContent>
  </Dialog>
)

const MoreOptions = ({ children }: { readonly children: ReactNode }) => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <Button variant="ghost" size="icon" aria-label="More options">
        <Icon icon="ph:dots-three-vertical" />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end">{children}</DropdownMenuContent>
  </DropdownMenu>
)

interface Props {
  readonly provider: ChatProvider
  readonly state: ChatCardState
  readonly status: ChatConnectionStatus | null
  readonly busy: boolean
  readonly onInstall: () => void
  readonly onGenerateShareLink: () => void
  readonly onUninstall: () => void
  readonly onRetry: () => void
  readonly children?: ReactNode
}

export const ChatProviderCard = ({ provider, state, status, busy, children, ...on }: Props) => {
  const [question, setQuestion] = useState<"install" | "uninstall" | null>(null)
  const { icon, name } = CHAT_PROVIDER_DISPLAY[provider]
  const connectedAs = `Connected as @${status?.platformUserName ?? "unknown"}`
  const workspace = status?.platformWorkspaceName ?? "your workspace"
  const hasBot = state === "pending" || state === "connected"
  const askToInstall = () => setQuestion("install")

  const description: Readonly<Record<ChatCardState, ReactNode>> = {
    disconnected:
      "Allows read access to the public and private Slack channels you belong to, including messages and participants.",
    step1: (
      <span>
        Search and DM delivery enabled.{" "}
        <Button variant="link" className="h-auto p-0 type-helper" onClick={askToInstall}>
          Install the Orvo Slackbot
        </Button>{" "}
        to enable mentions.
      </span>
    ),
    pending: `${connectedAs} · ${workspace} Workspace.`,
    connected: "Search, DM delivery, and mentions enabled.",
    error: "We couldn't load your Slack connection. Nothing has changed — retry to check again.",
  }

  return (
    <section
      aria-label={`${name} Workspace`}
      data-testid="chat-provider-card"
      data-state={state}
      className="flex flex-col gap-4 rounded border p-4"
    >
      <div className="flex flex-wrap items-start gap-3">
        <ConnectorTile icon={icon} />
        <div className="flex min-w-0 flex-1 basis-40 flex-col gap-1 wrap-anywhere">
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <h3 className="type-button">{name}</h3>
            {(hasBot || state === "step1") && (
              <Badge variant="secondary" className="whitespace-normal">
                {connectedAs}
                {hasBot && status?.platformWorkspaceName && ` · ${workspace}`}
              </Badge>
            )}
            {state === "error" && (
              <output className="flex">
                <Badge variant="warning">Needs attention</Badge>
              </output>
            )}
          </div>
          <FieldNote>{description[state]}</FieldNote>
        </div>
        <div className="flex gap-1 empty:hidden">
          {hasBot && (
            <Button variant="secondary" disabled={busy} onClick={() => setQuestion("uninstall")}>
              Uninstall
            </Button>
          )}
          {state === "error" && (
            <Button variant="secondary" disabled={busy} onClick={on.onRetry}>
              Retry
            </Button>
          )}
          {state === "step1" && (
            <MoreOptions>
              <DropdownMenuItem onSelect={askToInstall}>Install to Workspace</DropdownMenuItem>
            </MoreOptions>
          )}
          {state === "pending" && (
            <MoreOptions>
              <DropdownMenuItem disabled>Awaiting admin approval</DropdownMenuItem>
            </MoreOptions>
          )}
        </div>
      </div>
      {state === "pending" && (
        <StatusNote icon="ph:clock" tone="text-warning">
          <span className="mt-0.5 mb-1 block type-button">Orvo bot install pending admin approval</span>
          <span className="text-muted-foreground">{BOT_PENDING_APPROVAL_TEXT}</span>
        </StatusNote>
      )}
      {children}
      <Question
        open={question === "install"}
        onClose={() => setQuestion(null)}
        title="Install Orvo bot"
        body={INSTALL_BOT_BODY}
        answers={
          <>
            <DialogClose onClick={on.onGenerateShareLink}>
              <Button variant="outline">Share install link</Button>
            </DialogClose>
            <DialogClose onClick={on.onInstall}>
              <Button>Install now</Button>
            </DialogClose>
          </>
        }
      />
      <Question
        open={question === "uninstall"}
        onClose={() => setQuestion(null)}
        title={`Uninstall Orvo from ${workspace} Workspace?`}
        body={UNINSTALL_BOT_BODY}
        answers={
          <>
            <DialogClose>
              <Button variant="ghost">Cancel</Button>
            </DialogClose>
            <DialogClose onClick={on.onUninstall}>
              <Button variant="destructive" data-testid="confirm-disconnect">
                Uninstall from Workspace
              </Button>
            </DialogClose>
          </>
        }
      />
    </section>
  )
}
