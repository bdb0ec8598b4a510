/*
 * Mounts a small component and changes what `fetch` does beneath it, from outage to number to
 * refusal. Nothing asks for a reload, so the poll every 30 ms has to notice each change.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../../ui/testing'
import { useServer } from './useServer'

function Figure() {
  const { data, forms } = useServer<number>('/figure', { everyMs: 30 })
  return <output>{[forms.status, data, forms.fault].filter(Boolean).join(', ')}</output>
}

test('a route is asked again and again, and its last answer stays through an outage or a refusal', async () => {
  const server = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  onTestFinished(() => server.mockRestore())
  const shows = (text: string) => expect.poll(() => page.getByRole('status').query()?.textContent).toBe(text)
  show(<Figure />)
  await shows('offline')
  server.mockImplementation(async () => Response.json(7))
  await shows('ready, 7')
  // A refusal brings no `data` of its own, so `useReading` keeps the 7 beside the new error.
  server.mockImplementation(async () => Response.json({ detail: 'Not for you' }, { status: 403 }))
  await shows('error, 7, Not for you')
})
