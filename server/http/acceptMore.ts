import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type Server } from 'node:net'

/** Connections that the system holds for the server. Whoever finds no place tries again after seconds. */
export const MOST_WAITING = 4096
const HANDLES = 32
const LONGEST_MS = 10_000
const ECHO = `process.on('message', (message, handle) => process.send(message, handle))`

/**
 * Node takes one new connection in each turn of its event loop, and whoever comes next waits behind all that somebody else
 * has opened. Each further handle of the same socket takes another one. Only the way through another process makes one. Gives
 * the function that closes them.
 */
export async function acceptMore(server: Server, handles = HANDLES): Promise<() => void> {
  const more: Server[] = []
  const signal = AbortSignal.timeout(LONGEST_MS)
  const echo = spawn(process.execPath, ['-e', ECHO], { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] })
  // Its types do not know it.
  const handle = Reflect.get(server, '_handle')
  try {
    while (more.length < handles - 1) {
      echo.send('one more', handle)
      const [, another] = await once(echo, 'message', { signal })
      const next = createServer({ allowHalfOpen: true, noDelay: true }, socket =>
        server.emit('connection', socket),
      )
      more.push(next.listen(another, MOST_WAITING))
      await once(next, 'listening')
    }
  } catch (error) {
    console.error('Only one new connection is taken at a time', error)
  } finally {
    echo.kill()
  }
  return () => {
    for (const one of more) one.close()
  }
}
