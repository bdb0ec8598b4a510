import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

const LATEST_REPEAT_MS = 2_000

/**
 * The way from one device to the server. It is cut in the middle, because a browser that is merely told to be offline
 * keeps its open sockets.
 */
export class Network {
  private readonly sockets = new Set<Socket>()
  private server: Server | null = null
  private isCut = false
  private isLosingAnswer = false
  private lostRequest: Buffer | null = null
  private delayInMs = 0
  private isRepeating = false
  private refusesSockets = false

  constructor(private readonly serverPort: number) {}

  /** Gives the port that the device uses in place of the server's. */
  async open(): Promise<number> {
    const server = createServer(device => this.join(device))
    this.server = server
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    return (server.address() as AddressInfo).port
  }

  /** From now on nothing reaches the server, and nothing that is on its way arrives. */
  cut(): void {
    this.isCut = true
    for (const socket of this.sockets) socket.destroy()
  }

  restore(): void {
    this.isCut = false
  }

  /** Everything that the server sends arrives this much later. */
  delay(ms: number): void {
    this.delayInMs = ms
  }

  /** The next write is done by the server, but the device never hears of it. */
  loseNextAnswer(): void {
    this.isLosingAnswer = true
  }

  /** Every write reaches the server once more, a while after it was answered. Nobody hears what it says then. */
  repeatWrites(isRepeating = true): void {
    this.isRepeating = isRepeating
  }

  /** From now on no WebSocket gets through, as behind many a proxy or filter. */
  refuseSockets(): void {
    this.refusesSockets = true
  }

  async close(): Promise<void> {
    this.cut()
    await new Promise(resolve => this.server?.close(resolve))
  }

  private join(device: Socket): void {
    if (this.isCut) {
      device.destroy()
      return
    }
    const server = connect(this.serverPort, '127.0.0.1')
    let isAnswerLost = false
    let request: Buffer[] = []
    // Whatever the delay becomes, nothing overtakes what was sent before.
    let arrived = Promise.resolve()
    device.on('data', data => {
      if (this.refusesSockets && /^upgrade: websocket/im.test(data.toString('latin1'))) {
        device.destroy()
        return
      }
      const isWrite = /^(POST|PUT|PATCH|DELETE) /.test(data.toString('latin1', 0, 8))
      if (isWrite) request = [data]
      else if (request.length > 0) request.push(data)
      if (isWrite && (this.isLosingAnswer || this.lostRequest?.equals(data))) {
        isAnswerLost = true
        this.isLosingAnswer = false
        this.lostRequest = data
      }
      server.write(data)
    })
    server.on('data', data => {
      if (this.isRepeating && request.length > 0) this.repeat(Buffer.concat(request))
      request = []
      if (isAnswerLost) {
        device.destroy()
        // The browser itself sends the same request again at once, and would hide the loss from the application.
        setTimeout(() => {
          this.lostRequest = null
        }, 100)
        return
      }
      const isDue = this.delayInMs ? sleep(this.delayInMs) : undefined
      arrived = arrived.then(() => isDue).then(() => void device.write(data))
    })
    for (const [socket, other] of [
      [device, server],
      [server, device],
    ] as const) {
      this.sockets.add(socket)
      socket.on('error', () => {})
      socket.on('close', () => {
        this.sockets.delete(socket)
        void arrived.then(() => other.destroy())
      })
    }
  }

  private repeat(request: Buffer): void {
    setTimeout(() => {
      const server = connect(this.serverPort, '127.0.0.1', () => server.write(request))
      server.on('error', () => {})
      server.on('data', () => server.end())
    }, Math.random() * LATEST_REPEAT_MS)
  }
}
