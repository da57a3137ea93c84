import { Chapter, Specimen } from "./specimen.tsx"

const DISPLAY_STYLES = [
  "type-display",
  "type-greeting",
  "type-section",
  "type-title",
  "type-button",
  "type-label",
  "type-nav",
  "type-menu",
  "type-compact-button",
  "type-compact",
  "type-badge",
]
const TEXT_STYLES = ["type-body-emphasis", "type-body", "type-helper-emphasis", "type-helper", "type-micro"]

/** Read from the page, so that a new colour shows here by itself. */
const colourNames = (): ReadonlyArray<string> =>
  Array.from(getComputedStyle(document.documentElement))
    .filter((property) => property.startsWith("--color-") && !/transparent|current|platform/.test(property))
    .map((property) => property.slice("--color-".length))
    .toSorted()

export const Foundations = () => (
  <Chapter title="Type and colour">
    <Specimen title="Type styles" className="gap-3">
      {[...DISPLAY_STYLES, ...TEXT_STYLES].map((style) => (
        <p key={style} className="flex items-baseline justify-between gap-4">
          <span className={style}>Good call</span>
          <span className="type-micro text-muted-foreground">{style}</span>
        </p>
      ))}
    </Specimen>
    <div className="xl:col-span-2">
      <Specimen title="Colours" className="grid grid-cols-[repeat(auto-fill,minmax(10.5rem,1fr))] gap-4">
        {colourNames().map((name) => (
          <span key={name} className="flex items-center gap-3 type-micro text-muted-foreground">
            <span className="size-8 shrink-0 rounded border" style={{ background: `var(--color-${name})` }} />
            {name}
          </span>
        ))}
      </Specimen>
    </div>
  </Chapter>
)
