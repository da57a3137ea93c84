/*
 * Reduces a call or event title to a form in which two titles can be compared, and rejects titles
 * that many unrelated meetings share. A raw title is normalised first and then tested against a
 * list of default titles in several languages. The patterns are written for the normalised form,
 * so a change to the normalising steps can silently stop them from matching.
 */
import { withoutTrailing } from "../common/text.ts"

export interface GenericCallTitle {
  /** Matched against the normalised title: in lower case, and without the closing bracket of "(No title)". */
  readonly pattern: RegExp
  readonly locale: "en" | "es" | "fr" | "de" | "pt" | "it" | "ja" | "zh" | "ko"
  readonly sample: string
  readonly provenance: "constructed" | "harvested"
}

const generic = (
  pattern: RegExp,
  locale: GenericCallTitle["locale"],
  sample: string,
  provenance: GenericCallTitle["provenance"] = "constructed",
): GenericCallTitle => ({ pattern, locale, sample, provenance })

/**
 * Default titles of unnamed meetings in calendars and meeting apps. They are never used to match a call to an event.
 */
export const GENERIC_CALL_TITLES: ReadonlyArray<GenericCallTitle> = [
  generic(/^\(?no title$/, "en", "(No title)"),
  generic(/^\(?untitled( event)?$/, "en", "Untitled"),
  generic(/^\(?no subject$/, "en", "(No subject)"),
  generic(/^\(?sin título$/, "es", "(Sin título)"),
  generic(/^\(?sans titre$/, "fr", "(Sans titre)"),
  generic(/^\(?kein titel$/, "de", "(Kein Titel)"),
  generic(/^\(?sem título$/, "pt", "(Sem título)"),
  generic(/^\(?senza titolo$/, "it", "(Senza titolo)"),
  generic(/^zoom meeting$/, "en", "Zoom Meeting"),
  generic(/^.+['’]s zoom meeting$/, "en", "Mara Whitlock's Zoom Meeting", "harvested"),
  generic(/^zoom-meeting$/, "de", "Zoom-Meeting"),
  generic(/^zoom-meeting von .+$/, "de", "Zoom-Meeting von Mara Whitlock"),
  generic(/^réunion zoom( de .+)?$/, "fr", "Réunion Zoom"),
  generic(/^reunión de zoom( de .+)?$/, "es", "Reunión de Zoom"),
  generic(/^reunião (do )?zoom( de .+)?$/, "pt", "Reunião Zoom"),
  generic(/^riunione zoom( di .+)?$/, "it", "Riunione Zoom"),
  generic(/^(.+の)?zoom ?ミーティング$/, "ja", "Zoom ミーティング"),
  generic(/^(.+的)?zoom ?会议$/, "zh", "Zoom 会议"),
  generic(/^(.+의 )?zoom ?회의$/, "ko", "Zoom 회의"),
  generic(/^(.+['’]s )?personal meeting room$/, "en", "Personal Meeting Room"),
  generic(/^persönlicher meetingraum( von .+)?$/, "de", "Persönlicher Meetingraum"),
  generic(/^salle de réunion personnelle( de .+)?$/, "fr", "Salle de réunion personnelle"),
  generic(/^sala de reuniones personal( de .+)?$/, "es", "Sala de reuniones personal"),
  generic(/^meet$/, "en", "Meet | Anonymous"),
  generic(/^google meet$/, "en", "Google Meet"),
  generic(/^(microsoft )?teams( meeting)?$/, "en", "Microsoft Teams"),
  generic(/^meeting$/, "en", "Meeting"),
  generic(/^meeting join( meeting)?$/, "en", "Meeting join", "harvested"),
]

/**
 * Covers zero-width characters, which would otherwise make titles that look equal differ.
 */
const INVISIBLE_OR_CONTROL = /[\p{Cc}\p{Cf}]/gu
const WHITESPACE_RUN = /\s+/g
/**
 * Anchored at the end, so one suffix goes: "x | anonymous | personal" keeps "| anonymous".
 */
const BROWSER_TAB_SUFFIX = /\s*\|\s*(anonymous|personal)$/
const TRAILING_PUNCTUATION = /[\p{P}\s]/u

/**
 * The order matters. Lower case comes before the tab suffix, whose pattern is in lower case, and
 * punctuation goes last because removing the suffix can expose it: "Weekly Sync! | Personal"
 * becomes "weekly sync!" and then "weekly sync".
 */
export const normalizeCallTitle = (raw: string): string =>
  withoutTrailing(
    raw
      .normalize("NFKC")
      .replace(INVISIBLE_OR_CONTROL, "")
      .replace(WHITESPACE_RUN, " ")
      .trim()
      .toLowerCase()
      .replace(BROWSER_TAB_SUFFIX, ""),
    TRAILING_PUNCTUATION,
  )

/**
 * An empty result, as from a title of punctuation alone, is generic too. The patterns must not get
 * the g flag, because a shared pattern would then remember its position between tests.
 */
export const isGenericNormalized = (normalized: string): boolean =>
  normalized === "" || GENERIC_CALL_TITLES.some(({ pattern }) => pattern.test(normalized))

/** The form in which two titles are compared; null for a title that names no particular meeting. */
export const comparableCallTitle = (raw: string | null | undefined): string | null => {
  // A missing title becomes an empty one and so ends as null.
  const normalized = normalizeCallTitle(raw ?? "")
  return isGenericNormalized(normalized) ? null : normalized
}
