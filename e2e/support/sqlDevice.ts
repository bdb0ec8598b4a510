import { existsSync } from 'node:fs'
import { join } from 'node:path'
import initSqlJs from 'sql.js'
import { build, type Rollup } from 'vite'
import { openShellSqlite } from '../../outside/shells/sqlite'
import { installWindowsShell } from '../../outside/shells/windowsShell'
import type { Device } from './device'

const ROOT = join(import.meta.dirname, '../..')
const TYPES: Record<string, string> = { js: 'text/javascript', css: 'text/css', html: 'text/html' }

/** Only a build for another platform uses the shell's SQLite, and only in the test slot. */
async function buildForSql(): Promise<Map<string, string | Uint8Array>> {
  const built = await build({
    root: ROOT,
    base: '/test/',
    logLevel: 'error',
    define: { 'import.meta.env.BUILD_PLATFORM': '"desktop"' },
    build: { write: false, minify: false },
  })
  const { output } = [built].flat()[0] as Rollup.RollupOutput // the result of a build that watches nothing
  return new Map(output.map(file => [file.fileName, file.type === 'chunk' ? file.code : file.source]))
}

/**
 * From the next page load on the device is a Windows app that serves its own copy of the application and keeps the
 * databases in SQLite. Gives the function that counts the records there.
 */
export async function keepDataInSqlite({ page }: Device): Promise<() => Promise<number>> {
  const files = await buildForSql()
  const sqlite = openShellSqlite(await initSqlJs())
  const context = page.context()
  // A page that did not come from the server counts as foreign to it. Older browsers know no such permission.
  await context.grantPermissions(['local-network-access']).catch(() => {})
  await context.exposeFunction('shellSqlite', sqlite)
  await context.addInitScript(installWindowsShell, { capabilities: ['sqlite' as const] })
  await context.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'))
  await context.route(/^http:\/\/[^/]+\/(app|test)\//, route => {
    const name = new URL(route.request().url()).pathname.replace(/^\/\w+\//, '') || 'index.html'
    const file = files.get(name)
    if (file)
      return route.fulfill({ body: Buffer.from(file), contentType: TYPES[name.split('.').at(-1) ?? ''] })
    const path = join(ROOT, 'public', name)
    return route.fulfill(existsSync(path) ? { path } : { status: 404 })
  })
  return async () => {
    const statements = [{ sql: 'SELECT count(*) AS n FROM n_records', params: [] }]
    return Number((await sqlite({ action: 'batch', statements })).results?.[0]?.rows?.[0]?.n)
  }
}
