import { PROVIDER_SLUG_PATTERN } from "#contract/shell/navigation.ts"
import { LIBRARY_DISPLAY_TYPES, LIBRARY_TABS } from "#web/api/library/library-filters.ts"
import { MAX_MESSAGE_LENGTH } from "#web/api/threads/message-length.ts"
import {
  CUSTOMIZE_SECTIONS,
  normalizeSettingsSectionId,
  type RoutableSettingsSection,
} from "#web/settings/section-ids.ts"

/**
 * Validators for the queries of the signed-in routes. An invalid value is dropped, so that a URL edited by hand still
 * opens its screen. It is returned as undefined, or the router would keep the raw value.
 */
type RawSearch = Readonly<Record<string, unknown>>

type Search<Fields> = { readonly [Key in keyof Fields]?: Fields[Key] | undefined }

const LOWER_CASE_UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

const text = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined)

const matching = (value: unknown, pattern: RegExp): string | undefined =>
  typeof value === "string" && pattern.test(value) ? value : undefined

const oneOf = <const Choice>(value: unknown, choices: ReadonlyArray<Choice>): Choice | undefined =>
  choices.find((choice) => choice === value)

export const validatePageSearch = ({ page }: RawSearch): Search<{ page: number }> => {
  const number = typeof page === "number" ? page : Number(matching(page, /^\d+$/))
  return { page: Number.isSafeInteger(number) && number >= 1 ? number : undefined }
}

/** The value is quoted in links that were written as JSON. */
export const validateHomeSearch = ({ welcome }: RawSearch): Search<{ welcome: "1" }> => ({
  welcome: oneOf(welcome, ["1", '"1"']) && "1",
})

/** Both keys are needed to describe the place to open, so an invalid one drops the other too. */
export const validateDiscoverSearch = (raw: RawSearch): Search<{ welcome: "1"; thread: string }> => {
  const welcome = oneOf(raw["welcome"], ["1"])
  return { welcome, thread: welcome === raw["welcome"] ? text(raw["thread"]) : undefined }
}

export const validateNewThreadSearch = ({
  workspaceId,
  skillId,
}: RawSearch): Search<{ workspaceId: string; skillId: string }> => ({
  workspaceId: text(workspaceId),
  skillId: text(skillId),
})

const switchedOn = (value: unknown): true | undefined => (value === true || value === "true" ? true : undefined)

type WorkspaceThreadSearch = Search<{
  initialMessage: string
  autoInitiate: true
  startVoice: true
  sessionId: string
  initialAttachments: string
  attachmentTransferId: string
}>

export const validateWorkspaceThreadSearch = (raw: RawSearch): WorkspaceThreadSearch => ({
  initialMessage: text(raw["initialMessage"])?.slice(0, MAX_MESSAGE_LENGTH),
  autoInitiate: switchedOn(raw["autoInitiate"]),
  startVoice: switchedOn(raw["startVoice"]),
  sessionId: text(raw["sessionId"]),
  initialAttachments: text(raw["initialAttachments"]),
  attachmentTransferId: text(raw["attachmentTransferId"]),
})

export const validateThreadSearch = (
  raw: RawSearch,
): WorkspaceThreadSearch & Search<{ tab: string; artifactId: string }> => ({
  ...validateWorkspaceThreadSearch(raw),
  tab: text(raw["tab"]),
  artifactId: text(raw["artifactId"]),
})

type LibrarySearch = Search<{
  search: string
  type: (typeof LIBRARY_DISPLAY_TYPES)[number]
  tab: (typeof LIBRARY_TABS)[number]
}>

/** Default filters are omitted from the URL. */
export const validateLibrarySearch = ({ search, type, tab }: RawSearch): LibrarySearch => ({
  search: text(search) || undefined,
  type: oneOf(type, LIBRARY_DISPLAY_TYPES),
  tab: tab === "all" ? undefined : oneOf(tab, LIBRARY_TABS),
})

export const validateCustomizeSearch = ({ tab }: RawSearch): Search<{ tab: (typeof CUSTOMIZE_SECTIONS)[number] }> => ({
  tab: oneOf(tab, CUSTOMIZE_SECTIONS),
})

export const validateArtifactSearch = ({ from }: RawSearch): Search<{ from: "row" | "pin" | "link" | "toast" }> => ({
  from: oneOf(from, ["row", "pin", "link", "toast"]),
})

export type SettingsSearch = Search<{
  tab: RoutableSettingsSection
  closeTo: "home"
  connector: string
  request: string
}>

export const validateSettingsSearch = ({ tab, closeTo, connector, request }: RawSearch): SettingsSearch => ({
  tab: normalizeSettingsSectionId(text(tab) ?? ""),
  closeTo: oneOf(closeTo, ["home"]),
  connector: matching(connector, PROVIDER_SLUG_PATTERN),
  request: matching(request, LOWER_CASE_UUID),
})
