import multipart, { type FastifyMultipartAttachFieldsToBodyOptions } from '@fastify/multipart'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { askersOf, limitPerMinute } from './addressLimit'
import { clean, readCleanJson } from './cleanJson'
import { limitJson, TOO_MUCH_AT_ONCE } from './jsonLimit'
import { Refusal } from './refusal'
import { receiveFile } from './streamedUpload'

/** Of one person: ten thousand photos, a new shop's whole catalogue. They stay for good, and the disk is everybody's. */
const FILE_BYTES_A_DAY = 2_000_000_000

export const NOT_FOUND = 'There is nothing at this address.'
export const UNREADABLE = 'The server could not read this request.'

const unreadForms = new WeakSet<FastifyRequest>()

/** The reader of forms throws plain errors, which look like faults of the server. */
export const isFormUnread = (request: FastifyRequest) => unreadForms.has(request)

/** No route sees an address, a body or a form that has not come through here. */
export async function readRequests(
  app: FastifyInstance,
  formLimits: FastifyMultipartAttachFieldsToBodyOptions['limits'],
): Promise<void> {
  app.addHook('onRequest', async request => {
    // Before the body is read: anybody may send one there, and all tills would wait for it.
    if (request.is404) throw new Refusal(404, NOT_FOUND)
    if (request.url.includes('%00')) throw new Refusal(400, UNREADABLE)
  })

  const mayBeRead = limitJson(app)
  app.addHook('preParsing', async request => {
    if (request.method !== 'GET' && !mayBeRead(request)) throw new Refusal(429, TOO_MUCH_AT_ONCE)
  })
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser('application/json', { parseAs: 'buffer' }, (request, body: Buffer, done) => {
    if (!mayBeRead(request, body)) return done(new Refusal(429, TOO_MUCH_AT_ONCE))
    let value: unknown
    try {
      // Some requests name JSON as their type and send no body.
      value = body.length === 0 ? undefined : readCleanJson(String(body))
    } catch {
      return done(new Refusal(400, UNREADABLE))
    }
    done(null, value)
  })

  app.addHook('preValidation', async request => {
    if (request.isMultipart()) unreadForms.add(request)
  })
  const mayStore = limitPerMinute(app, FILE_BYTES_A_DAY, { minutes: 24 * 60 })
  await app.register(multipart, {
    attachFieldsToBody: 'keyValues',
    limits: formLimits,
    async onFile(this: FastifyRequest, part) {
      await receiveFile.call(this, part)
      if (!mayStore(askersOf(this)[0] ?? '', part.file.bytesRead))
        throw new Refusal(429, 'Too many files were sent today. Please go on tomorrow.')
    },
  })
  app.addHook('preValidation', async request => {
    if (unreadForms.delete(request)) request.body = clean(request.body)
  })
}
