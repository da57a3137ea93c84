/** For tests with random runs, whose titles print it. `ORVO_TEST_SEED=… npm test` repeats a failed run. */
export const seed = Number(process.env["ORVO_TEST_SEED"] ?? Math.floor(Math.random() * 2 ** 31))

export const makeDice = (state: number) => (sides: number) => {
  state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
  return Math.floor((state / 2 ** 32) * sides)
}
