/*
 * Tests the error tools together in a real browser page, with real storage and rendering but a
 * replaced logger and a switchable network state. Each test starts with empty storage, and `show`
 * mounts a screen and registers its removal for the cleanup. The memory inside `report` is module
 * state that the setup does not reset, so what one test reports can still count in the next. Tests
 * that depend on time move a fake clock instead of waiting.
 */
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Refusal } from '../../../common/refusal'
import { DATABASE_BLOCKED_KEY } from '../indexedDb'
import { logger } from '../logger/logger'
import { lsColon, lsUnderscore } from '../slot'
import { getSavedErrors, recordCaughtError } from './debugLog'
import { ErrorBoundary } from './ErrorBoundary'
import { ErrorReportToast } from './ErrorReportToast'
import { IndexedDbBlockedWarning } from './IndexedDbBlockedWarning'
import { getLastCapturedError, reportClientError } from './report'
import { clearStaleChunkBurst, isStaleChunkError, reloadForStaleChunk } from './staleFiles'

/**
 * The replaced `navigator.onLine` reads this variable at each access, so a test can go offline
 * halfway through.
 */
let online = true
let unmount = () => {}
const stale = new TypeError(
  'Failed to fetch dynamically imported module: https://shop.lk/app/assets/Till-a1.js',
)

