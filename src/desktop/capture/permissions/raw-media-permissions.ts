import { RawMediaPlatform } from "#contract/capture/raw-media.ts"

/** The SDK's own permission for taking a meeting app's media as it is, in place of what screen and speakers give. */
export const SDK_PERMISSION_BY_PLATFORM: Readonly<Record<RawMediaPlatform, string>> = {
  zoom: "zoom-raw-media",
  teams: "teams-automation",
  meet: "browser-automation",
}

export const platformForSdkPermission = (permission: string): RawMediaPlatform | null =>
  RawMediaPlatform.literals.find((platform) => SDK_PERMISSION_BY_PLATFORM[platform] === permission) ?? null
