import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { getAPIConfig } from '../../foundation/api'
import { untilUiRests } from '../../storage/database/busy'
import type { SnapshotFrame } from '../apply/importSnapshot'

/** What the server says over the socket about a file that it offers over HTTP. */
export interface FileDescriptor {
  download_id: string
  raw_bytes: number
}

/** A file of one JSON record. */
export interface BatchFile extends FileDescriptor {
  content_sha256: string
}

/** A file of many records. Before each stands a line that tells its length. */
export interface FramedFile extends FileDescriptor {
  frames: number
  /** Of each record in order; the last one ends the file. */
  frame_hashes: string[]
}

/**
 * The server refused the file, or sent another one than it had described. A download that merely breaks off has no
 * error of its own: it is begun again with the next connection.
 */
export class UnusableFileError extends Error {}

interface Download {
  folder: 'initial-batches' | 'changes-batches'
  token: string
  /** Ends the download early. */
  signal: AbortSignal
  limitInMs: number
}

async function download(file: FileDescriptor, { folder, token, signal, limitInMs }: Download): Promise<Blob> {
  const abort = new AbortController()
  const cancel = () => abort.abort()
  const timer = setTimeout(cancel, limitInMs)
  signal.addEventListener('abort', cancel)
  try {
    const url = `${getAPIConfig().baseURL}/api/v3/sync/${folder}/${encodeURIComponent(file.download_id)}`
    const answer = await fetch(url, {
      headers: { Authorization: `Bearer ${token}` },
      cache: 'no-store',
      redirect: 'error',
      signal: abort.signal,
    })
    if (answer.status >= 400 && answer.status < 500) {
      throw new UnusableFileError(`The server refused a download (${answer.status})`)
    }
    if (!answer.ok) throw new Error(`Download failed (${answer.status})`)
    const body = await answer.blob()
    if (body.size !== file.raw_bytes)
      throw new UnusableFileError('A download has another length than announced')
    return body
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', cancel)
  }
}

/** The text of a checked file. */
export async function downloadBatch(file: BatchFile, token: string, signal: AbortSignal): Promise<string> {
  const body = await download(file, { folder: 'changes-batches', token, signal, limitInMs: 120_000 })
  const bytes = await body.arrayBuffer()
  if ((await digest(bytes)) !== file.content_sha256) throw new UnusableFileError('A download is damaged')
  return new TextDecoder().decode(bytes)
}

/** The whole checked file. It stays with the browser, not in the memory of the page. */
export async function downloadFrames(file: FramedFile, token: string, signal: AbortSignal): Promise<Blob> {
  const body = await download(file, { folder: 'initial-batches', token, signal, limitInMs: 30 * 60_000 })
  for await (const _frame of framesOf(file, body)) await untilUiRests()
  return body
}

/**
 * The rows of a file from the frame `start` on, checked once more: it may have lain on the device for days. They come
 * frame by frame, since no device could hold a whole business in memory beside the till.
 */
export async function* readFrames(file: FramedFile, body: Blob, start = 0): AsyncGenerator<SnapshotFrame> {
  const decoder = new TextDecoder()
  let left = file.frames - start
  for await (const bytes of framesOf(file, body, start)) {
    if (left-- > 0) yield JSON.parse(decoder.decode(bytes))
  }
}

const LONGEST_HEADER = 200
const LINE_END = 10

async function* framesOf(
  { frames, frame_hashes }: FramedFile,
  body: Blob,
  from = 0,
): AsyncGenerator<ArrayBuffer> {
  const check = (isSound: boolean) => {
    if (!isSound) throw new UnusableFileError('A download is damaged')
  }
  check(frame_hashes.length === frames + 1)
  let position = 0
  for (const [index, hash] of frame_hashes.entries()) {
    const start = new Uint8Array(await body.slice(position, position + LONGEST_HEADER).arrayBuffer())
    const headerLength = start.indexOf(LINE_END)
    check(headerLength > 0)
    const { bytes } = JSON.parse(new TextDecoder().decode(start.subarray(0, headerLength)))
    const begin = position + headerLength + 1
    position = begin + bytes + 1
    if (index < from) continue
    const frame = await body.slice(begin, begin + bytes).arrayBuffer()
    check((await digest(frame)) === hash)
    yield frame
  }
  check(position === body.size)
}

async function digest(bytes: ArrayBuffer): Promise<string> {
  // A till that comes by plain http has no digests of its own.
  const hash = crypto.subtle ? await crypto.subtle.digest('SHA-256', bytes) : sha256(new Uint8Array(bytes))
  return bytesToHex(new Uint8Array(hash))
}
