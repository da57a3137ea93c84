import type { Person } from "./people/people-store.ts"

const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)

const STYLE = `
  :root { color-scheme: light dark; --line: light-dark(#2a1f2a24, #f5eff524); --quiet: light-dark(#5c595d, #b5aeb6); --plate: light-dark(#2a1f2a0f, #f5eff514); }
  * { box-sizing: border-box; }
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; padding: 16px; background: light-dark(#f5f6f2, #1b181b); color: light-dark(#141114, #f4f0f4); font: 14px/1.45 system-ui, sans-serif; }
  main { width: 100%; max-width: 420px; }
  form { display: grid; gap: 8px; padding: 32px; border: 1px solid var(--line); border-radius: 12px; background: light-dark(#fff, #161316); }
  h1 { margin: 0; font-size: 22px; font-weight: 500; }
  p { margin: 0 0 12px; color: var(--quiet); }
  button { display: flex; align-items: center; gap: 12px; padding: 10px 12px; border: 1px solid var(--line); border-radius: 6px; background: none; color: inherit; font: inherit; text-align: left; cursor: pointer; }
  button:hover { background: var(--plate); }
  button.deny { justify-content: center; border-color: transparent; color: var(--quiet); }
  .initial { display: grid; place-items: center; flex: none; width: 36px; height: 36px; border-radius: 50%; background: var(--plate); font-weight: 500; }
  small { display: block; color: var(--quiet); font-size: 13px; }`

const personButton = ({ email, id, name }: Person) =>
  `<button name="user" value="${escapeHtml(id)}"><span class="initial" aria-hidden="true">${escapeHtml(name.charAt(0))}</span><span>${escapeHtml(name)} <small>${escapeHtml(email)}</small></span></button>`

export const consentPage = (people: Iterable<Person>, query: string) => `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <link rel="icon" href="data:," />
    <title>Sign in to Orvo</title>
    <style>${STYLE}
    </style>
  </head>
  <body>
    <main>
      <form method="post" action="/authorize?${escapeHtml(query)}">
        <h1>Sign in to Orvo</h1>
        <p>The local identity service. Choose who you are.</p>
        ${[...people].map(personButton).join("\n        ")}
        <button name="user" value="" class="deny">Cancel</button>
      </form>
    </main>
  </body>
</html>`

const scriptLiteral = (value: unknown) => JSON.stringify(value).replaceAll("<", "\\u003c")

/** Hands the answer to the page that opened this popup or hidden frame, and to no other origin. */
export const webMessagePage = (response: Readonly<Record<string, string>>, origin: string) => `<!doctype html>
<title>Signing in</title>
<link rel="icon" href="data:," />
<script>
  (window.opener ?? window.parent).postMessage(${scriptLiteral({ type: "authorization_response", response })}, ${scriptLiteral(origin)})
</script>`
