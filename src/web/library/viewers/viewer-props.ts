export interface ViewedArtifact {
  readonly text: string
  readonly kind: string
  readonly mimeType: string
  readonly sourceRef: { readonly type: string; readonly ref: string; readonly label: string | null }
}

export interface ViewerProps extends ViewedArtifact {
  /** The artifact's title is already shown above the viewer. */
  readonly headerShowsTitle?: boolean | undefined
}
