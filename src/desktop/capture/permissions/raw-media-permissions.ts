import { RawMediaPlatform } from "#contract/capture/raw-media.ts"

/** The SDK's permissions for direct access to a meeting app's media, instead of capturing screen and speakers. */
export const SDK_PERMISSION_BY_PLATFORM: Readonly<Record<RawMediaPlatform, string>> = {
  zoom: "zoom-raw-media",
  teams: "teams-automation",
  meet: "browser-automation",
}

export const platformForSdkPermission = (permission: string): RawMediaPlatform | null =>
  RawMediaPlatform.literals.find((platform) => SDK_PERMISSION_BY_PLATFORM[platform] === permission) ?? null
