export interface ParsedVersion {
  readonly major: number
  readonly minor: number
  readonly patch: number
  /** Empty for a release. */
  readonly prerelease: ReadonlyArray<string>
}

const VERSION = /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)(?:-([A-Za-z\d-]+(?:\.[A-Za-z\d-]+)*))?(?:\+.*)?$/s

/** Semantic versions, without a leading "v". Build metadata is dropped. */
export const parseVersion = (text: string): ParsedVersion | undefined => {
  const match = VERSION.exec(text.trim())
  if (!match) return undefined
  const [, major, minor, patch, prerelease] = match
  return { major: Number(major), minor: Number(minor), patch: Number(patch), prerelease: prerelease?.split(".") ?? [] }
}

const isNumeric = (identifier: string) => /^\d+$/.test(identifier)

const compareIdentifiers = (one: string, other: string): number => {
  if (isNumeric(one) && isNumeric(other)) return Number(one) - Number(other)
  if (isNumeric(one) !== isNumeric(other)) return isNumeric(one) ? -1 : 1
  return Number(one > other) - Number(one < other)
}

const comparePrereleases = (one: ReadonlyArray<string>, other: ReadonlyArray<string>): number => {
  // A release comes after all of its prereleases.
  if (one.length === 0 || other.length === 0) return other.length - one.length
  for (const [place, identifier] of one.entries()) {
    const counterpart = other[place]
    const order = counterpart === undefined ? 1 : compareIdentifiers(identifier, counterpart)
    if (order !== 0) return order
  }
  return one.length - other.length
}

export const compareVersions = (one: ParsedVersion, other: ParsedVersion): number =>
  one.major - other.major ||
  one.minor - other.minor ||
  one.patch - other.patch ||
  comparePrereleases(one.prerelease, other.prerelease)

export const isStagedVersionNewer = (stagedText: string, runningText: string): boolean => {
  const staged = parseVersion(stagedText)
  const running = parseVersion(runningText)
  return staged !== undefined && running !== undefined && compareVersions(staged, running) > 0
}

/**
 * For comparisons with a floor. People write floors, so a leading "v" is allowed, and a prerelease of the floor passes.
 */
const parseReleaseCore = (text: string): ParsedVersion | undefined => {
  const version = parseVersion(text.trim().replace(/^v/, ""))
  return version && { ...version, prerelease: [] }
}

export const isUnparseableVersion = (text: string): boolean => parseReleaseCore(text) === undefined

/** An unparseable floor is ignored; an unparseable version is below every floor. */
export const meetsVersionFloor = (versionText: string, floorText: string): boolean => {
  const floor = parseReleaseCore(floorText)
  const version = parseReleaseCore(versionText)
  return floor === undefined || (version !== undefined && compareVersions(version, floor) >= 0)
}

export const isBelowFloor = (version: string, floor: string): boolean => !meetsVersionFloor(version, floor)
