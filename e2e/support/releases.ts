/*
 * Builds a second release of the application with Vite and runs a proxy in front of the test
 * server that can switch to it. Until `publish` the requests pass through; afterwards paths under
 * /app/ are answered from the built folder, while the API and WebSockets still reach the server.
 * The caller steers this through the returned object, which is the same state that the request
 * handler reads, so a changed field counts from the next request on.
 */
import { once } from 'node:events'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { createServer, request } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { build, loadConfigFromFile, type Plugin } from 'vite'
import { offlineAgent } from '../../scripts/offlineAgent'

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
}

/** The application once more, under another version and with other names for all its files. */
async function buildRelease(version: string, outDir: string): Promise<void> {
  const root = join(import.meta.dirname, '../..')
  const { config } =
    (await loadConfigFromFile({ command: 'build', mode: 'production' }, undefined, root)) ?? {}
  const stamp: Plugin = {
    name: 'build-version',
    transformIndexHtml: html => html.replace('%BUILD_VERSION%', version),
  }
  const own = [stamp, offlineAgent(version)]
  // A plugin is replaced in its place by the one of the same name, so the order stays. `Object()`
  // lets an entry that is null or false pass through unharmed.
  const plugins = config?.plugins?.map(
    plugin => own.find(({ name }) => name === Object(plugin).name) ?? plugin,
  )
  const output = { ...config?.build, outDir, assetsDir: 'assets/next' }
  // The config is already loaded and altered; with `configFile` false Vite does not read it a
  // second time.
  await build({ ...config, configFile: false, root, logLevel: 'error', plugins, build: output })
}

/** Stands before the server of all journeys, and can put a second release in the place of its application. */
export async function startReleases(version: string) {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-release-'))
  // Started but not awaited: the proxy is usable while the build still runs, and `publish` waits
  // for it.
  const built = buildRelease(version, folder)
  const target = { host: '127.0.0.1', port: Number(process.env.E2E_SERVER_PORT) }
  const state = {
    isPublished: false,
    /** What the release says of itself beside its version. */
    manifest: {},
    /** The download does not end before this. */
    lastFile: Promise.resolve(),
    takesChanges: true,
  }

  const server = createServer(async (asked, answer) => {
    const { pathname } = new URL(asked.url ?? '', 'http://x')
    // Checked first, so pushes can be refused both before and after the release is published.
    if (!state.takesChanges && pathname === '/api/v1/sync/push') return answer.writeHead(503).end()
    if (!state.isPublished || !pathname.startsWith('/app/')) {
      const { method, url: path, headers } = asked
      const passed = request({ ...target, method, path, headers }, got =>
        got.pipe(answer.writeHead(got.statusCode ?? 502, got.headers)),
      )
      return asked.pipe(passed).on('error', () => answer.destroy())
    }
    const name = pathname.slice('/app/'.length) || 'index.html'
    if (name === 'version.json') return answer.end(JSON.stringify({ version, ...state.manifest }))
    // Only this file waits, and the promise is read at the time of the request, so a test must set
    // it before the download.
    if (/NotificationsTabPanel/.test(name)) await state.lastFile
    const file = await readFile(join(folder, name)).catch(() => null)
    answer
      .writeHead(file ? 200 : 404, { 'content-type': TYPES[extname(name)] ?? 'application/octet-stream' })
      .end(file)
  })
  server.on('upgrade', ({ url, headers }, device) => {
    const socket = connect(target)
    const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`)
    // Node has already consumed the head of the upgrade request, so it is written anew before the
    // two sockets are joined.
    socket.write(`GET ${url} HTTP/1.1\r\n${lines.join('')}\r\n`)
    device.pipe(socket).pipe(device)
    for (const end of [device, socket]) end.on('error', () => [device.destroy(), socket.destroy()])
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')

  return Object.assign(state, {
    port: (server.address() as AddressInfo).port, // it listens on a port
    async publish() {
      await built
      state.isPublished = true
    },
    async end() {
      server.closeAllConnections()
      server.close()
      // Even an unpublished build must finish first, or it would still be writing into the folder
      // that is removed.
      await built
      await rm(folder, { recursive: true })
    },
  })
}
