import { Icon, type IconProps } from "#design-system/icons/icon.tsx"
import { codeOnDemand } from "#web/base/code-on-demand.tsx"

const displays = codeOnDemand(() => import("#web/connectors/vocabulary/connector-display.ts"))

/** The logos are heavy and load on demand. Until they have, or if they can't, a link icon holds the place. */
export const ConnectorLogo = ({ provider, ...icon }: Omit<IconProps, "icon"> & { readonly provider: string }) => {
  const code = displays.useCode(true, (error) => console.error("Loading the connector logos failed", error))
  return <Icon icon={code?.connectorDisplay(provider).icon ?? "ph:link"} {...icon} />
}
