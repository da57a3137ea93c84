import { type ReactNode, useState } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { MessageToolCallWire } from "#web/api/threads/message.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { RequestPreview } from "../../cards/approval/request-preview.tsx"
import { DISCLOSED_LIST, DisclosureToggle } from "../disclosure-toggle.tsx"
import { REPLY_WIDTH } from "../message-classes.ts"
import { toolCallDisplay } from "./tool-call-display.ts"

const AND = new Intl.ListFormat("en-US")

export const joinWithAnd = (labels: ReadonlyArray<string>): string => AND.format(labels)

export const workedThroughLabel = (count: number): string => `Worked through ${count} ${count === 1 ? "step" : "steps"}`

const Trace = ({ summary, children }: { readonly summary: string; readonly children: ReactNode }) => {
  const [isExpanded, setExpanded] = useState(false)
  return (
    <div className={cn("wrap-anywhere", REPLY_WIDTH)}>
      <DisclosureToggle isExpanded={isExpanded} onToggle={() => setExpanded(!isExpanded)}>
        <Icon icon="ph:check" />
        {summary}
      </DisclosureToggle>
      {isExpanded && <ol className={DISCLOSED_LIST}>{children}</ol>}
    </div>
  )
}

const STEP = "flex min-h-7 flex-wrap items-center gap-x-2 gap-y-1 py-0.5"

const ToolCallStep = ({
  call,
  providers,
}: {
  readonly call: MessageToolCallWire
  readonly providers: ReadonlyArray<string>
}) => {
  const { label, provider } = toolCallDisplay(call.toolName, providers)
  return (
    <li className={STEP}>
      {provider ? <ConnectorIcon provider={provider} width={14} /> : <Icon icon="ph:magnifying-glass" width={14} />}
      {label}
      {call.args !== null && <RequestPreview args={call.args} />}
    </li>
  )
}

export interface SearchTraceProps {
  readonly toolCalls: ReadonlyArray<MessageToolCallWire> | null
  readonly connectorProviders: ReadonlyArray<string>
  /** Shown for work that used no connector. */
  readonly steps?: ReadonlyArray<{ readonly label: string }> | undefined
}

/** What the assistant did for a reply, in one line that opens. */
export const SearchTrace = ({ toolCalls, connectorProviders, steps }: SearchTraceProps) => {
  if (toolCalls?.length && connectorProviders.length > 0) {
    return (
      <Trace summary={`Checked ${joinWithAnd(connectorProviders.map(connectorLabel))}`}>
        {toolCalls.map((call) => (
          <ToolCallStep key={call.id} call={call} providers={connectorProviders} />
        ))}
      </Trace>
    )
  }
  if (!steps?.length) return null
  return (
    <Trace summary={workedThroughLabel(steps.length)}>
      {steps.map(({ label }, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- labels may repeat, and steps are only appended
        <li key={index} className={STEP}>
          <Icon icon="ph:check" width={14} />
          {label}
        </li>
      ))}
    </Trace>
  )
}
