/*
 * Checks that a file is used only if its length, frames and digests fit what was announced, and
 * that a refusal can be told from a mere interruption. `fetch` is stubbed; `framed` builds a file
 * with a fitting descriptor, which the cases then spoil.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { sha256Hex } from '../../../common/records/fingerprints'
import { downloadBatch, downloadFrames, readFrames, UnusableFileError } from './files'

afterEach(() => vi.unstubAllGlobals())

const { signal } = new AbortController()
const serve = (answer: Response | Error) =>
  vi.stubGlobal('fetch', async () => {
    if (answer instanceof Error) throw answer
    return answer
  })

/** A file as the server writes it: each record behind a line with its length. */
function framed(records: string[]) {
  // The length is counted in bytes, not characters: '€' is one character but three bytes.
  const text = records
    .map(record => `{"sha256":"${sha256Hex(record)}","bytes":${new Blob([record]).size}}\n${record}\n`)
    .join('')
  // The last record only ends the file, so three records make `frames` 2 with three digests.
  const descriptor = {
    download_id: 'f'.repeat(32),
    raw_bytes: new Blob([text]).size,
    frames: records.length - 1,
    frame_hashes: records.map(sha256Hex),
  }
  return { text, descriptor }
}

const soap = { table: 'products', rows: [{ id: 1, product_name: 'සබන් 5 €' }] }
const tea = { table: 'products', rows: [{ id: 2, product_name: 'Tea' }] }
const good = framed([soap, tea, { type: 'initial_snapshot_end' }].map(record => JSON.stringify(record)))

test('the rows of a file arrive as they were sent', async () => {
  serve(new Response(good.text))
  const body = await downloadFrames(good.descriptor, 'token', signal)
  const framesFrom = async (start?: number) => {
    const frames = []
    for await (const frame of readFrames(good.descriptor, body, start)) frames.push(frame)
    return frames
  }
  expect(await framesFrom()).toEqual([soap, tea])
  // Starting at 1 skips the soap, whose header is still read to find the next frame.
  expect(await framesFrom(1)).toEqual([tea])
})

// 'Teb' keeps the length, so only the digest shows it. The shorter and longer files already fail
// on `raw_bytes`, and the missing digest fails on the count.
test.each([
  { name: 'with another price in it', text: good.text.replace('Tea', 'Teb') },
  { name: 'that is cut off', text: good.text.slice(0, -1) },
  { name: 'with more at its end', text: `${good.text}\n` },
  { name: 'of which another was announced', frame_hashes: good.descriptor.frame_hashes.toReversed() },
  { name: 'with a missing digest', frame_hashes: good.descriptor.frame_hashes.slice(1) },
])('a file $name is not used', async ({ text = good.text, ...changed }) => {
  serve(new Response(text))
  const descriptor = { ...good.descriptor, ...changed }
  await expect(downloadFrames(descriptor, 'token', signal)).rejects.toThrow(UnusableFileError)
})

// Only the 404 is final; after a 503 or a break the same file may be tried again.
test.each([
  { name: 'the server refuses', answer: new Response('', { status: 404 }), isUnusable: true },
  { name: 'the server cannot give now', answer: new Response('', { status: 503 }), isUnusable: false },
  { name: 'breaks off', answer: new TypeError('network error'), isUnusable: false },
])('a download that $name', async ({ answer, isUnusable }) => {
  serve(answer)
  const file = { download_id: 'f'.repeat(32), raw_bytes: 2, content_sha256: sha256Hex('{}') }
  const error = await downloadBatch(file, 'token', signal).catch(error => error)
  expect(error).toBeInstanceOf(Error)
  expect(error instanceof UnusableFileError).toBe(isUnusable)
})
