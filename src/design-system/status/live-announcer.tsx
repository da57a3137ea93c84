/** Screen readers announce changes only in a region that was there before, so an empty text still renders it. */
export const LiveAnnouncer = ({ text }: { readonly text: string | null }) =>
  text !== null && (
    <div aria-live="polite" aria-atomic className="sr-only">
      {text}
    </div>
  )
