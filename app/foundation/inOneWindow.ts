const lastTurns = new Map<string, Promise<unknown>>()

/**
 * One piece of work after the other, in all windows of this device. Browsers offer locks only to https:// and localhost:
 * over plain http it holds within this window.
 */
export function inOneWindow<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  if (navigator.locks) return navigator.locks.request(name, work)
  const turn = (lastTurns.get(name) ?? Promise.resolve()).then(work)
  lastTurns.set(
    name,
    turn.catch(() => {}),
  )
  return turn
}
