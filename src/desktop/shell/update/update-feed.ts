import { desktopConfig } from "../desktop-config.ts"

export interface UpdateFeedConfig {
  /** With the placeholders `${os}` and `${arch}`. */
  readonly feedUrl: string
  readonly channel: string
  readonly checkIntervalMs: number
  /** No release below it is offered, whatever the feed says. */
  readonly minimumVersion?: string | undefined
}

export const DEFAULT_UPDATE_FEED: UpdateFeedConfig = {
  feedUrl: desktopConfig.updateUrl,
  channel: "latest",
  checkIntervalMs: 14_400_000,
  minimumVersion: desktopConfig.minimumUpdateVersion,
}

const FEED_OS_NAMES: Readonly<Record<string, string>> = { darwin: "mac", win32: "win" }

export const resolveFeedUrl = (
  { feedUrl }: Pick<UpdateFeedConfig, "feedUrl">,
  platform: string,
  arch: string,
): string => feedUrl.replace("${os}", FEED_OS_NAMES[platform] ?? platform).replace("${arch}", arch)
