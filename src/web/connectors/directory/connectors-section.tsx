/*
 * Draws the searchable directory of connector cards. The card models come from
 * useConnectorsDirectory, the debounced search text narrows them through filterConnectorCards, and
 * ConnectorGrid splits what is left into cards with direct access and cards behind a gate. During
 * the first load the real grid is withheld, and a skeleton stands in once the delay has passed.
 * When some reads fail, a notice with a retry appears above the cards that did arrive.
 */
import { useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { useDebouncedValue } from "#web/base/use-debounced-value.ts"
import { useDelayedFlag } from "#web/base/use-delayed-flag.ts"
import { useSettingsSectionHost } from "#web/settings/section-host.ts"
import type { ConnectorCardModel } from "../cards/connector-card-model.ts"
import { ConnectorCardSkeleton } from "./connector-card-parts.tsx"
import { ConnectorCard } from "./connector-card.tsx"
import { filterConnectorCards } from "./connector-search.ts"
import { useConnectorsDirectory } from "./use-connectors-directory.ts"

/**
 * Passed to useDelayedFlag, so that a quick first load doesn't flash a skeleton.
 */
export const CONNECTORS_LOADING_DELAY_MS = 1000
const SEARCH_DEBOUNCE_MS = 300

/**
 * The skeleton and the real grid share these classes, so the layout holds when one replaces the
 * other. The second column depends on the width of the section, which is the container, and not on
 * the window.
 */
const GRID = "grid grid-cols-1 gap-3 @xl:grid-cols-2"

const CONNECTOR_MARQUEE_ICONS = [
  "logos:google-gmail",
  "logos:slack-icon",
  "logos:google-drive",
  "logos:notion-icon",
  "orvo-connectors:hubspot-icon",
  "logos:google-calendar",
]

/**
 * Two rounds of the same icons sit side by side for the scrolling animation. The key joins round
 * and icon, because the icon alone would occur twice. The strip is decoration, hence hidden from
 * assistive technology.
 */
const Marquee = () => (
  <div aria-hidden className="mb-4 hidden w-60 overflow-hidden mask-x-from-85% @xl:block">
    <div className="flex w-max animate-marquee-smooth">
      {["first", "second"].flatMap((round) =>
        CONNECTOR_MARQUEE_ICONS.map((icon) => (
          <span key={round + icon} className="mr-2 grid size-8 place-items-center rounded bg-icon-plate">
            <Icon icon={icon} width={18} />
          </span>
        )),
      )}
    </div>
  </div>
)

/**
 * Spans both columns so that the gated cards start on a new row. With no direct card before it,
 * the heading is the first child and drops its top margin.
 */
const AdminSetupHeading = ({ needsApproval }: { readonly needsApproval: boolean }) => (
  <div className="col-span-full flex flex-col gap-1 not-first:mt-5">
    <h3 className="type-title">Needs admin setup</h3>
    {needsApproval && (
      <FieldNote>One step first: these need an admin's approval before you can connect them.</FieldNote>
    )}
  </div>
)

const cardOf = (card: ConnectorCardModel) => <ConnectorCard key={card.id} card={card} />

const ConnectorGrid = ({ cards }: { readonly cards: ReadonlyArray<ConnectorCardModel> }) => {
  // Filtering twice keeps the incoming order within each group.
  const direct = cards.filter(({ access }) => access.kind === "direct")
  const gated = cards.filter(({ access }) => access.kind === "gated")
  // Looks only at the cards that survived the search, so the note about approval disappears when
  // the search hides the last card that needs it. Other kinds of gate get the heading without the
  // note.
  const needsApproval = cards.some(({ access }) => access.kind === "gated" && access.gate.kind === "org_approval")
  // This is false when nothing is gated, which React skips. The key is needed because the heading
  // sits in an array among the cards.
  const heading = gated.length > 0 && <AdminSetupHeading key="heading" needsApproval={needsApproval} />
  // One keyed list, so that a gated card that gets connected keeps the focus and announces it.
  return <div className={GRID}>{[...direct.map(cardOf), heading, ...gated.map(cardOf)]}</div>
}

/**
 * Draws one placeholder per card model, so the models must already exist while their statuses
 * load; an empty list would give an empty grid.
 */
const LoadingGrid = ({ cards }: { readonly cards: ReadonlyArray<ConnectorCardModel> }) => (
  <div data-testid="connector-cards-skeleton" className={GRID}>
    {cards.map(({ id }) => (
      <ConnectorCardSkeleton key={id} />
    ))}
  </div>
)

/** Every tool and calendar that the assistant can work with. */
export const ConnectorsSection = () => {
  const { openConnectorDetail } = useSettingsSectionHost()
  const { cards, isIncomplete, isInitialLoading, retry } = useConnectorsDirectory({ onOpenDetail: openConnectorDetail })
  const [search, setSearch] = useState("")
  const query = useDebouncedValue(search, SEARCH_DEBOUNCE_MS)
  const showsPlaceholder = useDelayedFlag(isInitialLoading, CONNECTORS_LOADING_DELAY_MS)
  // Filters by the debounced query while the field shows the raw text, so typing stays immediate.
  const kept = filterConnectorCards(cards, query)
  // A query of blanks doesn't count as a search, so an empty directory alone never claims that
  // nothing matched. The output element below stays mounted while its message comes and goes,
  // which lets screen readers announce the change.
  const hasNoMatch = !isInitialLoading && kept.length === 0 && query.trim() !== ""

  return (
    <section aria-busy={isInitialLoading} className="@container">
      <Marquee />
      <div className="mb-5 flex flex-col gap-4 @3xl:flex-row @3xl:items-end @3xl:gap-8">
        <div className="flex flex-1 flex-col gap-1">
          <h2 className="type-section text-balance">Connect {PRODUCT_NAME} to the tools you already use</h2>
          <FieldNote className="text-pretty">
            Connect apps and MCPs to ground answers and take action on your behalf: drafting emails, scheduling
            follow-ups, and updating deals. You stay in control of read and write access at all times.
          </FieldNote>
        </div>
        <TextField
          type="search"
          label="Search connectors"
          hideLabel
          placeholder="Search connectors"
          className="@3xl:w-65"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
      </div>
      {showsPlaceholder && <LoadingGrid cards={cards} />}
      {!isInitialLoading && isIncomplete && (
        <FailureNotice className="mb-3" onRetry={retry}>
          Some connectors couldn't load.
        </FailureNotice>
      )}
      <output className="block">
        {hasNoMatch && (
          <EmptyState
            icon="ph:magnifying-glass"
            title="No connectors found"
            description={`No connectors match “${search}”. Try a different search.`}
            className="wrap-anywhere"
          />
        )}
      </output>
      {!isInitialLoading && <ConnectorGrid cards={kept} />}
    </section>
  )
}
