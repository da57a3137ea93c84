/*
 * Draws the account button of the sidebar and the menu it opens. The collapsed sidebar gets an
 * icon button and the expanded one a row with the name and email, but both lead to the same items.
 * The profile may be null, in which case the button and its menu still work under a general label.
 * What the items do is up to the caller's handlers.
 */
import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import type { SidebarActions } from "./sidebar-actions.ts"

export interface SidebarProfile {
  readonly name: string
  readonly email: string
  /**
   * The explicit `undefined` lets a caller pass on a missing URL without leaving out the key.
   */
  readonly avatarUrl?: string | undefined
}

/**
 * Shows the picture or, without one, the first character of the name. `Array.from` splits by code
 * points, so a name that starts with an emoji is not cut into half a surrogate pair, as `name[0]`
 * would do. An empty name leaves the circle blank. It is hidden from assistive technology, so the
 * name has to be given elsewhere.
 */
export const UserAvatar = ({ profile: { name, avatarUrl } }: { readonly profile: SidebarProfile }) => (
  <span
    aria-hidden
    className="grid size-8 shrink-0 place-items-center overflow-hidden rounded-full bg-primary type-button text-primary-foreground forced-color-adjust-none"
  >
    {avatarUrl ? <img src={avatarUrl} alt="" className="size-full object-cover" /> : Array.from(name)[0]?.toUpperCase()}
  </span>
)

interface TriggerProps {
  readonly profile: SidebarProfile | null
}

/**
 * Both triggers need this label: neither the avatar nor the icon gives the button a name.
 */
const labelFor = (profile: SidebarProfile | null): string =>
  profile ? `Account menu for ${profile.name}` : "Account menu"

/**
 * `asChild` puts the trigger's behavior and label on the `Button` itself, which avoids a button
 * inside a button.
 */
const CollapsedTrigger = ({ profile }: TriggerProps) => (
  <DropdownMenuTrigger asChild aria-label={labelFor(profile)}>
    <Button variant="ghost" size="icon" className="mx-1 my-2">
      {profile ? <UserAvatar profile={profile} /> : <Icon icon="ph:user" />}
    </Button>
  </DropdownMenuTrigger>
)

/**
 * The button overlays the texts instead of containing them: otherwise its accessible name would have to repeat them
 * all.
 */
const ExpandedTrigger = ({ profile }: TriggerProps) => (
  <div className="relative flex h-12 w-full items-center gap-2.5 rounded px-2 transition-colors hover:bg-secondary-hover has-data-[state=open]:bg-secondary-hover">
    {profile && (
      <>
        <UserAvatar profile={profile} />
        <div className="min-w-0 flex-1">
          <p className="truncate type-nav leading-4.5">{profile.name}</p>
          <p className="truncate type-micro text-muted-foreground">{profile.email}</p>
        </div>
      </>
    )}
    <Icon icon="ph:dots-three-vertical" className="ml-auto text-muted-foreground" />
    <DropdownMenuTrigger
      aria-label={labelFor(profile)}
      title={profile ? `${profile.name}\n${profile.email}` : undefined}
      className={cn("absolute inset-0 rounded", FOCUS_RING_INSET)}
    />
  </div>
)

interface Props extends Pick<SidebarActions, "onSettings" | "onHelp" | "onLogout"> {
  readonly profile: SidebarProfile | null
  readonly collapsed: boolean
}

/**
 * Not being modal, the open menu leaves the rest of the page usable. It opens beside the narrow
 * collapsed button but above the expanded row, whose width it takes over. The actions go through
 * `runAfterMenuCloses`, so that a dialog opened by one does not compete with the closing menu for
 * the focus.
 */
export const AccountMenu = ({ profile, collapsed, onSettings, onHelp, onLogout }: Props) => (
  <DropdownMenu modal={false}>
    {collapsed ? <CollapsedTrigger profile={profile} /> : <ExpandedTrigger profile={profile} />}
    <DropdownMenuContent
      side={collapsed ? "right" : "top"}
      align="end"
      sideOffset={6}
      className={collapsed ? "min-w-44" : "w-(--radix-dropdown-menu-trigger-width)"}
    >
      <DropdownMenuItem onSelect={runAfterMenuCloses(onSettings)}>
        <Icon icon="ph:gear" />
        Settings
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={runAfterMenuCloses(onHelp)}>
        <Icon icon="ph:question" />
        Help
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem destructive onSelect={runAfterMenuCloses(onLogout)}>
        <Icon icon="ph:sign-out" />
        Log out
      </DropdownMenuItem>
    </DropdownMenuContent>
  </DropdownMenu>
)
