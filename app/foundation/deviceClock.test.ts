/*
 * Plays a device with several windows, whose clock can be set, sleep or lose its power. Each
 * window is a fresh copy of the clock module with its own memory, while the storage, the clock and
 * the running time are shared. A write to the storage tells the open windows at once, and `pass`
 * moves the time between two readings.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const MINUTE_MS = 60_000
let clockMs = 0
/**
 * Not reset between tests: the module uses only differences of this time.
 */
let runMs = 0
let windows: (() => void)[] = []
const stored = new Map<string, string>()

beforeEach(() => {
  clockMs = Date.parse('2026-03-01T09:00:00.000Z')
  windows = []
  stored.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem(key: string, value: string) {
      stored.set(key, value)
      // The writing window hears itself too, unlike in a browser; it merely takes up what it has
      // just stored.
      for (const hear of windows) hear()
    },
  })
  vi.stubGlobal('addEventListener', (_: string, hear: () => void) => windows.push(hear))
  vi.spyOn(Date, 'now').mockImplementation(() => clockMs)
  vi.spyOn(performance, 'now').mockImplementation(() => runMs)
})

async function openWindow() {
  vi.resetModules()
  return import('./deviceClock')
}

interface Step {
  minutes: number
  /** By how much the clock is set forward meanwhile, or back. */
  set?: number
  isAsleep?: boolean
}

function pass({ minutes, set = 0, isAsleep = false }: Step) {
  // Sleep moves the clock but not the running time, so the offset between them rises.
  if (!isAsleep) runMs += minutes * MINUTE_MS
  clockMs += (minutes + set) * MINUTE_MS
}

const setBack = { minutes: 20, set: -3 }
// Set back by 3 minutes, the clock gains 17 while 20 are counted, so the offset falls by 3. A
// minute of sleep before that raises it by 1 and leaves 2; an hour of sleep hides the change
// altogether.
test.each<[string, Step[], ahead: number]>([
  ['is right', [{ minutes: 600 }], 0],
  ['is set back', [setBack], 3],
  ['is set back after a moment of sleep', [{ minutes: 1, isAsleep: true }, setBack], 2],
  ['is set back after a long sleep', [{ minutes: 60, isAsleep: true }, setBack], 0],
  [
    'is wrong for a while',
    [
      { minutes: 5, set: 60 },
      { minutes: 5, set: -60 },
    ],
    0,
  ],
  [
    'has no power for a while',
    [
      { minutes: 5, set: -5_000_000 },
      { minutes: 5, set: 5_000_000 },
    ],
    0,
  ],
])('what was written before a clock %s', async (_name, steps, ahead) => {
  const [till, office] = [await openWindow(), await openWindow()]
  for (const writer of [till, office]) {
    const then = writer.readClock()
    steps.forEach(pass)
    // The new window opens before the others read again, so it starts from an old count. It is
    // right only because the reading of `till` stores the new count first.
    for (const sender of [till, office, await openWindow()])
      expect(sender.setBackSince(then, sender.readClock()) / MINUTE_MS).toBeCloseTo(ahead, 2)
  }
})

test('a window that was frozen does not count the time of another one twice', async () => {
  const frozen = await openWindow()
  frozen.readClock()
  // From here `frozen` hears of no write and must compare the stored count itself when it reads.
  // Adding its own hour to that count would look like a clock set back by 60 minutes.
  windows = []
  pass({ minutes: 60 })
  const then = (await openWindow()).readClock()
  expect(frozen.setBackSince(then, frozen.readClock())).toBe(0)
})

test.each([0, 1])(
  'after a power cut the count goes on from a stored sale, with %i older counts left',
  async left => {
    const till = await openWindow()
    if (left) till.readClock()
    const survived = [...stored]
    pass({ minutes: 30 })
    const then = till.readClock()

    stored.clear()
    windows = []
    for (const [key, value] of survived) stored.set(key, value)
    const restarted = await openWindow()
    restarted.takeUpClock(then)
    pass({ minutes: 5, set: -10 })
    expect(restarted.setBackSince(then, restarted.readClock()) / MINUTE_MS).toBeCloseTo(10, 2)
    // The sale's count is now 5 minutes behind and must be ignored. Taken up again, it would turn
    // the 10 minutes into 5.
    restarted.takeUpClock(then)
    expect(restarted.setBackSince(then, restarted.readClock()) / MINUTE_MS).toBeCloseTo(10, 2)
  },
)

test.each([
  ['is right', [], false],
  ['has lost its battery since', [{ minutes: 60, set: -2_000_000 }], true],
  ['was days ahead, and is put right since', [{ minutes: 60, set: -6000 }], false, 6000],
  ['is days ahead', [{ minutes: 60 }], true, 6000],
])(
  'a date is known to be wrong, without a network: the clock %s',
  async (_name, steps, isWrong, ahead = 0) => {
    const till = await openWindow()
    // The server's time lies `ahead` minutes before the device's: 6000 minutes are a little over
    // four days, well past the one day that is tolerated.
    till.compareClocks(new Date(clockMs - ahead * MINUTE_MS).toUTCString())
    till.compareClocks(null)
    steps.forEach(pass)
    expect((await openWindow()).isDateWrong()).toBe(isWrong)
  },
)
