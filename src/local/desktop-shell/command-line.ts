/** The switches of this process. Those that the app appends are kept among its arguments. */
export const commandLine = {
  hasSwitch: (name: string): boolean =>
    process.argv.some((text) => text === `--${name}` || text.startsWith(`--${name}=`)),
  getSwitchValue: (name: string): string =>
    process.argv.find((text) => text.startsWith(`--${name}=`))?.slice(name.length + 3) ?? "",
  appendSwitch: (name: string, value?: string): void =>
    void process.argv.push(value === undefined ? `--${name}` : `--${name}=${value}`),
  removeSwitch: (name: string): void => {
    process.argv = process.argv.filter((text) => text !== `--${name}` && !text.startsWith(`--${name}=`))
  },
}
