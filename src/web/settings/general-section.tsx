import { type SyntheticEvent, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { SegmentedControl, type SegmentedOption } from "#design-system/controls/segmented-control.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useUserProfile } from "#web/account/user-profile.ts"
import { logRejectionLabelled } from "#web/base/log-rejection.ts"
import { type Theme, useTheme } from "#web/base/theme.tsx"

export const DISPLAY_NAME_MAX_LENGTH = 100

export const APPEARANCE_OPTIONS: ReadonlyArray<SegmentedOption<Theme>> = [
  { value: "light", label: "Light", icon: "ph:sun" },
  { value: "dark", label: "Dark", icon: "ph:moon" },
  { value: "system", label: "System", icon: "ph:circle-half" },
]

const refusalOf = (name: string): string | null => {
  if (name === "") return "Display name cannot be empty."
  return name.length > DISPLAY_NAME_MAX_LENGTH ? "Display name cannot exceed 100 characters." : null
}

const ProfileSkeleton = () => (
  <div className="flex max-w-sm flex-col gap-10">
    <Skeleton className="h-6 w-20" />
    <Skeleton className="h-8" />
    <Skeleton className="h-8" />
  </div>
)

const ProfileForm = () => {
  const { profile, isLoading, isSaving, saveError, updateProfile } = useUserProfile()
  const { showToast } = useGlobalToast()
  const [refusal, setRefusal] = useState<string | null>(null)
  const storedName = profile?.displayName ?? ""
  const [name, setName] = useState(storedName)
  // Only a changed name replaces what is half typed: the profile is read again whenever the window gets the focus.
  const [lastStoredName, setLastStoredName] = useState(storedName)
  /** The name that this form has sent. When it comes back as the stored one, the user may have typed on. */
  const [sentName, setSentName] = useState<string | null>(null)
  if (storedName !== lastStoredName) {
    setLastStoredName(storedName)
    setSentName(null)
    if (storedName !== sentName) setName(storedName)
  }
  const nameField = useRef<HTMLInputElement>(null)
  const canSave = profile !== null && name !== storedName && !isSaving

  const save = async (displayName: string) => {
    setRefusal(refusalOf(displayName))
    if (refusalOf(displayName) !== null) return
    setSentName(displayName)
    if (await updateProfile({ displayName })) {
      setName((held) => (held === name ? displayName : held))
      showToast({ title: "Settings saved", description: "Your profile has been updated." })
    }
  }

  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (!canSave) return
    // Saving disables the button, and the keyboard would lose its place.
    if (document.activeElement?.matches("button:focus-visible")) nameField.current?.focus()
    logRejectionLabelled(save(name.trim()), "Save")
  }

  if (isLoading) return <ProfileSkeleton />
  return (
    <form className="flex flex-col gap-6" onSubmit={submit}>
      <h2 className="type-section">Profile</h2>
      <TextField
        ref={nameField}
        label="Name"
        className="max-w-md"
        autoComplete="name"
        maxLength={DISPLAY_NAME_MAX_LENGTH}
        value={name}
        error={refusal}
        onChange={({ target }) => setName(target.value)}
      />
      <dl className="flex flex-col gap-1.5">
        <dt className="type-label">Email</dt>
        <dd>
          <p className="type-body wrap-anywhere">{profile?.email}</p>
          <FieldNote>Managed by your sign-in provider and cannot be changed here.</FieldNote>
        </dd>
      </dl>
      {saveError && <FieldNote isError>{saveError.message}</FieldNote>}
      <Button type="submit" className="self-start" disabled={!canSave}>
        {isSaving ? "Saving..." : "Save changes"}
      </Button>
    </form>
  )
}

export const AppearancePicker = () => {
  const { theme, setTheme } = useTheme()
  return <SegmentedControl label="Appearance" options={APPEARANCE_OPTIONS} value={theme} onValueChange={setTheme} />
}

export const GeneralSection = () => (
  <div className="flex flex-col gap-8">
    <ProfileForm />
    <section className="flex flex-col items-start border-t border-border-subtle pt-8">
      <h2 className="type-section">Appearance</h2>
      <p className="mt-1 mb-3 type-helper text-pretty text-muted-foreground">
        Choose how the app looks. System follows your operating system setting.
      </p>
      <AppearancePicker />
    </section>
  </div>
)
