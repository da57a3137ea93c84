import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { installerDownloadUrl, type InstallerPlatform } from "./installer-platform.ts"

const SYSTEM_NAMES = { mac: "Mac", windows: "Windows" }
const SURFACE = { surface: "booked" }

interface Props {
  readonly os: InstallerPlatform
  readonly savingWeb: boolean
  readonly onUseWeb: () => void
}

/** What the user can begin with before the call. */
export const InstallerOffer = ({ onUseWeb, os, savingWeb }: Props) => {
  const useWeb = () => {
    getAnalytics().trackEvent("human_led_onboarding.setup_path.chosen", { path: "web", ...SURFACE })
    onUseWeb()
  }
  return (
    <section className="flex flex-col items-center gap-4 text-center">
      <h2 className="type-title">Want to get started before your call?</h2>
      {os !== "other" && (
        <>
          <p className="type-helper text-balance text-muted-foreground">
            Install {PRODUCT_NAME} now. We’ll pick up from wherever you get to.
          </p>
          <Button asChild>
            <a
              href={installerDownloadUrl(os)}
              download
              onClick={() => getAnalytics().trackEvent("human_led_onboarding.installer.requested", { os, ...SURFACE })}
            >
              <Icon icon="ph:download-simple" />
              Download {PRODUCT_NAME} for {SYSTEM_NAMES[os]}
            </a>
          </Button>
        </>
      )}
      <p className="flex flex-wrap items-center justify-center gap-x-2 type-helper text-muted-foreground">
        Can’t install desktop apps?
        <Button variant="link" size="sm" className="px-0" disabled={savingWeb} onClick={useWeb}>
          {savingWeb ? `Opening ${PRODUCT_NAME} on the web…` : `Use ${PRODUCT_NAME} on the web`}
        </Button>
      </p>
    </section>
  )
}
