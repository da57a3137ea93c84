import { type ReactNode, useState } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { MessageToolCallWire } from "#web/api/threads/message.ts"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { DISCLOSED_LIST, DISCLOSED_STEP, DisclosureToggle } from "../disclosure-toggle.tsx"
import { REPLY_WIDTH } from "../message-classes.ts"
import { sectionOnDemand } from "../section-on-demand.tsx"

const ToolCallSteps = sectionOnDemand("This list", async () => (await import("./tool-call-steps.tsx")).ToolCallSteps)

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
      {isExpanded && children}
    </div>
  )
}

interface SearchTraceProps {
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
        <ToolCallSteps toolCalls={toolCalls} providers={connectorProviders} />
      </Trace>
    )
  }
  if (!steps?.length) return null
  return (
    <Trace summary={workedThroughLabel(steps.length)}>
      <ol className={DISCLOSED_LIST}>
        {steps.map(({ label }, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- labels may repeat, and steps are only appended
          <li key={index} className={DISCLOSED_STEP}>
            <Icon icon="ph:check" width={14} />
            {label}
          </li>
        ))}
      </ol>
    </Trace>
  )
}
