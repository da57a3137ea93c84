/*
 * Plays a companion window during a call: the transcript comes first, then the suggestions tab
 * opens and its cards come in one at a time. A pause and the user's choice of a tab both end the
 * automatic play for good, through one flag that stops the timers. The tab and the number of cards
 * are worked out on each render from that state, so no effect has to keep them in step.
 */
import { type ReactNode, useState } from "react"
import { InitialsAvatar } from "#design-system/content/initials-avatar.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { TabList, TabPanel } from "#design-system/layout/tabs.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FADING_SCROLLER } from "./stage-frame.tsx"
import { useFollowRevealed, useRevealedCount } from "./use-revealed-count.ts"
import { DEMO_SUGGESTIONS, type DemoSuggestion } from "./workflow-stages.ts"

type SuggestionsTab = "details" | "suggestions" | "transcript"

/**
 * Differs from the id base of the stepper, because both tab lists are on the page at once.
 */
const TABS = "demo-suggestions"
const NARROW_TAB = "max-md:px-1.5 max-md:type-compact"
const TAB_ITEMS = [
  { value: "details", label: "Meeting details", className: NARROW_TAB },
  { value: "suggestions", label: "Live call suggestions", className: NARROW_TAB },
  { value: "transcript", label: "Transcript", className: NARROW_TAB },
] as const

/** The first card also brings its tab. */
const CARD_TIMES_MS = [2200, 4000, 5800]

const DetailsSection = ({ children, title }: { readonly title: string; readonly children: ReactNode }) => (
  <section>
    <h3 className="type-button">{title}</h3>
    <div className="mt-2 grid gap-2 type-helper">{children}</div>
  </section>
)

const Attendee = ({ children, name }: { readonly name: string; readonly children: ReactNode }) => (
  <p className="flex items-center gap-2">
    {children}
    {name}
  </p>
)

const MeetingDetails = () => (
  <div className="grid gap-6">
    <DetailsSection title="Meeting link">
      <p className="break-all text-link">https://zoom.us/j/99120045871</p>
    </DetailsSection>
    <DetailsSection title="Attendees">
      <Attendee name="You">
        <InitialsAvatar size="sm" name="You" />
      </Attendee>
      <Attendee name="Your buyer">
        <InitialsAvatar size="sm" name="Your buyer" />
      </Attendee>
      <Attendee name="Orvo — Recording">
        <OrvoLogo />
      </Attendee>
    </DetailsSection>
  </div>
)

/**
 * The buyer's words end with the question that the first card quotes, so this tab leads into that
 * card.
 */
const Transcript = () => (
  <div className="flex gap-3">
    <InitialsAvatar size="sm" name="Your buyer" />
    <div className="min-w-0">
      <p className="flex items-center gap-2 type-button">
        Your buyer <Badge variant="secondary">Buyer</Badge>
      </p>
      <p className="mt-1 type-helper text-pretty">
        Hey there. Let’s cut to the chase, we’re also looking at Gong and Chorus. Can you tell me why Orvo is different?
      </p>
    </div>
  </div>
)

const SuggestionCard = ({ badge, buyerQuote, descriptor, suggestion }: DemoSuggestion) => (
  <>
    <p className="flex items-center gap-2 type-micro text-muted-foreground">
      <Badge variant="secondary">{badge}</Badge>
      {descriptor}
    </p>
    <p className="mt-2 type-helper text-pretty text-muted-foreground">“{buyerQuote}”</p>
    <p className="mt-3 flex items-center gap-1.5 type-compact-button">
      <Icon icon="ph:speaker-high" width={14} className="text-muted-foreground" />
      Suggested follow up
    </p>
    <p className="mt-2 rounded border border-border bg-card p-3 type-helper text-pretty">{suggestion}</p>
  </>
)

/**
 * Cards still to come are drawn but transparent, so they hold their place and nothing shifts when
 * one appears. With shownCount 2, indexes 0 and 1 show and index 2 waits.
 */
const SuggestionCards = ({ reduced, shownCount }: { readonly reduced: boolean; readonly shownCount: number }) => {
  // The hook scrolls this element's parent and looks for cards among its direct children, so an
  // extra wrapper on either side would break the scrolling.
  const list = useFollowRevealed(shownCount, !reduced)
  return (
    <div ref={list} className="grid gap-5">
      {DEMO_SUGGESTIONS.map((suggestion, index) => (
        <div
          key={suggestion.id}
          aria-hidden={index >= shownCount}
          className={cn(
            !reduced && "transition-[opacity,translate] duration-550 ease-out",
            index >= shownCount && "translate-y-3 opacity-0",
          )}
        >
          <SuggestionCard {...suggestion} />
        </div>
      ))}
    </div>
  )
}

interface Props {
  readonly reduced: boolean
  readonly paused: boolean
}

/** The companion during a call. It plays once; a new `key` starts it again. */
export const SuggestionsStage = ({ paused, reduced }: Props) => {
  // Null until the user picks a tab; from then on their pick outweighs the automatic one.
  const [chosenTab, setChosenTab] = useState<SuggestionsTab | null>(null)
  // Starts as true under reduced motion, so all cards are there at the first render. The prop
  // counts only then; a later change needs a new key.
  const [hasOpenedSuggestions, setOpenedSuggestions] = useState(reduced)
  const [isStopped, setStopped] = useState(reduced)
  // Set during render, so React renders again before any effect runs; the check of isStopped keeps
  // this from looping. Playing again doesn't undo it.
  if (paused && !isStopped) setStopped(true)

  const revealedCount = useRevealedCount(CARD_TIMES_MS, !isStopped)
  const shownCount = hasOpenedSuggestions ? DEMO_SUGGESTIONS.length : revealedCount
  // Without a pick, the transcript shows until the first card, at 2200 ms, turns the count from 0
  // to 1.
  const tab = chosenTab ?? (shownCount > 0 ? "suggestions" : "transcript")

  const chooseTab = (chosen: SuggestionsTab) => {
    setChosenTab(chosen)
    // Stops the timers whichever tab is picked: after a pick of the transcript at 3 seconds the
    // count stays at 1, until opening the suggestions shows all three.
    setStopped(true)
    if (chosen === "suggestions") setOpenedSuggestions(true)
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col bg-panel">
      <TabList
        label="Suggestions tabs"
        idBase={TABS}
        className="shrink-0 px-1.5 md:px-4"
        items={TAB_ITEMS}
        value={tab}
        onValueChange={chooseTab}
      />
      <TabPanel idBase={TABS} value={tab} className={cn("min-h-0 flex-1 rounded-none p-4 md:p-6", FADING_SCROLLER)}>
        {tab === "details" && <MeetingDetails />}
        {tab === "suggestions" && <SuggestionCards reduced={reduced} shownCount={shownCount} />}
        {tab === "transcript" && <Transcript />}
      </TabPanel>
    </div>
  )
}
