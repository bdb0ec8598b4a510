import { countFile } from './progress'
import { addressOf, agent, BASE, files, type ReleaseFile, version } from './scope'

/**
 * Each version has a cache of its own, which is written once, before its agent takes over, and answers nothing until
 * then. A device therefore runs one version whole, whatever is downloaded beside it.
 */
const COPIES = `tavro-files:${BASE}:`
const REVISION = 'x-file-revision'
/** Stands in a copy with the time at which its agent took over. */
const IN_USE = `${agent.location.origin + BASE}.in-use`
const PARALLEL = 6

let ownName: Promise<string> | undefined

/** The name follows from the content: two builds never share a copy, even under one version number. */
function ownCopyName(): Promise<string> {
  ownName ??= sha256(new TextEncoder().encode(JSON.stringify(files))).then(
    hash => `${COPIES}${version}:${hash.slice(0, 12)}`,
  )
  return ownName
}

const copyNames = async () => (await caches.keys()).filter(name => name.startsWith(COPIES))

async function sha256(content: BufferSource): Promise<string> {
  const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', content))
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}

/** An error page in place of a script must neither be kept nor be handed out. */
function isUsable(address: string, response: Response | undefined): response is Response {
  if (response?.status !== 200) return false
  const type = response.headers.get('content-type')?.split(';')[0]?.trim().toLowerCase() ?? ''
  const { pathname } = new URL(address)
  if (pathname.endsWith('.css')) return type === 'text/css'
  if (/\.m?js$/.test(pathname)) return /^(text|application)\/(x-)?(java|ecma)script$/.test(type)
  return true
}

/** Takes nothing but the very file of this build: while a release is put in place, the server sends others too. */
async function download(file: ReleaseFile): Promise<Response> {
  const address = addressOf(file)
  // The browser's own cache saves the way, unless it holds something else.
  for (const cache of ['default', 'reload'] as const) {
    const response = await fetch(address, { cache, credentials: 'same-origin' })
    if (!isUsable(address, response)) continue
    const content = await response.arrayBuffer()
    if ((await sha256(content)) !== file.revision) continue
    const headers = new Headers(response.headers)
    // The content is stored unpacked.
    headers.delete('content-encoding')
    headers.delete('content-length')
    headers.set(REVISION, file.revision)
    return new Response(content, { headers })
  }
  throw new Error(`${address} is not the file of version ${version}`)
}

const isFile = (file: ReleaseFile, response: Response | undefined): response is Response =>
  isUsable(addressOf(file), response) && response.headers.get(REVISION) === file.revision

/** The same file out of an earlier version's copy, so that an update loads only what has changed. */
async function takeOver(file: ReleaseFile, names: string[]): Promise<Response | undefined> {
  for (const cacheName of names) {
    const response = await caches.match(addressOf(file), { cacheName })
    if (isFile(file, response)) return response
  }
  return undefined
}

async function inParallel(work: (file: ReleaseFile) => Promise<void>): Promise<void> {
  const queue = [...files]
  const next = async () => {
    for (let file = queue.shift(); file; file = queue.shift()) await work(file)
  }
  await Promise.all(Array.from({ length: PARALLEL }, next))
}

/** Fails unless every file is in. What was loaded until then stays and need not be loaded by the next attempt. */
export async function makeCopy(): Promise<void> {
  const cache = await caches.open(await ownCopyName())
  const names = await copyNames()
  await inParallel(async file => {
    const address = addressOf(file)
    if (!isFile(file, await cache.match(address))) {
      await cache.put(address, (await takeOver(file, names)) ?? (await download(file)))
    }
    countFile()
  })
}

let repairing: ReturnType<typeof repair> | null = null

/** Loads again what is missing or damaged in the copy in use, also after the user has cleared all of it. */
export function repairCopy(): ReturnType<typeof repair> {
  // Every window asks for it when it opens.
  repairing ??= repair().finally(() => {
    repairing = null
  })
  return repairing
}

async function repair(): Promise<{ total: number; missing: number; filled: number }> {
  const cache = await caches.open(await ownCopyName())
  const count = { total: files.length, missing: 0, filled: 0 }
  if (!(await cache.match(IN_USE))) await cache.put(IN_USE, new Response(String(Date.now())))
  await inParallel(async file => {
    if (isFile(file, await cache.match(addressOf(file)))) return
    count.missing++
    try {
      await cache.put(addressOf(file), await download(file))
      count.filled++
    } catch {
      // The next repair tries again.
    }
  })
  return count
}

/** The copies with the time at which they came into use; 0 for those that never did. */
async function usedSince(): Promise<Map<string, number>> {
  const times = new Map<string, number>()
  for (const cacheName of await copyNames()) {
    const mark = await caches.match(IN_USE, { cacheName })
    times.set(cacheName, mark ? Number(await mark.text()) : 0)
  }
  return times
}

/**
 * Puts this copy into use. The one before stays: a window in the middle of a sale goes on with it and still loads
 * screens. All others go, unless a next version is being loaded right now.
 */
export async function switchToCopy(): Promise<void> {
  const own = await ownCopyName()
  await (await caches.open(own)).put(IN_USE, new Response(String(Date.now())))
  const others = await usedSince()
  others.delete(own)
  const former = Math.max(...others.values())
  const { installing, waiting } = agent.registration
  for (const [name, since] of others) {
    if (since === 0 ? !installing && !waiting : since < former) await caches.delete(name)
  }
}

/** The file of this version; for files that are named by their content, also that of an earlier one. */
export async function findFile(address: string): Promise<Response | undefined> {
  const own = await ownCopyName()
  const names = address.includes('/assets/') ? [own, ...(await copyNames())] : [own]
  for (const cacheName of names) {
    const response = await caches.match(address, { cacheName })
    if (isUsable(address, response)) return response
  }
  return undefined
}
