import processConsole from "node:console"

// Like a browser, the simulated page of the component tests notes every refused or aborted request. It writes to the
// process's own console, past the runner, which shows a test's output only when it fails. Tests refuse requests on
// purpose, and abort those under way when they end; the code under test hears of each as usual.

const isNetworkNote = (entry: unknown): boolean =>
  entry instanceof Error
    ? "code" in entry && entry.code === "ECONNRESET"
    : typeof entry === "string" && /^[A-Z]+ http\S+ \d{3} \(/.test(entry)

const { error } = new processConsole.Console(process.stdout, process.stderr)

processConsole.error = (...entries: Array<unknown>) => {
  if (!isNetworkNote(entries[0])) error(...entries)
}
