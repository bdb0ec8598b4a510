/*
 * Finds the newest installer of an app among the server's data files and describes it with size
 * and SHA-256 digest. The version is read from the file name alone, and digests are remembered
 * while the process runs.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { GatewayAppFile } from '../../../common/messages/gateway'

export const APPS = {
  'android-apk': {
    name: 'Tavro SMS Gateway',
    file: /^android-([\w.-]+)\.apk$/,
    type: 'application/vnd.android.package-archive',
  },
  'windows-app': {
    name: 'Tavro for Windows',
    file: /^windows-([\w.-]+)\.exe$/,
    type: 'application/octet-stream',
  },
}
type App = (typeof APPS)[keyof typeof APPS]

/**
 * Compares digits as numbers, so 1.10 comes after 1.9.
 */
const byVersion = new Intl.Collator('en', { numeric: true })
const digests = new Map<string, string>()

/** The highest version in the folder `apps` of the server's data. */
export async function findAppFile(dataDir: string, app: App) {
  // A folder that cannot be read counts as empty, and the app then as not there.
  const names = await readdir(join(dataDir, 'apps')).catch(() => [])
  const versions = names.flatMap(name => {
    const version = app.file.exec(name)?.[1]
    return version ? { version, path: join(dataDir, 'apps', name) } : []
  })
  return versions.sort((a, b) => byVersion.compare(a.version, b.version)).at(-1)
}

export async function describeApp(dataDir: string, app: App): Promise<GatewayAppFile | null> {
  const file = await findAppFile(dataDir, app)
  if (!file) return null
  const { size, mtimeMs } = await stat(file.path)
  // A file replaced under the same name has another size or time, so its digest is computed
  // afresh.
  const key = [file.path, size, mtimeMs].join()
  const sha256 = digests.get(key) ?? (await digestOfFile(file.path))
  digests.set(key, sha256)
  return { name: app.name, version: file.version, size_bytes: size, sha256 }
}

async function digestOfFile(path: string): Promise<string> {
  const hash = createHash('sha256')
  // Read in pieces, so an installer never has to fit into memory whole.
  for await (const piece of createReadStream(path)) hash.update(piece)
  return hash.digest('hex')
}
