/*
 * Passes hours by fake timers and hands out three readings in order: an empty certificate, a
 * failure and a good one.
 */
import { createServer } from 'node:https'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followCertificate } from './followCertificate'

test('a renewed certificate serves without a restart, and one that cannot be read changes nothing', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = createServer()
  // The text "new" is no real certificate, and the server would throw on it.
  const serve = vi.spyOn(server, 'setSecureContext').mockReturnValue()
  const renewed = { cert: 'new', key: 'new' }
  const readTls = vi.fn().mockReturnValue(renewed)
  readTls.mockReturnValueOnce({ cert: '', key: 'new' }).mockImplementationOnce(() => {
    throw new Error('half written')
  })
  followCertificate(server, readTls)

  // Two hourly looks meet the empty and the failed reading, and the third look comes an hour
  // later.
  vi.advanceTimersByTime(7_200_000)
  expect(serve).not.toHaveBeenCalled()
  vi.advanceTimersByTime(3_600_000)
  expect(serve).toHaveBeenCalledExactlyOnceWith(renewed)
})
