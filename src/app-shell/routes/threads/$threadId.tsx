import { createFileRoute } from "@tanstack/react-router"
import { PlainThreadPage } from "../../plain/plain-thread-page.tsx"

const ThreadScreen = () => <PlainThreadPage threadId={Route.useParams().threadId} />

export const Route = createFileRoute("/threads/$threadId")({ component: ThreadScreen })
