import { Icon } from "#design-system/icons/icon.tsx"
import type { MessageToolCallWire } from "#web/api/threads/message.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { RequestPreview } from "../../cards/approval/request-preview.tsx"
import { DISCLOSED_LIST, DISCLOSED_STEP } from "../disclosure-toggle.tsx"
import { toolCallDisplay } from "./tool-call-display.ts"

interface Props {
  readonly toolCalls: ReadonlyArray<MessageToolCallWire>
  readonly providers: ReadonlyArray<string>
}

/** An opened trace, with the requests that are known. */
export const ToolCallSteps = ({ toolCalls, providers }: Props) => (
  <ol className={DISCLOSED_LIST}>
    {toolCalls.map(({ args, id, toolName }) => {
      const { label, provider } = toolCallDisplay(toolName, providers)
      return (
        <li key={id} className={DISCLOSED_STEP}>
          {provider ? <ConnectorIcon provider={provider} width={14} /> : <Icon icon="ph:magnifying-glass" width={14} />}
          {label}
          {args !== null && <RequestPreview args={args} />}
        </li>
      )
    })}
  </ol>
)
