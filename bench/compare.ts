/**
 * Runs our way and the bare one by turns, so that a busy machine slows both, and prints how many times the bare cost
 * ours is. Each gets the number of its round, for keys that are new every time.
 */
export async function compare(
  name: string,
  ways: { ours: (round: number) => Promise<unknown>; bare: (round: number) => Promise<unknown> },
  rounds: number,
): Promise<void> {
  const times = { ours: [] as number[], bare: [] as number[] }
  // The first round warms up both and does not count.
  for (let round = 0; round <= rounds; round++)
    for (const way of round % 2 ? (['ours', 'bare'] as const) : (['bare', 'ours'] as const)) {
      const start = performance.now()
      await ways[way](round)
      if (round > 0) times[way].push(performance.now() - start)
    }
  const [ours, bare] = [middle(times.ours), middle(times.bare)]
  console.log(`${name}: ${(ours / bare).toFixed(2)} × bare (${ours.toFixed(1)} ms, ${bare.toFixed(1)} ms)`)
}

const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0
