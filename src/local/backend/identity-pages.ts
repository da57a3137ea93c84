import { escapeHtml, formPage } from "./form-page.ts"
import type { Person } from "./people/people-store.ts"

const personButton = ({ email, id, name }: Person) =>
  `<button name="user" value="${escapeHtml(id)}"><span class="initial" aria-hidden="true">${escapeHtml(name.charAt(0))}</span><span>${escapeHtml(name)} <small>${escapeHtml(email)}</small></span></button>`

export const consentPage = (people: Iterable<Person>) =>
  formPage("Sign in to Orvo", [
    "<p>The local identity service. Choose who you are.</p>",
    ...[...people].map(personButton),
    '<button name="user" value="" class="deny">Cancel</button>',
  ])

const scriptLiteral = (value: unknown) => JSON.stringify(value).replaceAll("<", "\\u003c")

/** Posts the response to the page that opened this popup or hidden frame, if that page has the expected origin. */
export const webMessagePage = (response: Readonly<Record<string, string>>, origin: string) => `<!doctype html>
<title>Signing in</title>
<link rel="icon" href="data:," />
<script>
  (window.opener ?? window.parent).postMessage(${scriptLiteral({ type: "authorization_response", response })}, ${scriptLiteral(origin)})
</script>`
