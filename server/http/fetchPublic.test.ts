/*
 * Puts a fake thread in place of the worker, which falls silent for good once it gets a stranger's
 * address, to show which calls share a thread.
 */
import { EventEmitter } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'

test('no push service waits for a host that keeps its thread busy', async () => {
  class Thread extends EventEmitter {
    isBusy = false
    unref() {}
    postMessage([id, address]: [number, string]) {
      this.isBusy ||= address.includes('stranger')
      if (!this.isBusy) this.emit('message', [id, { status: 201, body: Buffer.of() }])
    }
  }
  vi.doMock('node:worker_threads', () => ({ Worker: Thread }))
  vi.resetModules()
  onTestFinished(() => {
    vi.doUnmock('node:worker_threads')
    vi.resetModules()
  })
  const { fetchPublic } = await import('./fetchPublic')

  // The second fails to count as a push by its method, the third by its port: the pattern is
  // tested against the host with ":81" and must end in ".com".
  for (const [address, method] of [
    ['https://stranger.example/', 'POST'],
    // It may lead on to any other host.
    ['https://fcm.googleapis.com/stranger', 'GET'],
    // Nobody answers there, and each call would wait for 15 s.
    ['https://fcm.googleapis.com:81/stranger', 'POST'],
  ] as const)
    void fetchPublic(address, { method })
  await expect(
    fetchPublic('https://fcm.googleapis.com/fcm/send/1', { method: 'POST' }),
  ).resolves.toMatchObject({
    status: 201,
  })
})
