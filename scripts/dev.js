// The application with live reload on PORT (8080), and the server behind it, started anew after each change.
import { spawn } from 'node:child_process'
import { createServer as createSocketServer } from 'node:net'
import { serverBuild } from './serverBuild.js'
import { installPackages, root } from './setup.js'

await installPackages()
const { build, createServer } = await import('vite')

const serverPort = await freePort()
let server = null
let restarts = Promise.resolve()

/** The next server starts when the last one has given its database back. */
async function restartServer() {
  await endServer()
  server = spawn(process.execPath, ['--enable-source-maps', 'dist/dev/server/main.js'], {
    cwd: root,
    env: { ...process.env, PORT: String(serverPort), HOST: '127.0.0.1' },
    stdio: ['ignore', 'inherit', 'inherit'],
  })
}

async function endServer() {
  // One that was killed has no exit code, and never ends again.
  if (!server || server.exitCode !== null || server.signalCode) return
  const ended = new Promise(resolve => server.once('exit', resolve))
  server.kill('SIGTERM')
  await ended
}

const { build: options, ...rest } = serverBuild('dist/dev/server')
const watcher = await build({ root, logLevel: 'warn', ...rest, build: { ...options, watch: {} } })
watcher.on('event', event => {
  if (event.code === 'ERROR') console.error(event.error.message)
  if (event.code === 'END') restarts = restarts.then(restartServer)
})

const application = await createServer({
  root,
  server: {
    port: Number(process.env.PORT || 8080),
    host: process.env.HOST || undefined,
    // Only the application lies below /app/; `/` leads there.
    proxy: { '^/(?!app/|$|\\?)': { target: `http://127.0.0.1:${serverPort}`, ws: true } },
  },
})
await application.listen()
application.printUrls()

async function end() {
  await watcher.close()
  await restarts
  await endServer()
  process.exit()
}
process.once('SIGINT', end)
process.once('SIGTERM', end)

function freePort() {
  return new Promise(resolve => {
    const probe = createSocketServer().listen(0, '127.0.0.1', () => {
      const { port } = probe.address()
      probe.close(() => resolve(port))
    })
  })
}
