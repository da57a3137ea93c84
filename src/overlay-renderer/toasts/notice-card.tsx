import { CallCardShell } from "./call-card-shell.tsx"
import { CardButton } from "./card-buttons.tsx"
import { type NoticePayload, toNoticeCard } from "./notice-texts.ts"

interface NoticeCardProps {
  readonly payload: NoticePayload
  readonly onPrimary: () => void
  readonly onDismiss: () => void
}

export const NoticeCard = ({ onDismiss, onPrimary, payload }: NoticeCardProps) => {
  const { actionLabel, subtitle, title } = toNoticeCard(payload)
  return (
    <CallCardShell title={title} subtitle={subtitle} onDismiss={onDismiss}>
      {actionLabel && <CardButton onClick={onPrimary}>{actionLabel}</CardButton>}
    </CallCardShell>
  )
}
