import multipart, { type FastifyMultipartAttachFieldsToBodyOptions } from '@fastify/multipart'
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { workerOf } from '../database/askers'
import { answererOf, askersOf, limitPerMinute } from './addressLimit'
import { clean, readCleanJson } from './cleanJson'
import { countFile } from './fileAllowance'
import { LEAST_BYTES_OF_PIECE } from './heldBytes'
import { isTooLong, limitJson, TOO_MUCH_AT_ONCE } from './jsonLimit'
import { readInTurn } from './largeTexts'
import { Refusal } from './refusal'
import { receiveFile } from './streamedUpload'
import { noteWork } from './threadShare'
import { turnsOfEach } from './turns'

/** Of one founder and his staff. */
const REFUSED_FORMS_PER_MINUTE = 100
/** A form of thousands of parts takes long to be read, however early it is refused. No page sends one. */
const WEIGHT_OF_MANY_PARTS = 50
/** So many of one founder are read side by side: the others hear by then whether he has sent too many bad ones. */
const FORMS_AT_ONCE = 40

export const NOT_FOUND = 'There is nothing at this address.'
export const UNREADABLE = 'The server could not read this request.'

const unreadForms = new WeakSet<FastifyRequest>()

/** The reader of forms throws plain errors, which look like faults of the server. */
export const isFormUnread = (request: FastifyRequest) => unreadForms.has(request)

/** Nobody reads a connection on that asked for a socket. A proxy that kept it would give it to somebody else. */
function closeUpgraded({ headers, socket }: FastifyRequest, reply: FastifyReply): void {
  if (!headers.upgrade) return
  reply.header('connection', 'close')
  // Nobody reads what has come behind it, nor would hear of the other side's end.
  reply.raw.once('finish', () => socket.destroySoon())
}

/** What is refused by its address alone passes no hook. */
export function refuseAddress(
  { statusCode = 400 }: FastifyError,
  request: FastifyRequest,
  reply: FastifyReply,
): void {
  closeUpgraded(request, reply)
  reply.code(statusCode).send({ success: false, detail: UNREADABLE })
}

/** No route sees an address, a body or a form that has not come through here. */
export async function readRequests(
  app: FastifyInstance,
  formLimits: FastifyMultipartAttachFieldsToBodyOptions['limits'],
): Promise<void> {
  app.addHook('onRequest', async (request, reply) => closeUpgraded(request, reply))
  app.addHook('onRequest', async request => {
    // Before the body is read: anybody may send one there, and all tills would wait for it.
    if (request.is404) throw new Refusal(404, NOT_FOUND)
    if (request.url.includes('%00')) throw new Refusal(400, UNREADABLE)
  })

  const mayBeRead = limitJson(app)
  const inTurn = readInTurn(app)
  function refusalFor(request: FastifyRequest, text: Buffer): Refusal | undefined {
    if (!mayBeRead(request, text)) return new Refusal(429, TOO_MUCH_AT_ONCE)
    const isFar = isTooLong(text, request.routeOptions.config.mostParts)
    return isFar ? new Refusal(413, 'This list is too long to be sent at once.') : undefined
  }
  app.addHook('preParsing', async (request, reply) => {
    if (request.method === 'GET') return
    if (!mayBeRead(request)) throw new Refusal(429, TOO_MUCH_AT_ONCE)
    cutOffEndless(request)
    // Whoever was refused before anybody read his body would leave it on a connection that others may get.
    reply.raw.once('finish', () => request.raw.resume())
  })
  // Node reads on to the end of a body that was answered early, and this one may have none.
  app.addHook('onSend', async ({ headers, raw }, reply) => {
    if (headers['transfer-encoding'] && !raw.complete) reply.header('connection', 'close')
  })
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser('application/json', { parseAs: 'buffer' }, (request, body: Buffer, done) => {
    const refusal = refusalFor(request, body)
    if (refusal) return done(refusal)
    inTurn(request, body, text => {
      const begun = performance.now()
      let value: unknown
      try {
        // Some requests name JSON as their type and send no body.
        value = text.length === 0 ? undefined : readCleanJson(String(text))
      } catch {
        return done(new Refusal(400, UNREADABLE))
      } finally {
        noteWork(workerOf(askersOf(request)), begun)
      }
      done(null, value)
    })
  })

  const mayBeRefused = limitPerMinute(app, REFUSED_FORMS_PER_MINUTE)
  const founderOf = ({ session }: FastifyRequest) => String(session && answererOf(session.person))
  const takeTurn = turnsOfEach(FORMS_AT_ONCE)
  const turnOf = (request: FastifyRequest, { raw }: FastifyReply) =>
    new Promise<void>(begin => {
      const answered = () =>
        new Promise<void>(end => {
          if (request.socket.destroyed) end()
          else raw.once('close', end)
          begin()
        })
      void takeTurn(founderOf(request), answered)
    })
  app.addHook('preValidation', async (request, reply) => {
    if (!request.isMultipart()) return
    if (request.session) await turnOf(request, reply)
    const isOpen = request.routeOptions.config.public
    if (isOpen || !mayBeRefused(founderOf(request), 0)) {
      reply.header('connection', 'close')
      throw isOpen ? new Refusal(400, UNREADABLE) : new Refusal(429, TOO_MUCH_AT_ONCE)
    }
    unreadForms.add(request)
  })
  // The reader would go on to the end of the form, which may never come.
  app.addHook('onError', async (request, _reply, { code }) => {
    if (!isFormUnread(request)) return
    request.raw.unpipe().resume()
    mayBeRefused(founderOf(request), code === 'FST_PARTS_LIMIT' ? WEIGHT_OF_MANY_PARTS : 1)
  })
  await app.register(multipart, {
    attachFieldsToBody: 'keyValues',
    limits: formLimits,
    // The reader would parse a field that calls itself JSON, and nobody counts what is in it. No page sends one.
    isPartAFile: (_name, type, fileName) => fileName !== undefined || type !== 'text/plain',
    async onFile(this: FastifyRequest, part) {
      await receiveFile.call(this, part)
      if (this.session) countFile(this.session.person, part.file.bytesRead)
    },
  })
  app.addHook('preValidation', async request => {
    if (!unreadForms.delete(request)) return
    // The file has been counted. What an import's form says beside it may be as large, and is read as JSON.
    const texts = Object.values(request.body ?? {}).filter(value => typeof value === 'string')
    const text = Buffer.from(texts.join())
    if (request.session) countFile(request.session.person, text.length)
    const refusal = refusalFor(request, text)
    if (refusal) throw refusal
    request.body = clean(request.body)
  })
}

/**
 * Ends the connection of whoever sends on and on. One who has said how much comes is heard out, and reads that it is too
 * much. Each piece is work, however small it is: a body may come byte by byte.
 */
function cutOffEndless({ headers, raw, routeOptions: { bodyLimit, config } }: FastifyRequest): void {
  const { fileSize = 0 } = config.multipartOptions?.limits ?? {}
  let left = 2 * Math.max(bodyLimit, fileSize, Number(headers['content-length'] ?? 0))
  raw.on('data', (piece: Buffer) => {
    left -= Math.max(piece.length, LEAST_BYTES_OF_PIECE)
    if (left < 0) raw.destroy()
  })
  // The listener has set it going, and the reader comes later.
  raw.pause()
}
