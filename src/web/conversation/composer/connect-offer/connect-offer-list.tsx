import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { connectOfferQuestion } from "./connect-offer-rules.ts"
import { type ConnectOfferOptions, useConnectOffer } from "./use-connect-offer.ts"

interface CardProps {
  readonly provider: string
  readonly host: string
  readonly onYes: () => void
  readonly onNo: () => void
  readonly onDontAsk: () => void
}

const ConnectOfferCard = ({ provider, host, onYes, onNo, onDontAsk }: CardProps) => {
  const { icon, label } = connectorDisplay(provider)
  const question = connectOfferQuestion(provider)
  return (
    <fieldset
      aria-label={question}
      className="flex min-w-0 animate-fade-rise flex-wrap items-center gap-x-4 gap-y-2 rounded border border-border bg-card px-3 py-2"
    >
      <div className="flex min-w-0 flex-1 basis-64 items-center gap-3">
        <Icon icon={icon} width={18} />
        <div className="min-w-0">
          <p className="type-button leading-5">{question}</p>
          <p className="truncate type-micro text-muted-foreground">{host}</p>
        </div>
      </div>
      <div className="ml-auto flex gap-1">
        <Button type="button" variant="outline" size="sm" aria-label={`Yes, connect ${label}`} onClick={onYes}>
          Yes
        </Button>
        <Button type="button" variant="ghost" size="sm" aria-label={`No, don't connect ${label}`} onClick={onNo}>
          No
        </Button>
        <Button
          type="button"
          variant="ghost"
          size="sm"
          aria-label={`Don't ask me again about ${label}`}
          onClick={onDontAsk}
        >
          Don't ask me again
        </Button>
      </div>
    </fieldset>
  )
}

export const ConnectOfferList = (options: ConnectOfferOptions) => {
  const { accept, decline, dontAsk, offers } = useConnectOffer(options)
  return (
    <>
      <output className="sr-only">{offers.map(({ provider }) => connectOfferQuestion(provider)).join(" ")}</output>
      {offers.map(({ host, provider }) => (
        <ConnectOfferCard
          key={provider}
          provider={provider}
          host={host}
          onYes={() => void accept(provider)}
          onNo={() => decline(provider)}
          onDontAsk={() => dontAsk(provider)}
        />
      ))}
    </>
  )
}
