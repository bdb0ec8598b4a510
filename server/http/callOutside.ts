import { Resolver } from 'node:dns/promises'
import { request } from 'node:https'
import type { LookupFunction } from 'node:net'
import { RequestFilteringHttpsAgent } from 'request-filtering-agent'
import { cut, LEAST_BYTES_OF_PIECE } from './heldBytes'

export interface PublicRequest {
  method?: 'GET' | 'POST'
  headers?: Record<string, string | number>
  body?: Buffer
  /** Of the answer. */
  mostBytes?: number
  /** For all of it, redirects included. */
  timeoutInMs?: number
}

export interface PublicAnswer {
  status: number
  body: Buffer
}

export type FetchPublic = (address: string, asked?: PublicRequest) => Promise<PublicAnswer>

const MOST_REDIRECTS = 3

/**
 * For names that strangers choose. Node's own way holds one of two threads for as long as a name server is silent, and all
 * other names wait, that of the database too.
 */
export const resolver = new Resolver({ timeout: 3000, tries: 2 })

const lookup: LookupFunction = async (name, { all }, done) => {
  const [four, six] = await Promise.all([
    resolver.resolve4(name).catch(() => []),
    resolver.resolve6(name).catch(() => []),
  ])
  const found = [
    ...four.map(address => ({ address, family: 4 })),
    ...six.map(address => ({ address, family: 6 })),
  ]
  const [first] = found
  if (!first) done(new Error(`Nobody knows the name ${name}.`), '')
  else if (all) done(null, found)
  else done(null, first.address, first.family)
}

/** Tests the address that a name really leads to, at the moment of connecting. */
const agent = new RequestFilteringHttpsAgent()

/** Only a GET follows redirects. Throws where there is no whole answer within the limits. */
export const callOutside: FetchPublic = async (address, asked = {}) => {
  const signal = AbortSignal.timeout(asked.timeoutInMs ?? 15_000)
  for (let url = new URL(address), redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const { location, ...answer } = await ask(url, asked, signal)
    const isMoved = answer.status >= 300 && answer.status < 400 && asked.method !== 'POST'
    if (!isMoved || !location) return answer
    url = new URL(location, url)
  }
  throw new Error('The address redirects too often.')
}

function ask(url: URL, { method, headers, body, mostBytes = 100_000 }: PublicRequest, signal: AbortSignal) {
  if (url.protocol !== 'https:') throw new Error('Only https addresses are called.')
  return new Promise<PublicAnswer & { location?: string }>((resolve, reject) => {
    let work = 0
    function end(why: string): void {
      reject(new Error(why))
      if (call.socket) cut(call.socket)
    }
    /** An answer may come byte by byte, or begin with hints without an end. */
    function takePiece(bytes: number): void {
      work += Math.max(bytes, LEAST_BYTES_OF_PIECE)
      if (work > 2 * mostBytes) end('The answer takes too much work to be read.')
    }
    const call = request(url, { method, headers, agent, signal, lookup }, answer => {
      const chunks: Buffer[] = []
      let size = 0
      answer.on('data', (chunk: Buffer) => {
        takePiece(chunk.length)
        size += chunk.length
        if (size > mostBytes) end('The answer is too large.')
        else chunks.push(chunk)
      })
      answer.on('error', reject)
      answer.on('end', () => {
        if (size > mostBytes) return reject(new Error('The answer is too large.'))
        resolve({
          status: answer.statusCode ?? 0,
          body: Buffer.concat(chunks),
          location: answer.headers.location,
        })
      })
    })
    call.on('information', () => takePiece(0))
    call.on('error', reject)
    // Whoever answers with another protocol makes no error.
    call.on('close', () => reject(new Error('There was no answer.')))
    call.end(body)
  })
}
