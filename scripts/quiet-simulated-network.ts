import processConsole from "node:console"

// Like a browser, happy-dom logs every failed or aborted request. It writes to the console of the process, past the
// test runner, which shows a test's output only if the test fails. Tests make requests fail on purpose, and abort
// pending ones when they end, so these lines are dropped. The code under test still gets the failures.

const isNetworkNote = (entry: unknown): boolean =>
  entry instanceof Error
    ? "code" in entry && (entry.code === "ECONNRESET" || entry.code === "ECONNREFUSED")
    : typeof entry === "string" && /^[A-Z]+ http\S+ \d{3} \(/.test(entry)

const { error } = new processConsole.Console(process.stdout, process.stderr)

processConsole.error = (...entries: Array<unknown>) => {
  if (!isNetworkNote(entries[0])) error(...entries)
}
