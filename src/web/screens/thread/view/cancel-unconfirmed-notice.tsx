export const CancelUnconfirmedNotice = () => (
  <output className="mx-auto block w-full max-w-document py-2 type-helper text-muted-foreground">
    This response may still be finishing on our side and could appear shortly.
  </output>
)
