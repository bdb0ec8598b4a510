// Builds the application into dist/app and the server into dist/server. Called by `build` in setup.js.
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, constants, gzipSync } from 'node:zlib'
import { build } from 'vite'
import { serverBuild } from './serverBuild.js'
import { root } from './setup.js'

const KEEP_OLD_FILES_IN_MS = 30 * 24 * 60 * 60 * 1000

const startedAt = Date.now() - 2_000 // some disks note times coarsely
await build({ root, logLevel: 'error' })
await build({ root, logLevel: 'error', ...serverBuild('dist/server') })

const application = join(root, 'dist/app')
for (const entry of readdirSync(application, { recursive: true })) {
  const path = join(application, entry.toString())
  const { mtimeMs } = statSync(path)
  // A till that was opened before an update still loads its screens from the earlier build.
  if (path.includes('/assets/') && Date.now() - mtimeMs > KEEP_OLD_FILES_IN_MS) rmSync(path)
  else if (mtimeMs >= startedAt && /\.(html|js|css|svg|json|wasm|webmanifest)$/.test(path)) compress(path)
}

/** Browsers take brotli over https and on localhost, and only gzip over plain http. */
function compress(path) {
  const content = readFileSync(path)
  // Level 10 and more take five times as long for 8 % less.
  writeFileSync(
    `${path}.br`,
    brotliCompressSync(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  )
  writeFileSync(`${path}.gz`, gzipSync(content))
}
