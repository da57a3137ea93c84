import type { ToastRequest } from "#design-system/toasts/use-global-toast.ts"

export interface UploadFailure {
  readonly title: string
  readonly filename: string
  readonly reason: string
}

/**
 * A toast takes the place of the last one, so each names all files that have failed so far. A space after each keeps them
 * apart for screen readers.
 */
export const uploadFailureToast = (failures: ReadonlyArray<UploadFailure>): ToastRequest => {
  if (failures.length === 1) return { variant: "error", title: failures[0]!.title, description: failures[0]!.reason }
  return {
    variant: "error",
    title: `Couldn't add ${failures.length} files`,
    description: failures.map(({ filename, reason }, index) => (
      // oxlint-disable-next-line react/no-array-index-key -- The list only grows, and two files can have one name.
      <span key={index} className="block not-first:mt-2">
        {`"${filename}": ${reason} `}
      </span>
    )),
  }
}
