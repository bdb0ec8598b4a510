import dns from 'node:dns'
import { once } from 'node:events'
import { syncBuiltinESMExports } from 'node:module'
import { type AddressInfo, createServer } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fetchPublic } from './fetchPublic'

test('no form of a private address is ever connected to', async () => {
  let connections = 0
  const inside = createServer(socket => {
    connections++
    socket.destroy()
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void inside.close())
  await once(inside, 'listening')
  const { port } = inside.address() as AddressInfo

  for (const host of ['127.0.0.1', 'localhost', '2130706433', '[::ffff:127.0.0.1]', '0.0.0.0'])
    for (const scheme of ['https', 'http'])
      await expect(fetchPublic(`${scheme}://${host}:${port}/`), host).rejects.toThrow()
  expect(connections).toBe(0)
})

test('a name whose server is silent keeps no thread from the names of others', async () => {
  const inThread = vi.spyOn(dns, 'lookup')
  syncBuiltinESMExports()
  onTestFinished(() => {
    inThread.mockRestore()
    syncBuiltinESMExports()
  })
  await expect(fetchPublic('https://nobody.invalid/', { timeoutInMs: 500 })).rejects.toThrow()
  expect(inThread).not.toHaveBeenCalled()
})
