import { copyToClipboard } from "#web/base/clipboard.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"
import { useCopyWithRevert } from "#web/base/use-copy-with-revert.ts"

/** This product's own MCP endpoint; empty where the deployment has none. */
export const mcpServerUrl = (): string => runtimeSetting("MCP_SERVER_URL").trim()

export const useCopyMcpUrl = (url: string) => {
  const { copy, isCopied } = useCopyWithRevert(url, { copyFn: copyToClipboard })
  return { isCopied, copyUrl: copy }
}
