import { coordsPayload } from "./codecs.ts"
import { type CorpusEntry, PLACEHOLDER_IDENTIFIER_VALUES } from "./corpus.ts"
import { acceptsMeetingLink, readMeetingLink } from "./grammar.ts"
import { tagDefinition } from "./tags.ts"

interface Sample {
  readonly entry: CorpusEntry
  readonly url: string
  readonly key: string | undefined
}

const tagOf = ({ platform, tag }: CorpusEntry): string => `${platform}/${tag}`

const misreading = ({ entry, key, url }: Sample): ReadonlyArray<string> => {
  if (entry.acceptance === "keyless") return key ? [`${url} must name no meeting but keyed ${key}`] : []
  if (!key) return [`${url} names no meeting`]
  if (!key.startsWith(`${tagOf(entry)}/`)) return [`${url} keyed ${key}, expected ${tagOf(entry)}/*`]
  const isAccepted = acceptsMeetingLink(url)
  if (entry.acceptance === "acceptable")
    return isAccepted ? [] : [`${url} is corpus-acceptable but acceptance rejects it`]
  return isAccepted ? [`${url} is corpus identity-only but acceptance admits it`] : []
}

const tagCollisions = (samples: ReadonlyArray<Sample>): ReadonlyArray<string> =>
  [...Map.groupBy(samples, ({ key }) => key)].flatMap(([key, group]) => {
    const tags = [...new Set(group.map(({ entry }) => tagOf(entry)))]
    return key && tags.length > 1 ? [`${key} is reached by ${tags.join(" and ")}`] : []
  })

const undeclaredTag = (entry: CorpusEntry): ReadonlyArray<string> =>
  tagDefinition(entry.platform, entry.tag) ? [] : [`${entry.shape} names ${tagOf(entry)}, which no tag declares`]

const GUID_OR_TOKEN = /(^|[^0-9a-f])([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|[0-9a-f]{32})(?![0-9a-f-])/gi

const undeclaredValues = ({ entry, url }: Sample): ReadonlyArray<string> =>
  [...`${url} ${coordsPayload(url) ?? ""}`.matchAll(GUID_OR_TOKEN)]
    .map(([, , value = ""]) => value.toLowerCase())
    .filter((value) => !PLACEHOLDER_IDENTIFIER_VALUES.includes(value))
    .map((value) => `${entry.shape} carries ${value}, which no placeholder declares`)

export const assertGrammarCovers = (corpus: ReadonlyArray<CorpusEntry>): void => {
  const samples = corpus.flatMap((entry) => entry.urls.map((url) => ({ entry, url, key: readMeetingLink(url)?.key })))
  const violations = [
    ...samples.flatMap(misreading),
    ...tagCollisions(samples),
    ...corpus.flatMap(undeclaredTag),
    ...samples.flatMap(undeclaredValues),
  ]
  if (violations.length > 0)
    throw new Error(["the meeting-URL grammar does not cover its corpus:", ...violations].join("\n  "))
}
