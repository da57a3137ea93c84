import { type ComponentType, useState } from "react"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { codeOnDemand } from "#web/base/code-on-demand.tsx"
import { CARD_WIDTH } from "./card-parts.tsx"

/**
 * A card that is too heavy for every thread to wait for. `Placeholder` has the card's height, so the messages below
 * don't move when the code arrives.
 */
export const cardOnDemand = <Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Placeholder: ComponentType<NoInfer<Props>>,
) => {
  const { useCode } = codeOnDemand(async () => ({ Card: await load() }))
  return function CardOnDemand(props: Props) {
    const [hasFailed, setFailed] = useState(false)
    const code = useCode(!hasFailed, () => setFailed(true))
    if (code) return <code.Card {...props} />
    if (!hasFailed) return <Placeholder {...props} />
    return (
      <FailureNotice className={CARD_WIDTH} onRetry={() => setFailed(false)}>
        Couldn't load this card.
      </FailureNotice>
    )
  }
}