beforeEach(() => {
  // React asks for this flag before it lets tests wait for its work.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  online = true
  localStorage.clear()
  sessionStorage.clear()
  vi.spyOn(navigator, 'onLine', 'get').mockImplementation(() => online)
  // React also writes errors caught by a boundary to the console, which would clutter the output
  // of passing tests.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // The replaced logger sends nothing and lets the tests count its calls.
  vi.spyOn(logger, 'error').mockResolvedValue()
  vi.spyOn(logger, 'critical').mockResolvedValue()
})
afterEach(() => {
  // Unmounting comes before the real timers return, so that effects clear their timers on the same
  // clock that set them.
  unmount()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function show(screen: ReactNode) {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  act(() => root.render(screen))
  unmount = () => {
    act(() => root.unmount())
    place.remove()
  }
  // The text must match the whole label of the button. If no button has it, nothing is clicked and
  // the failure shows in the expectation that follows.
  const press = (name: string) =>
    act(() => [...place.querySelectorAll('button')].find(button => button.textContent === name)?.click())
  return { place, press }
}

test('messages of missing application files are told from other failures', () => {
  // The third message names no module and is recognised by its asset path; a bare "Failed to
  // fetch" has no path and stays an ordinary network failure.
  const missing = [stale, 'error loading dynamically imported module', 'Failed to fetch /app/assets/a.css']
  expect(missing.map(isStaleChunkError)).toEqual([true, true, true])
  expect(['Failed to fetch', null, new Error('x is not a function')].map(isStaleChunkError)).toEqual([
    false,
    false,
    false,
  ])
})

test('a page whose files stay missing reloads five times and then stops', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const reload = vi.fn()
  const failAfter = (ms: number) => {
    vi.setSystemTime(Date.now() + ms)
    return reloadForStaleChunk(reload)
  }
  // The second call comes 500 ms after a reload, under the least gap of 800 ms, and is refused. A
  // refusal does not store a new time, so the third call counts 1000 ms since the first and
  // passes. The last one has gap enough but meets the counter at five.
  expect([1000, 500, 500, 1000, 1000, 1000, 1000].map(failAfter)).toEqual([
    true,
    false,
    true,
    true,
    true,
    true,
    false,
  ])
  expect(reload).toHaveBeenCalledTimes(5)

  // With the counter cleared and the gap long past, being offline is the one reason left to
  // refuse.
  clearStaleChunkBurst()
  online = false
  expect(failAfter(1000)).toBe(false)
})

test('an error is logged once in 30 s and a storm is cut at 30 a minute; the screen hears of each', () => {
  // The clock starts an hour ahead, so that nothing reported earlier falls within the 30 seconds
  // or the minute.
  vi.useFakeTimers({ now: Date.now() + 3_600_000 })
  const error = new Error('Printer gone')
  for (let n = 0; n < 10; n++) reportClientError(error.message, error)
  expect(logger.error).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(31_000)
  reportClientError(error.message, error)
  expect(logger.error).toHaveBeenCalledTimes(2)

  // After 92 seconds in all, a new minute begins with the first of these faults. Their texts
  // differ, so none counts as a repeat: 30 of the 40 are logged, which with the 2 from before
  // makes 32. The last captured error is set ahead of both limits and is therefore the fortieth,
  // "Fault 39".
  vi.advanceTimersByTime(61_000)
  for (let n = 0; n < 40; n++) reportClientError(`Fault ${n}`)
  expect(logger.error).toHaveBeenCalledTimes(32)
  expect(getLastCapturedError()?.message).toBe('Fault 39')
})

test('a failed screen gives way to an explanation and comes back on "Try Again"', () => {
  let isBroken = true
  const Screen = () => {
    if (isBroken) throw new Error('No price')
    return <p>The till</p>
  }
  const { place, press } = show(
    <ErrorBoundary>
      <Screen />
    </ErrorBoundary>,
  )
  expect(place.textContent).toContain('An error occurred while loading the application.')
  expect(logger.critical).toHaveBeenCalledTimes(1)
  isBroken = false
  press('Try Again')
  expect(place.textContent).toBe('The till')
})

test.each([
  ['offline', false, 'You appear to be offline.', 0],
  ['after five reloads', true, 'The app was updated and this page is still using an old copy.', 1],
])('a screen whose files are missing, %s', (_, isOnline, text, logged) => {
  online = isOnline
  // A full counter makes `reloadForStaleChunk` refuse. Without it the online case would really
  // reload the page in which the test runs. Offline, the boundary waits and logs nothing; online,
  // the refused reload leads to one entry.
  sessionStorage.setItem(lsColon('stale-chunk-burst'), '5')
  const Screen = () => {
    throw stale
  }
  const { place } = show(
    <ErrorBoundary>
      <Screen />
    </ErrorBoundary>,
  )
  expect(place.textContent).toContain(text)
  expect(logger.critical).toHaveBeenCalledTimes(logged)
})

test('the user sends an error with a note, although it has just been reported', () => {
  const { place, press } = show(<ErrorReportToast />)
  act(() => reportClientError('Drawer stuck'))
  expect(place.textContent).toContain('A problem was detected')
  press('Send to admin')
  expect(place.textContent).toContain('Admin has been notified. Thanks for reporting.')
  // The report sent by hand has the same message as the one before and gets through because of
  // `always`. The untouched note arrives as null, not as an empty string.
  expect(logger.critical).toHaveBeenCalledWith(
    'Drawer stuck',
    expect.any(Error),
    expect.objectContaining({
      extraData: expect.objectContaining({ source: 'manual-user-report', userNote: null }),
    }),
  )
})

test('the warning of a blocked database goes with its cause, and stays away once dismissed', async () => {
  vi.useFakeTimers()
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => undefined)
  // Two seconds are one period of the warning's interval; the async form also lets the promises of
  // the repair settle.
  const later = () => act(() => vi.advanceTimersByTimeAsync(2_000))
  const repair = () => Promise.reject(new Refusal('Close all other windows and try again.'))
  const { place, press } = show(<IndexedDbBlockedWarning repair={repair} />)
  // Set after mounting and from the same window, which raises no storage event, so this proves
  // that the interval finds the mark.
  localStorage.setItem(DATABASE_BLOCKED_KEY, 'true')
  await later()
  expect(place.textContent).toContain('IndexedDB Blocked')
  press('Try Auto-Fix')
  await later()
  expect(alert).toHaveBeenCalledWith('Close all other windows and try again.')
  localStorage.removeItem(DATABASE_BLOCKED_KEY)
  await later()
  expect(place.textContent).toBe('')
  // The mark comes back and stays set to the end, so the empty screen after the last wait is due
  // to the dismissal alone.
  localStorage.setItem(DATABASE_BLOCKED_KEY, 'true')
  await later()
  press('Dismiss')
  await later()
  expect(place.textContent).toBe('')
})

test('the device keeps its last eight errors, without secrets', () => {
  localStorage.setItem(lsUnderscore('user'), JSON.stringify({ email: 'nimal@shop.lk' }))
  // Nine errors go into a list of eight, so "fault 1" drops out and the newest stands first. The
  // name of the secret stays readable while its value is hidden.
  for (let n = 1; n <= 9; n++) recordCaughtError('till', new Error(`fault ${n} pin=1234`))
  const saved = getSavedErrors()
  expect(saved).toHaveLength(8)
  expect(saved[0]).toMatchObject({
    message: '[till] fault 9 pin=[hidden]',
    type: 'caught',
    email: 'nimal@shop.lk',
  })
})
