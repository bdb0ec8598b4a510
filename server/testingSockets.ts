import { once } from 'node:events'
import { onTestFinished } from 'vitest'
import { WebSocket } from 'ws'

export interface TestSocket {
  send(message: object): void
  /** The next message of this type, whether it has come already or comes later. */
  next(type: string): Promise<Record<string, unknown>>
  /** All messages so far that no `next` has taken. */
  waiting: Record<string, unknown>[]
  /** Resolves with the code of the close. */
  closed: Promise<number>
  close(): Promise<number>
}

/** A real socket, as a browser opens it: `await connect(await server.listen(), '/api/v1/sync/ws', caller.token)`. */
export async function connect(address: string, path: string, token: string): Promise<TestSocket> {
  const socket = new WebSocket(`${address.replace('http', 'ws')}${path}?token=${encodeURIComponent(token)}`)
  onTestFinished(() => socket.terminate())
  const waiting: TestSocket['waiting'] = []
  socket.on('message', data => {
    waiting.push(JSON.parse(String(data)))
    socket.emit('taken')
  })
  const closed = new Promise<number>(resolve => socket.once('close', resolve))
  await once(socket, 'open')
  return {
    waiting,
    closed,
    send: message => socket.send(JSON.stringify(message)),
    async next(type) {
      for (;;) {
        const index = waiting.findIndex(message => message.type === type)
        const [message] = index < 0 ? [] : waiting.splice(index, 1)
        if (message) return message
        await once(socket, 'taken')
      }
    },
    close() {
      socket.close(1000)
      return closed
    },
  }
}
