import { useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Input } from "#design-system/fields/input.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { AccordionContent, AccordionItem, AccordionTrigger } from "#design-system/layout/accordion.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { ConnectorTile } from "../detail/connector-parts.tsx"
import { ASSISTANT_DIRECTORIES } from "./assistant-directories.ts"
import { mcpServerUrl, useCopyMcpUrl } from "./mcp-url.ts"

const AssistantCard = ({ directoryUrl, icon, name, pathHint }: (typeof ASSISTANT_DIRECTORIES)[number]) => (
  <Card className="flex flex-col justify-between gap-4 p-4">
    <div className="flex gap-3">
      <ConnectorTile icon={icon} />
      <div className="flex min-w-0 flex-col gap-1">
        <h3 className="type-button">{name}</h3>
        <FieldNote>{pathHint}</FieldNote>
      </div>
    </div>
    <Button asChild variant="secondary">
      <a href={directoryUrl} target="_blank" rel="noopener noreferrer">
        Add {PRODUCT_NAME} to {name}
        <Icon icon="ph:arrow-up-right" />
      </a>
    </Button>
  </Card>
)

const OtherClients = () => {
  const [isOpen, setOpen] = useState(false)
  const url = mcpServerUrl()
  const { copyUrl, isCopied } = useCopyMcpUrl(url)
  return (
    <AccordionItem value="other-mcp-clients" open={isOpen} onToggle={() => setOpen(!isOpen)} className="mt-8 border-t">
      <AccordionTrigger>Other MCP clients</AccordionTrigger>
      <AccordionContent className="flex flex-col gap-3 pt-1 pb-5">
        <FieldNote>{PRODUCT_NAME} works with any MCP client. Use the endpoint below.</FieldNote>
        <div className="flex flex-col gap-2 @md:flex-row">
          <Input
            readOnly
            aria-label={`${PRODUCT_NAME} MCP URL`}
            placeholder={`Your ${PRODUCT_NAME} MCP URL will appear here.`}
            leading={<Icon icon="ph:link" className="text-muted-foreground" />}
            value={url}
          />
          <Button variant="secondary" className="min-w-27" disabled={url === ""} onClick={() => copyUrl()}>
            <Icon icon={isCopied ? "ph:check" : "ph:copy"} />
            <span aria-live="polite">{isCopied ? "Copied" : "Copy"}</span>
          </Button>
        </div>
      </AccordionContent>
    </AccordionItem>
  )
}

/** How to add this product as an MCP connector to an outside assistant. */
export const AssistantsPane = () => (
  <section className="@container">
    <h2 className="type-section">Use {PRODUCT_NAME} in Claude and ChatGPT</h2>
    <FieldNote className="mt-1 text-pretty">
      Add {PRODUCT_NAME} as a connector inside your assistant. It uses your {PRODUCT_NAME} data to ground its answers
      and take action for you.
    </FieldNote>
    <div className="mt-5 grid grid-cols-1 gap-3 @xl:grid-cols-2">
      {ASSISTANT_DIRECTORIES.map((assistant) => (
        <AssistantCard key={assistant.id} {...assistant} />
      ))}
    </div>
    <FieldNote className="mt-4 flex gap-2 text-pretty">
      <Icon icon="ph:key" className="mt-0.5" />
      Your assistant asks you to sign in to {PRODUCT_NAME} the first time. What it can see, and turning it off later, is
      managed there — not in {PRODUCT_NAME}.
    </FieldNote>
    <OtherClients />
  </section>
)
