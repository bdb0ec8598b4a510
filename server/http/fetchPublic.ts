import { isIP } from 'node:net'
import { Worker } from 'node:worker_threads'
import { isLocalHost } from '../../common/text/publicOrigin'
import { presentAsker } from '../database/askers'
import type { FetchPublic, PublicAnswer } from './callOutside'
import code from './outsideThread?thread'
import { fairTurns } from './turns'

/** Whether an address is worth keeping: https, and a name of the internet in place of a number or a local name. */
export function isPublicAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname, username } = new URL(address)
  return (
    protocol === 'https:' && !username && !isLocalHost(hostname) && !isIP(hostname.replace(/^\[|\]$/g, ''))
  )
}

type Waiting = { resolve(answer: PublicAnswer): void; reject(error: Error): void }

/** Each call has a limit of its own. This one holds should the thread be too busy for it. */
const MOST_MS = 30_000

/** Whatever comes from outside is taken apart in a thread of its own, and no sale waits for it. */
function callsInThread(): FetchPublic {
  const waiting = new Map<number, Waiting>()
  /** A founder may have hundreds of devices to tell, all at a host of his own that answers slowly. */
  const takeTurn = fairTurns(200, 20)
  let thread: Worker | undefined
  let lastId = 0

  function startThread(): Worker {
    const started = new Worker(code, {
      eval: true,
      execArgv: [],
      resourceLimits: { maxOldGenerationSizeMb: 512 },
    })
    started.unref()
    started.on('message', ([id, answer, refusal]: [number, PublicAnswer | null, string]) => {
      // A buffer loses its kind on the way.
      if (answer) waiting.get(id)?.resolve({ ...answer, body: Buffer.from(answer.body) })
      else waiting.get(id)?.reject(new Error(refusal))
    })
    started.on('error', error => console.error('Calls to the outside', error))
    started.on('exit', () => {
      thread = undefined
      for (const { reject } of waiting.values()) reject(new Error('The call was broken off.'))
    })
    return started
  }

  return (address, asked = {}) =>
    takeTurn(presentAsker(), async () => {
      thread ??= startThread()
      const id = ++lastId
      let timer: NodeJS.Timeout
      const answer = new Promise<PublicAnswer>((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        timer = setTimeout(() => reject(new Error('There was no answer in time.')), MOST_MS)
      })
      thread.postMessage([id, address, asked])
      return answer.finally(() => {
        clearTimeout(timer)
        waiting.delete(id)
      })
    })
}

/** Of Chrome and most others, Firefox, Edge and Safari. */
const PUSH_SERVICES = /(^|\.)(fcm\.googleapis|push\.services\.mozilla|notify\.windows|push\.apple)\.com$/

const callAnybody = callsInThread()
/**
 * A stranger's host can make whoever calls it calculate for a second each time, by long keys and certificates. Nobody's
 * notices wait for that. Only a GET is led on to other hosts.
 */
const callPushService = callsInThread()

/**
 * The one way to call an address that somebody outside has named: nobody must reach the server's own network through it.
 */
export const fetchPublic: FetchPublic = async (address, asked) => {
  const isPush = asked?.method === 'POST' && PUSH_SERVICES.test(new URL(address).host)
  return (isPush ? callPushService : callAnybody)(address, asked)
}
