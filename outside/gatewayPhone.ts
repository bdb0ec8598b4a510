import { once } from 'node:events'
import { WebSocket } from 'ws'

const PATH = '/api/v1/sms-gateway'

/** Where the phone loses its line with the next message, or that its SIM refuses it. */
type Mishap = 'diesBeforeSending' | 'diesAfterSending' | 'fails'

/** Stands in for the gateway app on a branch's phone, as docs/gateway-phone.md describes it. */
export async function pairGatewayPhone(server: string, code: string) {
  const answer = await fetch(`${server}${PATH}/pairings/redeem`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ code, sim: 'SIM 1' }),
  })
  const { token, detail } = (await answer.json()) as { token?: string; detail?: string } // one or the other
  if (!token) throw new Error(detail)

  /** What really went out through the SIM. */
  const texts: { phone: string; message: string }[] = []
  const offered = new Map<number, (typeof texts)[number]>()
  /** Kept until the server has noted them. */
  const reports = new Map<string, object>()
  let mishap: Mishap | undefined
  let socket: WebSocket

  const send = (message: object) => socket.send(JSON.stringify(message))
  const report = (type: string, id: number, error?: string) =>
    reports.set(`${type} ${id}`, { type, id, error })
  const sendReports = () => reports.forEach(send)
  function happens(what: Mishap): boolean {
    if (mishap !== what) return false
    mishap = undefined
    return true
  }

  function hear(text: string) {
    const { type, id, status, phone, message } = JSON.parse(text)
    if (type === 'ready') sendReports()
    if (type === 'noted') reports.delete(`${status} ${id}`)
    if (type === 'job') {
      if (happens('diesBeforeSending')) return socket.terminate()
      offered.set(id, { phone, message })
      send({ type: 'sending', id })
    }
    const job = type === 'go' && offered.get(id)
    if (!job) return
    if (happens('fails')) report('failed', id, 'No credit')
    else {
      texts.push(job)
      for (const state of ['sent', 'delivered']) report(state, id)
    }
    if (happens('diesAfterSending')) socket.terminate()
    else sendReports()
  }

  /** False when the server does not know this phone. */
  async function connect(to = server): Promise<boolean> {
    socket = new WebSocket(`${to.replace(/^http/, 'ws')}${PATH}/socket`, {
      headers: { authorization: `Bearer ${token}` },
    })
    socket.on('message', data => hear(String(data))).on('error', () => {})
    return Promise.race([once(socket, 'message').then(() => true), once(socket, 'close').then(() => false)])
  }

  await connect()
  return {
    texts,
    connect,
    /** Also to say something twice, or out of turn. */
    send,
    /** As a phone answers the server's pings, also when there was none. */
    answer: () => socket.pong(),
    isConnected: () => socket.readyState === socket.OPEN,
    switchOff: () => socket.terminate(),
    next(what: Mishap) {
      mishap = what
    },
  }
}
