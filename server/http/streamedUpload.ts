import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { MultipartFile } from '@fastify/multipart'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { Refusal } from './refusal'

interface Upload {
  path: string
  tooLarge: string
  /** As the sender calls it. Set when all of it has come. */
  name?: string
}

const uploads = new WeakMap<FastifyRequest, Upload>()

/**
 * Options for a route whose file is too large for memory. `allow` refuses before a byte of it is read. The file lies
 * on disk until the request ends; the form's other fields are in `request.body` as usual:
 *
 *     app.post(path, streamedUpload({ mostBytes, tooLarge, allow }), async request => uploadedFile(request)?.path)
 */
export function streamedUpload(rules: {
  mostBytes: number
  tooLarge: string
  mostFields?: number
  /** Of each field beside the file. */
  mostFieldBytes?: number
  allow?: (request: FastifyRequest) => Promise<unknown>
}) {
  const { mostFields: fields = 4, mostFieldBytes: fieldSize = 10_000 } = rules
  return {
    config: {
      mostParts: 600_000,
      mostBytesInMemory: fields * fieldSize,
      multipartOptions: { limits: { fileSize: rules.mostBytes, fieldSize, fields } },
    },
    async onRequest(request: FastifyRequest, reply: FastifyReply) {
      await rules.allow?.(request)
      const path = join(tmpdir(), `tavro-upload-${randomUUID()}`)
      uploads.set(request, { path, tooLarge: rules.tooLarge })
      reply.raw.once('close', () => remove(path))
    },
  }
}

const remove = (path: string) => rm(path, { force: true }).catch(error => console.warn(error))

export function uploadedFile(request: FastifyRequest): { path: string; name: string } | undefined {
  const upload = uploads.get(request)
  return upload?.name === undefined ? undefined : { path: upload.path, name: upload.name }
}

/** Every file of every form passes here. */
export async function receiveFile(this: FastifyRequest, part: MultipartFile): Promise<void> {
  const upload = uploads.get(this)
  if (!upload) return void (await part.toBuffer())
  // The sender may be gone before the file was even made.
  await pipeline(part.file, createWriteStream(upload.path, { mode: 0o600 })).catch(async error => {
    await remove(upload.path)
    throw error
  })
  if (part.file.truncated) throw new Refusal(413, upload.tooLarge)
  upload.name = part.filename ?? ''
}
