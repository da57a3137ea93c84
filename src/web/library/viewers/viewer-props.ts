export interface ViewedArtifact {
  readonly text: string
  readonly kind: string
  readonly mimeType: string
  readonly sourceRef: { readonly type: string; readonly ref: string; readonly label: string | null }
}

export interface ViewerProps extends ViewedArtifact {
  /** The surface around the viewer shows the artifact's title already. */
  readonly headerShowsTitle?: boolean | undefined
}
