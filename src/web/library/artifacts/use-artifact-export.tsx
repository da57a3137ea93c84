import { useCallback, useRef } from "react"
import { parseHttpUrl } from "#contract/common/url.ts"
import { ToastAction } from "#design-system/toasts/toast.tsx"
import { type ToastRequest, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { ArtifactExportProvider } from "#web/api/artifacts/artifact-export.ts"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import {
  exportFailureDescription,
  openInAppLabel,
  savedToAppLabel,
  saveToAppFailedLabel,
} from "#web/connectors/export/export-labels.ts"

/** Where the export was started, for analytics. */
export type ExportSurface = "card" | "panel"

interface ExportRequest {
  readonly artifactId: string
  readonly provider: ArtifactExportProvider
}

const keyOf = ({ artifactId, provider }: ExportRequest) => `${artifactId}:${provider}`

const sendExport = ApiClient.mutation(ArtifactsGroup, "exportArtifact")

/** `linkUrl` is offered as a link: for a file that isn't known to be open already. */
const savedToast = (provider: ArtifactExportProvider, linkUrl: string | null): ToastRequest => ({
  variant: "success",
  title: savedToAppLabel(provider),
  action: linkUrl && (
    <ToastAction asChild altText={openInAppLabel(provider)}>
      <a href={linkUrl} target="_blank" rel="noopener noreferrer">
        {openInAppLabel(provider)}
      </a>
    </ToastAction>
  ),
})

/** True when the file was opened in a known window. The desktop app can't tell whether the system browser opened it. */
const showSavedFile = (url: string, blankWindow: Window | null): boolean => {
  if (blankWindow && !blankWindow.closed) {
    blankWindow.opener = null
    blankWindow.location.href = url
    return true
  }
  if (isDesktopApp()) window.open(url, "_blank", "noopener,noreferrer")
  return false
}

/** Saves an artifact to an outside app and opens the saved file. */
export const useArtifactExport = () => {
  const { showToast } = useGlobalToast()
  const { pending, run } = useWrite(
    ({ artifactId, provider }: ExportRequest) => sendExport({ path: { id: artifactId }, payload: { provider } }),
    {
      failureToast: (error, { provider }) => ({
        title: saveToAppFailedLabel(provider),
        description: exportFailureDescription(errorTagOf(error)),
      }),
    },
  )
  // `pending` changes only with the next render, too late to stop a second call before it.
  const inFlight = useRef(new Set<string>())

  /** Must be called synchronously in the click handler, or the browser blocks the new window. */
  const exportArtifact = useCallback(
    async (artifactId: string, provider: ArtifactExportProvider, surface: ExportSurface): Promise<void> => {
      const request = { artifactId, provider }
      if (inFlight.current.has(keyOf(request))) return
      inFlight.current.add(keyOf(request))
      const blankWindow = isDesktopApp() ? null : window.open("", "_blank")
      const result = await run(request)
      inFlight.current.delete(keyOf(request))

      // The blank window has this page's origin, so a "javascript:" URL would run with the user's session.
      const url = result.ok ? (parseHttpUrl(result.value.url ?? "")?.href ?? null) : null
      const isShown = url !== null && showSavedFile(url, blankWindow)
      if (!isShown) blankWindow?.close()

      if (result.ok) {
        showToast(savedToast(provider, isShown ? null : url))
        getAnalytics().trackEvent("artifact.exported", { ...request, surface })
      } else if (!result.isAbandoned) {
        console.error("Failed to export artifact", result.error)
        getAnalytics().trackEvent("artifact.export.failed", { ...request, surface })
      }
    },
    [run, showToast],
  )

  const isExporting = useCallback(
    (artifactId: string, provider: ArtifactExportProvider): boolean =>
      pending.some((request) => request.artifactId === artifactId && request.provider === provider),
    [pending],
  )
  return { exportArtifact, isExporting }
}
