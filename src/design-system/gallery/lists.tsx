import { useState } from "react"
import { AccordionContent, AccordionItem, AccordionTrigger } from "../layout/accordion.tsx"
import { Badge } from "../status/badge.tsx"
import { Button } from "../controls/button.tsx"
import { Card, CardContent, CardHeader } from "../layout/card.tsx"
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from "../layout/collapsible.tsx"
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../menus/dropdown-menu.tsx"
import { EmptyState } from "../status/empty-state.tsx"
import { FailureNotice } from "../status/failure-notice.tsx"
import { Icon } from "../icons/icon.tsx"
import { Link } from "../controls/link.tsx"
import { ListItem } from "../lists/list-item.tsx"
import { ResizeHandle } from "../controls/resize-handle.tsx"
import { FOCUS_RING_INSET, ROW_ACTION_SLOT_CLASSES } from "../styles/shared-classes.ts"
import { Skeleton } from "../status/skeleton.tsx"
import { TabList, TabPanel } from "../layout/tabs.tsx"
import { TruncatedText } from "../content/truncated-text.tsx"
import { MembersTable } from "./members-table.tsx"
import { ThreadMenuItems } from "./menus.tsx"
import { Chapter, Column, Specimen } from "./specimen.tsx"

const RowWithActions = ({ title }: { readonly title: string }) => (
  <div className="group/row flex h-8 items-center rounded pr-1 hover:bg-secondary-hover">
    <button
      type="button"
      className={`flex h-full min-w-0 flex-1 items-center gap-2.5 rounded pl-2.5 ${FOCUS_RING_INSET}`}
    >
      <Icon icon="ph:chat-circle" className="text-muted-foreground" />
      <TruncatedText text={title} className="type-nav leading-5" />
    </button>
    <div className={ROW_ACTION_SLOT_CLASSES}>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost" size="icon-sm" aria-label="More actions">
            <Icon icon="ph:dots-three" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          <ThreadMenuItems />
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  </div>
)

const Rows = () => (
  <Specimen
    title="Rows on a panel: rest, hover, selected, focus, with actions"
    className="gap-0.5 rounded-large bg-panel p-2"
  >
    <ListItem icon={<Icon icon="ph:house" />}>Home</ListItem>
    <ListItem icon={<Icon icon="ph:folder" />} data-show="hover">
      Workspaces
    </ListItem>
    <ListItem icon={<Icon icon="ph:chats" />} variant="active">
      Threads
    </ListItem>
    <ListItem icon={<Icon icon="ph:books" />} variant="active" data-show="focus">
      Artifacts
    </ListItem>
    <RowWithActions title="Q1 pipeline review" />
    <RowWithActions title="Follow-up to Tindral after the security review and the talk about pricing" />
  </Specimen>
)

const TABS = ["Skills", "Connectors", "Assistants"].map((label) => ({ value: label.toLowerCase(), label }))

const Tabs = () => {
  const [tab, setTab] = useState("connectors")
  return (
    <Specimen title="Tabs" className="gap-3">
      <TabList label="Customize" idBase="customize" items={TABS} value={tab} onValueChange={setTab} />
      <TabPanel idBase="customize" value={tab} className="type-helper text-muted-foreground">
        Your team's {tab} are listed here.
      </TabPanel>
    </Specimen>
  )
}

const Sections = () => {
  const [open, setOpen] = useState<string | null>("read")
  const stateOf = (name: string) => ({ open: open === name, onToggle: () => setOpen(open === name ? null : name) })
  return (
    <Specimen title="Accordion: open, closed, disabled, small" className="gap-0">
      <AccordionItem {...stateOf("read")}>
        <AccordionTrigger count={4} trailing={<Badge variant="secondary">Allowed</Badge>}>
          Tools that read
        </AccordionTrigger>
        <AccordionContent className="pb-4 pl-6.5 type-helper text-muted-foreground">
          Look up deals, contacts and companies.
        </AccordionContent>
      </AccordionItem>
      <AccordionItem {...stateOf("write")}>
        <AccordionTrigger count={2}>Tools that write</AccordionTrigger>
        <AccordionContent className="pb-4 pl-6.5 type-helper text-muted-foreground">
          Orvo asks before it logs a next step. <Link href="#root">Change this</Link>
        </AccordionContent>
      </AccordionItem>
      <AccordionItem {...stateOf("delete")} disabled>
        <AccordionTrigger>Tools that delete</AccordionTrigger>
        <AccordionContent>Your admin has switched these off.</AccordionContent>
      </AccordionItem>
      <AccordionItem {...stateOf("earlier")} className="mt-2 border-b-0">
        <AccordionTrigger size="sm" count={12}>
          Earlier suggestions
        </AccordionTrigger>
        <AccordionContent className="py-1 pl-6 type-helper">Ask who signs the renewal.</AccordionContent>
      </AccordionItem>
    </Specimen>
  )
}

const ConnectorCard = () => (
  <Specimen title="Card, with a collapsible part">
    <Card>
      <CardHeader className="pb-2">
        <span className="flex items-center gap-2 type-button">
          Calendar<Badge variant="success">Connected</Badge>
        </span>
        <span className="type-helper text-muted-foreground">View your schedule and create meetings.</span>
      </CardHeader>
      <CardContent>
        <Collapsible>
          <CollapsibleTrigger asChild>
            <Button variant="outline" size="sm">
              Details
            </Button>
          </CollapsibleTrigger>
          <CollapsibleContent>
            <p className="pt-3 type-helper">Connected as mara@halvorn.example.</p>
          </CollapsibleContent>
        </Collapsible>
      </CardContent>
    </Card>
  </Specimen>
)

const States = () => (
  <Column>
    <Specimen title="Loading" className="gap-4">
      {["w-45", "w-35"].map((width) => (
        <div key={width} className="flex items-center gap-3">
          <Skeleton className="size-8" />
          <div className="flex flex-1 flex-col gap-2">
            <Skeleton className={`h-3 ${width}`} />
            <Skeleton className="h-2.5 w-3/4" />
          </div>
        </div>
      ))}
    </Specimen>
    <Specimen title="Empty">
      <EmptyState
        icon="ph:chats"
        title="No threads yet"
        description="Start a conversation to get going."
        className="rounded border border-border-subtle"
      >
        <Button variant="outline">Start your first thread</Button>
      </EmptyState>
    </Specimen>
    <Specimen title="Failed, last content kept">
      <FailureNotice onRetry={() => location.reload()}>Couldn't load more artifacts</FailureNotice>
    </Specimen>
    <Specimen title="Resize handle, being dragged">
      <div className="relative h-14 w-55 bg-panel">
        <ResizeHandle label="Resize the panel" edge="right" value={220} min={220} max={400} isDragging />
      </div>
    </Specimen>
  </Column>
)

export const Lists = () => (
  <Chapter title="Lists and regions">
    <Column>
      <Rows />
      <Sections />
    </Column>
    <Column>
      <Tabs />
      <MembersTable />
      <ConnectorCard />
    </Column>
    <States />
  </Chapter>
)
