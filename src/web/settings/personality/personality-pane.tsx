import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { refusalText } from "#web/api/client/failures.ts"
import { PersonalityScaleControl } from "./personality-scale-control.tsx"
import { PERSONALITY_SCALES } from "./personality-scales.ts"
import { usePersonalitySettings } from "./use-personality-settings.ts"

const Placeholder = () => (
  <div aria-busy className="flex max-w-document flex-col">
    <Skeleton className="h-6 w-32" />
    <Skeleton className="mt-3 h-4 w-3/4" />
    {PERSONALITY_SCALES.map(({ key }) => (
      <Skeleton key={key} className="mt-6 h-24" />
    ))}
  </div>
)

export const PersonalityPane = () => {
  const { settings, isLoading, isSaving, error, saveError, updateScale } = usePersonalitySettings()
  if (isLoading) return <Placeholder />
  return (
    <section className="max-w-document">
      <h2 className="type-section">Personality</h2>
      {error !== null || settings === null ? (
        <FailureNotice className="mt-4">
          Unable to load personality settings. Please try refreshing the page.
        </FailureNotice>
      ) : (
        <>
          <p className="mt-1 type-helper text-pretty text-muted-foreground">
            Customize how {PRODUCT_NAME} communicates with you. These defaults work well for most sellers — adjust if
            you have a preference.
          </p>
          {PERSONALITY_SCALES.map(({ key, ...scale }) => (
            <div key={key} className="mt-5 border-t border-border-subtle pt-5">
              <PersonalityScaleControl {...scale} value={settings[key]} onChange={(step) => updateScale(key, step)} />
            </div>
          ))}
          {/* Sticky, because the scales are taller than the dialog and a failure below them would go unseen. */}
          <div className="pointer-events-none sticky bottom-3 mt-4 flex flex-col-reverse gap-2">
            {saveError !== null && (
              <FailureNotice className="bg-popover shadow-menu">
                {refusalText(saveError, "Couldn't save your change. Please try again.")}
              </FailureNotice>
            )}
            <p aria-live="polite" className="flex h-6 justify-end type-helper text-muted-foreground">
              {isSaving && <span className="flex items-center rounded bg-muted px-2">Saving…</span>}
            </p>
          </div>
        </>
      )}
    </section>
  )
}
