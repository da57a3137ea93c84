import { useCallback, useState } from "react"

/** A write whose screen only needs to know whether it is under way and whether it worked. `save` never rejects. */
export const useSave = <Input>(write: (input: Input) => Promise<unknown>, failureText: string, onSaved: () => void) => {
  const [isSaving, setSaving] = useState(false)
  const [error, setError] = useState<Error | null>(null)
  const save = useCallback(
    async (input: Input): Promise<boolean> => {
      setSaving(true)
      setError(null)
      try {
        await write(input)
        onSaved()
        return true
      } catch (cause) {
        setError(new Error(failureText, { cause }))
        return false
      } finally {
        setSaving(false)
      }
    },
    [write, failureText, onSaved],
  )
  return { save, isSaving, error }
}
