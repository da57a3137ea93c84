import type { UpdateInfo } from "#contract/shell/update.ts"
import { hasGivenUp, type InstallLifecycle } from "./install-lifecycle.ts"
import { isStagedVersionNewer } from "./versions.ts"

export const infoOfVersion = (version: string): UpdateInfo => ({ version, releaseNotes: "", downloadUrl: "" })

/** The downloaded releases, and whether they can still be installed. Without a lifecycle, installing never gives up. */
export const makeStagedReleases = (runningVersion: string, lifecycle: InstallLifecycle | undefined) => {
  let downloaded = new Set<string>()
  let stagedInfo: UpdateInfo | undefined

  const isGivenUp = () => lifecycle !== undefined && hasGivenUp(lifecycle.state())
  const isGivenUpOn = (version: string): boolean => isGivenUp() && version === stagedInfo?.version
  const isStaged = (): boolean => downloaded.size > 0 && !isGivenUp()

  return {
    isStaged,
    isGivenUpOn,
    has: (version: string): boolean => downloaded.has(version),
    /** Also true once installing has given up, because the user may still retry. */
    hasAny: (): boolean => downloaded.size > 0,
    stagedInfo: (): UpdateInfo | undefined => stagedInfo,

    /** Returns whether the download counts as staged. The update service's event provides only the version. */
    record: (version: string, info?: UpdateInfo): boolean => {
      if (!isStagedVersionNewer(version, runningVersion) || isGivenUpOn(version)) return false
      if (isGivenUp()) lifecycle?.supersededByNewArtifact()
      downloaded.add(version)
      if (info || version !== stagedInfo?.version) stagedInfo = info ?? infoOfVersion(version)
      return true
    },

    /**
     * Makes the staged release count as not downloaded. The returned function undoes that, unless one was staged since.
     */
    withdrawStaged: (): (() => void) => {
      const before = new Set(downloaded)
      if (stagedInfo) downloaded.delete(stagedInfo.version)
      return () => {
        if (!isStaged()) downloaded = before
      }
    },

    clear: (): void => {
      downloaded = new Set()
      stagedInfo = undefined
    },
  }
}
export type StagedReleases = ReturnType<typeof makeStagedReleases>
