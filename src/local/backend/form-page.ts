export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)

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
  button.choice { justify-content: center; }
  button.deny { justify-content: center; border-color: transparent; color: var(--quiet); }
  .initial { display: grid; place-items: center; flex: none; width: 36px; height: 36px; border-radius: 50%; background: var(--plate); font-weight: 500; }
  small { display: block; color: var(--quiet); font-size: 13px; }`

/** A simple page of an external service with a form, which posts to the page's own URL. `parts` are HTML. */
export const formPage = (title: string, parts: ReadonlyArray<string>): string => `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <link rel="icon" href="data:," />
    <title>${escapeHtml(title)}</title>
    <style>${STYLE}
    </style>
  </head>
  <body>
    <main>
      <form method="post">
        <h1>${escapeHtml(title)}</h1>
        ${parts.join("\n        ")}
      </form>
    </main>
  </body>
</html>`
