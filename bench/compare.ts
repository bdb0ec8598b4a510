type Way = (round: number) => Promise<unknown>

/** A browser's clock moves in tenths of a millisecond. */
const MEASURABLE_MS = 2

/**
 * Runs our way and the bare one by turns, so that a busy machine slows both, and prints how many times the bare cost
 * ours is. Each call gets a number of its own, for keys that are new every time.
 */
export async function compare(name: string, ways: { ours: Way; bare: Way }, rounds: number): Promise<void> {
  const timers = { ours: timerOf(ways.ours), bare: timerOf(ways.bare) }
  const times = { ours: [] as number[], bare: [] as number[] }
  // The first round warms up both and does not count.
  for (let round = 0; round <= rounds; round++)
    for (const way of round % 2 ? (['ours', 'bare'] as const) : (['bare', 'ours'] as const)) {
      const ms = await timers[way]()
      if (round > 0) times[way].push(ms)
    }
  const [ours, bare] = [middle(times.ours), middle(times.bare)]
  console.log(`${name}: ${figure(ours / bare)} × bare (${timeInWords(ours)}, ${timeInWords(bare)})`)
}

/** Gives the time of one call. What is too quick for the clock is repeated until it can be measured. */
function timerOf(way: Way): () => Promise<number> {
  let round = 0
  return async () => {
    const [start, firstRound] = [performance.now(), round]
    do await way(round++)
    while (performance.now() - start < MEASURABLE_MS)
    return (performance.now() - start) / (round - firstRound)
  }
}

const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0

const timeInWords = (ms: number) => (ms < 0.1 ? `${figure(ms * 1000)} µs` : `${figure(ms)} ms`)

/** Three digits that count. A ratio far below one is written as a fraction. */
function figure(value: number): string {
  if (value < 0.01) return `1/${Math.round(1 / value)}`
  return value < 100 ? value.toPrecision(3) : value.toFixed(0)
}
