/** The product's name followed by its mark: a line with a disc on it. */
export const Wordmark = () => (
  <span className="flex items-center gap-2 font-display text-[28px]/9 font-medium">
    Orvo
    <svg viewBox="0 0 24 24" className="size-6" fill="none" aria-hidden>
      <path d="M3 18h18" strokeWidth="2.6" strokeLinecap="round" className="stroke-foreground" />
      <circle cx="16" cy="10.9" r="3.8" className="fill-primary" />
    </svg>
  </span>
)
