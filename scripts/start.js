import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { build, installPackages, root } from './setup.js'

/** The server tells every five seconds that it still answers. All tills wait for one that doesn't. */
const LOOK_EVERY_MS = 5000
const MOST_SILENT_LOOKS = 12

const LONGEST_END_MS = 20_000

await installPackages()
await build()

let server
let hasRun = false
let isEnding = false

/** Once it has run, the server is started again however it ends: for want of memory, by a fault, by a wrong `kill`. */
function start() {
  // Until it runs, it may have a large database to put in order.
  let silentLooks = Number.NEGATIVE_INFINITY
  const flags = [...process.execArgv, '--enable-source-maps']
  server = spawn(process.execPath, [...flags, join(root, 'dist/server/main.js')], {
    env: { ...process.env, NODE_ENV: 'production' },
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  })
  server.on('message', () => {
    hasRun = true
    silentLooks = 0
  })
  const looks = setInterval(() => {
    if (++silentLooks > MOST_SILENT_LOOKS) server.kill('SIGKILL')
  }, LOOK_EVERY_MS)
  server.once('exit', code => {
    clearInterval(looks)
    if (isEnding || !hasRun) process.exit(code ?? 1)
    console.error('The server has ended unexpectedly. It is being started again.')
    setTimeout(start, 1000)
  })
}

function end() {
  isEnding = true
  // Between two of them there is nothing to end.
  if (server.exitCode !== null || server.signalCode) process.exit(0)
  // On Windows a signal would end it at once.
  server.send('end')
  setTimeout(() => server.kill('SIGKILL'), LONGEST_END_MS).unref()
}
process.on('SIGTERM', end)
process.on('SIGINT', end)
start()
